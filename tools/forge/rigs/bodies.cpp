/*
 * Builds bodies from flat faces and tests whether a place lies inside one. A body is made in one
 * run: `body_begin` notes where its vertices and faces start, `body_face` adds faces, and
 * `body_end` closes the range, measures it and stores it. Faces are given the number the body will
 * have once stored, so one body must be ended before the next begins. `solid_of` prepares a stored
 * body for `solid_holds`.
 */
#include "bodies.h"

#include <algorithm>

#include "parts.h"

namespace {

// Looks no further back than this body's own first vertex, so touching bodies keep separate
// vertices.
int vertex_at(BodyMaker& maker, Vec place) {
    std::vector<Vertex>& vertices = maker.rig.vertices;
    for (size_t i = maker.first_vertex; i < vertices.size(); ++i) {
        if (length(vertices[i].place - place) < 0.01f) return int(i);
    }
    vertices.push_back({.place = place, .part = maker.rig.now});
    return int(vertices.size()) - 1;
}

// Sums a fan of triangles from the first corner; the length is twice the area of a flat face.
Vec area_of(const Rig& rig, const Face& face) {
    auto corner = [&](size_t i) { return rig.vertices[size_t(face.corners[i])].place; };
    Vec area{};
    for (size_t i = 2; i < face.corners.size(); ++i)
        area += cross(corner(i - 1) - corner(0), corner(i) - corner(0));
    return area;
}

// Any direction that no edge of a recipe follows.
const Vec RAY = unit({0.313f, 0.871f, 0.379f});

}  // namespace

Vec unit(Vec a) {
    const float far = length(a);
    return far > 1e-9f ? a * (1 / far) : Vec{1, 0, 0};
}

BodyMaker body_begin(Rig& rig, bool both, uint32_t glow) {
    if (rig.now < 0) recipe_fault(rig, "a shape before the first part");
    return {
        .rig = rig,
        .first_vertex = rig.vertices.size(),
        .body = {.part = rig.now, .both = both, .first = int(rig.faces.size())},
        .glow = glow ? glow | GLOWS : 0
    };
}

void body_face(BodyMaker& maker, const std::vector<Vec>& corners, Skin skin, bool rim) {
    Face face{.skin = skin, .rim = rim, .glow = maker.glow, .body = int(maker.rig.bodies.size())};
    for (const Vec corner : corners) {
        const int at = vertex_at(maker, corner);
        const std::vector<int>& known = face.corners;
        // Corners that fell on one vertex are left out: A A B C becomes the triangle A B C, which
        // lets a loop shrink to a point. What is left must have an area of at least 0.01.
        if (known.empty() || (known.back() != at && known.front() != at))
            face.corners.push_back(at);
    }
    if (face.corners.size() < 3 || length(area_of(maker.rig, face)) < 0.02f) return;
    maker.rig.faces.push_back(face);
}

void body_end(BodyMaker& maker, bool solid) {
    maker.body.last = int(maker.rig.faces.size());
    maker.body.solid = solid;
    body_measure(maker.rig, maker.body);
    maker.rig.bodies.push_back(maker.body);
}

