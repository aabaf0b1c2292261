/*
 * Draws single HUD pages into a canvas and judges them by their raw pixels. Each page starts out
 * filled with CLEAR, so a pixel with another value has been drawn on. The tests set up a View and
 * a Game for one screen, then check how dark the page is, whether two pages are alike, or whether
 * the drawing reaches the last pixel.
 */
#include "hud/hud_page.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "small_game.h"

namespace {

// The top byte says how much of the picture behind shows through, 255 for all of it.
constexpr uint32_t CLEAR = 0xFF000000;

std::vector<uint32_t> page_of(View& view, const Game& game, size_t width = 320,
                              size_t height = 200) {
    Canvas page = canvas_new(width, height);
    page.pixels.assign(page.pixels.size(), CLEAR);
    hud_draw_page(page, view, game);
    return page.pixels;
}

}  // namespace

TEST(HudPage, GrowsDarkBeforeTheCreditsRoll) {
    Game game = game_from_map("M");
    View view = view_new();
    for (const auto& [time, clear] : {
             std::pair{-18.0f,  255u},
             {-17.45f, 127u},
             {-17.0f,  0u  }
    }) {
        game.ending = Ending{.timer = time};
        const std::vector<uint32_t> page = page_of(view, game);
        // The largest top byte belongs to the clearest pixel, so at 0 the whole page is dark.
        EXPECT_EQ(std::ranges::max(page) >> 24, clear) << time;
    }
}

// The camera of the game before, which was looking at something, is still there.
TEST(HudPage, TellsThatItWaitsForTheHost) {
    Game game = game_from_map("M");
    game.predict.has_state = false;
    View view = view_new();
    const std::vector<uint32_t> waiting = page_of(view, game);
    // CLEAR is the smallest value with a top byte of 255, so another minimum means that some pixel
    // lets less through.
    EXPECT_NE(std::ranges::min(waiting), CLEAR);
    view.camera_override = CameraOverride{};
    EXPECT_EQ(page_of(view, game), waiting);
}

// Its letters are two pixels large, and one is left over.
TEST(HudPage, ScreensCoverAnOddPageToItsCorner) {
    const std::pair<const char*, void (*)(View&, Game&)> screens[] = {
        {"menu",    [](View& view, Game&) { view.menu_view = MenuView{}; }                  },
        {"card",    [](View&,      Game& game) { game.ready_up = {.state = 1, .timer = 3}; }},
        {"flight",  [](View& view, Game&) { view.camera_override = CameraOverride{}; }      },
        {"results",
         [](View&,                 Game& game) {
             game.end_state = EndState::cleared;
             game.ending = Ending{.timer = 5};
         }                                                                },
        {"defeat",  [](View&,      Game& game) { game.end_state = EndState::all_down; }     },
    };
    for (const auto& [what, open] : screens) {
        Game game = game_from_map("M");
        View view = view_new();
        open(view, game);
        // The last pixel is the bottom right corner, in the odd column and the odd row at once.
        EXPECT_NE(page_of(view, game, 641, 401).back(), CLEAR) << what;
    }
}

// The radar and the counters at the right edge would stand out of it.
TEST(HudPage, AMapAsWideAsThePageCoversItsLastColumn) {
    Game game = game_from_map("M");
    View view = view_new();
    view.map_open = true;
    for (const size_t width : {640, 641})
        EXPECT_NE(page_of(view, game, width, 400)[width - 1], CLEAR) << width;
}
