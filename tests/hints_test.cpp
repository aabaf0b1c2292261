/*
 * Checks which line of help the HUD shows for what stands near the marine, and when it is told
 * again. game_with_sights builds a yard where nothing calls for a hint yet, and the helpers after
 * it add or change one thing. The pickers then write their choice to game.hud.text, which the
 * tests compare. Two shared fields steer them: game.clock, and game.hud.seconds for how long the
 * present text still holds the screen. The last test steps the messages themselves.
 */
#include <gtest/gtest.h>

#include "game/game_messages.h"
#include "game/hints.h"
#include "game/sectors.h"
#include "small_game.h"

namespace {

// A marine near a door, a prop, acid and a machine.
Game game_with_sights() {
    // The three F are the fuses that the door texts count, and the first ~ is the acid at cell {5,
    // 0}.
    Game game = game_from_map("M.B.g~~./..+..FFF");
    game.level.name = "YARD";
    game.level.outdoor = true;
    game.level.ceil.assign(game.level.ceil.size(), OPEN_SKY);
    return game;
}

// All three pickers work on the same HUD text, so the tests see what is left after the last of
// them has run.
void hints_pick(Game& game) {
    hints_pick_objective_hint(game);
    hints_pick_citadel_hint(game);
    hints_pick_hazard_hint(game);
}

Door& shut_door(Game& game) {
    Door& door = game.level.doors[0];
    door.locked = true;
    return door;
}

Pool& pool_add(Game& game) {
    Pool& pool = game.level.pools.emplace_back();
    pool.cells.push_back({5, 0});
    return pool;
}

// The eye hangs at x 480, with a range that reaches back to the marine in the first column. Left
// as it is, it gives the plain warning; turned by PI it sees the marine.
Eye& eye_add(Game& game) {
    Eye& eye = game.level.eyes.emplace_back();
    eye.pos = {480, 100, 32};
    eye.range = 600;
    eye.cone = 0.5f;
    return eye;
}

void crossing_add(Game& game, CellSetKind kind) {
    game.level.bridge_switches.push_back({0, 1});
    game.level.cell_sets.push_back({.cells = {{5, 0}}, .kind = kind});
}

void load_add(Game& game, LoadKind kind, uint8_t supports) {
    DropLoad& load = game.level.loads.emplace_back();
    load.pos = {200, 400, 32};
    load.anchor = {200, 0, 32};
    load.dir = {1, 0};
    load.kind = kind;
    load.supports = supports;
}

// The event is the local player's own shot being blocked, put beside the titan because the IMMUNE
// texts are about such a shot.
void titan_add(Game& game, TitanKind kind, uint8_t splits) {
    Titan& titan = game.titan.list.emplace_back();
    titan.kind = kind;
    titan.splits = splits;
    game.events.push_back({.source = game.local_id, .kind = EventKind::blocked_hit});
}

// hint is the whole expected text, empty for no hint. arrange is a plain function pointer, so its
// lambdas cannot capture and work only through the game.
struct Situation {
    const char* hint;
    void (*arrange)(Game& game);
};
const Situation SITUATIONS[] = {
    {"",                                                                    [](Game&) {}                                         },
    {"DOOR SEALED - FIND 3 FUSES: YARD",                                    [](Game& game) { shut_door(game); }                  },
    {"DOOR SEALED - FIND THE LAST FUSE: YARD",
     [](Game& game) {
         shut_door(game);
         // Two of the three fuses are gone, so the text turns from a count to THE LAST FUSE.
         for (size_t i : {0, 1}) game.pickups[i].taken = true;
     }                                                                                                                           },
    {"DOOR SEALED - FIND 3 FUEL RODS: YARD",
     [](Game& game) {
         shut_door(game);
         game.level.fuse_word = "FUEL ROD";
     }                                                                                                                           },
    {"GATE SEALED - DESTROY THE GREY TO OPEN IT",
     [](Game& game) { shut_door(game).wardens = {1}; }                                                                           },
    {"GATE SEALED",                                                         [](Game& game) { shut_door(game).gate = 1; }         },
    {"LOCK RELAY - SHOOT IT TO OPEN THE YARD",
     [](Game& game) {
         shut_door(game).gate = 1;
         game.level.breakers.push_back({0, 1});
     }                                                                                                                           },
    {"A SECRET - 1 OF 1 FOUND",                                             [](Game& game) { game.level.doors[0].secret = true; }},
    {"A VALVE - WALK UP TO IT OR SHOOT IT TO DRAIN THE ACID",               [](Game& game) { pool_add(game); }                   },
    {"THE ACID HIDES A WAY ON - ITS VALVE LETS IT OUT",
     [](Game& game) {
         pool_add(game).cells.push_back({1, 0});
         hints_pick(game);  // its valve comes first
         // The valve's hint has just been told at this same clock and may not repeat yet. With the
         // screen free again, the next pass can bring the second hint.
         game.hud.seconds = 0;
     }                                                                                                                           },
    {"PORTAL IS DEAD - DESTROY THE OVERLORD TO POWER IT",
     [](Game& game) {
         game.level.exit = Vec3{100, 0, 32};
     }                                                                                                                           },
    {"GREY SLEEPS - TO WAKE IT BREAK THE LAST ENERGY PYLON: YARD",
     [](Game& game) {
         game.level.pylons.push_back(0);
         game.machines[0].sealed = true;
     }                                                                                                                           },
    {"IMMUNE - WAIT FOR IT TO OPEN, THEN SHOOT THE CORE INSIDE",
     [](Game& game) { titan_add(game, TitanKind::bastion, 0); }                                                                  },
    {"IMMUNE - SHOOT THE BARE CORE - JUMP ITS SHOCKWAVES",
     [](Game& game) { titan_add(game, TitanKind::herald, 2); }                                                                   },
    {"",
     [](Game& game) {
         titan_add(game, TitanKind::arch, 0);
         game.titan.list[0].pos.x = 2000;
     }                                                                                                                           },
    {"AN EYE OF THE CITADEL - KEEP OUT OF ITS LIGHT - OR SHOOT IT SHUT",
     [](Game& game) { eye_add(game); }                                                                                           },
    {"IT SEES YOU - GET OUT OF THE LIGHT",
     [](Game& game) {
         Eye& eye = eye_add(game);
         eye.aim_yaw = PI;
         eye.spot = 0.4f;
     }                                                                                                                           },
    {"SEALED - DESTROY THE MACHINES OF THE YARD",
     [](Game& game) {
         shut_door(game).seal = 1;
         // The eye is in reach as before, but closed, so the text of the sealed door must stand.
         eye_add(game).state = EyeState::closed;
     }                                                                                                                           },
    {"TOO FAR TO JUMP - SHOOT THE ANCHOR CRYSTAL AND A BRIDGE RISES",
     [](Game& game) { crossing_add(game, CellSetKind::bridge); }                                                                 },
    {"RUBBLE IN THE WAY - SHOOT THE GLOWING CHARGE OR BLAST IT",
     [](Game& game) { crossing_add(game, CellSetKind::rubble); }                                                                 },
    {"A CRANE - SHOOT ITS LOCK, THE LOAD FALLS ON WHAT IS BELOW",
     [](Game& game) { load_add(game, LoadKind::hoist, 0); }                                                                      },
    {"A LOAD ON ONE CHAIN OVER IT - BREAK THE GLOWING ANCHOR ON THE FLOOR",
     [](Game& game) { load_add(game, LoadKind::chained, 1); }                                                                    },
    {"A WALL OF DUST FROM THE WEST - GET UNDER A HULL",
     [](Game& game) {
         Storm& storm = game.level.storm.emplace();
         storm.heading = 0;
         storm.front = 7;  // 888 units before the marine
     }                                                                                                                           },
    {"METEORS - A GLOWING RING ON THE GROUND IS WHERE ONE HITS",
     [](Game& game) { game.level.meteors.emplace().rings.emplace_back(); }                                                       },
};

}  // namespace

