/*
 * Checks the sectors from index 96 on, which are built from room layouts. The first test pins
 * seed, size, boss and heavy machines of five of them; the second plays a thousand to see that the
 * boss can be met and the exit reached.
 */
#include "levels/room_layouts.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/random.h"
#include "game/sectors.h"
#include "levels/levels_play.h"

namespace {

struct LayoutCase {
    uint32_t index;
    uint32_t first_draw;
    size_t width;
    size_t height;
    SpawnKind boss;
    SpawnKind heavy;  // none: the sector has no such machines
};
constexpr auto LAYOUT_CASES = std::to_array<LayoutCase>({
    {96,  0xAE877E1E, 44, 30, SpawnKind::overlord,    SpawnKind::loader  },
    {97,  0xCC2D7B32, 48, 36, SpawnKind::broodmother, SpawnKind::gardener},
    {98,  0xAA00A86C, 48, 38, SpawnKind::voidtyrant,  SpawnKind::driller },
    {99,  0x855D4149, 44, 44, SpawnKind::arsenal,     SpawnKind::siege   },
    {100, 0xF5A5C029, 40, 40, SpawnKind::broodmother, SpawnKind::none    },
});

}  // namespace

TEST(RoomLayouts, EachHasItsPlanAndMachines) {
    for (const auto& [index, first_draw, width, height, boss, heavy] : LAYOUT_CASES) {
        // The first draw pins both the seed and the generator, on which the whole plan rests.
        uint32_t rng = room_layout_seed(index);
        EXPECT_EQ(random_bits(rng), first_draw) << index;
        const Level level = level_build(index);
        EXPECT_EQ(level.index, index);
        EXPECT_EQ(level.variant, index - 95);
        EXPECT_EQ(level.width, width) << index;
        EXPECT_EQ(level.height, height) << index;
        EXPECT_EQ(level.things[0].kind, boss) << index;
        // Where no heavies are expected this counts things of kind none, and there must be none of
        // those either.
        const auto heavies = std::ranges::count(level.things, heavy, &Thing::kind);
        EXPECT_EQ(heavies > 0, heavy != SpawnKind::none) << index;
        EXPECT_LE(heavies, 3) << index;
    }
}

// Props stay out of the mouths of corridors. An obelisk may stand in one: it can be shot down.
TEST(RoomLayouts, CanBeWon) {
    for (uint32_t index = 96; index < 1096; ++index) {
        Level level = level_build(index);
        std::erase_if(level.things,
                      [](const Thing& thing) { return thing.kind == SpawnKind::obelisk; });
        const LevelPlay play = level_play(level);
        // Thing 0 is the boss, as the test above expects; erasing the obelisks keeps the order, so
        // the index still holds.
        EXPECT_TRUE(play_met_thing(play, 0)) << index;
        EXPECT_TRUE(play_reached(play, ground(*level.exit))) << index;
    }
}
