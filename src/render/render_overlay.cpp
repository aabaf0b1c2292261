#include "render/render_overlay.h"

#include <algorithm>
#include <utility>

#include "game/settings.h"
#include "hud/hud_status.h"
#include "hud/menu_page.h"
#include "render/style_panel_draw.h"

namespace {

constexpr uint32_t CLEAR = 0xFF000000;  // the top byte is the transparency

void page_fit(Canvas& page, const RenderTargets& targets) {
    if (page.width == targets.page_width && page.height == targets.page_height) return;
    page = canvas_new(targets.page_width, targets.page_height);
}

void page_upload(const Renderer& renderer) {
    const Canvas& page = renderer.page;
    const auto width = uint32_t(page.width);
    const auto height = uint32_t(page.height);
    gpu::queue_write_texture(renderer.card.queue, {.texture = renderer.targets.page.texture},
                             page.pixels.data(), page.pixels.size() * 4,
                             {.bytes_per_row = width * 4, .rows_per_image = height},
                             {width, height, 1});
}

// How the local marine and its fight stand.
void draw_fight(Game& game, const Player& marine) {
    Canvas& page = game.view.canvas;
    hud_draw_fps(page);
    if (marine.alive) {
        hud_draw_crosshair(page);
        hud_draw_hit_marker(page, hud_hit_marker_strength(game));
    }
    hud_draw_status_corner(page, marine, game.kills, game.machines_spawned,
                           objective_progress_lines(game), int(game.cycle));
    if (game.cycle > 1 && game.shoulder_weapons_on && marine.alive)
        hud_draw_shoulder_weapon_status(page, shoulder_weapon_name(game.cycle),
                                        marine.gear.shoulder_charge, marine.gear.shoulder_time > 0,
                                        game.clock);
    if (const auto& bar = game.hud.boss_bar)
        hud_draw_boss_bar(page, bar->name, bar->target, bar->shown, std::min(2 * bar->hold, 1.0f));
}

void page_contents(Game& game) {
    Canvas& page = game.view.canvas;
    if (game.hud.menu_view) return menu_draw(page, *game.hud.menu_view);
    // Another camera than the marine's eyes has the picture for itself.
    if (game.view.camera_override) return;
    const bool is_connected = game.predict.has_state;
    if (is_connected && game.local_index < game.players.size())
        draw_fight(game, game.players[game.local_index]);
    hud_draw_message(page, is_connected ? game.hud.text : "CONNECTING TO HOST...");
}

}  // namespace

void render_overlay_draw(Renderer& renderer, Game& game) {
    page_fit(renderer.page, renderer.targets);
    std::ranges::fill(renderer.page.pixels, CLEAR);
    // The HUD draws on the game's canvas, whoever shows it.
    std::swap(renderer.page, game.view.canvas);
    page_contents(game);
    std::swap(renderer.page, game.view.canvas);
    if (renderer.look_panel.open) look_panel_draw(renderer.page, renderer.look_panel);
    page_upload(renderer);
}
