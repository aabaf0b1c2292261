/*
 * Redraws the whole page on the processor for each call and copies it to the card's page texture.
 * The page is first fitted to the targets' size and wiped, then the hud is drawn, then the open
 * panel over it, and the upload comes last.
 */
#include "render/render_overlay.h"

#include <algorithm>

#include "hud/hud_page.h"
#include "render/style_panel_draw.h"

namespace {

constexpr uint32_t CLEAR = 0xFF000000;  // the top byte is the transparency

void page_fit(Canvas& page, const RenderTargets& targets) {
    // A new canvas is made only when the size has changed.
    if (page.width == targets.page_width && page.height == targets.page_height) return;
    page = canvas_new(targets.page_width, targets.page_height);
}

void page_upload(const Renderer& renderer) {
    const Canvas& page = renderer.page;
    const auto width = uint32_t(page.width);
    const auto height = uint32_t(page.height);
    // Each pixel takes four bytes, in rows without padding.
    gpu::queue_write_texture(renderer.card.queue, {.texture = renderer.targets.page.texture},
                             page.pixels.data(), page.pixels.size() * 4,
                             {.bytes_per_row = width * 4, .rows_per_image = height},
                             {width, height, 1});
}

}  // namespace

void render_overlay_draw(Renderer& renderer, const LookPanel& panel, float dark_share, View& view,
                         const Game& game) {
    page_fit(renderer.page, renderer.targets);
    std::ranges::fill(renderer.page.pixels, CLEAR);
    hud_draw_page(renderer.page, view, game);
    if (panel.open) look_panel_draw(renderer.page, panel, dark_share);
    page_upload(renderer);
}
