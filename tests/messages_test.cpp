/*
 * Posts messages and events to small games, lets them run for a counted number of ticks and checks
 * what the screen then shows. A message goes to the HUD text with its seconds, to a log for the
 * other players, or to both, and one that has to wait or was hidden comes up as the current one
 * runs out. Game steps run at 60 a second, so seconds times 60 gives the ticks to expect. Two
 * tests at the end follow the bar that shows the health of a door's guard.
 */
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "game/game_events.h"
#include "game/game_messages.h"
#include "small_game.h"

TEST(Messages, ReachWhoTheyAreFor) {
    struct Case {
        uint8_t target;
        bool predicted;
        bool shown;
        size_t logged;
    };
    for (const auto& [target, predicted, shown, logged] : {
             Case{EVERYBODY, false, true,  1},
             Case{0,         false, true,  0}, // this screen alone
             Case{1,         false, false, 1},
             Case{EVERYBODY, true,  true,  0},
    }) {
        // A fresh game for each case, as text and log would carry over from the one before.
        Game game = game_from_map("MM");
        game.is_predicted = predicted;
        game_post_hud_message(game, target, "HOLD", 2);
        EXPECT_EQ(game.hud.text == "HOLD", shown) << int(target);
        EXPECT_EQ(game.hud.message_log.size(), logged) << int(target);
    }
}

TEST(Messages, StayForTheirTimeAndTravelForALittleWhile) {
    Game game = game_from_map("M");
    for (const char* text : {"A", "B", "C", "D", "E"})
        game_post_hud_message(game, EVERYBODY, text, 3);
    // The log holds four, so the fifth message pushed out the oldest, "A".
    ASSERT_EQ(game.hud.message_log.size(), 4u);
    EXPECT_EQ(game.hud.message_log.front().text, "B");

    const auto ticks = [&](int count) {
        while (count-- > 0) game_step(game, {}, {});
    };
    // Entries leave the log between tick 89 and tick 92, about 1.5 seconds, while the text keeps
    // its full 3 seconds: it is still there at 92 and gone at 182.
    ticks(89);
    EXPECT_EQ(game.hud.message_log.size(), 4u);
    ticks(3);
    EXPECT_TRUE(game.hud.message_log.empty());
    EXPECT_EQ(game.hud.text, "E");
    ticks(90);
    EXPECT_EQ(game.hud.text, "");
}

TEST(Messages, WaitForAMarineWhoStillArrives) {
    Game game = game_from_map("M");
    game_post_hud_message(game, EVERYBODY, "GOAL", 1);
    // While the marine arrives, the one second of "GOAL" does not run down, so it outlasts 90
    // ticks. Once in play, the same 90 ticks are enough to end it.
    game.players[0].state = ARRIVING_LONG;
    for (int tick = 0; tick < 90; ++tick) game_step(game, {}, {});
    EXPECT_EQ(game.hud.text, "GOAL");
    game.players[0].state = IN_PLAY;
    for (int tick = 0; tick < 90; ++tick) game_step(game, {}, {});
    EXPECT_EQ(game.hud.text, "");
}

TEST(Events, AreNumberedAgedAndLimited) {
    Game game = game_from_map("M");
    // Close to the end of the numbers: the second push from here wraps round and gets 1.
    game.event_counter = 32766;
    game_push_sound_event(game, {}, {}, EventKind::bolt_hit);
    game_push_sound_event(game, {}, {}, EventKind::pellet_hit);
    ASSERT_EQ(game.events.size(), 2u);
    EXPECT_EQ(game.events[1].seq, 1);
    for (int tick = 0; tick < 15; ++tick) events_step(game);
    ASSERT_EQ(game.events.size(), 1u) << "sparks of the other class live longer";
    EXPECT_EQ(game.events[0].kind, EventKind::pellet_hit);

    for (int i = 0; i < 100; ++i) game_push_sound_event(game, {}, {}, EventKind::bolt_hit);
    EXPECT_EQ(game.events.size(), MAX_EVENTS);
    // From 1 to 72 makes 71 numbered pushes out of 100. With the one spark left over they fill the
    // list, and a push that finds it full uses up no number.
    EXPECT_EQ(game.event_counter, 72);
}

TEST(Messages, ANextOneWaitsUntilTheFirstHasBeenRead) {
    Game game = game_from_map("M");
    // Nothing is on the screen yet, so this one need not wait.
    game_post_next_hud_message(game, EVERYBODY, "AT ONCE", 1);
    EXPECT_EQ(game.hud.text, "AT ONCE");
    game_post_next_hud_message(game, EVERYBODY, "AFTER IT", 1);
    // Half of the first message's 60 ticks. The 40 after them pass its end but not that of the
    // second.
    for (int tick = 0; tick < 30; ++tick) game_step(game, {}, {});
    EXPECT_EQ(game.hud.text, "AT ONCE");
    for (int tick = 0; tick < 40; ++tick) game_step(game, {}, {});
    EXPECT_EQ(game.hud.text, "AFTER IT");
}

