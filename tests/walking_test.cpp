/*
 * Drives marines over small maps, mostly through marine_input_step, and looks at where they end
 * up. That covers speed, steps, walls, barrels, machines, pools, jumps, pads and the way into
 * play, as well as the choice of weapon. Input is held for a number of ticks, and a button that
 * stays down is not a new press, so several tests let go for a tick between two presses. The last
 * test uses player_move in a whole sector.
 */
#include <gtest/gtest.h>

#include "base/trig.h"
#include "game/game.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "small_game.h"

namespace {

constexpr const char* HALL = "############/#..........#/#M.........#/#..........#/############";

// Steps the input of marine 0 and not the whole game, so whatever else moves, such as a machine
// stepping aside, was moved by his walking.
void hold(Game& game, const LocalInput& input, int ticks) {
    for (int tick = 0; tick < ticks; ++tick) marine_input_step(game, 0, input);
}

}  // namespace

TEST(Walking, MarinesReachTheirSpeedAndSlideToAStop) {
    Game game = game_from_map(HALL);
    Player& marine = game.players[0];
    // Both axes are full, yet the speed must be 224 in all, not 224 along each, which would make
    // about 317.
    hold(game, {.forward = 1, .strafe = 1}, 20);
    EXPECT_NEAR(std::hypot(marine.velocity.x, marine.velocity.z), 224, 0.1f) << "no faster across";
    marine.velocity.x = 100;
    marine.velocity.z = 0;
    // One tick without input takes a tenth off: 100 becomes 90.
    hold(game, {}, 1);
    EXPECT_NEAR(marine.velocity.x, 90, 0.01f);
}

TEST(Walking, MarinesClimbStepsAndSlideAlongWalls) {
    struct Case {
        const char* map;
        float prop;  // height of the barrel
        bool passes;
    };
    // A rise from 0 to 1 is climbed and one from 0 straight to 2 is not, but 1234 leads higher
    // still, one step at a time. For barrels the limit lies between 24.5 and 25.
    const Case cases[] = {
        {"#######/#M....#/#######", 0,     true },
        {"#######/#M1...#/#######", 0,     true }, // 24 high
        {"#######/#M2...#/#######", 0,     false},
        {"#######/#M1234#/#######", 0,     true },
        {"#######/#M+...#/#######", 0,     false},
        {"#######/#M.B..#/#######", 24.5f, true },
        {"#######/#M.B..#/#######", 25,    false},
    };
    for (const auto& [map, prop, passes] : cases) {
        Game game = game_from_map(map);
        // 0 leaves the map as it is; four of the maps have steps and no barrel.
        if (prop > 0) game.level.props[0].height = prop;
        game.players[0].yaw = 0.3f;  // into the side wall
        hold(game, {.forward = 1}, 120);
        EXPECT_EQ(game.players[0].pos.x > 330, passes) << map << " " << prop;
    }
}

TEST(Walking, MarinesGoRoundBarrelsFromAllSides) {
    for (int side = 0; side < 16; ++side) {
        for (const float off : {-10, 0, 4}) {
            Game game = game_from_map("#######/#.....#/#.....#/#.MB..#/#.....#/#.....#/#######");
            Player& marine = game.players[0];
            const Vec2 barrel = game.level.props[0].pos;
            marine.yaw = float(side) * TAU / 16;
            const Vec2 ahead = heading_direction(marine.yaw);
            // He starts 40 units before the barrel's middle and off to the side by `off`. For yaw
            // 0, ahead is {1, 0} and the side {0, 1}, so he stands at {-40, off} from it. To pass
            // he must get more than 40 beyond it.
            marine.pos = at_height(barrel - ahead * 40 + Vec2{-ahead.z, ahead.x} * off, EYE_HEIGHT);
            hold(game, {.forward = 1}, 90);
            EXPECT_GT(dot(ground(marine.pos) - barrel, ahead), 40) << side << " " << off;
        }
    }
}

TEST(Walking, MarinesGoRoundBarrelsOnTheOpenSide) {
    struct Case {
        const char* map;
        float off;  // from the barrel's middle, toward the last row
        bool passes;
    };
    const Case cases[] = {
        {"########/#......#/#..MB~~#/#......#/########", 4,  false}, // into the pool
        {"########/#......#/#..MB..#/#..~~~~#/########", 14, false}, // along its rim
        {"########/#......#/#..MB..#/#..~~~~#/########", 8,  true },
        {"########/#......#/#..MB..#/########",          8,  true },
        {"########/#..MB..#/#......#/########",          0,  true },
        {"########/#......#/#..MB..#/########",          0,  true },
    };
    for (const auto& [map, off, passes] : cases) {
        Game game = game_from_map(map);
        Player& marine = game.players[0];
        marine.pos.z += off;
        hold(game, {.forward = 1}, 90);
        // Where the way round leads into the pool he has to stop at the barrel, not be steered
        // into the acid.
        EXPECT_TRUE(marine.alive) << map << off;
        EXPECT_EQ(marine.pos.x > game.level.props[0].pos.x, passes) << map << off;
    }
}

