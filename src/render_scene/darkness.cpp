/*
 * Turns the light around the local marine into a share of darkness that follows in two smoothing
 * stages, the second chasing the first. The state stays in `Darkness` between frames, and its
 * clock tells how far to move.
 */
#include "render_scene/darkness.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "game/game.h"
#include "render_scene/light_around.h"
#include "render_scene/sector_scene.h"

namespace {

// Half dark at the light that the setting names, wholly dark at half of it.
float darkness_of(float light, float gloom_at) {
    constexpr float LEAST = 1e-4f;
    const float half = gloom_at / 50;
    // With `gloom_at` 50 the mark is 0.045: lit from 0.09 up, dark from 0.0225 down. LEAST keeps
    // the logarithm finite without light.
    const float steps = std::log2(std::max(light, LEAST) / std::max(half * half * 0.045f, LEAST));
    return smooth(clamp(0.5f - 0.5f * steps, 0, 1));
}

}  // namespace

void darkness_follow(Darkness& darkness, const Game& game, const SectorScene& sector,
                     float gloom_at) {
    constexpr float DELAY = 0.4f;
    const Player* const marine = local_marine(game);
    darkness.light = marine ? light_around(game.level, sector.lamps_of_cells, sector.gloom,
                                           sector.lamp_levels, ground(marine->pos))
                            : BRIGHT;
    const float span = game.clock - darkness.clock;
    // A new sector, a clock that ran back or a gap of half a second makes both stages jump to the
    // target.
    const bool goes_on = !sector_is_new(darkness.sector, game) && span >= 0 && span < 0.5f;
    const float share = goes_on ? 1 - std::exp(-span / DELAY) : 1;
    darkness.first_stage = mix(darkness.first_stage, darkness_of(darkness.light, gloom_at), share);
    darkness.share = mix(darkness.share, darkness.first_stage, share);
    darkness.clock = game.clock;
}
