/*
 * Opens the window, replaces it when full screen is toggled, hands its input to the game and shows
 * pictures in it. `Screen` keeps title, size and style, from which a new window can be built, and
 * each new one is then paced by its monitor. Failing to open a window or to show a picture is
 * fatal.
 */
#include "app/screen.h"

#include <cstring>
#include <string_view>
#include <vector>

#include "base/embedded.h"
#include "base/fatal.h"

namespace {

constexpr int USUAL_REFRESH = 60;

std::vector<uint32_t> icon_picture() {
    const std::string_view bytes = embedded_file("textures", "icon.bin");
    // Counts whole pixels only, so odd bytes at the end are dropped. The bytes are copied because
    // they need not be aligned for 32-bit access.
    std::vector<uint32_t> pixels(bytes.size() / sizeof(uint32_t));
    std::memcpy(pixels.data(), bytes.data(), pixels.size() * sizeof(uint32_t));
    return pixels;
}

WindowHandle window_for(const Screen& screen, int monitor) {
    WindowHandle window = window_open({.title = screen.title,
                                       .width = screen.width,
                                       .height = screen.height,
                                       .fullscreen = screen.fullscreen,
                                       .monitor = monitor,
                                       .icon = icon_picture()});
    if (!window) fatal("failed to create window");
    return window;
}

}  // namespace

Screen screen_open(const std::string& title, int width, int height) {
    Screen screen{.title = title, .width = width, .height = height};
    screen.window = window_for(screen, 0);
    screen_pace_by_monitor(screen);
    return screen;
}

void screen_toggle_fullscreen(Screen& screen) {
    // Asked while the old window still exists, so that the new one opens on the same monitor.
    const auto monitor = window_monitor(*screen.window);
    if (!monitor) return;
    screen.fullscreen = !screen.fullscreen;
    // Width and height are left alone, so leaving full screen brings back the old size.
    screen.window = window_for(screen, monitor->number);
    screen_pace_by_monitor(screen);
}

void screen_pace_by_monitor(Screen& screen) {
    const int refresh = window_monitor(*screen.window).value_or(Monitor{}).refresh;
    const bool is_likely = refresh >= 30 && refresh <= 480;
    // A rate of 144 gives 1/144 s; one outside 30 to 480 counts as 60.
    window_set_interval(*screen.window, 1 / float(is_likely ? refresh : USUAL_REFRESH));
}

FrameInput screen_input(const Screen& screen) {
    const WindowInput& input = window_input(*screen.window);
    std::optional<Vec2> mouse;
    // A captured mouse has no position, only movement.
    if (!input.captured) mouse = Vec2{float(input.mouse_x), float(input.mouse_y)};
    return {.typed = input.typed,
            .mouse_dx = float(input.moved_x),
            .mouse_dy = float(input.moved_y),
            .width = float(input.width),
            .height = float(input.height),
            .mouse = mouse,
            .wheel = float(input.wheel),
            .actions = input.held,
            .active = input.active};
}

void screen_show(Screen& screen, std::span<const uint32_t> pixels, size_t width, size_t height) {
    if (!window_show(*screen.window, pixels, int(width), int(height), int(width))) {
        fatal("buffer update failed");
    }
}
