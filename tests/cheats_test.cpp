/*
 * Types cheat words into an app and checks what they do to the game and what the player is told.
 * Letters go in through cheats_step, which acts on the game and writes to its hud. The words work
 * for a lone marine, and a second one ends them.
 */
#include "app/play_cheats.h"

#include <gtest/gtest.h>

#include <functional>

TEST(Cheats, WordsActAtTheirLastLetter) {
    // What is typed, what must then hold, and the text shown. Letters before a word, a space
    // within it and capitals don't matter, as "xxkwo xB" shows. A word typed twice goes a stage
    // further: off again for one, every machine on the map for another. "vortel0x5" has a letter
    // between its digits, so nothing happens and no text comes.
    const std::tuple<const char*, std::function<bool(const Game&)>, const char*> cases[] = {
        {"xxkwo xB",   [](auto& game) { return game.cheat.no_harm && game.players[0].no_harm; },
         "KWOXB - GOD MODE ON: NOTHING CAN HURT YOU - HEALTH 100"                                                       },
        {"kwoxbkwoxb", [](auto& game) { return !game.players[0].no_harm; },                       "KWOXB - GOD MODE OFF"},
        {"zapk",       [](auto& game) { return game.players[0].gear.ammo[NAILS] == 200; },
         "ZAPK - ALL 8 WEAPONS, FULL AMMO, 200 ARMOUR"                                                                  },
        {"pruze",      [](auto& game) { return game.fuses == 3 && !game.level.doors[0].locked; },
         "PRUZE - ALL 8 WEAPONS, FULL AMMO, 200 ARMOUR, 3 FUSES, 1 GATE UNSEALED"                                       },
        {"qembqemb",   [](auto& game) { return game.cheat.map_reveal == 2; },
         "QEMB - THE MAP SHOWS EVERY MACHINE TOO"                                                                       },
        {"vortel05",   [](auto& game) { return game.level.index == 5 && game.cheat.used; },
         "VORTEL 05 - WARP TO OBSIDIAN CITADEL"                                                                         },
        {"vortel0x5",  [](auto& game) { return !game.cheat.used; },                               ""                    },
    };
    for (const auto& [typed, holds, text] : cases) {
        App app;
        app.game.players.resize(1);
        // Two doors of one gate, so the text has to count 1 gate and not 2.
        app.game.level.doors = {
            {.locked = true, .gate = 2},
            {.locked = true, .gate = 2}
        };
        cheats_step(app, typed);
        EXPECT_TRUE(holds(app.game)) << typed;
        EXPECT_EQ(app.game.hud.text, text);
    }
}

TEST(Cheats, EndWhenAnotherMarineComes) {
    App app;
    app.game.players.resize(1);
    cheats_step(app, "tanwex");
    app.game.players.resize(2);
    // Nothing is typed here. The step itself has to notice the second marine and take back what
    // was on.
    cheats_step(app, "");
    EXPECT_FALSE(app.game.players[0].door_pass);
    EXPECT_EQ(app.game.hud.text, "CHEATS OFF - ANOTHER MARINE IS IN YOUR GAME");
    // A word typed now is answered, but changes nothing.
    cheats_step(app, "kwoxb");
    EXPECT_FALSE(app.game.cheat.no_harm);
    EXPECT_EQ(app.game.hud.text, "CHEATS WORK ONLY IN SINGLE PLAYER");
}
