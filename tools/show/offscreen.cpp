/*
 * Renders the game into a texture and copies its pixels back to memory. A renderer is opened
 * first, then each draw fills its frame and its targets, and a read takes the pixels from those
 * targets.
 */
#include "offscreen.h"

#include <utility>

#include "base/fatal.h"

Renderer offscreen_open(uint32_t width, uint32_t height, uint32_t rows) {
    auto renderer = renderer_create(width, height, rows);
    if (!renderer) fatal(renderer.error());
    return std::move(*renderer);
}

void offscreen_draw(Renderer& renderer, const Game& game) {
    static View view = view_new();  // goes on from picture to picture
    static const LookPanel look = look_state_new();
    renderer_draw_frame(renderer, look, view, game);
}

void offscreen_hide_hands(Renderer& renderer) {
    SceneBuilder& models = renderer.frame.models;
    // The draw items stay in place and their instances are zeroed instead, so the indices held by
    // the other items still fit.
    for (const DrawItem& item : models.draws)
        if (item.in_hand) models.insts[item.inst] = {};  // of no size
}

std::vector<uint32_t> offscreen_read(const Renderer& renderer) {
    const RenderTargets& targets = renderer.targets;
    auto pixels =
        gpu_texture_read(renderer.card, targets.offscreen->texture, targets.width, targets.height);
    if (!pixels) fatal(pixels.error());
    return std::move(*pixels);
}
