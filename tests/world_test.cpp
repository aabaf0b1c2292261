/*
 * Puts questions to the level's queries on maps small enough to work out the answers by hand:
 * sight, rays, room for bodies, liquids, the camera, storms, hanging loads and fallen slabs. Cells
 * are 64 wide; in these maps the plain floor is at 0 and a digit raises it by 24 a step. Levels
 * that get doors, lifts or cell sets by hand go through level_finish before they are asked. Two
 * tests guard the cost instead: the links must not change an answer, and the queries must not
 * allocate.
 */
#include "levels/world.h"

#include <gtest/gtest.h>

#include "allocations.h"
#include "base/random.h"
#include "levels/levels_parse.h"
#include "small_level.h"
#include "world_queries.h"

namespace {

Vec3 eye_at(std::string_view map, char letter) {
    const Vec2 spot = map_spot(map, letter);
    return at_height(spot, 45);
}

}  // namespace

TEST(World, LinesMeetWhatStandsInTheWay) {
    struct Case {
        const char* map;
        bool sight;
        bool clear;
    };
    // The shut door is what tells the two questions apart: sight passes it, a clear line does not.
    // In the last row the wall stands behind b, and what lies beyond the end of the line does not
    // count.
    const Case cases[] = {
        {"a.b", true,  true },
        {"a#b", false, false},
        {"a+b", true,  false},
        {"a1b", true,  true },
        {"a2b", false, false}, // 48 high, the eyes at 45
        {"ab#", true,  true },
    };
    for (const auto& [map, sight, clear] : cases) {
        const Level level = level_from_map(map);
        const Vec3 a = eye_at(map, 'a');
        const Vec3 b = eye_at(map, 'b');
        EXPECT_EQ(world_line_of_sight(level, a, b), sight) << map;
        EXPECT_EQ(world_line_clear(level, a, b), clear) << map;
    }
}

TEST(World, DoorsOpenFromTheirMiddle) {
    Level level = level_from_map("...../.+++./.....");
    level.doors = {
        {.cells = {{1, 1}, {2, 1}}, .openness = 0.5f}
    };
    level_finish(level);
    // The two cells reach from x 64 to 192, so the middle is 128. Half open, the gap is 64 wide
    // and ends 32 from the middle. The leaves are thin: 9 beside their line there is room again.
    EXPECT_FALSE(world_point_blocked(level, {128 + 31, 96}));
    EXPECT_TRUE(world_point_blocked(level, {128 + 32, 96}));
    EXPECT_FALSE(world_point_blocked(level, {128 + 32, 96 + 9})) << "beside the leaves";
    // The same door, still half open, now blocks even in the middle of its gap.
    level.doors[0].secret = true;
    EXPECT_TRUE(world_point_blocked(level, {128, 96 + 9})) << "a secret door fills its cell";
}

TEST(World, RaysTellWhatTheyMetAndFromWhere) {
    Level level = level_from_map("#####/#..2#/#.+.#/#####");
    const Vec3 start{96, 45, 96};
    struct Case {
        Vec3 from;
        Vec3 direction;
        float distance;
        Vec3 normal;
    };
    // The distances fit samples 4 apart. The high floor begins at 192, which is 96 away, and the
    // ray reports 92, the sample before. Floor and ceiling report the sample that has passed them:
    // the floor is 45 below and gives 48, the ceiling 115 above and gives 116.
    const Case cases[] = {
        {start,          {-1, 0, 0}, 32,  {1, 0, 0} }, // the last sample before the wall
        {start,          {1, 0, 0},  92,  {-1, 0, 0}}, // the side of the high floor
        {start,          {0, -1, 0}, 48,  {0, 1, 0} }, // the floor, no step back
        {start,          {0, 1, 0},  116, {0, -1, 0}},
        {{96, 45, 160},  {1, 0, 0},  52,  {-1, 0, 0}}, // the leaves stand in the cell's middle
        {{160, 45, 110}, {0, 0, -1}, 10,  {0, 0, 1} }, // nothing within 10
    };
    for (const auto& [from, direction, distance, normal] : cases) {
        // A ray that meets nothing returns the full length and a normal that merely faces back.
        // Only a distance below the limit means a hit.
        const float most = distance == 10 ? 10.0f : 500.0f;
        const RayHit hit = world_ray_march(level, from, direction, most);
        EXPECT_EQ(hit.distance, distance);
        EXPECT_EQ(hit.normal, normal);
    }
}

