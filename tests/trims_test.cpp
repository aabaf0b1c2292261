/*
 * Builds world meshes from small maps and checks that their trims close the edges of steps and
 * rock. One test casts every triangle along a slanted direction onto the floor plane and counts
 * the sample points that stay uncovered; others look for slits from a marine's eye height, or
 * compare the light bits of a trim with its normal. The last two read the embedded pack and pin
 * which piece a hash picks.
 */
#include "scene/trims.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/embedded.h"
#include "mesh_slits.h"
#include "small_level.h"

namespace {

// What somebody sees who looks along `way`, down onto a level: true where there is a surface. Trims
// and broken rock are seen from both sides.
struct Sight {
    static constexpr float STEP = 0.5f;
    size_t width;
    std::vector<bool> covered;
};

// Twice the signed area of the triangle. The sign tells on which side of the line from a to b the
// point c lies: (0, 0), (1, 0), (0, 1) gives 1, and swapping two corners gives -1.
float turn(Vec2 a, Vec2 b, Vec2 c) {
    return (b.x - a.x) * (c.z - a.z) - (b.z - a.z) * (c.x - a.x);
}

// Slides each corner along `way` until its height is 0, then marks the sample points inside the
// flat triangle. With way {0.4, -1, 0.3} a corner 10 units up moves by 4 in x and 3 in z, and then
// counts double, as a step is half a unit. way.y must not be 0.
Sight sight_of(const Level& level, const std::vector<WorldVertex>& vertices, Vec3 way) {
    const auto rows = size_t(float(level.height) * CELL_SIZE / Sight::STEP);
    Sight sight{size_t(float(level.width) * CELL_SIZE / Sight::STEP), {}};
    sight.covered.resize(sight.width * rows);
    for (size_t i = 0; i < vertices.size(); i += 3) {
        const uint32_t bits = vertices[i].bits;
        const bool rock = layer_is_rock(LEVEL_LAYER_BASES, int(bits >> 3 & 255));
        const bool has_back = bits & TRIM_BIT || (rock && !(bits & SMOOTH_ROCK_BIT));
        // A side that faces along the view shows its back, and counts as cover just when it has
        // one.
        if (!has_back && dot(world_side_normal(bits), way) >= 0) continue;
        std::array<Vec2, 3> corners;
        for (size_t k = 0; k < 3; ++k) {
            const Vec3 p = vertices[i + k].p;
            corners[k] = ground(p - way * (p.y / way.y)) * (1 / Sight::STEP);
        }
        const auto& [a, b, c] = corners;
        if (std::abs(turn(a, b, c)) < 1e-6f) continue;
        const float sign = turn(a, b, c) > 0 ? 1 : -1;
        const auto [x0, x1] = std::minmax({a.x, b.x, c.x});
        const auto [z0, z1] = std::minmax({a.z, b.z, c.z});
        // The start is held at 0 because a negative float must not be cast to size_t; the end
        // stops at the edge of the grid.
        for (auto z = size_t(std::max(z0, 0.0f)); float(z) <= z1 && z < rows; ++z) {
            for (auto x = size_t(std::max(x0, 0.0f)); float(x) <= x1 && x < sight.width; ++x) {
                // The odd fractions keep the sample points off whole steps, where the edges of
                // grid-aligned triangles lie.
                const Vec2 point{float(x) + 0.37f, float(z) + 0.43f};
                const float least = std::min(
                    {sign * turn(a, b, point), sign * turn(b, c, point), sign * turn(c, a, point)});
                // Slightly below 0 still counts, so that rounding does not open a seam along an
                // edge shared by two triangles.
                if (least > -1e-3f) sight.covered[z * sight.width + x] = true;
            }
        }
    }
    return sight;
}

// Walls nearby would stand in the way.
bool is_far_from_walls(const Level& level, Cell cell) {
    for (int z = -1; z <= 1; ++z)
        for (int x = -1; x <= 1; ++x)
            if (!world_cell_is_open(level, cell + Cell{x, z})) return false;
    return true;
}

size_t gaps_in(const Level& level, const Sight& sight) {
    constexpr auto CELL_STEPS = size_t(CELL_SIZE / Sight::STEP);
    size_t gaps = 0;
    for (size_t i = 0; i < sight.covered.size(); ++i) {
        const Cell cell{int(i % sight.width / CELL_STEPS), int(i / sight.width / CELL_STEPS)};
        const bool inside = cell.x > 0 && cell.z > 0 && size_t(cell.x) + 1 < level.width &&
                            size_t(cell.z) + 1 < level.height;
        // Outdoors all but the outermost cells count. Indoors a cell counts just when it and its
        // eight neighbours are open.
        gaps += !sight.covered[i] && (level.outdoor ? inside : is_far_from_walls(level, cell));
    }
    return gaps;
}

// With both kinds of corners, stairs down from it, and a hole.
Level terrace() {
    return level_from_map(
        "............/............/..444......./..444......./..44444321../..44444...../"
        "..44444...../..444444..../..444.44..../..444444..../............/............");
}

// Rocks of three heights under the sky.
Level rocks() {
    Level level = level_from_map(
        "............/............/..##......../..###..#..../...##......./......##..../"
        "..##..##..../..##......../......###.../......###.../............/............");
    level.outdoor = true;
    // Rock gets 96, 128 or 160 by its index, so neighbours in a row differ in height.
    for (size_t i = 0; i < level.ceil.size(); ++i)
        level.ceil[i] = level.kind[i] == CellKind::open ? 528 : 96 + float(i % 3) * 32;
    return level;
}

}  // namespace

