#include <gtest/gtest.h>

#include <set>

#include "base/hashes.h"
#include "game/sectors.h"
#include "levelgen/levelgen.h"
#include "levels/levels_rules.h"

// Sectors beyond the campaign.
TEST(GeneratedSectors, AreGoodAndEachIsAnother) {
    std::set<std::string> texts;
    for (uint32_t depth = 1; depth <= 24; ++depth) {
        const uint64_t seed = depth * 7919;
        const Level level = level_generated(seed, depth);
        EXPECT_EQ(level_faults(level), std::vector<std::string>{}) << seed << " " << depth;
        EXPECT_EQ(level.index, depth + 10);
        EXPECT_EQ(level.seed->seed, seed);
        EXPECT_TRUE(texts.insert(levelgen_sector_text(seed, depth)).second);
    }
}

// A guest builds them from seed and depth alone, on whatever machine.
TEST(GeneratedSectors, AreTheSameOnEveryMachine) {
    EXPECT_EQ(fnv_64(levelgen_sector_text(1, 1)), 1216079133160885014u);
}
