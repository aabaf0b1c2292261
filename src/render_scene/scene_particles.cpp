/*
 * Draws bits of debris as boxes. Nothing about their looks is stored: shape and shade come from a
 * hash of the particle's size, which therefore has to stay the same while the particle lives. Big
 * ones are drawn smaller than they are, and fast plates glow.
 */
#include <algorithm>
#include <array>

#include "base/hashes.h"
#include "base/numbers.h"
#include "render_scene/scene_dynamic.h"

namespace {

constexpr size_t MOST_PARTICLES = 300;

// A shape for each size, so that a bit of debris keeps its own for life.
struct ParticleForm {
    Vec3 extents{};  // half an edge, in sizes
    float shade = 1;
    bool is_plate = false;
};

ParticleForm particle_form(float size) {
    const uint64_t hash = stable_hash(size);
    // Takes one byte of the hash as a share from 0 to 1: a byte of 51 gives 0.2.
    const auto draw = [hash](int byte) { return float(hash >> (8 * byte) & 255) / 255; };
    const float a = draw(1), b = draw(3), c = draw(4);
    const float shade = draw(2) * 0.75f + 0.45f;
    const Vec3 plate{1 + 0.5f * a, 0.1f + 0.08f * b, 0.45f + 0.5f * c};
    const Vec3 rod{0.16f, 0.16f, 1.1f + 0.9f * a};
    const Vec3 slat{0.3f, 0.12f, 0.9f + 0.6f * a};
    const Vec3 lump{0.55f, 0.22f + 0.2f * a, 0.38f};
    // The plate stands twice, so two of the five slots give one. The test for plates below relies
    // on their being slots 0 and 1.
    const std::array<Vec3, 5> forms{plate, plate, rod, slat, lump};
    return {forms[hash % 5], shade, hash % 5 < 2};
}

uint32_t shaded(uint32_t colour, float shade) {
    uint32_t out = 0;
    // Each channel is capped by itself, so that a shade above 1 cannot spill into the next one:
    // 240 at 1.2 would be 288 and becomes 255.
    for (int shift = 0; shift < 24; shift += 8)
        out |= std::min(truncate_to<uint32_t>(float(colour >> shift & 255) * shade), 255u) << shift;
    return out;
}

}  // namespace

void scene_particles(ScenePass& pass) {
    const auto& particles = pass.game.particles;
    // Particles past the limit are not drawn; those first in the list win.
    for (size_t i = 0; i < std::min(particles.size(), MOST_PARTICLES); ++i) {
        const Particle& particle = particles[i];
        const ParticleForm form = particle_form(particle.size);
        // Sizes up to about 3.16 stay as they are, larger ones grow slower: 2 stays 2, 10 becomes
        // 4.8.
        const float size = std::min(particle.size, 0.24f * particle.size + 2.4f);
        const std::array<float, 5> key{particle.pos.x, particle.pos.y, particle.pos.z,
                                       particle.angles.x, particle.angles.y};
        Inst& inst = scene_draw_box(pass, particle.pos, form.extents * size, particle.angles,
                                    shaded(particle.colour, form.shade), stable_hash(key),
                                    particle.size > 1.6f ? 1.8f * particle.size : 0);
        // Torn plates glow as long as they are fast.
        const float heat = clamp((length(particle.vel) - 60) / 260, 0, 1);
        // Heat runs from 0 at a speed of 60 to 1 at 320; a speed of 190 gives 0.5.
        if (form.is_plate && !particle.resting) inst.tint = Vec3{1.5f, 0.42f, 0.06f} * heat;
    }
}
