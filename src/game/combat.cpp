/*
 * Throws particles up and outward from a point without random numbers: the game's burst counter
 * and the particle's index vary them.
 */
#include "game/combat.h"

#include <algorithm>
#include <cmath>

#include "base/trig.h"

namespace {

// Times `shade` / 256.
uint32_t colour_shade(uint32_t colour, uint32_t shade) {
    // Shades here run from 166 to 238, so colours only darken: 255 at 166 becomes 165.
    const auto channel = [&](int shift) { return ((colour >> shift & 255) * shade >> 8) << shift; };
    return channel(16) | channel(8) | channel(0);
}

}  // namespace

void particles_burst(Game& game, Vec3 point, size_t count, uint32_t colour, float speed,
                     float size) {
    constexpr float GOLDEN_ANGLE = 2.399963f;
    game.particle_counter += 1;
    const auto burst = float(game.particle_counter % 1024);
    const float throw_speed = (0.75f + 0.5f * std::fmod(0.618034f * burst, 1.0f)) * speed;
    // Once the list is full, the rest of the burst is dropped.
    for (size_t i = 0; i < count && game.particles.size() < MAX_PARTICLES; ++i) {
        const float angle = GOLDEN_ANGLE * float(i) + 1.7f * burst;
        // For four particles this gives about 0.34, 0.53, 0.72 and 0.91, so none flies level or
        // down; `out` completes a direction of length one.
        const float up = 0.25f + 0.75f * (float(i) + 0.5f) / float(count);
        const float out = std::sqrt(std::max(1 - up * up, 0.0f));
        const Vec2 side = heading_direction(angle);
        const auto quarter = float(i % 4);
        game.particles.push_back({
            .pos = point + Vec3{5 * side.x,   8 * up, 5 * side.z  },
            .vel = Vec3{out * side.x, up,     out * side.z}
                * throw_speed,
            .size = size * (0.7f + 0.1f * quarter),
            .life = 3.2f * (0.8f + 0.05f * quarter),
            .colour = colour_shade(colour, 166 + 18 * uint32_t(i % 5)),
        });
    }
}