TEST(World, OutdoorsShotsPassOverRocksAndRoofs) {
    Level level = level_from_map("..#.....");  // a rock, and a shed in the sixth cell
    level.outdoor = true;
    // Outdoors the rock's 200 is the height of its top, and the 100 is a roof with room beneath
    // it. Above 560 is open sky, where shots fly on.
    level.ceil = {560, 560, 200, 560, 560, 100, 560, 560};
    struct Case {
        const char* name;
        Vec3 from;
        Vec3 to;
        Vec3 normal;  // of what stops it
    };
    const Vec3 ground{32, 45, 32};
    const Case cases[] = {
        {"into the sky",         ground,         {32, 900, 32},   {}        },
        {"against the rock",     ground,         {480, 100, 32},  {-1, 0, 0}},
        {"over the rock",        ground,         {200, 420, 32},  {}        },
        {"down onto the rock",   {32, 300, 32},  {180, 150, 32},  {0, 1, 0} },
        {"over both",            {32, 250, 32},  {480, 210, 32},  {}        },
        {"down onto the shed",   {352, 300, 32}, {352, 40, 32},   {0, 1, 0} },
        {"up inside the shed",   {352, 45, 32},  {352, 300, 32},  {0, -1, 0}},
        {"beyond the last wall", ground,         {-200, 900, 32}, {}        },
    };
    // For example, the shot over the rock climbs 375 in 168, so at the rock's near edge, 96 along,
    // it is about 259 high and clears the 200.
    for (const auto& [name, from, to, normal] : cases) {
        const float distance = length(to - from);
        const RayHit hit = world_ray_march(level, from, (to - from) * (1 / distance), distance);
        const bool meets = hit.distance < distance;
        // The normal means nothing on a miss, so it is replaced by zero, which the table uses for
        // nothing met.
        EXPECT_EQ(meets ? hit.normal : Vec3{}, normal) << name;
        EXPECT_EQ(world_line_clear(level, from, to), !meets) << name;
    }
}

TEST(World, BodiesNeedRoomAroundThem) {
    Level level = level_from_map("#####/#..1#/#.+2#/#####");
    struct Case {
        float x, z, y;
        bool fits;
    };
    // The body has a radius of 14: at x = 77 the wall at 64 is only 13 away. It is 50 high, so 110
    // is the highest it can stand under a ceiling of 160. Places that are no number or far outside
    // must be refused, not looked up.
    const Case cases[] = {
        {84,  96,    0,   true }, // 20 from the wall
        {77,  96,    0,   false},
        {224, 96,    0,   true }, // a step of 24
        {224, 160,   0,   false}, // one of 48
        {160, 160,   0,   false}, // a shut door
        {96,  96,    110, true }, // just 50 below the ceiling
        {96,  96,    111, false},
        {NAN, 96,    0,   false},
        {96,  1e30f, 0,   false},
    };
    for (const auto& [x, z, y, fits] : cases)
        EXPECT_EQ(world_circle_fits(level, {x, z}, 14, y, false), fits)
            << x << " " << z << " " << y;
    EXPECT_TRUE(world_circle_fits(level, {160, 160}, 14, 0, true)) << "through the door";

    level.props = {
        {.pos = Vec2(96, 96), .radius = 20, .height = 40}
    };
    // 33 from the middle of the prop, less than the radii 20 + 14 = 34, so the two overlap and
    // only the prop's height decides.
    EXPECT_FALSE(world_circle_fits(level, {129, 96}, 14, 0, false));
    level.props[0].height = 24.5f;
    EXPECT_TRUE(world_circle_fits(level, {129, 96}, 14, 0, false)) << "low enough to step over";
}

