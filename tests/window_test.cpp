/*
 * Opens windows on a test display, sends them keys and mouse moves from outside, and reads back
 * the input they report or the pixels they show. Input arrives only through window_update, so the
 * tests step frames until what they wait for turns up. The pixel checks count on a screen of 1280
 * x 1024 with the window in its centre. The display is shared, so a test that changes its settings
 * changes them for the others too.
 */
#include "platform/window.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "base/instants.h"
#include "test_display.h"

namespace {

constexpr float FRAME = 0.005f;

// Returns once the window is active, since keys go to the window that has the focus. The pointer
// then rests at 50, 40 inside it, which the mouse test counts from. The handle is empty if opening
// failed, so callers assert it first.
WindowHandle test_window(int width, int height) {
    test_display_start();
    WindowHandle window = window_open({.title = "test", .width = width, .height = height});
    if (!window) return window;
    window_set_interval(*window, FRAME);
    test_display_do("search --sync --name '^test$' windowfocus --sync mousemove --window %1 50 40");
    while (!window_input(*window).active) window_update(*window);
    return window;
}

// All frames until the condition holds, two seconds at most; the last one is the window's input.
bool frames_until(GameWindow& window, const std::function<bool(const WindowInput&)>& condition) {
    // Time is counted in frames, not measured: a slow machine still gets about 2 / 0.005 = 400
    // updates. The update comes before the check, so input from before the call cannot satisfy the
    // condition.
    for (float time = 0; time < 2; time += FRAME) {
        window_update(window);
        if (condition(window_input(window))) return true;
    }
    return false;
}

bool is_held(const WindowInput& input, Key key) {
    return input.held[size_t(key)];
}

}  // namespace

TEST(Window, KeysAreHeldAndType) {
    WindowHandle window = test_window(320, 200);
    ASSERT_TRUE(window);
    const Instant start = instant_now();
    test_display_do("keydown w");
    ASSERT_TRUE(frames_until(*window, [](auto& input) { return is_held(input, Key::w); }));
    // Once when pressed, after 0.25 s again, then twenty times a second. A frame that a busy
    // machine holds up counts no more than two.
    std::string typed = window_input(*window).typed;
    double counted = 0;
    while (typed.size() < 9 && counted < 2) {
        const Instant before = instant_now();
        window_update(*window);
        counted += std::min<double>(seconds_between(before, instant_now()), 2 * FRAME);
        EXPECT_TRUE(is_held(window_input(*window), Key::w));
        // The typed text belongs to one frame and is gone with the next update, so it is gathered
        // here.
        typed += window_input(*window).typed;
    }
    EXPECT_EQ(typed, "WWWWWWWWW");
    // Nine letters take one press, 0.25 s to the second, and seven more at 0.05 s: 0.6 s. The
    // clock has to show at least that; the counted time, where a frame adds 0.01 s at most, may
    // run only a little over.
    EXPECT_GT(seconds_between(start, instant_now()), 0.6);
    EXPECT_LT(counted, 0.7);
    test_display_do("keyup w");
    EXPECT_TRUE(frames_until(*window, [](auto& input) { return !is_held(input, Key::w); }));

    // Taps that end before the next frame.
    test_display_do("key --delay 0 e minus BackSpace 7 F2");
    // F2 is the last key sent and types nothing, so its frame marks the end of the taps. That same
    // frame must still show e as held, although it was let go long before.
    ASSERT_TRUE(frames_until(*window, [](auto& input) { return is_held(input, Key::f2); }));
    EXPECT_TRUE(is_held(window_input(*window), Key::e));
    EXPECT_EQ(window_input(*window).typed, "E-\b7");
}

