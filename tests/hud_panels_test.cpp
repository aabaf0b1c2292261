/*
 * Draws parts of the heads-up display on a small page and judges them by single colours, or by the
 * markers handed back. The page starts with one value in all its pixels, so a drawn colour can be
 * found by searching it. The marker test moves one mate around a fixed camera and reads the
 * markers anew after each move.
 */
#include "hud/hud_panels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "hud/hud_labels.h"
#include "small_game.h"

namespace {

constexpr uint32_t CLEAR = 0xFF000000;

Canvas clear_page() {
    Canvas page = canvas_new(320, 200);
    std::ranges::fill(page.pixels, CLEAR);
    return page;
}

bool shows(const Canvas& page, uint32_t colour) {
    return std::ranges::find(page.pixels, colour) != page.pixels.end();
}

}  // namespace

TEST(HudPanels, ALostSectorIsDarkBehindItsPanel) {
    Canvas page = clear_page();
    page.pixels[0] = 0xFFFFFF;
    hud_draw_sector_end_overlay(page, false);
    // About 35 percent is kept in both cases: the white falls from 0xFF to 0x59, and the top byte
    // of an empty pixel from 0xFF to 0x5A.
    EXPECT_EQ(page.pixels[0], 0x595959u);
    EXPECT_EQ(page.pixels[1], 0x5A000000u);
    EXPECT_TRUE(shows(page, 0xE04030));
}

TEST(HudPanels, ABannerLeavesNoEmptyBox) {
    const std::pair<float, bool> cases[] = {
        {0,    false},
        {0.1f, false},
        {0.2f, true },
        {5,    true },
    };
    for (auto [left, is_solid] : cases) {
        Canvas page = clear_page();
        hud_draw_center_banner(page, "CYCLE 2", "STRONGER", left);
        // Text and box have to vanish together: with 0.1 left neither colour may show, with 0.2
        // both must.
        EXPECT_EQ(shows(page, 0xF4EAD0), is_solid) << left;
        EXPECT_EQ(shows(page, 0x7F101010), is_solid) << left;
    }
}

TEST(HudLabels, MatesWhoAreDownAreMarkedWhereTheyLieOrAtTheEdge) {
    Game game = game_from_map("M....M");
    const Canvas page = canvas_new(320, 200);
    View view;
    view.camera = {.focal = 160, .centre_x = 160, .centre_y = 100};
    Player& mate = game.players[1];
    mate.bleed_out = 10;
    const Player& own = game.players[0];
    view.camera.eye = own.pos;

    const auto ahead = hud_collect_downed_mate_markers(page, view, game, 0);
    ASSERT_EQ(ahead.size(), 1u);
    EXPECT_TRUE(ahead[0].on_screen);
    EXPECT_EQ(ahead[0].x, 160);
    // Five cells of 64 units lie between the two, and 320 units are told as 10, so one step is 32
    // units.
    EXPECT_EQ(ahead[0].distance, 10);

    mate.pos.x = own.pos.x - 200;
    const auto behind = hud_collect_downed_mate_markers(page, view, game, 0);
    EXPECT_FALSE(behind[0].on_screen);
    EXPECT_GT(behind[0].y, 100);

    mate.pos.x = own.pos.x;
    mate.pos.z = own.pos.z + 200;
    const auto aside = hud_collect_downed_mate_markers(page, view, game, 0);
    // The arrow's tip lies 24 pixels from the marker along its angle, and must end near the right
    // edge without leaving the page.
    const float arrow = aside[0].x + 24 * std::cos(aside[0].angle);
    EXPECT_GT(arrow, 300);
    EXPECT_LE(arrow, 320);
}
