#include "app/display.h"

#include <gtest/gtest.h>

#include <set>

#include "full_fight.h"
#include "gfx/gfx_between.h"
#include "test_display.h"

// Drivers begin anew at times, and take everything with them that was on the card. The fight goes
// on: three times on a new renderer, then in the picture that the processor draws.
TEST(Display, ReplacesALostCardUntilItHasFailedTooOften) {
    test_display_start();
    Display display = display_open({.pixel_rows = 90});
    if (!display.renderer) GTEST_SKIP() << "not even the software driver is here";
    Game game = full_fight_new();
    const LookPanel look = look_state_new();
    View view = view_new();
    const auto play = [&] {
        full_fight_step(game);
        game_shown_between(game, 0.5f,
                           [&](const Game& shown) { display_draw(display, look, view, shown); });
    };
    for (uint32_t lost = 1; lost <= MOST_LOST_CARDS + 1; ++lost) {
        ASSERT_TRUE(display.renderer) << lost;
        play();
        gpu::device_force_loss(display.renderer->card.device, gpu::DeviceLostReason::unknown,
                               "trial");
        play();
        EXPECT_EQ(display.lost_cards, lost);
    }
    EXPECT_FALSE(display.renderer);
    play();
    EXPECT_GT(std::set(view.canvas.pixels.begin(), view.canvas.pixels.end()).size(), 100u);
}