// The links of the cells are there for speed alone.
TEST(World, LinksChangeNoAnswer) {
    Level linked = level_from_map("......../..++..../......../....2.../........");
    // Two lifts share a cell. The first stands at 50, halfway to 100, the second at 10, so the
    // answer tells which one was taken.
    linked.lifts = {
        {.cx = 5, .cz = 3, .from = 0, .to = 100,      .t = 0.5f},
        {.cx = 5,       .cz = 3,        .from = 10,    .to = 10},
    };
    const std::vector<Cell> heap{
        {1, 3},
        {2, 3}
    };
    // Cell 2, 3 lies in both heaps. The first is gone, but the second still blocks it, so a link
    // to the first heap alone would give a wrong answer.
    linked.cell_sets = {
        {.cells = heap, .state = 1, .kind = CellSetKind::rubble}, // blown away
        {.cells = {{2, 3}},             .kind = CellSetKind::rubble      },
    };
    level_finish(linked);
    // Copied after level_finish, so that the two levels differ in their links and nothing else.
    Level plain = linked;
    plain.links.clear();

    // A fixed start gives the same points on every run. The braces below matter too, as they
    // evaluate the draws from left to right.
    uint32_t draws = 7;
    const auto draw = [&] {
        return Vec3{random_unit(draws) * 600 - 40, random_unit(draws) * 170,
                    random_unit(draws) * 400 - 40};
    };
    int hits = 0;
    for (int i = 0; i < 3000; ++i) {
        const Vec3 a = draw();
        const Vec3 b = draw();
        const Vec3 way = (b - a) * (1 / length(b - a));
        const RayHit hit = world_ray_march(linked, a, way, 400);
        hits += hit.distance < 400;
        ASSERT_EQ(hit.distance, world_ray_march(plain, a, way, 400).distance);
        ASSERT_EQ(world_line_clear(linked, a, b), world_line_clear(plain, a, b));
        ASSERT_EQ(world_circle_fits(linked, ground(a), 20, a.y, false),
                  world_circle_fits(plain, ground(a), 20, a.y, false));
    }
    // Answers that agree prove little if the rays meet nothing, so over a third must hit.
    EXPECT_GT(hits, 1000);
    EXPECT_EQ(level_floor_at(linked, {5 * 64 + 1, 3 * 64 + 1}), 50) << "the first lift counts";
    EXPECT_FALSE(world_rubble_blocks(linked, {96, 20, 224}));
    EXPECT_TRUE(world_rubble_blocks(linked, {160, 20, 224}));
}

TEST(World, PoolsSinkWhileTheyDrain) {
    Level level = level_from_map("~.");
    EXPECT_EQ(world_liquid_at(level, {96, 32}).kind, LiquidKind::none);
    EXPECT_EQ(world_liquid_at(level, {32, 32}).surface, -56);
    level.pools = {
        {.top = 0, .bottom = -90, .drained = 0.5f}
    };
    // Pools are numbered from 1 here: the 1 means pools[0], the only one.
    level.pool_of = {1};
    EXPECT_EQ(world_liquid_at(level, {32, 32}).surface, -50);
    EXPECT_EQ(world_liquid_at(level, {32, 32}).kind, LiquidKind::acid);
}

TEST(World, CamerasStayInFrontOfWalls) {
    const Level level = level_from_map("#.....");
    const Vec3 body{160, 0, 32};
    // A free place is returned as asked. In the second case the last free sample is 96 away, and
    // the camera stays another 14 in front of it: 82. Its height is kept.
    EXPECT_EQ(world_follow_camera(level, body, {260, 40, 32}), (Vec3(260, 40, 32)));
    // The wall begins 96 away; its first sample is at 100.
    EXPECT_EQ(world_follow_camera(level, body, {40, 40, 32}), (Vec3(160 - 82, 40, 32)));
}

