#include "app/display.h"

#include <gtest/gtest.h>

#include "test_display.h"

// Drivers begin anew at times, and take everything with them that was on the card.
TEST(Display, ReplacesALostCardUntilItHasFailedTooOften) {
    test_display_start();
    Display display = display_open({.pixel_rows = 90});
    if (!display.renderer) GTEST_SKIP() << "not even the software driver is here";
    const Game game = game_new(0);
    const LookPanel look = look_state_new();
    View view = view_new();
    const auto lose_card = [&] {
        gpu::device_force_loss(display.renderer->card.device, gpu::DeviceLostReason::unknown,
                               "trial");
        display_draw(display, look, view, game);
    };
    lose_card();
    ASSERT_TRUE(display.renderer);
    display_draw(display, look, view, game);
    EXPECT_EQ(display.renderer->frames, 1u);
    EXPECT_FALSE(renderer_lost_reason(*display.renderer));

    display.lost_cards = MOST_LOST_CARDS;
    lose_card();
    EXPECT_FALSE(display.renderer);
    display_draw(display, look, view, game);
}
