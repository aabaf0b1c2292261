/*
 * Builds the bridges and slabs of the level as textured quads, in the pose that the state of each
 * set gives them. A bridge is one rock per cell, whose shape and drift come from a hash of set and
 * cell; nothing has to be stored, and a rock looks the same in every call while its pose changes.
 * A slab is one plate laid out from its hinge, cut into a row per cell. Both append to the
 * caller's list and leave its former contents alone.
 */
#include "render_scene/render_scene_crossings.h"

#include <array>
#include <cmath>
#include <span>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

using enum FaceSide;
using Corners = std::array<Vec3, 4>;
using Uvs = std::array<Vec2, 4>;

// --- Bridges: rocks that rise out of the deep, one after the other ---

constexpr float PATTERN_TOP = 2048;  // keeps the texture of a rock above 0

// The products wrap at 32 bits, as meant for a hash. The same set and cell give the same seed each
// time.
uint32_t rock_seed(size_t set, size_t cell) {
    return uint32_t(set) * 0x9E3779B9 ^ uint32_t(cell) * 0x85EBCA6B;
}

// From 0 to 1, another number for each purpose.
float rock_draw(uint32_t seed, uint32_t purpose) {
    uint32_t x = seed ^ purpose;
    x = (x ^ x >> 15) * 0x2C1B3C6D;
    // Keeps 16 bits, so both 0 and 1 can come out.
    return float((x ^ x >> 13) & 0xFFFF) / 65535;
}

struct RockPose {
    Vec3 centre{};  // of its top
    Vec3 tilt{};

    // Tilts about x and then about z around the middle of the top, so that point stays at the
    // centre whatever the tilt.
    Vec3 place(Vec3 p) const {
        const float cx = cosine(tilt.x), sx = sine(tilt.x), cz = cosine(tilt.z), sz = sine(tilt.z);
        const Vec3 a{p.x, p.y * cx - p.z * sx, p.y * sx + p.z * cx};
        return centre + Vec3{a.x * cz - a.y * sz, a.x * sz + a.y * cz, a.z};
    }
};

RockPose rock_pose(const CellSet& set, size_t cell, uint32_t seed) {
    // Each rock starts one delay after the one before it; until then its time is negative and the
    // clamp below holds it down.
    const float time = set.state - BRIDGE_CELL_DELAY * float(cell);
    const float done = set.state < 0 ? 0 : clamp(time / BRIDGE_CELL_TIME, 0, 1);
    // Falls from 1 to 0, fast at first and slowly at the end. Halfway it is 0.125, so a rock that
    // began 370 below is then 46.25 below.
    const float away = (1 - done) * (1 - done) * (1 - done);
    // From -0.5 to 0.5, fading with the rise. Drift and tilt thus end at exactly 0, and a finished
    // rock lies level in the middle of its cell.
    const auto aside = [&](uint32_t purpose) { return (rock_draw(seed, purpose) - 0.5f) * away; };
    const float lowered = (300 + 140 * rock_draw(seed, 0xC2B2AE35)) * away;
    const Vec2 drift = Vec2{aside(0x85655C6A), aside(0x48180A9F)} * 70;
    const Vec3 tilt = Vec3{aside(0xCD7D6709), 0, aside(0x0ACAB8D4)} * 0.7f;
    return {at_height(cell_centre(set.cells[cell]) + drift, set.height - lowered), tilt};
}

// Four corners at a height, each a little off.
struct RockRing {
    float half = 0;  // a side
    float y = 0;
    float rough = 0;
    // Start of a range of draws: a ring uses numbers up to 10 above it, so different rings need
    // starts further apart than that.
    uint32_t purpose = 0;
};
Corners rock_corners(uint32_t seed, const RockRing& ring) {
    const auto [half, y, rough, purpose] = ring;
    Corners corners{
        Vec3{-half, y, -half},
        {half,  y, -half},
        {half,  y, half },
        {-half, y, half }
    };
    // Moves a corner sideways by at most half of `rough`. The height stays exact, and x and z take
    // separate draws.
    for (uint32_t i = 0; i < corners.size(); ++i) {
        corners[i].x += rough * (rock_draw(seed, purpose + 3 * i) - 0.5f);
        corners[i].z += rough * (rock_draw(seed, purpose + 3 * i + 1) - 0.5f);
    }
    return corners;
}