TEST(Hints, TellWhatIsNearAndWhatToDo) {
    for (const auto& [hint, arrange] : SITUATIONS) {
        Game game = game_with_sights();
        arrange(game);
        hints_pick(game);
        EXPECT_EQ(game.hud.text, hint);
    }
}

// Told at 31, the hint is held back at 42.9 and returns at 43.1, so the wait is about 12 seconds.
// The refusal at 30 does not count as telling, and the one at 42.9 does not start the wait anew.
TEST(Hints, WaitForTheScreenAndDoNotRepeatThemselvesSoon) {
    Game game = game_with_sights();
    shut_door(game);
    game.hud.seconds = 1;
    const auto shows = [&](float clock) {
        game.clock = clock;
        game.hud.text.clear();
        hints_pick(game);
        // Only the first call finds the screen taken. After it, nothing but the clock can hold the
        // hint back.
        game.hud.seconds = 0;
        return !game.hud.text.empty();
    };
    EXPECT_FALSE(shows(30)) << "something else is on the screen";
    EXPECT_TRUE(shows(31));
    EXPECT_FALSE(shows(42.9f));
    EXPECT_TRUE(shows(43.1f));
}

// told is the result at 20 and again the one 5 seconds later. The entrance of the hall brings the
// hint once, while the edge brings it again even this soon. The cells are places in the built
// sectors 5 and 6, so a new layout there needs new numbers here.
TEST(Hints, ADropIsToldOfInItsWholeHallAndAgainBeforeIt) {
    const struct {
        uint32_t sector;
        Cell cell;
        bool told;
        bool again;
    } cases[] = {
        {6, {21, 41}, false, false}, // the street before the hall
        {6, {21, 45}, true,  false}, // its entrance
        {6, {8, 54},  true,  true }, // both ends of the near edge
        {6, {34, 54}, true,  true },
        {5, {64, 32}, false, false}, // before the door of the gulf
        {5, {64, 30}, true,  true },
    };
    for (const auto& [sector, cell, told, again] : cases) {
        Game game = game_new(0);
        sector_enter(game, level_build(sector), false);
        // The same picker tells of eyes, which could take the text from the drop.
        game.level.eyes.clear();
        const auto tells = [&](float clock) {
            game.clock = clock;
            game.players[0].pos = at_height(cell_centre(cell), EYE_HEIGHT);
            game.hud.text.clear();
            game.hud.seconds = 0;
            hints_pick_citadel_hint(game);
            return game.hud.text.starts_with("TOO FAR TO JUMP");
        };
        EXPECT_EQ(tells(20), told) << cell.x << ' ' << cell.z;
        EXPECT_EQ(tells(25), again) << cell.x << ' ' << cell.z;
        // A restart forgets what was told. At the entrance 5 seconds were too soon for a second
        // telling, yet here it is expected again.
        sector_restart(game);
        EXPECT_EQ(tells(30), told) << "after a restart";
    }
}

