/*
 * Lets bots play whole sectors and checks that they win, don't stand idle for long and stay within
 * the world. A run owns its game, and each step moves it on until the sector is won or the time is
 * up. Tests may change the game between making the run and its first step.
 */
#include <gtest/gtest.h>

#include "bot_run.h"

namespace {

// Ticks until the sector is won, at most so many seconds.
void play(BotRun& run, float seconds) {
    while (!run.won && run.time < seconds) bot_run_step(run);
}

}  // namespace

TEST(Bots, FindTheWayThroughAnEmptySector) {
    BotRun run = bot_run_new(0, 1, 1);
    run.game.machines.clear();
    // With the machines gone there is no boss left to bring down, so this is set by hand.
    run.game.boss_down = true;
    play(run, 5 * 60);
    EXPECT_TRUE(run.won) << bot_run_aim(run, 0);
    EXPECT_LT(run.longest_idle_time, 30) << run.longest_idle;
    EXPECT_TRUE(marine_owns(run.game.players[0], NAILGUN)) << "from its vault on the way";
    EXPECT_FALSE(run.left_world);
}

// `show run all --bot` does so in all sectors.
TEST(Bots, WinSectors) {
    const std::pair<uint32_t, size_t> cases[] = {
        {0, 1}, // sector, marines
        {1, 4},
    };
    for (const auto& [sector, marines] : cases) {
        BotRun run = bot_run_new(sector, marines, 1);
        play(run, 15 * 60);
        EXPECT_TRUE(run.won) << "sector " << sector << ": " << bot_run_aim(run, 0);
        EXPECT_LT(run.longest_idle_time, 60) << "sector " << sector << ": " << run.longest_idle;
        // Shows that the sector was won by fighting and not by running past everything.
        EXPECT_GT(run.kills, 10) << "sector " << sector;
        EXPECT_FALSE(run.left_world) << "sector " << sector;
    }
}

TEST(Bots, LeapOffAnIslandInTheMelt) {
    BotRun run = bot_run_new(4, 1, 1);
    run.game.machines.clear();
    Player& marine = run.game.players[0];
    constexpr Vec3 ISLAND{88 * 64, 112 + EYE_HEIGHT, 46 * 64};
    marine.pos = ISLAND;
    // Puts the marine straight into play, at the place just set.
    marine.state = IN_PLAY;
    while (run.time < 20 && length(run.game.players[0].pos - ISLAND) < 300) bot_run_step(run);
    // The loop ends by distance or by time. Less than 20 s means that the marine got 300 away.
    EXPECT_LT(run.time, 20);
    EXPECT_TRUE(run.game.players[0].alive);
    // A marine that died and came back elsewhere would be far from the island too, so deaths have
    // to be ruled out.
    EXPECT_EQ(run.deaths, 0);
}