// The texture stays on the rock as it rises.
Vec2 rock_uv(const CellSet& set, Vec3 corner, FaceSide side) {
    // Works on the corner before it is posed, so 32 more turns -32 to 32 into 0 to 64.
    if (side == UP) return {corner.x + 32, corner.z + 32};
    const float along = side == PLUS_X || side == MINUS_X ? corner.z : corner.x;
    // The texture runs downward: with the set at 100 and a corner at -28, v is 2048 - 72 = 1976.
    return {along + 32, PATTERN_TOP - (set.height + corner.y)};
}

void rock_push(std::vector<WorldVertex>& out, const WallLayers& layers, const CellSet& set,
               uint32_t seed, const RockPose& pose) {
    constexpr std::array<FaceSide, 4> SIDES{MINUS_Z, PLUS_X, PLUS_Z, MINUS_X};
    // The position comes from the posed corner and the texture from the unposed one. The style
    // chooses one of nine layers, so style 11 gives the third.
    const auto face = [&](const Corners& corners, FaceSide side, int layer) {
        Corners placed{};
        Uvs uvs{};
        for (size_t i = 0; i < corners.size(); ++i) {
            placed[i] = pose.place(corners[i]);
            uvs[i] = rock_uv(set, corners[i], side);
        }
        world_quad_push(out, placed, uvs, {set.height - 400, set.height + 200},
                        face_bits(layer + set.style % 9, side));
    };
    // Between 19 and 25.
    const float thickness = 22 + 6 * (rock_draw(seed, 0x9030153E) - 0.5f);
    const RockRing rings[] = {
        {30, 0,               3,  0x1000}, // top
        {30, -thickness,      3,  0x2000},
        {16, -thickness - 38, 18, 0x3000},
        {2,  -thickness - 70, 8,  0x4000}, // tip
    };
    Corners above = rock_corners(seed, rings[0]);
    face(above, UP, layers.floor);
    // Three bands of four sides close the rock below its top, 13 quads in all.
    for (const RockRing& ring : std::span(rings).subspan(1)) {
        const Corners below = rock_corners(seed, ring);
        // Side i lies between corners i and i + 1, so SIDES must keep the order in which
        // rock_corners goes round.
        for (size_t i = 0; i < SIDES.size(); ++i) {
            const size_t next = (i + 1) % SIDES.size();
            face({below[i], below[next], above[next], above[i]}, SIDES[i], layers.wall);
        }
        // The lower ring is handed on and not drawn anew, so neighbouring bands share their
        // corners and no gap opens.
        above = below;
    }
}

void bridge_push(std::vector<WorldVertex>& out, const WallLayers& layers, const CellSet& set,
                 size_t number) {
    // The set's number goes into the seed, so the rocks keep their shapes only while the sets keep
    // their order.
    for (size_t cell = 0; cell < set.cells.size(); ++cell) {
        const uint32_t seed = rock_seed(number, cell);
        rock_push(out, layers, set, seed, rock_pose(set, cell, seed));
    }
}

// --- Slabs: plates that fall across a gap like a drawbridge ---

struct Slab {
    SlabPose pose{};
    std::array<float, 2> span{};
    int top = 0;    // layers
    int stone = 0;  // of all other faces

    // Measured from the hinge; depth counts downward from the top of the plate.
    Vec3 point(float along, float across, float depth) const {
        return pose.hinge + pose.ahead * along + pose.aside * across - pose.up * depth;
    }
};

// The side that a turned face looks to, for its light.
FaceSide side_of(Vec3 normal) {
    // A falling plate changes its side on the way: a normal of {0.8, 0.6, 0} counts as PLUS_X,
    // {0.6, 0.8, 0} as UP.
    if (std::abs(normal.y) > 0.7f) return normal.y > 0 ? UP : DOWN;
    if (std::abs(normal.x) >= std::abs(normal.z)) return normal.x > 0 ? PLUS_X : MINUS_X;
    return normal.z > 0 ? PLUS_Z : MINUS_Z;
}

void slab_face_push(std::vector<WorldVertex>& out, const Slab& slab, const Corners& corners,
                    const Uvs& uvs, Vec3 normal, int layer) {
    world_quad_push(out, corners, uvs, slab.span, face_bits(layer, side_of(normal)));
}