void body_measure(Rig& rig, Body& body) {
    body.low = {1e9f, 1e9f, 1e9f};
    body.high = -body.low;
    float volume = 0;
    for (int i = body.first; i < body.last; ++i) {
        const std::vector<int>& corners = rig.faces[size_t(i)].corners;
        auto corner = [&](size_t k) { return rig.vertices[size_t(corners[k])].place; };
        for (size_t k = 0; k < corners.size(); ++k) {
            const Vec p = corner(k);
            const auto [low, high] = std::pair{body.low, body.high};
            body.low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            body.high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
        // Adds six times the signed volume of the pyramid from the origin to each triangle. In a
        // closed body the sum is positive when the faces look outward, wherever the origin lies,
        // so a negative one turns all faces round.
        for (size_t k = 2; k < corners.size(); ++k)
            volume += dot(corner(0), cross(corner(k - 1), corner(k)));
    }
    if (!body.solid || volume >= 0) return;
    for (int i = body.first; i < body.last; ++i) std::ranges::reverse(rig.faces[size_t(i)].corners);
}

void loft(Rig& rig, const std::vector<Loop>& loops, const Cover& cover, Ends ends,
          const std::vector<bool>& rims, const std::vector<std::vector<int>>& cuts) {
    BodyMaker maker = body_begin(rig, cover.both, cover.glow);
    const size_t count = loops[0].size();
    for (size_t i = 0; i + 1 < loops.size(); ++i) {
        const Loop &near = loops[i], &far = loops[i + 1];
        const bool rim = i < rims.size() && rims[i];
        for (size_t k = 0; k < count; ++k) {
            const size_t next = (k + 1) % count;
            // The two orders make the faces look to opposite sides. This counts for open bodies;
            // closed ones are turned by `body_measure` where needed.
            if (ends == OPEN)
                body_face(maker, {near[k], far[k], far[next], near[next]}, cover.skin, rim);
            else
                body_face(maker, {near[k], near[next], far[next], far[k]}, cover.skin, rim);
        }
    }
    if (ends == CAPPED && cuts.empty()) {
        // The first loop runs backwards so that both caps wind in keeping with the sides; the
        // volume test needs one winding throughout.
        body_face(maker, {loops[0].rbegin(), loops[0].rend()}, cover.skin);
        body_face(maker, loops.back(), cover.skin);
    }
    for (const std::vector<int>& cut : cuts) {
        Loop start, end;
        for (const int k : cut) {
            start.insert(start.begin(), loops[0][size_t(k)]);
            end.push_back(loops.back()[size_t(k)]);
        }
        body_face(maker, start, cover.skin);
        body_face(maker, end, cover.skin);
    }
    body_end(maker, ends == CAPPED || ends == HOOP);
}

Solid solid_of(const Rig& rig, const Body& body) {
    Solid solid{.part = body.part, .low = body.low, .high = body.high};
    if (!body.solid) return solid;
    for (int i = body.first; i < body.last; ++i) {
        const std::vector<int>& corners = rig.faces[size_t(i)].corners;
        auto corner = [&](size_t k) { return rig.vertices[size_t(corners[k])].place; };
        for (size_t k = 2; k < corners.size(); ++k) {
            const Vec edge = corner(k - 1) - corner(0), other = corner(k) - corner(0);
            // The terms of the ray test that don't depend on the place are worked out once here.
            const Vec normal = cross(RAY, other);
            const float slant = dot(edge, normal);
            if (std::abs(slant) < 1e-9f) continue;  // the ray runs along it
            solid.triangles.push_back({corner(0), edge, other, normal, slant});
        }
    }
    return solid;
}

// A place lies inside when a ray from it leaves the body once more than it enters.
bool solid_holds(const Solid& solid, Vec p) {
    const Vec low = solid.low, high = solid.high;
    if (p.x < low.x || p.y < low.y || p.z < low.z) return false;
    if (p.x > high.x || p.y > high.y || p.z > high.z) return false;
    // `u` and `w` tell where the ray's line meets the triangle's plane, as shares of its two
    // edges; below 0, or with a sum above 1, it misses. The last test counts hits ahead of the
    // place, each of which flips the answer.
    bool inside = false;
    for (const Solid::Triangle& t : solid.triangles) {
        const Vec from = p - t.corner;
        const float u = dot(from, t.normal_to_ray) / t.slant;
        if (u < 0 || u > 1) continue;
        const Vec turned = cross(from, t.edge);
        const float w = dot(RAY, turned) / t.slant;
        if (w < 0 || u + w > 1) continue;
        if (dot(t.other_edge, turned) / t.slant > 0) inside = !inside;
    }
    return inside;
}

bool body_has_twin(const Rig& rig, const Body& body) {
    return body.both || rig.parts[size_t(body.part)].twin >= 0;
}

Axes axes_of(Vec along) {
    const Vec line = unit(along);
    // A line close to z would leave almost nothing of z once its own share is taken off, so x
    // steps in. For a line along x, `across` is z and `deep` is y.
    const Vec side = std::abs(line.z) > 0.9f ? Vec{1, 0, 0} : Vec{0, 0, 1};
    const Vec across = unit(side - line * dot(side, line));
    return {across, cross(across, line)};
}