TEST(Window, PlusAndMinusAreWhereTheKeyboardSaysSo) {
    WindowHandle window = test_window(320, 200);
    ASSERT_TRUE(window);
    struct Keyboard {
        const char* language;
        int plus;  // the key's number for the display
        int minus;
    };
    // The same key means different things: 20 is plus on the Swedish keyboard and minus on the
    // American one. The number alone therefore cannot decide.
    const Keyboard keyboards[] = {
        {"de", 35, 61},
        {"se", 20, 61},
        {"fr", 21, 20}, // - shares its key with 6
        {"us", 21, 20},
    };
    for (const Keyboard& keyboard : keyboards) {
        // The layout changes while the window is open, so the window has to notice it without
        // being opened again.
        ASSERT_EQ(std::system(fmt::format("setxkbmap {}", keyboard.language).c_str()), 0);
        const auto tap = [&](int key, Key meant) {
            test_display_do(fmt::format("key --delay 0 {}", key));
            return frames_until(*window, [&](auto& input) { return is_held(input, meant); });
        };
        EXPECT_TRUE(tap(keyboard.plus, Key::plus)) << keyboard.language;
        EXPECT_FALSE(is_held(window_input(*window), Key::minus)) << keyboard.language;
        EXPECT_EQ(window_input(*window).typed, "") << keyboard.language;
        EXPECT_TRUE(tap(keyboard.minus, Key::minus)) << keyboard.language;
        EXPECT_EQ(window_input(*window).typed, "-") << keyboard.language;
    }
}

TEST(Window, MouseTurnsOnlyWhileCaptured) {
    WindowHandle window = test_window(320, 200);
    ASSERT_TRUE(window);
    const auto moved = [](auto& input) { return input.moved_x != 0 || input.moved_y != 0; };
    test_display_do("mousemove_relative 10 5");
    // The pointer started at x = 50, so 10 to the right is 60. Free movement changes the place
    // only and must not turn the view.
    EXPECT_TRUE(frames_until(*window, [](auto& input) { return input.mouse_x == 60; }));
    EXPECT_FALSE(moved(window_input(*window)));

    window_capture_mouse(*window, true);
    window_update(*window);
    // Capturing the mouse must not itself count as a movement, or the view would jump.
    EXPECT_FALSE(moved(window_input(*window)));
    test_display_do("mousemove_relative -- -30 7");
    ASSERT_TRUE(frames_until(*window, moved));
    EXPECT_EQ(window_input(*window).moved_x, -30);
    EXPECT_EQ(window_input(*window).moved_y, 7);

    // Buttons 4 and 5 are the wheel, up and down: 1 + 1 - 1 + 1 = 2. The left click comes last and
    // tells when the notches are complete; they are summed because they may be spread over several
    // frames.
    test_display_do("click 4 click 4 click 5 click 4 click 1");
    int notches = 0;
    EXPECT_TRUE(frames_until(*window, [&](auto& input) {
        notches += input.wheel;
        return is_held(input, Key::mouse_left);
    }));
    EXPECT_EQ(notches, 2);
}

TEST(Window, PictureGrowsByWholePixels) {
    test_display_start();
    WindowHandle window = window_open({.title = "picture", .width = 110, .height = 100});
    ASSERT_TRUE(window);
    // 50 x 40 in rows of 60, twice as large: black are 5 columns left and right, 10 rows above and
    // below.
    std::vector<uint32_t> pixels(60 * 40, 0x123456);
    pixels[0] = 0xFF0000;
    // The last pixel of the picture: column 49 of row 39, in rows that are 60 long. Columns 50 to
    // 59 are padding and must not show.
    pixels[49 + 39 * 60] = 0x00FF00;
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(window_show(*window, pixels, 50, 40, 60));
    const NativeWindow native = *window_native(*window);
    EXPECT_NE(native.window, 0u);
    const auto shows = [&](int x, int y) {
        return test_display_pixel((1280 - 110) / 2 + x, (1024 - 100) / 2 + y);
    };
    EXPECT_EQ(shows(4, 50), 0u);
    EXPECT_EQ(shows(5, 9), 0u);
    // Picture pixel 0 covers columns 5 and 6 and rows 10 and 11 of the window, so this is its far
    // corner. Column 7 already belongs to the next pixel, and 104, 89 is the far corner of the
    // last one.
    EXPECT_EQ(shows(6, 11), 0xFF0000u);
    EXPECT_EQ(shows(7, 11), 0x123456u);
    EXPECT_EQ(shows(104, 89), 0x00FF00u);
    EXPECT_EQ(shows(105, 89), 0u);
}