TEST(Trims, LeaveNoGapToLookThrough) {
    constexpr size_t HAIRS = 4;  // half a unit each
    for (Level level : {terrace(), rocks()}) {
        for (const uint8_t style : {0, 2, 7}) {
            std::ranges::fill(level.style, style);
            const WorldMesh mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
            for (const Vec3 way : {
                     Vec3{0.4f,  -1, 0.3f },
                     Vec3{-0.5f, -1, -0.2f}
            })
                EXPECT_LE(gaps_in(level, sight_of(level, mesh.vertices, way)), HAIRS)
                    << level.outdoor << " " << int(style) << " " << way.x;
        }
    }
}

// Cliffs of many heights, with posts up their corners.
TEST(Trims, FitBrokenRockOfAllHeights) {
    Level level = rocks();
    std::ranges::fill(level.style, 7);
    // i * 7 % 9 runs 0, 7, 5, 3, 1, 8, 6, 4, 2, so the heights go 100, 212, 180, 148 and on,
    // between 100 and 228, with big jumps between neighbours.
    for (size_t i = 0; i < level.ceil.size(); ++i)
        if (level.kind[i] != CellKind::open) level.ceil[i] = 100 + float(i * 7 % 9) * 16;
    const WorldMesh mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
    size_t pixels = 0;
    for (const Vec2 eye : {
             Vec2{40,  40 },
             Vec2{420, 300},
             Vec2{230, 350},
             Vec2{700, 600}
    })
        pixels += mesh_slits(level, mesh.vertices, at_height(eye, 45)).size();
    EXPECT_LE(pixels, 5u);
}

// The picture looks for their light on that side.
TEST(Trims, AreOpenToTheSideThatTheyFace) {
    Level level = terrace();
    std::ranges::fill(level.style, 7);
    const WorldMesh mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
    int sides = 0, wrong = 0;
    for (size_t i = 0; i < mesh.vertices.size(); i += 3) {
        const uint32_t bits = mesh.vertices[i].bits;
        const Vec3 normal = world_side_normal(bits);
        if (!(bits & TRIM_BIT) || normal.y != 0) continue;
        // Bits 11 to 14 mean open toward +x, -x, +z and -z. With bit 12 alone, way is {-1, 0, 0};
        // opposite bits cancel out.
        const auto open = [bits](int bit) { return float(bits >> (11 + bit) & 1); };
        const Vec3 way{open(0) - open(1), 0, open(2) - open(3)};
        ++sides;
        wrong += dot(way, normal) <= 0;
    }
    // Whole division: 200 sides allow 9 wrong ones, and fewer than 20 sides cannot pass, so a mesh
    // without trims fails too.
    EXPECT_LT(wrong, sides / 20);  // some rock juts out sideways
}

TEST(Trims, ThePackIsReadToItsEndAndFaultsAreNamed) {
    const std::string_view file = embedded_file("textures", "trims.bin");
    std::vector<uint8_t> pack(file.begin(), file.end());
    const auto pieces = trims_parse(pack);
    ASSERT_TRUE(pieces) << pieces.error();
    ASSERT_EQ(pieces->size(), 153u);
    EXPECT_EQ(pieces->front().name, "lroc_s64a");
    EXPECT_EQ(pieces->back().name, "utor_s64d");
    pack.pop_back();
    EXPECT_EQ(trims_parse(pack).error(), "file ends early");
    // The pack is still one byte short here, but this byte belongs to the first piece, so its
    // fault is met and named before the early end.
    pack[8 + 12] = 5;
    EXPECT_EQ(trims_parse(pack).error(), "lroc_s64a: bad header");
}

TEST(Trims, TheHashChoosesAmongThoseThatFit) {
    using enum TrimKind;
    const auto name = [](TrimKind kind, TrimMaterial material, TrimShape shape, float size,
                         uint32_t hash) {
        return trims_pick(kind, material, shape, size, hash).name;
    };
    EXPECT_EQ(name(lip, TrimMaterial::rock, TrimShape::strip, 64, 5), "lroc_s64b");
    EXPECT_EQ(name(lip, TrimMaterial::rock, TrimShape::outer, 64, 0), "lroc_outera");
    EXPECT_EQ(name(post, TrimMaterial::steel, TrimShape::post, 32, 4), "pste_p32b");
}
