/*
 * Turns the points of a rope into coloured triangles, appended to a vector that the caller owns.
 * rope_mesh_build picks chain_push or cable_push; both walk the points in order and hand the side
 * of one step on to the next. A chain gets an oval or a box between each two points, a cable a
 * tube of rings. Every triangle passes through triangle_push, which settles its winding, so the
 * shapes may list corners in either sense.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "rigs/ropes.h"

namespace {

constexpr float SMALLEST = 1e-6f;
constexpr Vec3 DOWN{0, -1, 0};

std::optional<Vec3> direction_of(Vec3 way) {
    const float size = length(way);
    return size > SMALLEST ? std::optional(way * (1 / size)) : std::nullopt;
}

// The side that was, made square to the new way along the rope: so the rope does not twist.
Vec3 side_carried(Vec3 side, Vec3 along) {
    // Counts when the old side runs along the rope and nothing is left of it. The axis is chosen
    // away from `along`, as the cross product of near-parallel vectors has almost no length.
    const Vec3 other = std::abs(along.y) < 0.9f ? Vec3{0, 1, 0} : Vec3{1, 0, 0};
    // `along` must have length 1. Side (1, 0, 0) and along (0.6, -0.8, 0) have the dot product
    // 0.6; that leaves (0.64, 0.48, 0), at full length (0.8, 0.6, 0).
    return direction_of(side - along * dot(side, along)).value_or(unit_vector(cross(along, other)));
}

struct RopeCorner {
    Vec3 position{};
    Vec3 normal{};
};

struct RopeMesh {
    std::vector<RopeVertex>& out;
    uint32_t colour = 0;
};

// Turned so that its front looks along `front`.
void triangle_push(RopeMesh& mesh, const RopeCorner& a, RopeCorner b, RopeCorner c, Vec3 front) {
    const Vec3 across = cross(b.position - a.position, c.position - a.position);
    if (dot(across, front) < 0) std::swap(b, c);
    for (const RopeCorner& corner : {a, b, c})
        mesh.out.push_back({corner.position, corner.normal, mesh.colour});
}

// The corners must follow each other round the edge, as the quad is cut from a to c.
void quad_push(RopeMesh& mesh, Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec3 normal) {
    triangle_push(mesh, {a, normal}, {b, normal}, {c, normal}, normal);
    triangle_push(mesh, {a, normal}, {c, normal}, {d, normal}, normal);
}

// --- Chains

struct ChainLink {
    Vec3 centre{};
    Vec3 along{};
    Vec3 across{};
    Vec3 flat{};            // square to both
    float half_length = 0;  // to the middle of the wire, like the next one
    float half_width = 0;
    float wire = 0;  // half of its thickness
};

// A square wire, bent to an oval.
void link_round_push(RopeMesh& mesh, const ChainLink& link) {
    constexpr size_t STATIONS = 8;
    struct Station {
        Vec3 point{};
        Vec3 outward{};
    };
    // One more than the oval has: a copy of the first closes the last segment.
    std::array<Station, STATIONS + 1> ring;
    for (size_t i = 0; i < STATIONS; ++i) {
        const float angle = TAU * float(i) / STATIONS, c = std::cos(angle), s = std::sin(angle);
        // The normal of an oval does not point away from its centre: each part is divided by its
        // half axis. With 5.6 and 1.4 at 45 degrees the parts are as 1 to 4, so it points mostly
        // across the link.
        ring[i] = {
            link.centre + link.along * (link.half_length * c) + link.across * (link.half_width * s),
            unit_vector(link.along * (c / link.half_length) + link.across * (s / link.half_width))};
    }
    ring[STATIONS] = ring[0];
    const auto corner = [&](const Station& at, float outward, float flat) {
        return at.point + at.outward * (outward * link.wire) + link.flat * (flat * link.wire);
    };
    for (size_t i = 0; i < STATIONS; ++i) {
        const Station &a = ring[i], &b = ring[i + 1];
        const Vec3 outward = unit_vector(a.outward + b.outward);
        for (const float side : {1.0f, -1.0f}) {
            quad_push(mesh, corner(a, side, 1), corner(b, side, 1), corner(b, side, -1),
                      corner(a, side, -1), outward * side);
            quad_push(mesh, corner(a, 1, side), corner(b, 1, side), corner(b, -1, side),
                      corner(a, -1, side), link.flat * side);
        }
    }
}

void link_box_push(RopeMesh& mesh, const ChainLink& link) {
    // The half sizes end in the middle of the wire; half its thickness more reaches the outside.
    const std::array<Vec3, 3> axes{link.along * (link.half_length + link.wire),
                                   link.across * (link.half_width + link.wire),
                                   link.flat * link.wire};
    for (size_t i = 0; i < 3; ++i) {
        const Vec3 a = axes[(i + 1) % 3], b = axes[(i + 2) % 3];
        for (const float side : {1.0f, -1.0f}) {
            const Vec3 middle = link.centre + axes[i] * side;
            quad_push(mesh, middle - a - b, middle + a - b, middle + a + b, middle - a + b,
                      unit_vector(axes[i]) * side);
        }
    }
}

void chain_push(RopeMesh& mesh, const RigRope& rope, float scale, std::span<const Vec3> points,
                Vec3 side, bool near) {
    const float pitch = scale * rope.length / float(rope.links), width = scale * rope.thickness;
    // Width 4 and pitch 10 give min(1.2, 4.5) / 2 = 0.6. The link then reaches 5.6 to the middle
    // of its wire, and its hole ends at 5, half the pitch. So links whose points are a pitch apart
    // touch at the point they share.
    const float wire = std::min(0.3f * width, 0.45f * pitch) / 2;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Vec3 before = points[i == 0 ? 0 : i - 1];
        // Two points in one place have no direction. Then the way from the point before is tried,
        // and at last straight down.
        const Vec3 along = direction_of(points[i + 1] - points[i])
                               .value_or(direction_of(points[i + 1] - before).value_or(DOWN));
        side = side_carried(side, along);
        const Vec3 turned = cross(along, side);
        const bool upright = i % 2 == 0;  // each link stands square to the one before
        // Either way `flat` is the cross product of `along` and `across`, hence the minus before
        // `side`.
        const ChainLink link{.centre = mix(points[i], points[i + 1], 0.5f),
                             .along = along,
                             .across = upright ? side : turned,
                             .flat = upright ? turned : -side,
                             .half_length = pitch / 2 + wire,
                             .half_width = std::max(width / 2 - wire, wire),
                             .wire = wire};
        if (near)
            link_round_push(mesh, link);
        else
            link_box_push(mesh, link);
    }
}

// --- Cables

constexpr size_t MOST_SIDES = 6;
using CableRing = std::array<RopeCorner, MOST_SIDES + 1>;  // the first corner closes it

CableRing cable_ring(Vec3 centre, Vec3 along, Vec3 side, float radius, size_t sides) {
    CableRing ring;
    const Vec3 other = cross(along, side);
    for (size_t i = 0; i <= sides; ++i) {
        // The modulo gives the closing corner the very angle of the first, so rounding opens no
        // seam.
        const float angle = TAU * float(i % sides) / float(sides);
        const Vec3 outward = side * std::cos(angle) + other * std::sin(angle);
        ring[i] = {centre + outward * radius, outward};
    }
    return ring;
}

void cable_push(RopeMesh& mesh, const RigRope& rope, float scale, std::span<const Vec3> points,
                Vec3 side, size_t sides) {
    const size_t last = points.size() - 1;
    CableRing before;
    Vec3 along = DOWN;
    for (size_t i = 0; i <= last; ++i) {
        // Measured from the point before to the point after, so that a ring in a bend stands
        // midway between both directions. The ends have one neighbour only.
        const Vec3 way = points[std::min(i + 1, last)] - points[i == 0 ? 0 : i - 1];
        along = direction_of(way).value_or(DOWN);
        side = side_carried(side, along);
        const CableRing ring =
            cable_ring(points[i], along, side, scale * rope.thickness / 2, sides);
        for (size_t k = 0; i > 0 && k < sides; ++k) {
            const Vec3 front =
                before[k].normal + before[k + 1].normal + ring[k].normal + ring[k + 1].normal;
            triangle_push(mesh, before[k], ring[k], ring[k + 1], front);
            triangle_push(mesh, before[k], ring[k + 1], before[k + 1], front);
        }
        before = ring;
    }
    // A held end stays open. A free one is closed by a fan, for which `before` now holds the last
    // ring and `along` its direction.
    if (rope.end) return;
    for (size_t k = 0; k < sides; ++k)
        triangle_push(mesh, {points[last], along}, {before[k].position, along},
                      {before[k + 1].position, along}, along);
}

}  // namespace

void rope_mesh_build(const RigRope& rope, float scale, std::span<const Vec3> points, Vec3 side,
                     bool near, std::vector<RopeVertex>& out) {
    RopeMesh mesh{out, rope.colour};
    if (rope.chain) return chain_push(mesh, rope, scale, points, side, near);
    cable_push(mesh, rope, scale, points, side, near ? 6 : 4);
}
