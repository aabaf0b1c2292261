/*
 * Checks the radar and its map: the way to the next goal, the machines and hits that it remembers,
 * the arrow and distance at its edge, its colours and its legend. Levels come from level_build
 * through sector_enter or from small text maps, in which '/' ends a row. map_goal_route leaves its
 * route, contacts and hits in the MapRadarState that it is given. Hits come from what has changed
 * since the call before, so those tests call it once before any harm is done. The drawing tests
 * let hud_draw_radar paint a Canvas and look for colours in its pixels, which lie row by row.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>

#include "game/hides.h"
#include "game/sectors.h"
#include "game/shots.h"
#include "gfx/gfx_goal.h"
#include "gfx/gfx_route.h"
#include "hud/map.h"
#include "hud/map_sheet.h"
#include "levels/world.h"
#include "small_game.h"

TEST(Map, TheWayToTheGoalCanBeWalked) {
    Game game = game_new(0);
    int ways = 0;
    for (uint32_t sector = 0; sector <= 10; ++sector) {
        sector_enter(game, level_build(sector), false);
        MapRadarState radar;
        const auto goal = map_goal_route(radar, game);
        // Starts at 1 because each check looks back at the cell before.
        for (size_t i = 1; i < radar.route.size(); ++i) {
            const auto [x, z] = radar.route[i];
            EXPECT_TRUE(map_cell_is_walkable(game.level, {x, z})) << sector;
            // A step may go one cell along x, along z or along both. Diagonal steps pass, and a
            // leap over a cell fails.
            EXPECT_LE(std::abs(x - radar.route[i - 1].x), 1) << sector;
            EXPECT_LE(std::abs(z - radar.route[i - 1].z), 1) << sector;
        }
        if (radar.route.empty()) continue;  // some goals have a lock before them
        // An empty route has been skipped above, so there is a goal to read here.
        const Cell end = world_cell_at(goal->pos);
        const auto [x, z] = radar.route.back();  // some ways end on a brink
        ways += std::abs(x - end.x) <= 1 && std::abs(z - end.z) <= 1;
    }
    // Locks and brinks may spoil some of the 11 ways, but five must end in the goal's cell or
    // beside it. Without this the test would also pass if no route were ever found.
    EXPECT_GE(ways, 5);
}

// What opens the way comes before the boss behind it.
TEST(Map, TheGoalIsTheNextThingToDo) {
    Game game = game_new(0);
    // Each question gets a fresh radar, so nothing remembered from the last one sways the answer.
    // Without a goal the text is that of a default MapGoal.
    const auto goal = [&] {
        MapRadarState radar;
        return map_goal_route(radar, game).value_or(MapGoal{}).text;
    };
    sector_enter(game, level_build(10), false);
    EXPECT_TRUE(goal().starts_with("BEACON (")) << goal();
    game.boss_down = true;
    EXPECT_EQ(goal(), "") << "the ending comes by itself";
    // boss_down is still true from the sector before. GREAT OVERLORD can be the goal further down
    // only if sector_enter takes that back.
    sector_enter(game, level_build(6), false);
    EXPECT_TRUE(goal().starts_with("FUSE (")) << goal();
    game.fuses = FUSES_NEEDED;
    EXPECT_EQ(goal(), "WARDEN: ARMOURED SIEGE WALKER");
    // Opening the wardens' doors stands for beating them. While one is locked its warden is the
    // goal, and after that the boss is.
    for (Door& door : game.level.doors)
        if (!door.wardens.empty()) door.locked = false;
    EXPECT_EQ(goal(), "GREAT OVERLORD");
    game.boss_down = true;
    EXPECT_EQ(goal(), "EXIT PORTAL");
}

TEST(Map, RoutesGoRoundWhatNobodyCanWalkOn) {
    // The cells are counted with both ends, so "a   b" has five. Going round a pool or ledge costs
    // nothing extra where the next row is free: diagonal steps lead out and back, and columns 0 to
    // 4 still take five cells. Where the pool fills the only row, the way stops before it, at
    // column 2, after three cells.
    const struct {
        const char* what;
        std::string_view map;
        size_t cells;
    } cases[] = {
        {"straight",                  "a   b",       5},
        {"round a pool",              "a ~ b/     ", 5},
        {"round a ledge",             "a 4 b/     ", 5},
        {"not between two corners",   "a#/#b",       0},
        {"up to the brink",           "a  ~ b",      3},
        {"up, where no way is lower", "a 4b",        4},
        {"beside a goal in the wall", "a   #",       4},
        {"already there",             "a",           1},
    };
    for (const auto& [what, map, cells] : cases) {
        const Level level = level_from_map(map);
        // The way leads to b if there is one, else to the wall, else to its own start. A wall
        // cannot be entered, so "a   #" ends at column 3, after four cells.
        const char end = map.find('b') != std::string_view::npos   ? 'b'
                         : map.find('#') != std::string_view::npos ? '#'
                                                                   : 'a';
        const auto route = map_route_find(level, world_cell_at(map_spot(map, 'a')),
                                          world_cell_at(map_spot(map, end)));
        EXPECT_EQ(route.size(), cells) << what;
    }
}

// Column 1 is liquid in all three rows, so b cannot be reached yet. The slab will lie at x 1 and z
// 2. The way must therefore end in the third row, where the crossing will be, and not at the brink
// opposite b in the first.
TEST(Map, WaysEndWhereABridgeOrSlabWillLie) {
    const std::string_view map = "a~ b/ ~  / ~  ";
    Level level = level_from_map(map);
    level.cell_sets.push_back({.cells = {{1, 2}}, .kind = CellSetKind::slab});
    const auto route = map_route_find(level, {0, 0}, world_cell_at(map_spot(map, 'b')));
    ASSERT_FALSE(route.empty());
    EXPECT_EQ(route.back().z, 2);
}

TEST(Map, TheWayKeepsACellFromWhatKills) {
    // Both ways take seven cells. Where a row is free above, the way moves aside with its first
    // step and comes back with its last, which keeps a cell between it and the pool at no extra
    // length. Without that row it must run right beside the pool instead of giving up.
    const struct {
        const char* what;
        std::string_view map;
        std::vector<int> rows;  // of the way
    } cases[] = {
        {"with room", "       /a     b/  ~~~  ", {1, 0, 0, 0, 0, 0, 1}},
        {"without",   "a     b/  ~~~  ",         {0, 0, 0, 0, 0, 0, 0}},
    };
    for (const auto& [what, map, rows] : cases) {
        std::vector<int> walked;
        for (const RouteCell cell :
             map_route_find(level_from_map(map), world_cell_at(map_spot(map, 'a')),
                            world_cell_at(map_spot(map, 'b'))))
            walked.push_back(cell.z);
        EXPECT_EQ(walked, rows) << what;
    }
}

TEST(Map, DistancesLeaveTheMarkOfNorthFree) {
    const Game game = game_from_map("M");
    const Vec2 marine = ground(game.players[0].pos);
    for (const float right : {-2000.0f, -1200.0f, 1200.0f, 2000.0f}) {
        // The goals lie far towards negative z and less far to either side, so that the way to
        // them leaves the radar near its top, on the left and on the right of the mark.
        const MapGoal goal{
            .pos = marine + Vec2{right, -4000}
        };
        Canvas page = canvas_new(320, 200);
        hud_draw_radar(page, view_new(), game, &goal);
        // These 3 by 5 pixels lie around column 283, the middle of the radar. A single one in the
        // goal's colour means that the distance has been written over the mark.
        for (size_t y = 7; y < 12; ++y)
            for (size_t x = 282; x < 285; ++x)
                EXPECT_NE(page.pixels[y * 320 + x], GOAL_COLOUR) << right;
    }
}

// A guest's marine stands wherever its host says.
TEST(Map, WhoStandsOutsideTheSectorHasNoWay) {
    Game game = game_new(0);
    sector_enter(game, level_build(6), false);
    // One place lies before the first cell and the other far beyond the last. The goal is still
    // named there, but no cell exists to start a route from.
    for (const float x : {-500.0f, 9e5f}) {
        game.players[0].pos.x = x;
        MapRadarState radar;
        EXPECT_TRUE(map_goal_route(radar, game));
        EXPECT_TRUE(radar.route.empty());
    }
}

// A machine is shown while it is seen and a little longer; whoever is hit learns from where.
TEST(Map, RadarRemembersMachinesAndHits) {
    Game game = game_from_map("#######/#M   g#/#######");
    game.machines[0].awake = true;
    MapRadarState radar;
    // The radar lives on from call to call and the clock is moved by hand, so the seconds below
    // are the age of what it remembers.
    const auto step = [&](float seconds) {
        game.clock += seconds;
        map_goal_route(radar, game);
    };
    step(0);
    ASSERT_EQ(radar.contacts.size(), 1u);
    // A hit is noticed by the drop in health between two calls. The call at step(0) gave the radar
    // the health to compare with.
    game.players[0].health -= 10;
    step(0.1f);
    ASSERT_EQ(radar.hits.size(), 1u);
    EXPECT_EQ(radar.hits[0].pos.x, game.machines[0].pos.x);

    game.machines[0].awake = false;
    // The machine was last seen at 0.1 seconds. Two seconds later its contact is kept while the
    // hit is forgotten, and after 3.2 seconds the contact is gone as well.
    step(2);
    EXPECT_EQ(radar.contacts.size(), 1u);
    EXPECT_TRUE(radar.hits.empty());
    step(1.2f);
    EXPECT_TRUE(radar.contacts.empty());
}

TEST(Map, RadarBlamesTheKindThatDidTheHarm) {
    Game game = game_from_map("#######/#M g w#/#######");
    for (Machine& machine : game.machines) machine.awake = true;
    MapRadarState radar;
    map_goal_route(radar, game);
    game.players[0].health -= 10;
    // The harm is added to a running sum, so what counts is its growth since the last call. That
    // growth points to the warrior, machine 1, although machine 0 stands nearer.
    game.harm.damage_by_kind[size_t(MachineKind::warrior)] += 10;
    map_goal_route(radar, game);
    ASSERT_EQ(radar.hits.size(), 1u);
    EXPECT_EQ(radar.hits[0].pos.x, game.machines[1].pos.x);
    EXPECT_EQ(radar.hits[0].name, "WARRIOR");
}

// A warrior waits in a closet beside the marine, and another one stands in the open.
TEST(Map, WhoeverWaitsInAClosetIsNeitherBlamedNorShown) {
    // The first w stands in the open, six cells to the right of the marine, and is machine 0. The
    // other is just two cells away, behind the door, so blaming the nearest warrior would pick the
    // hidden one.
    constexpr std::string_view MAP = "##########/#M.....w.#/#+########/#w########/##########";
    constexpr Vec2 NOWHERE{};
    const Vec2 open = map_spot(MAP, 'w');
    const struct {
        const char* what;
        bool is_alive;
        bool has_shot;
        Vec2 blamed;
        std::string_view name;
    } cases[] = {
        {"a blow or a ray",         true,  false, open,    "WARRIOR"},
        {"a shot",                  true,  true,  open,    "WARRIOR"},
        {"a shot of one now dead",  false, true,  open,    ""       },
        {"nobody can have done it", false, false, NOWHERE, ""       },
    };
    for (const auto& [what, is_alive, has_shot, blamed, name] : cases) {
        Game game = game_from_map(MAP);
        Door& door = game.level.doors.at(0);
        door.closet = 1;
        door.locked = true;
        Player& marine = game.players[0];
        if (has_shot) {
            Projectile shot{
                .pos = marine.pos + Vec3{20, 0, 0},
                .dir = {-1, 0, 0},
                .source_kind = MachineKind::warrior
            };
            // The shot is 20 units from the marine and flies to the left. Its age is the distance
            // from the open warrior divided by its speed, so following it back for that time ends
            // where the warrior stands.
            shot.age = (open.x - shot.pos.x) / projectile_speed(shot);
            game.projectiles = {shot};
        }
        MapRadarState radar;
        map_goal_route(radar, game);
        EXPECT_EQ(radar.contacts.size(), 1u) << what;

        // The radar saw the shot in the call above. Now it is gone, as after it has struck, so its
        // source must come from what the radar remembered.
        game.projectiles.clear();
        game.machines[0].alive = is_alive;
        marine.health -= 10;
        game.harm.damage_by_kind[size_t(MachineKind::warrior)] += 10;
        map_goal_route(radar, game);
        ASSERT_EQ(radar.hits.size(), blamed == NOWHERE ? 0u : 1u) << what;
        if (blamed == NOWHERE) continue;
        EXPECT_NEAR(radar.hits[0].pos.x, blamed.x, 1) << what;
        EXPECT_NEAR(radar.hits[0].pos.z, blamed.z, 1) << what;
        EXPECT_EQ(radar.hits[0].name, name) << what;
    }
}

TEST(Map, RadarBlamesNoMachineForOnesOwnRocket) {
    Game game = game_from_map("#######/#M g  #/#######");
    game.machines[0].awake = true;
    MapRadarState radar;
    map_goal_route(radar, game);
    game.players[0].health -= 10;
    // Marine and machine stand in the same row and share their z. With the blast 30 aside along z,
    // comparing z alone tells which of the two was blamed.
    const Vec3 blast = game.players[0].pos + Vec3{0, 0, 30};
    game.events = {
        {.pos = blast, .source = 0, .kind = EventKind::rocket_blast}
    };
    map_goal_route(radar, game);
    ASSERT_EQ(radar.hits.size(), 1u);
    EXPECT_EQ(radar.hits[0].pos.z, blast.z);
}

TEST(Map, ArrowsStandWhereTheWayLeavesTheMap) {
    const ClipRect rect{10, 10, 50, 30};
    // The border still counts as inside: {50, 30} is the very corner and gets no arrow.
    EXPECT_FALSE(map_edge_point(rect, {20, 20}, {50, 30}));
    const auto right = map_edge_point(rect, {20, 20}, {100, 20});
    ASSERT_TRUE(right);
    EXPECT_EQ(right->point.x, 50);
    EXPECT_EQ(right->angle, 0);
    // The way goes 5 to the right and 50 down. It meets the lower border, 10 further down, after a
    // fifth of its length, so x is 20 + 5 / 5 = 21.
    const auto down = map_edge_point(rect, {20, 20}, {25, 70});
    ASSERT_TRUE(down);
    EXPECT_EQ(down->point.z, 30);
    EXPECT_FLOAT_EQ(down->point.x, 21);
}

// What stands between the marine and the arrow at the edge is what it runs into.
TEST(Map, TheDistanceLeavesTheWayAheadFree) {
    constexpr int LENGTH = 40;  // cells on either side
    const std::string hall(LENGTH, '.');
    // The hall has 81 cells with the marine in the middle and the goal in the last cell on the
    // right, far enough for an arrow at the right edge.
    const Game game = game_from_map(hall + "M" + hall);
    const MapGoal goal{
        .pos = ground(game.players[0].pos) + Vec2{LENGTH * CELL_SIZE, 0}
    };
    Canvas page = canvas_new(640, 400);
    hud_draw_radar(page, View{.radar_zoom = 4}, game, &goal);
    // Counts the pixels in the goal's colour within a box, whose right and bottom lie just outside
    // it.
    const auto gold = [&](int left, int top, int right, int bottom) {
        int count = 0;
        for (int y = top; y < bottom; ++y)
            count += int(std::count(page.pixels.begin() + y * 640 + left,
                                    page.pixels.begin() + y * 640 + right, GOAL_COLOUR));
        return count;
    };
    EXPECT_GT(gold(508, 16, 624, 132), 60) << "arrow and distance";
    // The first box has its middle at {566, 74}. This strip begins 4 pixels to the right of that
    // and ends 20 before the box does. The count above makes sure that it is not free merely
    // because nothing was drawn.
    EXPECT_EQ(gold(570, 68, 604, 80), 0) << "the way from the middle to the arrow";
}

// Who bleeds needs help at once, and must not look like somebody who stands.
TEST(Map, FallenMatesAreMarked) {
    const struct {
        const char* what;
        bool alive;
        float bleed_out;
        bool is_marked;
    } cases[] = {
        {"stands", true,  0,  false},
        {"bleeds", true,  10, true },
        {"dead",   false, 0,  true },
    };
    // Who bleeds is still alive, so alive by itself does not tell whether a mate needs help.
    // bleed_out above zero does.
    for (const auto& [what, alive, bleed_out, is_marked] : cases) {
        Game game = game_from_map("M...M");
        game.clock = 0.1f;
        game.players[0].yaw = PI;  // its view would lie over the mate
        game.players[1].alive = alive;
        game.players[1].bleed_out = bleed_out;
        Canvas page = canvas_new(640, 400);
        hud_draw_radar(page, View{.radar_zoom = 2}, game, nullptr);
        // One pixel in the colour of the cross is enough. Nothing else on the page may use that
        // colour, or the standing mate would seem marked too.
        const bool has_cross = std::ranges::count(page.pixels, 0xFFF0E0u) > 0;
        EXPECT_EQ(has_cross, is_marked) << what;
    }
}

TEST(Map, LegendNamesWhatThisSectorHas) {
    const struct {
        const char* what;
        std::string_view map;
        uint8_t style;  // of the liquid
        std::string_view word;
        bool is_named;
    } cases[] = {
        {"no comrade",    "M..", 0,           "SQUAD",       false},
        {"a comrade",     "M.M", 0,           "SQUAD",       true },
        {"a dry sector",  "M..", 0,           "DEADLY ACID", false},
        {"acid",          "M~.", 9,           "DEADLY ACID", true },
        {"melt",          "M~.", 10,          "DEADLY MELT", true },
        {"melt, no acid", "M~.", 10,          "DEADLY ACID", false},
        {"space",         "M~.", ABYSS_STYLE, "DEADLY DROP", true },
    };
    for (const auto& [what, map, style, word, is_named] : cases) {
        Game game = game_from_map(map);
        // The style is set on liquid cells alone, so a dry map cannot get a liquid's word from the
        // number in the table.
        for (size_t i = 0; i < game.level.style.size(); ++i)
            if (game.level.liquid[i]) game.level.style[i] = style;
        const auto legend = map_legend(game, nullptr, 300);
        // is_named becomes 0 or 1 here, so a word that is listed twice fails as well.
        EXPECT_EQ(std::ranges::count(legend, word, &LegendEntry::word), is_named) << what;
    }
}

TEST(Map, WhatKillsLooksLikeNothingElse) {
    // Rock, floor, acid, melt and space.
    const std::pair<std::string_view, uint8_t> grounds[] = {
        {"M#", 0          },
        {"M.", 0          },
        {"M~", 9          },
        {"M~", 10         },
        {"M~", ABYSS_STYLE},
    };
    std::vector<uint32_t> colours;
    for (const auto& [map, style] : grounds) {
        Game game = game_from_map(map);
        game.level.style[1] = style;
        game.cheat.map_reveal = 1;
        Canvas page = canvas_new(320, 200);
        hud_draw_radar(page, View{.radar_zoom = 4}, game, nullptr);
        // On this page the middle of the radar is at {283, 37}, half of what it is at 640 x 400,
        // and the marine's neighbour begins within three pixels of it.
        colours.push_back(page.pixels[37 * page.width + 286]);  // in the second cell
    }
    // Once sorted, equal colours lie side by side, so comparing neighbours finds any pair among
    // the five.
    std::ranges::sort(colours);
    EXPECT_EQ(std::ranges::adjacent_find(colours), colours.end());
}
