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
#include "gfx/gfx_frame.h"
#include "platform/files.h"
#include "platform/system.h"
#include "render/render.h"
#include "report/prof.h"

namespace {

constexpr uint32_t USUAL_ROWS = 270;
constexpr uint32_t MOST_LOST_CARDS = 3;

// The window and what draws into it: a graphics card, or without a renderer the processor.
struct View {
    Screen screen{};
    std::optional<Renderer> renderer{};  // gone before its window is
    bool cpu = false;                    // the player wants no card
    uint32_t rows = USUAL_ROWS;
    uint32_t lost_cards = 0;
};

LookPanel* view_look(View& view) {
    return view.renderer ? &view.renderer->look_panel : nullptr;
}

// The software picture fills its window; the card's is wider.
Screen game_screen_open(bool cpu) {
    const int height = int(200 * PICTURE_SCALE);
    const int scale = height < 400 ? 3 : 2;
    const int width = cpu ? int(320 * PICTURE_SCALE) * scale : height * scale * 16 / 9;
    return screen_open("VANTRELL", width, height * scale);
}

void renderer_open(View& view) {
    if (view.cpu || view.lost_cards > MOST_LOST_CARDS) return;
    GameWindow& window = *view.screen.window;
    const WindowInput& size = window_input(window);
    auto renderer = renderer_create_for_window(window, size.width, size.height, view.rows);
    if (!renderer) {
        console_line(fmt::format("no GPU renderer ({}); drawing with the CPU", renderer.error()));
        return;
    }
    console_line(fmt::format("drawing with {}", renderer->card.description));
    view.renderer = std::move(*renderer);
    window_set_interval(window, 0);  // the card itself waits for the screen
}

// The settings outlive the renderer that they belong to.
void renderer_reopen(View& view, std::optional<LookPanel> look) {
    renderer_open(view);
    if (look && view.renderer) view.renderer->look_panel = std::move(*look);
}

std::optional<LookPanel> renderer_close(View& view) {
    std::optional<LookPanel> look;
    if (view.renderer) look = std::move(view.renderer->look_panel);
    view.renderer.reset();
    screen_pace_by_monitor(view.screen);
    return look;
}

void fullscreen_switch(App& app, View& view) {
    auto look = renderer_close(view);
    screen_toggle_fullscreen(view.screen);
    app.menu.fullscreen = view.screen.fullscreen;
    renderer_reopen(view, std::move(look));
}

void lost_card_replace(View& view) {
    const auto reason = renderer_lost_reason(*view.renderer);
    if (!reason) return;
    ++view.lost_cards;
    console_line(fmt::format("the graphics card failed ({}); renderer {} made anew", *reason,
                             view.lost_cards));
    auto look = renderer_close(view);
    renderer_reopen(view, std::move(look));
}

std::optional<std::filesystem::path> look_path(const LaunchOptions& options) {
    if (options.style_path) return *options.style_path;
    const auto folder = data_folder_path();
    if (!folder) return {};
    return *folder / "style.txt";
}

View view_open(const LaunchOptions& options) {
    View view{.screen = game_screen_open(options.cpu), .cpu = options.cpu};
    view.rows = options.pixel_rows.value_or(USUAL_ROWS);
    renderer_open(view);
    if (LookPanel* look = view_look(view)) {
        look_state_load(*look, look_path(options), options.pixel_rows);
    }
    return view;
}

void files_save(const FrameOutput& out) {
    if (out.progress) small_file_write(PROGRESS_FILE, progress_text_write(*out.progress));
    if (out.name) small_file_write(NAME_FILE, *out.name);
    if (out.zoom) small_file_write(ZOOM_FILE, *out.zoom);
}

void frame_draw(View& view, Game& game) {
    if (!view.renderer) {
        software_frame_render(game);
        const Canvas& canvas = game.view.canvas;
        return screen_show(view.screen, canvas.pixels, canvas.width, canvas.height);
    }
    const WindowInput& size = window_input(*view.screen.window);
    renderer_resize_if_needed(*view.renderer, size.width, size.height);
    renderer_draw_frame(*view.renderer, game);
    lost_card_replace(view);
    window_update(*view.screen.window);
}

// False when the game is over.
bool frame_run(App& app, View& view) {
    const FrameInput input = screen_input(view.screen);
    const FrameOutput out = frame_step(app, input, view_look(view), instant_now());
    files_save(out);
    if (out.quit) return false;
    if (out.toggle_fullscreen) fullscreen_switch(app, view);
    const bool mouse_turns = !app.panel_open || is_held(input, Key::mouse_right);
    window_capture_mouse(*view.screen.window, input.active && !app.menu.open && mouse_turns);
    frame_draw(view, app.game);
    if (out.title) window_set_title(*view.screen.window, *out.title);
    profiler_end_frame(app.game, app.last_frame);
    return window_input(*view.screen.window).open;
}

// The others are told before the window disappears.
void app_shutdown(App& app, View& view) {
    if (LookPanel* look = view_look(view)) look_save_file(*look);
    audio_stop();
    session_leave(app.net);
}

}  // namespace

void window_run(const LaunchOptions& options) {
    content_read_ahead();
    View view = view_open(options);
    App app = app_new(options, saved_files_read());
    if (!options.mute && !audio_start()) console_line("no audio device; running silent");
    while (frame_run(app, view)) {
    }
    app_shutdown(app, view);
}