TEST(Walking, MarinesStandStillBetweenABarrelAndAWall) {
    for (int turn = 1; turn <= 14; ++turn) {
        Game game = game_from_map("######/#M.B.#/#....#/######");
        Player& marine = game.players[0];
        game.level.props[0].pos.z -= 25;
        marine.yaw = -0.1f * float(turn);
        hold(game, {.forward = 1}, 120);
        float way = 0;
        // The first 120 ticks let him settle. Then the way of each tick is added up, so trembling
        // back and forth counts too, which the distance between start and end would hide.
        for (int tick = 0; tick < 60; ++tick) {
            const Vec3 before = marine.pos;
            hold(game, {.forward = 1}, 1);
            way += length(marine.pos - before);
        }
        EXPECT_LT(way, 1) << turn;
    }
}

TEST(Walking, MarinesStandStillBeforeBarrelsInAStormToo) {
    Game game = game_from_map("######/#.B..#/#MB..#/######");
    game.level.outdoor = true;
    std::ranges::fill(game.level.ceil, 1000.0f);
    game.level.storm = Storm{.heading = 0, .front = 11};
    game.level.storm->centre.x = 600;
    // The barrels now stand 44 apart, and moving the marine by 22 aims him at the middle between
    // them.
    game.level.props[0].pos.z = game.level.props[1].pos.z - 44;
    game.players[0].pos.z -= 22;
    hold(game, {.forward = 1}, 120);
    EXPECT_LT(length(game.players[0].velocity), 1);
}

TEST(Walking, AJumpCountsALittleBeforeTheLanding) {
    struct Case {
        int early;  // ticks before the landing
        bool jumps;
    };
    for (auto [early, jumps] : {
             Case{1,  true },
             Case{8,  true },
             Case{11, false}
    }) {
        Game game = game_from_map(HALL);
        const Player& marine = game.players[0];
        hold(game, {.second = true}, 2);
        EXPECT_FALSE(marine.on_ground);
        int ticks = 0;
        // Counts the ticks from here to the landing. The next jump begins with the same two ticks,
        // so it comes down after the same count.
        for (; !marine.on_ground; ++ticks) hold(game, {.second = true}, 1);
        hold(game, {.second = true}, 3);
        EXPECT_TRUE(marine.on_ground) << "holding on is no new jump";

        hold(game, {}, 1);
        hold(game, {.second = true}, 2);
        // Let go until `early` ticks before the landing, then press and hold through it. Two ticks
        // later he is in the air again if the press still counted: 8 ticks early does, 11 does
        // not.
        hold(game, {}, ticks - early);
        hold(game, {.second = true}, early);
        hold(game, {.second = true}, 2);
        EXPECT_EQ(marine.on_ground, !jumps) << early;
    }
}

TEST(Walking, PadsThrowAndHoldingJumpHovers) {
    Game game = game_from_map("#####/#...#/#.M.#/#...#/#####");
    game.level.ceil.assign(game.level.ceil.size(), 1000);
    Player& marine = game.players[0];
    float highest = 0;
    const auto air_time = [&](bool hovers) {
        // A pad right under the marine throws him within one tick. It is taken away at once, or he
        // would land on it and be thrown again.
        game.level.pads = {
            {.pos = at_height(marine.pos, 0), .power = 100}
        };
        hold(game, {}, 1);
        game.level.pads.clear();
        int ticks = 0;
        for (; !marine.on_ground; ++ticks) {
            hold(game, {.second = hovers}, 1);
            highest = std::max(highest, marine.pos.y - EYE_HEIGHT);
        }
        return ticks;
    };
    const int without = air_time(false);
    // Checked before the second flight, since both flights raise the same `highest` and hovering
    // may go above 100.
    EXPECT_NEAR(highest, 100, 5);
    EXPECT_GT(air_time(true), without + 40);
}

TEST(Walking, LiquidsTakeWhoIsNotProtected) {
    struct Case {
        const char* map;
        bool protected_;
        const char* says;
    };
    const Case cases[] = {
        {"#####/#M~~#/#####", false, "DISSOLVED IN ACID"},
        {"#####/#M~~#/#####", true,  ""                 },
    };
    for (const auto& [map, protected_, says] : cases) {
        Game game = game_from_map(map);
        Player& marine = game.players[0];
        marine.no_harm = protected_;
        hold(game, {.forward = 1}, 90);
        EXPECT_EQ(marine.alive, protected_);
        EXPECT_EQ(game.hud.text, says);
    }
}

