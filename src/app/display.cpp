/*
 * Opens the game window and puts each picture in it, drawn by a graphics card while a renderer
 * exists and by the processor otherwise. display_draw tests display.renderer afresh for each
 * picture, so dropping the renderer is all it takes to change the path. The card path fills
 * display.frame and lets the renderer draw it; the other path draws into the canvas of the view,
 * which is then shown. A renderer belongs to one window: it has to be closed before that window is
 * replaced and opened again afterwards.
 */
#include "app/display.h"

#include <fmt/format.h>

#include <utility>

#include "game/settings.h"
#include "plain/plain_frame.h"
#include "platform/system.h"
#include "report/prof.h"

namespace {

// The software picture fills its window; the card's is wider.
Screen game_screen_open(bool cpu) {
    const int height = int(200 * PICTURE_SCALE);
    // At PICTURE_SCALE 1 the 200 rows are tripled: 960 by 600 for the processor, 1066 by 600 for
    // the card. At 2 the 400 rows are doubled: 1280 by 800 and 1422 by 800.
    const int scale = height < 400 ? 3 : 2;
    const int width = cpu ? int(320 * PICTURE_SCALE) * scale : height * scale * 16 / 9;
    return screen_open("VANTRELL", width, height * scale);
}

void renderer_open(Display& display) {
    // A loss is counted before this is called, so losses 1 to 3 still get a new renderer and the
    // fourth leaves the processor drawing, also after a later change to fullscreen.
    if (display.cpu || display.lost_cards > MOST_LOST_CARDS) return;
    GameWindow& window = *display.screen.window;
    auto renderer = renderer_for_window(window, display.rows);
    if (!renderer) return;
    display.renderer.emplace(std::move(*renderer));
    window_set_interval(window, 0);  // the card itself waits for the screen
}

void renderer_close(Display& display) {
    display.renderer.reset();
    screen_pace_by_monitor(display.screen);
}

void lost_card_replace(Display& display) {
    const auto reason = renderer_lost_reason(*display.renderer);
    if (!reason) return;
    ++display.lost_cards;
    display.lost_reason = *reason;
    // The name is kept before renderer_close destroys the renderer that holds it.
    display.lost_name = display.renderer->card.names.card;
    console_line(fmt::format("the graphics card failed ({}); renderer {} made anew", *reason,
                             display.lost_cards));
    renderer_close(display);
    renderer_open(display);
}

void card_draw(Display& display, const LookPanel& look, View& view, const Game& game) {
    const WindowInput& size = window_input(*display.screen.window);
    Renderer& renderer = *display.renderer;
    renderer_resize_if_needed(renderer, size.width, size.height);
    const FrameShape shape = renderer_begin_frame(renderer, look.look.light);
    if (view.profiler.on) renderer.stamps_wanted = true;
    frame_fill(display.frame, display.memory, view, game, look, shape);
    renderer_draw_frame(renderer, display.frame);
    if (view.profiler.on) stages_tell(renderer.times, view.profiler.stages);
    // Comes last because it may destroy the renderer that the reference above names.
    lost_card_replace(display);
}

void picture_show(Display& display, const Canvas& canvas) {
    if (display.renderer) return window_update(*display.screen.window);
    screen_show(display.screen, canvas.pixels, canvas.width, canvas.height);
}

}  // namespace

std::optional<Renderer> renderer_for_window(GameWindow& window, uint32_t rows) {
    const WindowInput& size = window_input(window);
    auto renderer = renderer_create_for_window(window, size.width, size.height, rows);
    if (!renderer) {
        console_line(fmt::format("no GPU renderer ({}); drawing with the CPU", renderer.error()));
        return {};
    }
    console_line(fmt::format("drawing with {}", renderer->card.description));
    return std::move(*renderer);
}

Display display_open(const LaunchOptions& options) {
    Display display{.screen = game_screen_open(options.cpu), .cpu = options.cpu};
    // The renderer is made with these rows, so they are set first. A 0 from the options passes
    // through; only a missing value leaves 270.
    display.rows = options.pixel_rows.value_or(display.rows);
    renderer_open(display);
    return display;
}

void display_toggle_fullscreen(Display& display) {
    renderer_close(display);
    screen_toggle_fullscreen(display.screen);
    renderer_open(display);
}

void display_draw(Display& display, const LookPanel& look, View& view, const Game& game) {
    {
        const PhaseClock clock(view.profiler, Phase::render);
        if (display.renderer) card_draw(display, look, view, game);
        // Not an else: card_draw may just have lost its last renderer, and then the processor
        // draws this same picture.
        if (!display.renderer) software_frame_render(view, game);
    }
    display.drawn = instant_now();
    const PhaseClock clock(view.profiler, Phase::present);
    picture_show(display, view.canvas);
}
