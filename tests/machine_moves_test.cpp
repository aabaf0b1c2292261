/*
 * Checks how machines get about: walking round obstacles, leaping, turning, setting off on a
 * charge, digging free and being thrown into a pit. Most tests call one movement function directly
 * and repeat by hand the upkeep it needs each tick. The charge runs through machines_update and
 * the pit through game_step, because there the result depends on states or on death.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "enemies/brain.h"
#include "enemies/enemies_move.h"
#include "enemies/squad.h"
#include "small_game.h"

TEST(MachineMoves, MachinesWalkAroundWhatStandsInTheirWay) {
    struct Case {
        const char* map;
        bool arrives;
    };
    // From the second map to the fifth a wall leaves one gap, in the bottom row. Filled with acid
    // or a step of 2 it cuts the way off, while a step of 1 can still be walked.
    const Case cases[] = {
        {"########/#g....M#/########",                            true },
        {"########/#..#...#/#g.#.M.#/#..#...#/#......#/########", true },
        {"########/#..#...#/#g.#.M.#/#..#...#/#..~...#/########", false},
        {"########/#..#...#/#g.#.M.#/#..#...#/#..2...#/########", false},
        {"########/#..#...#/#g.#.M.#/#..#...#/#..1...#/########", true },
        {"########/#......#/#gB..M.#/########",                   true },
    };
    for (const auto& [map, arrives] : cases) {
        Game game = game_from_map(map);
        Machine& grey = game.machines[0];
        const Vec2 goal = ground(game.players[0].pos);
        for (int tick = 0; tick < 900 && length(ground(grey.pos) - goal) > 5; ++tick) {
            // The request of the last tick is dropped before the walk makes a new one, and the
            // timer has to run down here so that the path can be planned again.
            grey.turn.request = false;
            grey.walk.replan_time -= TICK;
            machine_move_to(game, grey, goal, 1);
            // The walk is done along the ground, so the height is set to the floor under the new
            // position, which matters on the raised cell.
            grey.pos.y = level_floor_at(game.level, ground(grey.pos));
            machine_turn_step(grey, {}, false);
        }
        EXPECT_EQ(length(ground(grey.pos) - goal) < 5, arrives) << map;
    }
}

TEST(MachineMoves, LeapsReachLedgesUnderAHighCeilingOnly) {
    struct Case {
        const char* map;
        float ceiling;
        bool reaches;
    };
    // The same ledge of 3 is reached under a ceiling of 300 but not under 100. A wall in between
    // or acid at the landing place also rules the leap out.
    const Case cases[] = {
        {"######/#g..M#/######", 300, true },
        {"######/#g..3#/######", 300, true },
        {"######/#g..4#/######", 300, false}, // 96 above it
        {"######/#g..3#/######", 100, false},
        {"######/#g#.M#/######", 300, false},
        {"######/#g..~#/######", 300, false},
    };
    for (const auto& [map, ceiling, reaches] : cases) {
        Game game = game_from_map(map);
        game.level.ceil.assign(game.level.ceil.size(), ceiling);
        const auto leap = leap_solve(game, game.machines[0], cell_centre({4, 1}), 0, 0.6f);
        EXPECT_EQ(leap.has_value(), reaches) << map << ceiling;
    }
}

// The body looks round first, as far as it can twist, and the legs follow.
TEST(MachineMoves, ALongTurnKeepsTheBodyWithinItsTwist) {
    for (const MachineKind kind : {MachineKind::grey, MachineKind::siege, MachineKind::turret}) {
        Machine machine{.kind = kind};
        const float limit = turning_of(kind).body_limit;
        int ticks = 0;
        // The cap of 900 only ends a turn that never arrives; the check for 600 below then reports
        // it.
        for (; ticks < 900 && std::abs(angle_wrap(machine.yaw - 3)) > 0.05f; ++ticks) {
            machine_turn_to(machine, 3, 99);
            machine_turn_step(machine, {}, false);
            // Checked in every tick, since the twist is largest on the way and gone again at the
            // end. The small margin is for rounding.
            EXPECT_LE(std::abs(angle_wrap(machine.yaw - machine.move_yaw)), limit + 0.001f);
        }
        // Turning by 3 radians must take longer than the full turn_rate would need: at a rate of 2
        // that is 1.5 seconds.
        EXPECT_GT(float(ticks) * TICK, 3 / turning_of(kind).turn_rate) << int(kind);
        EXPECT_LT(ticks, 600) << int(kind);
    }
}

// Legs that are not quite in line when it crouches are no reason to give the charge up.
TEST(MachineMoves, ABruteThatCrouchesForAChargeSetsOff) {
    for (const float legs : {-0.7f, -0.4f, 0.0f, 0.4f, 0.7f}) {
        Game game = game_from_map("#########/#.......#/#b.....M#/#.......#/#########");
        Machine& brute = game.machines[0];
        brute.move_yaw = legs;
        machine_enter_state(brute, MachineState::crouch, 0.6f);
        // Stops at the first change of state, so the check sees what directly follows the crouch.
        // 120 ticks are well beyond its 0.6 seconds.
        for (int tick = 0; tick < 120 && brute.state == MachineState::crouch; ++tick)
            machines_update(game);
        EXPECT_EQ(brute.state, MachineState::charge) << legs;
    }
}

TEST(MachineMoves, ABuriedDrillerComesFreeOfALedgeThatItDugDown) {
    Game game = game_from_map("#####/#..3#/#..3#/#..3#/#####");
    // Five units in front of the raised column, closer than the driller's radius, so its body
    // overlaps the ledge while it is buried.
    const Vec2 foot{3 * CELL_SIZE - 5, 2.5f * CELL_SIZE};
    Machine driller = machine_new(MachineKind::driller, foot, game);
    // A new driller has to start underground, or the drift would have nothing to free.
    ASSERT_TRUE(machine_is_buried(driller));
    for (int tick = 0; tick < 10; ++tick) machine_drift_step(game, driller);
    EXPECT_TRUE(world_circle_fits(game.level, ground(driller.pos), machine_radius(driller),
                                  driller.pos.y, false));
}

TEST(MachineMoves, WhoeverIsKnockedIntoAPitDiesInEverySector) {
    Game game = game_from_map("########/#M.g~~~#/########");
    std::ranges::replace(game.level.style, 9, 11);  // a pit in place of acid
    // A strong push along x, towards the cells that have just become a pit.
    game.machines[0].walk.knockback = {900, 0};
    for (int tick = 0; tick < 60; ++tick) game_step(game, {}, {});
    // The dead machine stays in the list, so its alive flag can still be read.
    ASSERT_EQ(game.machines.size(), 1u);
    EXPECT_FALSE(game.machines[0].alive);
}
