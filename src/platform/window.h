#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/tables.h"
#include "base/vectors.h"

// The window of the game, its keyboard and its mouse. Main thread only.

// The keys and mouse buttons that the game knows, by their place on the keyboard: `w` is the key
// above `s` in every language. Only `plus` and `minus` go by what the key says.
enum class Key : uint8_t {
    // clang-format off
    w, a, s, d, up, down, left, right, page_up, page_down,
    left_ctrl, space, r, n, b, k, e,
    digit_1, digit_2, digit_3, digit_4, digit_5, digit_6, digit_7, digit_8,
    f2, f10, f11, enter, backspace, delete_, shift, alt, tab, escape,
    mouse_left, mouse_right, f, plus, minus, v, q,
    // clang-format on
};
constexpr size_t KEY_COUNT = ENUM_SIZE<Key>;
using KeySet = std::array<bool, KEY_COUNT>;  // true while held, by Key

struct Monitor {
    int number = 0;
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    int refresh = 0;  // pictures a second, 0 when unknown
};

struct WindowOptions {
    std::string title{};
    int width = 0;  // of the picture, without the frame; maximised where there is less room
    int height = 0;
    bool fullscreen = false;  // covers the monitor, whatever the size above
    int monitor = 0;
    std::vector<uint32_t> icon{};  // a square of 0xAARRGGBB, or nothing
};

// What the player did between the last two updates.
struct WindowInput {
    bool open = true;       // false once the player or the system asked the window to close
    bool active = false;    // the window has the keyboard; without it no key is held or typed
    bool captured = false;  // the mouse; its place says nothing then
    int width = 0;
    int height = 0;
    int mouse_x = 0;
    int mouse_y = 0;
    int moved_x = 0;  // of a captured mouse, in pixels
    int moved_y = 0;
    int wheel = 0;      // whole notches, positive away from the player
    std::string typed;  // A-Z, 0-9, "-", "." and '\b'; a held key repeats
    KeySet held{};
};

struct GameWindow;
struct WindowClose {
    void operator()(GameWindow* window) const;
};
using WindowHandle = std::unique_ptr<GameWindow, WindowClose>;

// Empty when the system has no display.
WindowHandle window_open(const WindowOptions& options);

// Waits until the frame interval has passed since the last update, then takes in what happened.
void window_update(GameWindow& window);

// How many times larger a picture is shown in the middle of a window: a whole number, except where
// it does not fit twice and would be lost in a small one.
float picture_scale(Vec2 window, Vec2 picture);

// Shows a picture of 0x00RRGGBB, rows `stride` pixels apart, as large as picture_scale says, with
// black around it; then as window_update. False when the system refuses the picture.
[[nodiscard]] bool window_show(GameWindow& window, std::span<const uint32_t> pixels, int width,
                               int height, int stride);

// As of the last update.
const WindowInput& window_input(const GameWindow& window);

// A captured mouse is hidden and held in the window, and only its movement counts.
void window_capture_mouse(GameWindow& window, bool on);

void window_set_title(GameWindow& window, const std::string& title);

// Seconds from one update to the next; 0 for no waiting.
void window_set_interval(GameWindow& window, float seconds);

// The monitor that shows the window.
std::optional<Monitor> window_monitor(const GameWindow& window);

// What the GPU library needs to draw into the window.
struct NativeWindow {
    bool wayland = false;  // else X11
    void* display = nullptr;
    void* surface = nullptr;  // Wayland
    uint64_t window = 0;      // X11
};
std::optional<NativeWindow> window_native(const GameWindow& window);