// Told at 10, the warning is silent at 12 and back at 15, and the change to charge does not bring
// it sooner. At 20 another 5 seconds have passed, so only the closed state keeps it silent.
TEST(Hints, AnEyeIsToldOfEachTimeItThreatens) {
    Game game = game_with_sights();
    Eye& eye = eye_add(game);
    eye.aim_yaw = PI;
    const auto tells = [&](float clock, EyeState state) {
        game.clock = clock;
        eye.state = state;
        eye.spot = 1;
        game.hud.text.clear();
        hints_pick_citadel_hint(game);
        return game.hud.text.starts_with("IT SEES YOU");
    };
    EXPECT_TRUE(tells(10, EyeState::sweep));
    EXPECT_FALSE(tells(12, EyeState::charge));
    EXPECT_TRUE(tells(15, EyeState::charge));
    EXPECT_FALSE(tells(20, EyeState::closed));
}

// The shells cover the brief. At 0.9 seconds they still stand, at 1.2 their one second is over and
// the brief is back, and at 7.2 both have run out.
TEST(Hints, TheSectorsTaskComesBackAfterWhatHidesIt) {
    Game game = game_with_sights();
    game.level.brief = "DRAIN THE SUMP";
    game_set_hud_text(game, game.level.brief, 5);
    game_set_hud_text(game, "SHELLS +8", 1);
    const auto text_after = [&](float seconds) {
        for (float time = 0; time < seconds; time += TICK) messages_step(game);
        return game.hud.text;
    };
    EXPECT_EQ(text_after(0.9f), "SHELLS +8");
    EXPECT_EQ(text_after(0.3f), "DRAIN THE SUMP");
    EXPECT_EQ(text_after(6), "");
}
