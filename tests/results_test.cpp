/*
 * Checks the results table and the card between sectors: the order and texts of rows, the widths,
 * the lines for later cycles and the goal. Tables come from results_table_build or are filled by
 * hand, cards from sector_card_build on small maps, and one test draws both and counts pixels.
 */
#include "hud/results.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "hud/sector_card.h"
#include "small_game.h"

namespace {

using enum MarineStats::Counter;

MarineStats marine_who(uint8_t id, uint32_t killed, uint32_t harmed) {
    MarineStats marine{.id = id};
    marine.counters[kills] = killed;
    marine.counters[damage] = harmed;
    return marine;
}

}  // namespace

TEST(Results, TheBestComeFirstAndWhoDidNothingIsThereToo) {
    MarineStats first = marine_who(0, 5, 100);
    first.counters[shots] = 3;
    first.counters[hits] = 2;
    for (const size_t slot : {SHOTGUN, RAILGUN}) first.counters[weapon_damage + slot] = 40;
    const MarineStats list[] = {first, marine_who(1, 5, 12'399)};
    const uint8_t ids[] = {0, 1, 2};
    const RosterEntry roster[] = {
        {0, "ANNA"        },
        {1, "BARTHOLOMEUS"}
    };
    // Both marines have 5 kills, so the damage of 12399 against 100 decides. Id 2 has neither
    // stats nor a roster name, yet gets a row, named after its id plus one.
    const ResultsTable table = results_table_build("", list, {}, {ids, roster, 2});
    ASSERT_EQ(table.rows.size(), 3u);
    // Names are cut to ten letters, and 12399 is cut, not rounded, to 12.3K, while 2 hits of 3
    // shots round up to 67%. Shotgun and railgun tie at 40 damage, and the shotgun is shown.
    EXPECT_EQ(table.rows[0].name, "BARTHOLOME");
    EXPECT_EQ(table.rows[0].texts[2], "12.3K");
    EXPECT_EQ(table.rows[1].texts, (ColumnTexts{"5", "0", "100", "0", "0", "67%", "0", "SHOTGUN"}));
    EXPECT_EQ(table.rows[2].name, "MARINE 3");
    EXPECT_EQ(table.rows[2].texts, (ColumnTexts{"0", "0", "0", "0", "0", "-", "0", "-"}));
    EXPECT_TRUE(table.rows[0].star && table.rows[1].star && !table.rows[2].star);
    EXPECT_TRUE(table.rows[2].local);
}

TEST(Results, TheTableFitsItsRoom) {
    // Only the gaps give way, eight of them beside 223 units of columns: 223 + 8 * 10 = 303 fits
    // in 320 but not in 300, where a gap of 8 gives 287.
    const std::tuple<int, int, int> cases[] = {
        {320, 10, 303},
        {300, 8,  287},
        {280, 6,  271},
    };
    for (auto [room, gap, width] : cases) {
        const ScoreTableLayout layout = score_table_measure({}, room);
        EXPECT_EQ(layout.gap, gap);
        EXPECT_EQ(layout.width, width);
    }
}

TEST(SectorCard, TheTableOfAWholeSquadLeavesTheTitleFree) {
    constexpr uint32_t TITLE = 0xF4EAD0;
    const SectorCard card{.title = "THE GRAVEYARD OF SHIPS"};
    ResultsTable table{
        .rows = {4, {.second = ColumnTexts{}}},
          .awards = {6, {.value = "MOST"}        }
    };
    for (const auto& [width, height] : {
             std::pair(640, 400), {683, 384},
               {640, 360}
    }) {
        Canvas alone = canvas_new(size_t(width), size_t(height)), full = alone;
        hud_draw_between_sectors(alone, {.card = card, .time = 20});
        hud_draw_between_sectors(full, {.card = card, .results = &table, .time = 20});
        // Both canvases start alike, so a table drawn over the title would lower the count of its
        // colour.
        EXPECT_EQ(std::ranges::count(full.pixels, TITLE), std::ranges::count(alone.pixels, TITLE));
    }
}

TEST(SectorCard, LaterCyclesAreAnnounced) {
    const std::tuple<uint32_t, const char*, const char*> cases[] = {
        {2, "ONE RANK UP",   "STRONGER +15%"},
        {6, "ALL CHAMPIONS", "STRONGER +60%"},
    };
    Game game = game_from_map("M..g");
    EXPECT_EQ(sector_card_build(game).lines.size(), 1u);  // the first contact with a grey
    for (auto [cycle, ranks, fury] : cases) {
        game.cycle = cycle;
        const SectorCard card = sector_card_build(game);
        ASSERT_EQ(card.lines.size(), 4u);
        EXPECT_EQ(card.lines[0].texts[0], ranks);
        EXPECT_EQ(card.lines[1].texts[1], fury);
    }
}

TEST(SectorCard, TheGoalIsWhatTheSectorAsksFor) {
    struct Case {
        size_t halls;  // held by a warden each
        const char* brief;
        bool has_giant;
        const char* goal;
    };
    // A brief goes before all else. Without one, two halls of wardens are named first and the
    // giant or the portal after them; with no halls a giant is the goal, and else the portal.
    const Case cases[] = {
        {0, "",               false, "FIND THE WAY TO THE PORTAL"                              },
        {0, "",               true,  "DESTROY THE OVERLORD - THE PORTAL OPENS"                 },
        {0, "DRAIN THE SUMP", true,  "DRAIN THE SUMP"                                          },
        {1, "DRAIN THE SUMP", true,  "DRAIN THE SUMP"                                          },
        {2, "DRAIN THE SUMP", true,  "DRAIN THE SUMP"                                          },
        {2, "",               true,  "BREAK THE 2 WARDENS HALL BY HALL - THEN THE OVERLORD"    },
        {2, "",               false, "BREAK THE 2 WARDENS HALL BY HALL - THEN REACH THE PORTAL"},
    };
    for (const auto& [halls, brief, has_giant, goal] : cases) {
        Game game = game_from_map("M..g");
        // The grey of the map is turned into the giant.
        if (has_giant) game.machines[0].kind = MachineKind::boss_overlord;
        game.level.brief = brief;
        // A titan can be a warden too.
        game.level.doors.assign(halls, Door{.wardens = {FIRST_TITAN_WARDEN}});
        EXPECT_EQ(sector_card_build(game).goal, goal);
    }
}
