/*
 * Runs the game in a window. The options and saved files become an App, and frame_run is repeated
 * on it until it returns false. In a frame the input goes through frame_step, whose output says
 * what to save or switch, and then a game blended between ticks is drawn and the times are
 * reported. The display outlives the shutdown, which saves, silences the sound and leaves the
 * session.
 */
#include "app/main_window.h"

#include <fmt/format.h>

#include <filesystem>
#include <optional>

#include "app/display.h"
#include "app/main_files.h"
#include "app/play.h"
#include "app/reports.h"
#include "audio/device.h"
#include "gfx/gfx_between.h"
#include "platform/files.h"
#include "platform/system.h"
#include "report/prof.h"

namespace {

// A path from the command line wins over style.txt in the data folder. Without either there is no
// path at all.
std::optional<std::filesystem::path> look_path(const LaunchOptions& options) {
    if (options.style_path) return *options.style_path;
    const auto folder = data_folder_path();
    if (!folder) return {};
    return *folder / "style.txt";
}

// Fields that the step left empty write nothing, so a frame without changes does not touch the
// disk.
void files_save(const FrameOutput& out) {
    if (out.progress) progress_save(*out.progress);
    if (out.name) small_file_write(NAME_FILE, *out.name);
    if (out.zoom) small_file_write(ZOOM_FILE, *out.zoom);
}

void fullscreen_switch(App& app, Display& display) {
    display_toggle_fullscreen(display);
    keys_spend_for_window(app);
    // Copied from the screen after the switch instead of being flipped, so the menu cannot
    // disagree with the window.
    app.menu.fullscreen = display.screen.fullscreen;
}

// False when the game is over.
bool frame_run(App& app, Display& display, Reports& reports) {
    const FrameInput input = screen_input(display.screen);
    app.has_card = display.renderer.has_value();
    // A frame that hung for 2 seconds is watched and reported as 0.25.
    const double seconds = std::min(seconds_between(app.last_frame, instant_now()), 0.25);
    pulse_watch_game(reports.watch, reports.reporter, app.game, seconds);
    const Instant begun = instant_now();
    const FrameOutput out = frame_step(app, input, begun);
    const Instant stepped = instant_now();
    // Before the look at `quit`, so that a name or progress from the very last frame is still
    // written.
    files_save(out);
    if (out.quit) return false;
    if (out.toggle_fullscreen) fullscreen_switch(app, display);
    // An open look panel needs the pointer. Holding the right button gives the mouse back to the
    // marine meanwhile.
    const bool mouse_turns = !app.look.open || is_held(input, Key::mouse_right);
    window_capture_mouse(*display.screen.window, input.active && !app.menu.open && mouse_turns);
    game_shown_between(app.game, app.view.tick_blend, [&](const Game& shown) {
        display_draw(display, app.look, app.view, shown);
    });
    const Instant ended = instant_now();
    // Everything is in milliseconds. Game, picture and window follow each other without a gap from
    // `begun` to `ended`, with display.drawn as the border between the last two; `frame` is the
    // capped time from above.
    reports_follow_card(reports, app, display,
                        {.frame = seconds * 1000,
                         .game = seconds_between(begun, stepped) * 1000,
                         .picture = seconds_between(stepped, display.drawn) * 1000,
                         .window = seconds_between(display.drawn, ended) * 1000});
    if (out.title) window_set_title(*display.screen.window, *out.title);
    profiler_end_frame(app.view.profiler, app.last_frame, instant_now());
    return window_input(*display.screen.window).open;
}

// The others are told before the window disappears.
void app_shutdown(App& app) {
    look_save_file(app.look);
    progress_save(app.menu.progress);  // the disk may have refused it before
    audio_stop();
    session_leave(app.net);
}

}  // namespace

void window_run(const LaunchOptions& options) {
    // Comes first so that the reading goes on while the window opens.
    content_read_ahead();
    Display display = display_open(options);
    App app = app_new(options, saved_files_read());
    app.look = look_state_load(look_path(options), options.pixel_rows);
    // With `mute` no device is even asked for. A missing one is reported and the game goes on.
    if (!options.mute && !audio_start()) console_line("no audio device; running silent");
    Reports reports;
    reports_begin(reports, options, app, display);
    while (frame_run(app, display, reports)) {
    }
    app_shutdown(app);
    reports_end(reports);
}
