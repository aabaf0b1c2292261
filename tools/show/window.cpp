/*
 * Draws moving rings in a window, to try input and display by hand. Each pass of the loop reads
 * the input, moves the centre of the rings, computes a small picture and shows it in a window
 * opened at three times its size.
 */
#include <fmt/format.h>

#include <cmath>
#include <vector>

#include "app/screen.h"
#include "base/instants.h"
#include "show.h"

namespace {

constexpr int WIDTH = 320;
constexpr int HEIGHT = 200;

// Rings that run outwards from a point, under one lamp for each key.
std::vector<uint32_t> rings_picture(float x, float y, double time, const KeySet& held) {
    std::vector<uint32_t> pixels;
    for (int row = 0; row < HEIGHT; ++row) {
        for (int column = 0; column < WIDTH; ++column) {
            const double distance = std::hypot(float(column) - x, float(row) - y);
            // Swings between 20 and 180, so the cast never meets a negative number. Rings lie
            // about 38 pixels apart and travel 30 pixels a second.
            const auto light = uint32_t(100 + 80 * std::sin(distance / 6 - 5 * time));
            pixels.push_back(light << 8 | light / 2);
        }
    }
    for (size_t key = 0; key < KEY_COUNT; ++key) {
        for (size_t i = 0; i < 36; ++i) {
            // Squares of 6 by 6, 7 apart: key 3 starts at column 23. There is room for 45 keys
            // before one wraps onto the next row.
            pixels[(2 + i / 6) * WIDTH + 7 * key + 2 + i % 6] = held[key] ? 0xFFD060 : 0x202020;
        }
    }
    return pixels;
}

// The left button captures the mouse, F11 changes to full screen and back, Escape ends.
int window_show_rings(Words) {
    Screen screen = screen_open("rings", WIDTH * 3, HEIGHT * 3);
    const Instant start = instant_now();
    float x = WIDTH / 2;
    float y = HEIGHT / 2;
    bool f11_before = false;
    while (window_input(*screen.window).open) {
        const FrameInput input = screen_input(screen);
        const auto held = [&](Key key) { return input.actions[size_t(key)]; };
        if (held(Key::escape)) break;
        if (held(Key::f11) && !f11_before) screen_toggle_fullscreen(screen);
        // Remembered for the next pass, so holding the key toggles once.
        f11_before = held(Key::f11);
        window_capture_mouse(*screen.window, held(Key::mouse_left));
        x += input.mouse_dx / 3;
        y += input.mouse_dy / 3 - 10 * input.wheel;
        if (!input.typed.empty()) fmt::print("typed {}\n", input.typed);
        const double time = seconds_between(start, instant_now());
        screen_show(screen, rings_picture(x, y, time, input.actions), WIDTH, HEIGHT);
    }
    return 0;
}

const bool added = show_add(
    {"window", "", "a moving picture that follows keys, mouse and wheel", window_show_rings});

}  // namespace