// Its underside is rough: how thick either edge is where a row begins.
struct SlabEdges {
    float left = 0;
    float right = 0;
};
SlabEdges slab_edges(size_t row) {
    // From 20 to about 25.5. Row 0 gets 20 + 12/11 = 21.1 on the left and 20 + 24/11 = 22.2 on the
    // right.
    const auto depth = [](size_t n) { return 20 + 6 * float(n % 11) / 11; };
    return {depth(13 + 7 * row), depth(26 + 7 * row)};
}

constexpr float TOP_HALF = 29;  // of its width; the sides are bevelled
constexpr float FOOT_HALF = 26;

// From `a` to `b` along the slab.
void slab_row_push(std::vector<WorldVertex>& out, const Slab& slab, size_t row, float a, float b) {
    // The thickness depends on the row's number alone, so the end of this row matches the start of
    // the next without a step.
    const SlabEdges here = slab_edges(row), next = slab_edges(row + 1);
    // Goes from a to b on the left and back on the right. The faces below pick their corners by
    // this order.
    const auto across = [&](float half, const SlabEdges& from, const SlabEdges& to) {
        return Corners{slab.point(a, -half, from.left), slab.point(b, -half, to.left),
                       slab.point(b, half, to.right), slab.point(a, half, from.right)};
    };
    const auto uvs = [a, b](float v0, float v1, float v2, float v3) {
        return Uvs{
            Vec2{a, v0},
            {b, v1},
            {b, v2},
            {a, v3}
        };
    };
    // Empty edges mean depth 0, so the top is flat and the foot alone is rough.
    const Corners top = across(TOP_HALF, {}, {}), foot = across(FOOT_HALF, here, next);
    // The sides reuse corners of top and foot, which keeps the row closed.
    const Corners left{top[0], top[1], foot[1], foot[0]}, right{top[3], top[2], foot[2], foot[3]};
    // 3 and 61 are 32 less and more 29, the half width of the top; the foot has 6 and 58 for its
    // 26. The texture thus stays centred across the slab.
    slab_face_push(out, slab, top, uvs(3, 3, 61, 61), slab.pose.up, slab.top);
    slab_face_push(out, slab, left, uvs(0, 0, next.left, here.left), -slab.pose.aside, slab.stone);
    slab_face_push(out, slab, right, uvs(0, 0, next.right, here.right), slab.pose.aside,
                   slab.stone);
    slab_face_push(out, slab, foot, uvs(6, 6, 58, 58), -slab.pose.up, slab.stone);
}

void slab_push(std::vector<WorldVertex>& out, const WallLayers& layers, const CellSet& set) {
    const auto pose = slab_pose(set);
    // No pose means that there is nothing to draw.
    if (!pose) return;
    const size_t rows = set.cells.size();
    // The plate reaches 10 units beyond its last cell, and the last row is stretched to cover
    // them.
    const float length = float(rows) * CELL_SIZE + 10;
    const Slab slab{
        .pose = *pose,
        .span = {set.height - 400, set.height + length + 60},
        .top = layers.floor + set.style % 9,
        .stone = layers.wall + set.style % 9
    };
    for (size_t row = 0; row < rows; ++row) {
        const float start = float(row) * CELL_SIZE;
        slab_row_push(out, slab, row, start, row + 1 == rows ? length : start + CELL_SIZE);
    }
    // The same edges that the last row ended with, so this face fits its foot. The hinge end gets
    // no face.
    const auto [left, right] = slab_edges(rows);
    const Corners end{slab.point(length, -TOP_HALF, 0), slab.point(length, TOP_HALF, 0),
                      slab.point(length, FOOT_HALF, right), slab.point(length, -FOOT_HALF, left)};
    const Uvs uvs{
        Vec2{3,  0    },
        {61, 0    },
        {58, right},
        {6,  left }
    };
    slab_face_push(out, slab, end, uvs, slab.pose.ahead, slab.stone);
}

}  // namespace

// Sets of other kinds are passed over. The index goes along to the bridges as part of their seeds.
void scene_build_crossings(const Level& level, const WallLayers& layers,
                           std::vector<WorldVertex>& out) {
    for (size_t i = 0; i < level.cell_sets.size(); ++i) {
        const CellSet& set = level.cell_sets[i];
        if (set.kind == CellSetKind::bridge) bridge_push(out, layers, set, i);
        if (set.kind == CellSetKind::slab) slab_push(out, layers, set);
    }
}
