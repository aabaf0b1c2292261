#include "app/main_window.h"

#include <fmt/format.h>

#include <filesystem>
#include <optional>
#include <utility>

#include "app/main_files.h"
#include "app/play.h"
#include "app/screen.h"
#include "audio/device.h"
#include "game/settings.h"
#include "gfx/gfx_between.h"
#include "gfx/gfx_frame.h"
#include "platform/files.h"
#include "platform/system.h"
#include "render/render.h"
#include "report/prof.h"

namespace {

constexpr uint32_t USUAL_ROWS = 270;
constexpr uint32_t MOST_LOST_CARDS = 3;

// The window and what draws into it: a graphics card, or without a renderer the processor.
struct Display {
    Screen screen{};
    std::optional<Renderer> renderer{};  // gone before its window is
    bool cpu = false;                    // the player wants no card
    uint32_t rows = USUAL_ROWS;
    uint32_t lost_cards = 0;
};

LookPanel* display_look(Display& display) {
    return display.renderer ? &display.renderer->look_panel : nullptr;
}

// The software picture fills its window; the card's is wider.
Screen game_screen_open(bool cpu) {
    const int height = int(200 * PICTURE_SCALE);
    const int scale = height < 400 ? 3 : 2;
    const int width = cpu ? int(320 * PICTURE_SCALE) * scale : height * scale * 16 / 9;
    return screen_open("VANTRELL", width, height * scale);
}

void renderer_open(Display& display) {
    if (display.cpu || display.lost_cards > MOST_LOST_CARDS) return;
    GameWindow& window = *display.screen.window;
    const WindowInput& size = window_input(window);
    auto renderer = renderer_create_for_window(window, size.width, size.height, display.rows);
    if (!renderer) {
        console_line(fmt::format("no GPU renderer ({}); drawing with the CPU", renderer.error()));
        return;
    }
    console_line(fmt::format("drawing with {}", renderer->card.description));
    display.renderer = std::move(*renderer);
    window_set_interval(window, 0);  // the card itself waits for the screen
}

// The settings outlive the renderer that they belong to.
void renderer_reopen(Display& display, std::optional<LookPanel> look) {
    renderer_open(display);
    if (look && display.renderer) display.renderer->look_panel = std::move(*look);
}

std::optional<LookPanel> renderer_close(Display& display) {
    std::optional<LookPanel> look;
    if (display.renderer) look = std::move(display.renderer->look_panel);
    display.renderer.reset();
    screen_pace_by_monitor(display.screen);
    return look;
}

void fullscreen_switch(App& app, Display& display) {
    auto look = renderer_close(display);
    screen_toggle_fullscreen(display.screen);
    keys_spend_for_window(app);
    app.menu.fullscreen = display.screen.fullscreen;
    renderer_reopen(display, std::move(look));
}

void lost_card_replace(Display& display) {
    const auto reason = renderer_lost_reason(*display.renderer);
    if (!reason) return;
    ++display.lost_cards;
    console_line(fmt::format("the graphics card failed ({}); renderer {} made anew", *reason,
                             display.lost_cards));
    auto look = renderer_close(display);
    renderer_reopen(display, std::move(look));
}

std::optional<std::filesystem::path> look_path(const LaunchOptions& options) {
    if (options.style_path) return *options.style_path;
    const auto folder = data_folder_path();
    if (!folder) return {};
    return *folder / "style.txt";
}

Display display_open(const LaunchOptions& options) {
    Display display{.screen = game_screen_open(options.cpu), .cpu = options.cpu};
    display.rows = options.pixel_rows.value_or(USUAL_ROWS);
    renderer_open(display);
    if (LookPanel* look = display_look(display)) {
        look_state_load(*look, look_path(options), options.pixel_rows);
    }
    return display;
}

void files_save(const FrameOutput& out) {
    if (out.progress) small_file_write(PROGRESS_FILE, progress_text_write(*out.progress));
    if (out.name) small_file_write(NAME_FILE, *out.name);
    if (out.zoom) small_file_write(ZOOM_FILE, *out.zoom);
}

void frame_draw(Display& display, View& view, const Game& game) {
    if (!display.renderer) {
        software_frame_render(view, game);
        const Canvas& canvas = view.canvas;
        return screen_show(display.screen, canvas.pixels, canvas.width, canvas.height);
    }
    const WindowInput& size = window_input(*display.screen.window);
    renderer_resize_if_needed(*display.renderer, size.width, size.height);
    renderer_draw_frame(*display.renderer, view, game);
    lost_card_replace(display);
    window_update(*display.screen.window);
}

// False when the game is over.
bool frame_run(App& app, Display& display) {
    const FrameInput input = screen_input(display.screen);
    const FrameOutput out = frame_step(app, input, display_look(display), instant_now());
    files_save(out);
    if (out.quit) return false;
    if (out.toggle_fullscreen) fullscreen_switch(app, display);
    const bool mouse_turns = !app.panel_open || is_held(input, Key::mouse_right);
    window_capture_mouse(*display.screen.window, input.active && !app.menu.open && mouse_turns);
    game_shown_between(app.game, app.view.tick_blend,
                       [&](const Game& shown) { frame_draw(display, app.view, shown); });
    if (out.title) window_set_title(*display.screen.window, *out.title);
    profiler_end_frame(app.view.profiler, app.last_frame);
    return window_input(*display.screen.window).open;
}

// The others are told before the window disappears.
void app_shutdown(App& app, Display& display) {
    if (LookPanel* look = display_look(display)) look_save_file(*look);
    audio_stop();
    session_leave(app.net);
}

}  // namespace

void window_run(const LaunchOptions& options) {
    content_read_ahead();
    Display display = display_open(options);
    App app = app_new(options, saved_files_read());
    if (!options.mute && !audio_start()) console_line("no audio device; running silent");
    while (frame_run(app, display)) {
    }
    app_shutdown(app, display);
}
