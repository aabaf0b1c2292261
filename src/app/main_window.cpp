#include "app/main_window.h"

#include <cstring>
#include <string_view>
#include <vector>

#include "app/main_files.h"
#include "audio/device.h"
#include "base/embedded.h"
#include "base/fatal.h"
#include "game/settings.h"
#include "gfx/gfx_frame.h"
#include "platform/system.h"
#include "report/prof.h"

namespace {

constexpr int USUAL_REFRESH = 60;

std::vector<uint32_t> icon_picture() {
    const std::string_view bytes = embedded_file("textures", "icon.bin");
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

float refresh_interval(const GameWindow& window) {
    const int refresh = window_monitor(window).value_or(Monitor{}).refresh;
    return 1 / float(refresh >= 30 && refresh <= 480 ? refresh : USUAL_REFRESH);
}

// The software picture fills its window; the GPU's picture is wider.
Screen game_screen_open(bool software) {
    const int height = int(200 * PICTURE_SCALE);
    const int scale = height < 400 ? 3 : 2;
    const int width = software ? int(320 * PICTURE_SCALE) * scale : height * scale * 16 / 9;
    return screen_open("VANTRELL", width, height * scale);
}

void files_save(const FrameOutput& out) {
    if (out.progress) small_file_write(PROGRESS_FILE, progress_text_write(*out.progress));
    if (out.name) small_file_write(NAME_FILE, *out.name);
    if (out.zoom) small_file_write(ZOOM_FILE, *out.zoom);
}

void frame_draw(Screen& screen, Game& game) {
    software_frame_render(game);
    const Canvas& canvas = game.view.canvas;
    screen_show(screen, canvas.pixels, canvas.width, canvas.height);
}

// False when the game is over.
bool frame_run(App& app, Screen& screen) {
    const FrameInput input = screen_input(screen);
    const FrameOutput out = frame_step(app, input, instant_now());
    files_save(out);
    if (out.quit) return false;
    if (out.toggle_fullscreen) screen_toggle_fullscreen(screen);
    window_capture_mouse(*screen.window, input.active && !app.menu.open);
    frame_draw(screen, app.game);
    if (out.title) window_set_title(*screen.window, *out.title);
    profiler_end_frame(app.game, app.last_frame);
    return window_input(*screen.window).open;
}

// In this order: the others are told before the window disappears.
void app_shutdown(App& app) {
    audio_stop();
    session_leave(app.net);
}

}  // namespace

Screen screen_open(const std::string& title, int width, int height) {
    Screen screen{.title = title, .width = width, .height = height};
    screen.window = window_for(screen, 0);
    screen.interval = refresh_interval(*screen.window);
    window_set_interval(*screen.window, screen.interval);
    return screen;
}

bool screen_toggle_fullscreen(Screen& screen) {
    const auto monitor = window_monitor(*screen.window);
    if (!monitor) return false;
    screen.fullscreen = !screen.fullscreen;
    screen.window = window_for(screen, monitor->number);
    screen.interval = refresh_interval(*screen.window);
    window_set_interval(*screen.window, screen.interval);
    return true;
}

FrameInput screen_input(const Screen& screen) {
    const WindowInput& input = window_input(*screen.window);
    return {.typed = input.typed,
            .mouse_dx = float(input.moved_x),
            .mouse_dy = float(input.moved_y),
            .width = float(input.width),
            .height = float(input.height),
            .mouse = {{float(input.mouse_x), float(input.mouse_y)}},
            .wheel = float(input.wheel),
            .actions = input.held,
            .active = input.active};
}

void screen_show(Screen& screen, std::span<const uint32_t> pixels, size_t width, size_t height) {
    if (!window_show(*screen.window, pixels, int(width), int(height), int(width))) {
        fatal("buffer update failed");
    }
}

void window_run(const LaunchOptions& options) {
    App app = app_new(options, saved_files_read());
    Screen screen = game_screen_open(true);
    if (!options.mute && !audio_start()) console_line("no audio device; running silent");
    while (frame_run(app, screen)) {
    }
    app_shutdown(app);
}