TEST(Window, PictureThatDoesNotFitTwiceFillsTheWindowEvenly) {
    test_display_start();
    WindowHandle window = window_open({.title = "small picture", .width = 80, .height = 60});
    ASSERT_TRUE(window);
    // Three lines, as letters have them, become one and a half pixels wide wherever they stand.
    std::vector<uint32_t> pixels(50 * 40);
    for (size_t x : {0, 25, 49})
        for (size_t y = 0; y < 40; ++y) pixels[x + y * 50] = 0x6400C8;
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(window_show(*window, pixels, 50, 40, 50));
    // The picture grows 60 / 40 = 1.5 times, to 75 x 60. Six neighbouring pixels take in a whole
    // line with its blended edges, and the rest is black, so their sum is the line's width times
    // its colour: 1.5 x 100 red and 1.5 x 200 blue.
    for (int y : {0, 31, 59}) {
        for (int x : {0, 35, 74}) {
            uint32_t red = 0, blue = 0;
            for (int i = 0; i < 6; ++i) {
                const uint32_t pixel =
                    test_display_pixel((1280 - 80) / 2 + x + i, (1024 - 60) / 2 + y);
                red += pixel >> 16;
                blue += pixel & 0xFF;
            }
            EXPECT_EQ(red, 150u) << x << " " << y;
            EXPECT_EQ(blue, 300u) << x << " " << y;
        }
    }
}

TEST(Window, LeavesRoomForItsFrame) {
    test_display_start();
    WindowHandle window = window_open({.title = "large", .width = 1000, .height = 1020});
    ASSERT_TRUE(window);
    EXPECT_EQ(window_input(*window).width, 1000);
    EXPECT_LE(window_input(*window).height, 1024 - 40);  // title bars are up to 40 pixels high
}

TEST(Window, BelievesOnlySoundRoomBesidePanels) {
    test_display_start();
    // The room is x, y, width and height. A room only 100 high, or one that begins at 2000 on a
    // screen 1280 wide, is ignored and the window keeps its 800. A room of 700 is believed, and
    // the window gets 48 less.
    const std::pair<const char*, int> cases[] = {
        {"0, 0, 1280, 100",     800},
        {"2000, 0, 1280, 1024", 800},
        {"0, 0, 1280, 700",     652},
    };
    for (auto [room, height] : cases) {
        const std::string set =
            fmt::format("xprop -root -format _NET_WORKAREA 32c -set _NET_WORKAREA '{}'", room);
        ASSERT_EQ(std::system(set.c_str()), 0);
        const WindowHandle window = window_open({.title = "room", .width = 1000, .height = 800});
        // Removed before anything is asserted about the window, so that a failure does not leave
        // the false room to later tests.
        EXPECT_EQ(std::system("xprop -root -remove _NET_WORKAREA"), 0);
        ASSERT_TRUE(window);
        EXPECT_EQ(window_input(*window).width, 1000) << room;
        EXPECT_EQ(window_input(*window).height, height) << room;
    }
}

TEST(Window, FullScreenCoversTheMonitor) {
    test_display_start();
    WindowHandle window = window_open({.title = "small", .width = 320, .height = 200});
    ASSERT_TRUE(window);
    const int monitor = window_monitor(*window).value().number;
    window = window_open({.title = "full", .fullscreen = true, .monitor = monitor});
    ASSERT_TRUE(window);
    // As large as the screen, so the picture is shown pixel for pixel, and the two opposite
    // corners prove that no border is left.
    const std::vector<uint32_t> pixels(1280 * 1024, 0x123456);
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(window_show(*window, pixels, 1280, 1024, 1280));
    EXPECT_EQ(window_input(*window).width, 1280);
    EXPECT_EQ(test_display_pixel(0, 0), 0x123456u);
    EXPECT_EQ(test_display_pixel(1279, 1023), 0x123456u);
}
