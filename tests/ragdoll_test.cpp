#include <gtest/gtest.h>

#include "base/parallel.h"
#include "fall.h"
#include "game/game.h"

// `show falls` pictures the same.
TEST(Ragdolls, ComeToRestInOnePiece) {
    struct Fall {
        const NamedRig* rig;
        const Level* level;
        bool is_still = false;
        FallFaults faults{};
    };
    const Level floor = fall_ground(0), steps = fall_ground(24);
    std::vector<Fall> falls;
    for (const NamedRig& rig : rigs_shared())
        for (const Level* const level : {&floor, &steps})
            if (fall_begin(rig, *level)) falls.push_back({&rig, level});
    EXPECT_EQ(falls.size(),
              2 * (18 * 3 + 5));  // 18 machines in three ranks, marines in five colours

    parallel_for(falls.size(), [&](size_t i) {
        Ragdoll ragdoll = *fall_begin(*falls[i].rig, *falls[i].level);
        while (ragdoll.age < 7) ragdoll_step(ragdoll, TICK, *falls[i].level);
        falls[i].is_still = ragdoll.frozen;
        falls[i].faults = fall_judge(falls[i].rig->rig, ragdoll, *falls[i].level);
    });
    for (const auto& [rig, level, is_still, faults] : falls) {
        SCOPED_TRACE(rig->name);
        EXPECT_TRUE(is_still);
        EXPECT_LT(faults.gap, 2);
        EXPECT_LT(faults.bend, 15);
        EXPECT_LT(faults.depth, level == &floor ? 6 : 30);
    }
}
