/*
 * Plays the simulation twice from the same inputs, keeps the snapshots of the first run and holds
 * those of the second against them tick by tick.
 */
#include <gtest/gtest.h>

#include "app/main_check.h"
#include "game/snapshot_diff.h"

// The short form of --sim. `show sim` tells where two games part.
TEST(Determinism, TheSameInputsGiveTheSameGame) {
    std::vector<Snapshot> first;
    const auto keep = [&](uint64_t, const Snapshot& snap) { first.push_back(snap); };
    const auto compare = [&](uint64_t tick, const Snapshot& snap) {
        ASSERT_EQ(snapshot_difference(first[tick], snap), "") << "tick " << tick;
    };
    const uint64_t hash = game_determinism_run(900, true, keep).hash;
    EXPECT_EQ(game_determinism_run(900, true, compare).hash, hash);
    // One tick less must change the hash, or equal hashes would prove little.
    EXPECT_NE(game_determinism_run(899, true).hash, hash);
}

TEST(Determinism, ADifferenceIsNamed) {
    Snapshot a;
    a.machines = {
        {.id = 1 },
        { .aim_point = {0, 1, 0}, .id = 2}
    };
    Snapshot b = a;
    b.machines[1].aim_point.y = 2;
    b.cycle = 9;
    // The cycle was changed as well, yet just one difference is named.
    EXPECT_EQ(snapshot_difference(a, b), "machines[1].aim_point.y: 1 and 2");
    b.machines.pop_back();
    EXPECT_EQ(snapshot_difference(a, b), "machines: 2 and 1 entries");
}
