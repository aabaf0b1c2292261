/*
 * Draws pictures of a game into a texture and reads them back as pixels. The Offscreen holds what
 * lasts from one picture to the next: filling overwrites its frame, drawing then hands that frame
 * to the renderer. A repeat draw skips the filling, so changes made to the frame in between show
 * up.
 */
#include "offscreen.h"

#include <limits>
#include <utility>

#include "base/fatal.h"
#include "render/render_passes.h"

Offscreen offscreen_open(uint32_t width, uint32_t height, uint32_t rows) {
    auto renderer = renderer_create(width, height, rows);
    if (!renderer) fatal(renderer.error());
    return {.renderer = std::move(*renderer)};
}

void offscreen_fill(Offscreen& screen, const Game& game) {
    const FrameShape shape = renderer_begin_frame(screen.renderer, screen.look.look.light);
    frame_fill(screen.frame, screen.memory, screen.view, game, screen.look, shape);
}

void offscreen_draw(Offscreen& screen, const Game& game) {
    offscreen_fill(screen, game);
    renderer_draw_frame(screen.renderer, screen.frame);
}

void offscreen_renew_shadows(Renderer& renderer) {
    renderer.sun = {};
    // The largest number there is lifts the limit on lamp faces. Nothing here puts the old one
    // back.
    renderer.knobs.lamp_faces = std::numeric_limits<size_t>::max();
}

void offscreen_draw_again(Offscreen& screen) {
    render_frame_send(screen.renderer, screen.frame);
    render_passes_draw(screen.renderer, screen.frame);
}

void offscreen_hide_hands(Frame& frame) {
    SceneBuilder& models = frame.models;
    // The draws keep their places, so the other instances' indices stay valid.
    for (const DrawItem& item : models.draws)
        if (item.in_hand) models.insts[item.inst] = {};  // of no size
}

std::vector<uint32_t> offscreen_read(const Offscreen& screen) {
    const RenderTargets& targets = screen.renderer.targets;
    auto pixels = gpu_texture_read(screen.renderer.card, targets.offscreen->texture, targets.width,
                                   targets.height);
    if (!pixels) fatal(pixels.error());
    return std::move(*pixels);
}
