/*
 * Builds small levels from text maps, turns them into vertices and checks the shape: no open
 * edges, enough room for cells that move, walls of the right height and texture. Some tests mesh
 * single cells with scene_mesh_cell, others the whole level with scene_build_world_mesh, whose
 * cell ranges say where a cell's vertices lie. The last test takes sectors of the campaign instead
 * and compares two scenes made at different times.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <utility>

#include "game/drains.h"
#include "game/hazards.h"
#include "game/sectors.h"
#include "levels/levels_parse.h"
#include "mesh_edges.h"
#include "render_scene/sector_scene.h"
#include "scene/scene_walls.h"
#include "small_level.h"

namespace {

// The plain faces of all cells, which leave no room for trims.
std::vector<WorldVertex> faces_of(const Level& level) {
    std::vector<WorldVertex> vertices;
    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x)
            scene_mesh_cell(level, LEVEL_LAYER_BASES, {}, x, z, vertices);
    return vertices;
}

// Steps, a low passage, a block in the middle, and a lift beside them.
Level room_with_a_lift() {
    Level level = level_from_map("########/#..11..#/#..#...#/#.3.22.#/########");
    // Row 1, column 2 of a map 8 wide: the low passage.
    level.ceil[1 * 8 + 2] = 90;
    level.lifts.push_back({.cx = 5, .cz = 2, .from = -60, .to = 170});
    level_finish(level);
    return level;
}

}  // namespace

TEST(WorldMesh, IsClosedWhereverTheLiftStands) {
    Level level = room_with_a_lift();
    for (const uint8_t style : {0, 7}) {
        std::ranges::fill(level.style, style);
        // The lift runs from -60 to 170, so 0.3 puts it at 9 and 0.77 at about 117, between the
        // heights of the floors around it. With style 7 points are also shifted, and neighbours
        // have to shift a shared corner alike or a gap opens.
        for (const float t : {0.0f, 0.3f, 0.77f}) {
            level.lifts[0].t = t;
            const auto open = mesh_open_edges(faces_of(level));
            EXPECT_TRUE(open.empty()) << int(style) << " " << t << " " << open.size();
        }
    }
}

// The picture stands still while a cell beside a lift is too large for its place.
TEST(WorldMesh, ACellBesideALiftAlwaysFitsItsPlace) {
    Level level = room_with_a_lift();
    const WorldMesh mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
    for (int stop = 0; stop <= 100; ++stop) {
        level.lifts[0].t = float(stop) / 100;
        // The last entry of cells is left out. The others go row by row: cell 21 is x 5, z 2, the
        // lift itself.
        for (size_t cell = 0; cell + 1 < mesh.cells.size(); ++cell) {
            std::vector<WorldVertex> vertices;
            scene_mesh_cell(level, LEVEL_LAYER_BASES, mesh.trims, int(cell % level.width),
                            int(cell / level.width), vertices);
            // A cell's faces own the vertices from first up to lips. The places are given out
            // once, with the lift where it stood then, so they have to be large enough for the
            // worst stop.
            ASSERT_LE(vertices.size(), mesh.cells[cell].lips - mesh.cells[cell].first) << cell;
        }
    }
}

// A furnace: its ceiling lies lower than the floor beside it, whose lip is out of sight.
TEST(WorldMesh, ANicheIsWalledUpToItsCeiling) {
    Level level = level_from_map("#####/#...#/#...#/#...#/#####");
    for (size_t i = 0; i < level.floor.size(); ++i) level.floor[i] = 100;
    constexpr size_t NICHE = 2 * 5 + 2;
    // The niche reaches from 0 to 80 while the floor around it is at 100. Its walls have to end at
    // 80, not at the neighbours' floor.
    level.floor[NICHE] = 0;
    level.ceil[NICHE] = 80;
    const WorldMesh mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
    std::map<std::pair<float, float>, float> highest;  // by corner of the cell
    for (uint32_t i = mesh.cells[NICHE].first; i < mesh.cells[NICHE].lips; ++i) {
        const Vec3 p = mesh.vertices[i].p;
        const bool is_upright = world_side_normal(mesh.vertices[i].bits).y == 0;
        // Only upright faces count, as floor and ceiling have normals with a y. A corner met for
        // the first time starts at 0, the niche's floor.
        if (is_upright) highest[{p.x, p.z}] = std::max(highest[{p.x, p.z}], p.y);
    }
    // Without this the loop below would pass on a niche that has no walls at all.
    EXPECT_GE(highest.size(), 4u);
    for (const auto& [corner, height] : highest)
        EXPECT_EQ(height, 80) << corner.first << " " << corner.second;
}

TEST(WorldMesh, WallsShowHeadMiddlesAndFootOfTheirTexture) {
    const auto bands = [](float top) {
        std::vector<std::array<float, 3>> out;
        for (const WallBand& band : scene_split_wall_span(0, top))
            out.push_back({band.top, band.bottom, band.v});
        return out;
    };
    using Bands = std::vector<std::array<float, 3>>;
    EXPECT_EQ(bands(128), (Bands{
                              {128, 0, 0}
    }));
    // One more than the texture's 128 splits the wall: a head of 32 from v 0, a foot of 40 from v
    // 88, and middles of up to 56 from v 32 between them. Here 129 - 32 - 40 = 57 is left, so a
    // second middle of 1 follows the first.
    EXPECT_EQ(bands(129), (Bands{
                              {129, 97, 0 },
                              {97,  41, 32},
                              {41,  40, 32},
                              {40,  0,  88}
    }));
}

TEST(WorldMesh, RockIsBrokenAwayFromFloorAndCeiling) {
    Level level = level_from_map("####/#..#/#..#/####");
    std::ranges::fill(level.style, 7);
    // On the back wall, where cells 1, 1 and 2, 1 meet, and halfway up to the ceiling at 160. Both
    // cells touch the point, so both have a say in whether it moves.
    const Vec3 wall{128, 80, 64};
    EXPECT_NE(world_rough_point(level, wall), wall);
    EXPECT_LT(length(world_rough_point(level, wall) - wall), 12);
    EXPECT_EQ(world_rough_point(level, {128, 160, 64}), (Vec3{128, 160, 64}));
    level.style[1 * 4 + 1] = 0;  // plain ground beside it holds it straight
    EXPECT_EQ(world_rough_point(level, wall), wall);
}

TEST(WorldMesh, UnderTheSkyRoofsAndBlocksAreSeenFromAbove) {
    Level level = level_from_map(".../.#./...");
    level.outdoor = true;
    std::ranges::fill(level.ceil, 520);
    // For a solid cell outdoors the ceiling is the height of its top.
    level.ceil[4] = 100;
    std::vector<WorldVertex> block, ground;
    scene_mesh_cell(level, LEVEL_LAYER_BASES, {}, 1, 1, block);
    scene_mesh_cell(level, LEVEL_LAYER_BASES, {}, 1, 0, ground);
    // Just the top, as four squares of two triangles. The block's sides are made by the cells
    // beside it.
    ASSERT_EQ(block.size(), 4 * 6u);
    for (const WorldVertex& vertex : block) EXPECT_EQ(vertex.p.y, 100);
    // The floor, the block's side, and the three bands of the grid's end.
    EXPECT_EQ(scene_cell_boxes(ground, std::vector<CellMeshRange>{{0}, {12}})[0].high.y, 100);
}

// Else whoever comes late sees bridges twice, and after a restart where there are none.
TEST(WorldMesh, IsTheSameAfterBridgesLoadsAndAcidHaveMoved) {
    for (const uint32_t sector : {1, 7}) {
        Game game = game_new(0);
        sector_enter(game, level_build(sector), false);
        // The late scene first sees the sector after everything has moved, as it would for someone
        // who joins then.
        SectorScene early, late;
        sector_scene_follow(early, game);
        // Sets the end state first; the next call carries it over to the heights of the cells.
        for (CellSet& set : game.level.cell_sets) set.state = cell_set_length(set);
        cell_sets_apply_heights(game);
        for (DropLoad& load : game.level.loads) load.state = LoadState::down;
        drop_loads_land(game);
        for (size_t i = 0; i < game.level.pools.size(); ++i) {
            game.level.pools[i].drained = 1;
            pool_mark_flooded_cells(game, i);
        }
        sector_scene_follow(late, game);
        EXPECT_TRUE(std::ranges::equal(early.mesh.vertices, late.mesh.vertices, {}, &WorldVertex::p,
                                       &WorldVertex::p))
            << sector;
    }
}