TEST(World, StormsReachTheOpenSkyBehindTheirFront) {
    Level level = level_from_map("..");
    level.outdoor = true;
    level.storm = Storm{.heading = 0, .front = 11};  // the line is at 0
    level.ceil = {600, 519};
    // Asks the storm alone, which knows nothing of roofs. The level's own question further down
    // also looks at the ceiling: 600 is open sky, 519 already shelters.
    const auto at = [&](float x) { return storm_exposure_at(*level.storm, {x, 0}); };
    EXPECT_EQ(at(41).exposure, 0);
    EXPECT_FLOAT_EQ(at(-300).exposure, 0.6f);
    EXPECT_EQ(at(-2100).band, 0);
    // Moves the storm 400 along its way, so that both cells now lie behind the front and only the
    // roof makes the difference.
    level.storm->centre.x = 400;
    EXPECT_GT(world_storm_exposure_at(level, {32, 32}).exposure, 0.5f);
    EXPECT_EQ(world_storm_exposure_at(level, {96, 32}).exposure, 0) << "a roof";
}

TEST(World, LoadsHangOnWhatIsLeftOfTheirSupports) {
    DropLoad load{.dir = Vec2(1), .pos = Vec3(0, 400), .supports = 3, .broken = 0b010};
    // Bit 1 is set in broken, so supports 0 and 2 are left. A point keeps the number of its
    // support, which is why the second one says 2 and not 1.
    const auto points = drop_load_support_points(load, 0);
    ASSERT_EQ(points.size(), 2u);
    EXPECT_EQ(points[1].support, 2u);
    load.broken = 0;
    EXPECT_FLOAT_EQ(crane_hoist_pose(load, 2, 5).end.y, 204);
    // On the ground the pose follows the floor the load lies on, not the place where it hung, and
    // no support holds it any more.
    load.state = LoadState::down;
    load.floor = 8;
    EXPECT_FLOAT_EQ(crane_hoist_pose(load, 0, 0).end.y, 8 + 62);
    EXPECT_TRUE(drop_load_support_points(load, 0).empty());
}

TEST(World, SlabsFallTheWayTheirCellsLie) {
    CellSet slab{
        .cells = {{3, 2}, {2, 2}},
          .kind = CellSetKind::slab
    };
    slab.state = 10;  // it has come to rest
    const auto pose = slab_pose(slab);
    ASSERT_TRUE(pose);
    // The way from the first cell to the second is the way it falls: from x 3 to x 2 is -1. The
    // hinge is the first cell's edge on the other side, x = 4 cells, in the middle of its row, z =
    // 2.5 cells.
    EXPECT_EQ(pose->ahead, Vec3(-1, 0, 0));
    EXPECT_EQ(pose->hinge, Vec3(4 * CELL_SIZE, 0, 2.5f * CELL_SIZE));
    slab.cells.pop_back();
    EXPECT_FALSE(slab_pose(slab)) << "one cell lies no way";
}

TEST(World, QueriesAskForNoMemory) {
    const Level level = level_from_map("#######/#.+.1~#/#.#..2#/#######");
    // Made before the counting starts, since the level and the lines may take memory themselves.
    // The map has walls, a door, raised floors and acid, so that the queries run through these
    // cases too.
    const auto lines = world_lines(level, 500);
    for (const WorldQuery& query : world_queries()) {
        // Read anew for each query, so that a failure names the one that allocated.
        const size_t before = allocations_counted();
        for (const auto& [from, to] : lines) query.ask(level, from, to);
        EXPECT_EQ(allocations_counted(), before) << query.name;
    }
}
