/*
 * Checks what level_finish derives from a level's raw lists: obstacles from the kits, and wardens
 * for doors and lamps from positions. The tests fill a level by hand or from a small map, finish
 * it, and then look at the posts or send rays and circles through them. The order matters, because
 * a kit added later has no obstacles until the level is finished again. Cells are 64 units wide
 * throughout.
 */
#include <gtest/gtest.h>

#include "levels/levels_kits.h"
#include "levels/levels_parse.h"
#include "small_level.h"

TEST(Kits, StandAsPostsInTheirCells) {
    Level level;
    level.width = level.height = 3;
    level.kits.push_back({.name = "kit_column", .pos = Vec3(64, 0, 96), .yaw = 1, .scale = 1});
    level.kits.push_back({.name = "kit_of_nobody", .pos = Vec3(64, 0, 96)});
    ASSERT_TRUE(level_finish(level));
    ASSERT_FALSE(level.obstacles.empty());
    for (const KitObstacle& post : level.obstacles) {
        // Distances are taken from the kit's own place, so posts may be spread and turned around
        // it but not stray.
        EXPECT_LT(std::hypot(post.pos.x - 64, post.pos.z - 96), 40);
        EXPECT_LE(post.bottom, post.top);
    }
    // It stands on the border between the first and the second cell of the middle row.
    const std::pair<size_t, bool> cells[] = {
        {0, false},
        {3, true },
        {4, true },
        {5, false}
    };
    for (const auto& [cell, touched] : cells)
        EXPECT_EQ(!level.obstacle_cells[cell].empty(), touched) << cell;
}

TEST(Kits, OneWalksUnderTheEyeOfAPost) {
    Level level = level_from_map("...../...../.....");
    const Vec2 foot = cell_centre({1, 1});
    level.kits.push_back({.name = "kit_eye", .pos = at_height(foot, 0), .scale = 1});
    ASSERT_TRUE(level_finish(level));
    ASSERT_FALSE(level.obstacles.empty());
    for (const KitObstacle& post : level.obstacles) EXPECT_LE(post.top, 178);
    // The height limit above must not be met by dropping the foot: a circle of radius 14 on the
    // ground still finds no room.
    EXPECT_FALSE(world_circle_fits(level, foot, 14, 0, false)) << "the post itself";
}

// At the middle of a post as it is drawn, beside it, and through the whole.
TEST(Kits, ShotsPassWhereNothingIsDrawn) {
    struct Case {
        const char* kit;
        Vec2 at;  // from the kit's middle, along it and in height
        bool stops;
        bool stops_bodies;
    };
    // A rail lets shots through beside its drawn parts but still keeps bodies out. The frame is
    // open in the middle at height 45, while at 128 its top stops a shot and a body walks beneath.
    const Case cases[] = {
        {"kit_rail",  {10, 28}, false, true },
        {"kit_rail",  {29, 20}, false, true },
        {"kit_frame", {56, 45}, true,  true },
        {"kit_frame", {72, 45}, false, false},
        {"kit_frame", {0, 45},  false, false},
        {"kit_frame", {0, 128}, true,  false},
    };
    for (const auto& [kit, at, stops, stops_bodies] : cases) {
        Level level = level_from_map("...../...../...../.....");
        level.kits.push_back({
            .name = kit, .pos = {160, 0, 128},
                 .scale = 1
        });
        ASSERT_TRUE(level_finish(level));
        const Vec3 from{160 + at.x, at.z, 40}, ahead{0, 0, 1};
        // The ray starts at z 40 and passes the kit's middle at 128 after 88 units. A result of
        // the full 150 means that nothing was hit.
        EXPECT_EQ(world_ray_march(level, from, ahead, 150).distance < 150, stops) << kit << at.x;
        EXPECT_EQ(world_circle_fits(level, {from.x, 128}, 4, 0, false), !stops_bodies)
            << kit << at.x;
    }
}

TEST(Kits, ASlopeCoversTheGroundBelowIt) {
    // Along this face the height equals x, rising from 0 to 30 while x does the same.
    const auto rig = rig_read("part a - 0 0 0\nv 0 0 0\nv 0 0 9\nv 30 30 0\nf 0 1 2 FF8000");
    ASSERT_TRUE(rig);
    const std::vector<KitColumn> columns = kit_columns(*rig);
    ASSERT_EQ(columns.size(), 4);  // the tip begins a square of its own
    // Squares are 10 wide, so the second reaches from 10 to 20 with its middle at 15. Its column
    // starts at the slope's height there, not at the ground.
    EXPECT_EQ(columns[1].pos.x, 15);
    EXPECT_GE(columns[1].low, 10);
    EXPECT_LT(columns[1].high, 20);
}

TEST(Wardens, AreFoundWhereTheDoorSaysTheyStand) {
    Level level;
    level.things = {
        {96,  96,   SpawnKind::health},
        {608, 1440, SpawnKind::grey  },
        {96,  32,   SpawnKind::brute }
    };
    level.titans.push_back({.pos = Vec2(4512, 736)});
    level.doors.resize(2);
    level.doors[1].cells = {
        {21, 47}
    };
    level.lamps = {
        {.pos = Vec3(600, 0, 1400), .dark = true},
        {.pos = Vec3(90,          0, 32), .dark = true},
        {    }
    };
    level.doors[0].guards.points = {
        {608,  1440},
        {4512, 736 }
    };
    level.doors[1].guards.points = {
        {96, 32}
    };
    ASSERT_TRUE(level_finish(level));
    // A machine is named by its index in things, here 1 for the grey, while the first titan gets
    // 232. One list can so hold both.
    EXPECT_EQ(level.doors[0].wardens, (std::vector<uint8_t>{1, 232}));
    EXPECT_EQ(level.doors[1].wardens, std::vector<uint8_t>{2});
    // A dark lamp belongs to the door whose warden is near it: this one is 8 and 40 units from the
    // grey. The lamp that is not dark keeps 255, no door.
    EXPECT_EQ(level.lamps[0].warden_door, 0);
    EXPECT_EQ(level.lamps[1].warden_door, 1);
    EXPECT_EQ(level.lamps[2].warden_door, 255);

    // Something does stand at 96, 96, but it is health and no machine, so the door cannot be
    // guarded by it. The fault gives the place in cells, 96 / 64 = 1.5, and passes on the line
    // stored with the guards.
    level.doors[1].guards = {.points = {{96, 96}}, .line = 36};
    const LevelFault fault = level_finish(level).error();
    EXPECT_EQ(fault.text, "no machine at 1.5,1.5 to guard the door at (21, 47)");
    EXPECT_EQ(fault.line, 36);
    for (Door& door : level.doors) door.guards = {};
    EXPECT_EQ(level_finish(level).error().text, "a dark lamp in a level without wardens");
}
