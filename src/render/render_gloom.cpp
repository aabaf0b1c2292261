/*
 * Scales the bounced light on the card by the present levels of the lamps, then works out how dark
 * it is around the local player. Both steps use one list of levels, in the order of
 * game.level.lamps. The probes come first: the gloom state handed to them is read again when the
 * light around the player is measured. The darkness eases towards its new value in
 * renderer.darkness, from call to call. A level must already be in the renderer.
 */
#include "render/render_gloom.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/game.h"
#include "levels/world.h"
#include "render/render.h"
#include "render_scene/lamps_now.h"
#include "render_scene/light_around.h"

namespace {

// --- Bounced light ---

void probes_follow(LevelGpu& gpu, const RenderDevice& card, const Level& level,
                   std::span<const float> levels) {
    const auto left = gloom_update(gpu.gloom, levels, gpu.baked_probes);
    if (!left) return;
    // Each change starts again from the baked values, so that dimming never adds up.
    std::vector<Vec4> probes = gpu.baked_probes;
    for (size_t i = 0; i < probes.size(); ++i) {
        Vec4& light = probes[i];
        const float share = (*left)[i % left->size()];
        light = {light.x * share, light.y * share, light.z * share, light.w * share};
    }
    const gpu::Extent3D size{uint32_t(level.width), uint32_t(level.height), 6};
    gpu_texture_write_rgba16f(card, gpu.probes.texture, size, probes);
}

// --- Darkness ---

// Half dark at the light that the setting names, wholly dark at half of it.
float darkness_of(float light, float gloom_at) {
    constexpr float LEAST = 1e-4f;
    // With gloom_at 50 the middle lies at 0.045: a light of 0.09 gives 0, one of 0.0225 gives 1.
    const float half = gloom_at / 50;
    const float steps = std::log2(std::max(light, LEAST) / std::max(half * half * 0.045f, LEAST));
    return smooth(clamp(0.5f - 0.5f * steps, 0, 1));
}

void darkness_follow(Darkness& darkness, float wanted, const Game& game) {
    constexpr float DELAY = 0.4f;
    const float span = game.clock - darkness.clock;
    const bool goes_on = !sector_is_new(darkness.sector, game) && span >= 0 && span < 0.5f;
    // Two stages in a row let a change set in gently. A new sector, a clock that ran back or a gap
    // of 0.5 or more takes the wanted value at once.
    const float share = goes_on ? 1 - std::exp(-span / DELAY) : 1;
    darkness.first_stage = mix(darkness.first_stage, wanted, share);
    darkness.share = mix(darkness.share, darkness.first_stage, share);
    darkness.clock = game.clock;
}

}  // namespace

void render_gloom_update(Renderer& renderer, const Game& game, float gloom_at) {
    LevelGpu& gpu = *renderer.level;
    std::vector<float> levels;
    for (size_t i = 0; i < game.level.lamps.size(); ++i) levels.push_back(light_level(game, i));
    probes_follow(gpu, renderer.card, game.level, levels);

    Darkness& darkness = renderer.darkness;
    darkness.light = BRIGHT;
    if (game.local_index < game.players.size()) {
        const Player& marine = game.players[game.local_index];
        darkness.light =
            light_around(game.level, gpu.lamps_of_cells, gpu.gloom, levels, ground(marine.pos));
    }
    darkness_follow(darkness, darkness_of(darkness.light, gloom_at), game);
}
