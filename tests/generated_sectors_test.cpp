/*
 * Builds sectors from seed and depth and checks that they keep the level rules, differ from one
 * another, leave their giant room to walk and come out the same everywhere. Two sectors are
 * compared, or one is pinned, through the text of levelgen_sector_text; the other checks work on
 * the finished Level.
 */
#include <gtest/gtest.h>

#include <set>

#include "base/hashes.h"
#include "base/lists.h"
#include "game/sectors.h"
#include "levelgen/levelgen.h"
#include "levels/levels_play.h"
#include "levels/levels_rules.h"
#include "levels/world.h"

namespace {

// Cells that a body as wide as this gets to from there, with all doors shut.
size_t cells_reached(const Level& level, Vec2 from, float radius) {
    // The list is both the queue and the record of cells seen: it grows while `next` walks along
    // it, and the loop ends once no new cell fits. The start counts even if the body does not fit
    // there.
    std::vector<Cell> reached{world_cell_at(from)};
    for (size_t next = 0; next < reached.size(); ++next)
        for (const Cell side : CELL_SIDES) {
            const Cell cell = reached[next] + side;
            const float floor = world_floor_at(level, reached[next]);
            if (!list_has(reached, cell) &&
                world_circle_fits(level, cell_centre(cell), radius, floor, false))
                reached.push_back(cell);
        }
    return reached.size();
}

}  // namespace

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

TEST(GeneratedSectors, PillarsDoNotPenTheirGiantIn) {
    for (const auto& [seed, depth] : {
             std::pair{41,  6 },
             {182, 3 },
             {103, 8 },
             {11,  12}
    }) {
        const Level level = level_generated(uint64_t(seed), uint32_t(depth));
        const auto giant =
            size_t(std::ranges::find_if(level.things, is_machine) - level.things.begin());
        const Vec2 at = level.things[giant].pos;
        // A body of radius 20 gives the measure: where it reaches 100 cells, the giant must reach
        // at least 51.
        EXPECT_GT(2 * cells_reached(level, at, thing_radius(level, giant)),
                  cells_reached(level, at, 20))
            << level.name;
    }
}

// A guest builds them from seed and depth alone, on whatever machine.
TEST(GeneratedSectors, AreTheSameOnEveryMachine) {
    // Any change to the generated text changes this hash, so a deliberate one needs a new number
    // here.
    EXPECT_EQ(fnv_64(levelgen_sector_text(1, 1)), 9266522819842459725u);
}
