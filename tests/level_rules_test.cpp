/*
 * Runs the playability rules over the built-in sectors, and then proves that the rules notice
 * damage. The first test expects no fault from any sector that has a text, including the light
 * check. The second takes sound sectors, breaks one thing in each and looks for the matching
 * reason among the faults. Its cases depend on the layout of the real sectors, so editing a sector
 * may call for new positions here.
 */
#include "level_light.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/parallel.h"
#include "levels/levels_parse.h"
#include "levels/levels_texts.h"
#include "levels/world.h"

namespace {

// Both results are taken without a check, so the index must have a text and that text must parse.
Level sector(uint32_t index) {
    return *level_parse(*level_text_by_index(index), index);
}

}  // namespace

// `show levels` says the same.
TEST(LevelRules, EverySectorCanBePlayed) {
    std::vector<std::vector<std::string>> faults(96);
    // Each worker writes to its own entry, so no lock is needed. Failures are reported afterwards
    // in one thread, which also keeps them in the order of the sectors.
    parallel_for(faults.size(), [&](size_t i) {
        if (level_text_by_index(uint32_t(i)))
            faults[i] = level_faults(sector(uint32_t(i)), {check_light});
    });
    for (size_t i = 0; i < faults.size(); ++i)
        for (const std::string& fault : faults[i]) ADD_FAILURE() << i << ": " << fault;
}

TEST(LevelRules, ASpoiltSectorIsRefusedWithTheReason) {
    struct Case {
        uint32_t sector;
        const char* fault;
        void (*spoil)(Level& level);
    };
    const auto lose_fuses = [](Level& level) {
        std::erase_if(level.things, [](const Thing& t) { return t.kind == SpawnKind::fuse; });
    };
    // The post stands in the middle of cell 13, 23, as 864 / 64 = 13.5, and its radius of 110
    // fills the way beyond that cell.
    const auto block_way = [](Level& level) {
        level.props[0] = {.pos = Vec2(864, 1504), .radius = 110, .height = 60};
    };
    // Grids are indexed as row times width plus column: this is column 10 of row 24 in a sector 62
    // cells wide.
    const auto dig_pit = [](Level& level) { level.floor[24 * 62 + 10] = -40; };
    // By the same count this is column 46 of row 64, the cell that the expected fault names.
    const auto fill_vat = [](Level& level) { level.floor[64 * 104 + 46] += 100; };
    const auto move_valve = [](Level& level) { level.props[level.pools[0].valve].pos.x = 100; };
    const auto move_route = [](Level& level) { level.titans[1].route[0] = Vec2(64, 64); };
    const Case cases[] = {
        {0, "door at 34,23 never opens",  lose_fuses                                       },
        {0, "the exit is never reached",  block_way                                        },
        {0, "no way back",                dig_pit                                          },
        {0, "door at 34,22: no wall",     [](Level& l) { l.doors[0].cells.pop_back(); }    },
        {0, "2 bosses, not 1",            [](Level& l) { l.things.push_back(l.things[0]); }},
        {1, "the valve of pool 1",        move_valve                                       },
        {4, "the liquid at 46,64 stands", fill_vat                                         },
        {5, "looks like a floor",         [](Level& l) { l.style[43 * 122 + 62] = 2; }     },
        {5, "is never reached",           [](Level& l) { l.bridge_switches.clear(); }      },
        {5, "moves no floor",             [](Level& l) { l.cell_sets.clear(); }            },
        {5, "no eye wakes hall",          [](Level& l) { l.eyes.clear(); }                 },
        {8, "no room for a titan at 1,1", move_route                                       },
        {9, "the start has no roof",      [](Level& l) { l.start.x += 12 * CELL_SIZE; }    },
    };
    for (const auto& [index, expected, spoil] : cases) {
        Level level = sector(index);
        spoil(level);
        // What was derived from the lists must be worked out again after the change, or the rules
        // would judge the old state.
        level_finish(level);
        const auto faults = level_faults(level);
        // One spoilt thing can cause several faults, so it is enough that one of them contains the
        // expected words.
        EXPECT_TRUE(std::ranges::any_of(
            faults, [&](const std::string& fault) { return fault.find(expected) != fault.npos; }))
            << index << ": " << expected << ", but " << fmt::format("{}", fmt::join(faults, "; "));
    }
}