TEST(Walking, ThePressThatBringsAMarineIntoPlayDoesNothingElse) {
    Game game = game_from_map(HALL);
    Player& marine = game.players[0];
    marine.state = ARRIVING_SHORT;
    marine.input.buttons = 1;
    hold(game, {.forward = 1, .fire = true}, 5);
    EXPECT_EQ(marine.state, ARRIVING_SHORT) << "held from before";
    EXPECT_EQ(marine.velocity.x, 0);
    // Fire is still down from before, so it is the new press of `second` that brings him into
    // play. The same press must not make him jump; that takes a release and another press.
    hold(game, {.fire = true, .second = true}, 5);
    EXPECT_EQ(marine.state, IN_PLAY);
    EXPECT_TRUE(marine.on_ground) << "the press is swallowed";
    hold(game, {}, 1);
    hold(game, {.second = true}, 2);
    EXPECT_FALSE(marine.on_ground);

    marine.state = ARRIVING_LONG;
    marine.state_time = 0;
    // 320 ticks are too few and 326 are enough, so the long arrival takes about 5.4 seconds at 60
    // ticks each.
    for (int tick = 0; tick < 320; ++tick) marines_entry_step(game);
    EXPECT_EQ(marine.state, ARRIVING_LONG);
    for (int tick = 0; tick < 6; ++tick) marines_entry_step(game);
    EXPECT_EQ(marine.state, IN_PLAY);
}

TEST(Walking, TheWheelPassesWeaponsWithoutAmmunition) {
    struct Case {
        int steps;
        size_t from;
        int cells;
        size_t to;
    };
    // Slots without ammunition are passed and the ends join. From the fist, -3 at 20 cells goes
    // over the imploder and the lightning to the shotgun, as the nailgun has none. Four weapons
    // can be used then, so 8 notches go round twice and end at the fist.
    const Case cases[] = {
        {1,  FIST,      19, SHOTGUN },
        {1,  LIGHTNING, 19, FIST    }, // the imploder needs 20
        {1,  LIGHTNING, 20, IMPLODER},
        {-1, FIST,      20, IMPLODER},
        {-3, FIST,      20, SHOTGUN },
        {12, FIST,      20, FIST    }, // 8 notches at most
    };
    for (const auto& [steps, from, cells, to] : cases) {
        Player marine;
        // One bit for each weapon, at the place of its number.
        marine.gear.owned =
            1 << FIST | 1 << SHOTGUN | 1 << NAILGUN | 1 << LIGHTNING | 1 << IMPLODER;
        marine.gear.ammo = {10, 0, 0, cells, 0};
        marine.gear.weapon_wanted = from;
        player_cycle_weapon(marine, steps);
        EXPECT_EQ(marine.gear.weapon_wanted, to) << steps << " from " << from;
        // While he bleeds out, the wheel must leave the choice alone.
        marine.bleed_out = 3;
        player_cycle_weapon(marine, 1);
        EXPECT_EQ(marine.gear.weapon_wanted, to) << "downed";
    }
}

TEST(Walking, MachinesStopMarinesOrStepAside) {
    struct Case {
        const char* map;
        bool walks;
        bool steps_aside;
    };
    const Case cases[] = {
        {"#######/#..Mw.#/#######", false, true },
        {"#######/#..Mw.#/#######", true,  false},
        {"#######/#..Mt.#/#######", false, false},
    };
    for (const auto& [map, walks, steps_aside] : cases) {
        Game game = game_from_map(map);
        Player& marine = game.players[0];
        Machine& machine = game.machines[0];
        // 20 apart is closer than the 27 checked below, so they overlap at the start. If the
        // machine stays where it is, the marine is the one who has to give way.
        machine.pos.x = marine.pos.x + 20;
        const float before = machine.pos.x;
        hold(game, {.forward = walks ? 1.0f : 0.0f}, 20);
        EXPECT_EQ(machine.pos.x > before, steps_aside) << map << walks;
        EXPECT_GT(machine.pos.x - marine.pos.x, 27) << "they never overlap";
    }
}

// Wherever it comes down: it is not left in a hole between the wreck's parts either.
TEST(Walking, WhoeverFallsIntoAWreckComesOut) {
    Game game = game_new(0);
    sector_enter(game, level_build(8), false);
    const Vec2 wreck{4704, 3392};
    // Takes the marine by value, so each of the eight tries starts from the same landing place and
    // leaves it unchanged.
    const auto walked = [&](Player marine, float yaw) {
        const Vec2 from = ground(marine.pos);
        marine.yaw = yaw;
        for (int tick = 0; tick < 60; ++tick) player_move(game, marine, 1, 0, false);
        return length(ground(marine.pos) - from);
    };
    for (int i = 0; i < 81; ++i) {
        // A grid of 9 by 9 landing places, 18 apart: i = 0 is {-72, -72}, i = 40 the middle, i =
        // 80 {72, 72}.
        const Vec2 off{float(i % 9 - 4) * 18, float(i / 9 - 4) * 18};
        Player marine = game.players[0];
        marine.state = IN_PLAY;
        marine.pos = at_height(wreck + off, 80 + EYE_HEIGHT);
        for (int tick = 0; tick < 60; ++tick) player_move(game, marine, 0, 0, false);
        float farthest = 0;
        // One free way out of eight is enough: only the longest walk has to exceed 100 units.
        for (int way = 0; way < 8; ++way)
            farthest = std::max(farthest, walked(marine, float(way) * PI / 4));
        EXPECT_GT(farthest, 100) << off.x << " " << off.z;
    }
}