TEST(Messages, ANextOneWaitsForWhatSmallNewsHid) {
    Game game = game_from_map("M");
    game_post_hud_message(game, EVERYBODY, "WARDEN DOWN", 3);
    game_post_next_hud_message(game, EVERYBODY, "FIND 3 FUSES", 3);
    game_post_hud_message(game, EVERYBODY, "ARMOR +20", 1);
    for (const char* text : {"ARMOR +20", "WARDEN DOWN", "FIND 3 FUSES", ""}) {
        // The order is the small news, then what it hid, then the one that waited. The check of
        // the seconds below ends the loop for the empty text too, which nothing would replace.
        EXPECT_EQ(game.hud.text, text);
        while (game.hud.text == text && game.hud.seconds > 0) messages_step(game);
    }
}

TEST(Messages, WhatSmallNewsHidesComesBackUnlessGreatNewsFollows) {
    struct Case {
        std::vector<std::pair<const char*, float>> posted;
        std::vector<std::string> read;
    };
    // Short news gives way again to what it covered, but a later 3 second message drops that for
    // good, unless it is the level's brief, which returns even after "BOSS". In the fifth case
    // "NAILS" is not shown: "NAILGUN" already covers the brief and small news does not push it
    // aside.
    const Case cases[] = {
        {{{"FUSE 3/3", 3}, {"CELLS +26", 1}},                  {"CELLS +26", "FUSE 3/3"}  },
        {{{"FUSE 3/3", 3}, {"CELLS +26", 1}, {"NAILS +9", 1}}, {"NAILS +9", "FUSE 3/3"}   },
        {{{"FUSE 3/3", 3}, {"CELLS +26", 1}, {"BOSS", 3}},     {"BOSS"}                   },
        {{{"FIND 3 FUSES", 6}, {"NAILGUN", 3}},                {"NAILGUN", "FIND 3 FUSES"}},
        {{{"FIND 3 FUSES", 6}, {"NAILGUN", 3}, {"NAILS", 1}},  {"NAILGUN", "FIND 3 FUSES"}},
        {{{"FIND 3 FUSES", 6}, {"NAILGUN", 3}, {"BOSS", 3}},   {"BOSS", "FIND 3 FUSES"}   },
    };
    for (const auto& [posted, expected] : cases) {
        Game game = game_from_map("M");
        game.level.brief = "FIND 3 FUSES";
        for (const auto& [text, seconds] : posted)
            game_post_hud_message(game, EVERYBODY, text, seconds);
        std::vector<std::string> read;
        // 15 seconds, more than the longest case can take (6 + 3 + 3). A text is noted when it
        // differs from the last one noted, and gaps are skipped.
        for (int tick = 0; tick < 900; ++tick) {
            const std::string& text = game.hud.text;
            if (!text.empty() && (read.empty() || read.back() != text)) read.push_back(text);
            messages_step(game);
        }
        EXPECT_EQ(read, expected);
    }
}

TEST(Messages, BarOfAGuardRunsEmptyThoughItsDoorIsOpen) {
    Game game = game_from_map("M.g.+.");
    Machine& guard = game.machines[0];
    Door& door = game.level.doors[0];
    door.locked = true;
    door.wardens = {guard.id};
    // Full, wounded, dead. The door unlocks in the same step in which its guard dies, and the bar
    // must still be there to run down to 0.
    for (const int health : {guard.max_health, 5, 0}) {
        guard.health = health;
        guard.alive = door.locked = health > 0;
        boss_bar_step(game, TICK);
    }
    ASSERT_TRUE(game.hud.boss_bar);
    EXPECT_EQ(game.hud.boss_bar->target, 0);
}

TEST(Messages, BarOfAGuardDoesNotGoToAStrongerOneOfItsName) {
    Game game = game_from_map("M.gg.+.");
    Machine& first = game.machines[0];
    Machine& second = game.machines[1];
    game.level.doors[0].locked = true;
    game.level.doors[0].wardens = {first.id, second.id};
    // Equal and full at first, so that the wounds alone decide whose bar is shown.
    for (Machine* guard : {&first, &second}) guard->health = guard->max_health = 100'000;
    boss_bar_step(game, TICK);
    const std::pair<Machine*, int> wounds[] = {
        {&first,  50'000},
        {&second, 75'000},
    };
    // After the second wound the other guard is the stronger one, 75'000 to 50'000, and was hit
    // last. The bar stays with the first as long as that one lives.
    for (const auto& [guard, health] : wounds) {
        guard->health = health;
        boss_bar_step(game, TICK);
        ASSERT_TRUE(game.hud.boss_bar);
        EXPECT_EQ(game.hud.boss_bar->id, first.id);
    }
    first.alive = false;
    first.health = 0;
    // A step with the first one dead comes before the new wound, after which the bar belongs to
    // the second.
    boss_bar_step(game, TICK);
    second.health = 74'000;
    boss_bar_step(game, TICK);
    EXPECT_EQ(game.hud.boss_bar->id, second.id);
}
