/*
 * Draws a meteor storm from the impacts and rings of the level. Impacts leave craters on the
 * floor. The time of a ring, held against METEOR_WARNING, decides its stage: first a warning on
 * the ground, in the last second the falling rock as well, and after the strike only embers.
 * Places and phases come from the ring's id and the clock, so each frame can be drawn without the
 * one before.
 */
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/hazards.h"
#include "render_scene/sprites_build.h"

// Where a rock will strike, its fall, and what burns there afterwards.

namespace {

constexpr float EMBERS_TIME = 6;  // seconds after the strike

// Expects a ring that has not struck yet, so that near runs from 0 to 1.
void warning_push(SpritePass& pass, const StormRing& ring, float radius) {
    const float near = ring.time / METEOR_WARNING, clock = pass.game.clock;
    floor_ring_push(pass.out, pass.game.level, SpriteShape::fall,
                    {
                        .centre = raised(ring.pos, 0.8f),
                        .size = radius,
                        .colour = {1, 0.4f, 0.1f},
                        .age = near,
                        .seed = ring.id
    });
    // It blinks faster the nearer the rock is, at 8 to 26 radians a second.
    const float blink = 0.7f + 0.3f * std::sin(8 * clock + 9 * ring.time * near);
    // The halo lies flat on the ground and gains strength as the rock nears, from 0.18 to 0.68
    // before the blinking.
    sprite_quad_push(pass.out.glows, raised(ring.pos, 1.4f), {1.2f * radius, 0, 0},
                     {0, 0, 1.2f * radius}, lit({1, 0.42f, 0.12f}, blink * (0.5f * near + 0.18f)),
                     sprite_kind(SpriteShape::halo));
}

// The rock burns, and so does the air behind it.
void rock_push(SpritePass& pass, const StormRing& ring) {
    const Vec3 rock = meteor_rock(ring);
    // Keeps a rock close to the eye from filling the view: at a distance of 250 its glows are half
    // as large, and never less than a quarter.
    const float scale = clamp(length(rock - pass.out.view.eye) / 500, 0.25f, 1);
    const Vec3 back = unit({-0.7f * std::cos(ring.turn), 1, -0.7f * std::sin(ring.turn)});
    // The first glow is on the rock itself, the other four trail up and back from it, smaller,
    // redder and weaker: size 30 falls to 14, strength 1.4 to 0.52.
    for (int i = 0; i < 5; ++i) {
        const float place = float(i);
        glow_push(pass.out, rock + back * (34 * place * ring.size),
                  ring.size * (30 - 4 * place) * scale, {1, 0.55f - 0.07f * place, 0.18f},
                  1.4f - 0.22f * place, MARK_FULL);
    }
    glow_push(pass.out, rock, 12 * ring.size * scale, {1, 0.95f, 0.8f}, 1.6f, MARK_FULL);
}

void embers_push(SpritePass& pass, const StormRing& ring, float radius) {
    // 0 at the strike and 1 when EMBERS_TIME has passed; by then the flames are down to a fifth of
    // their size and the glow is gone.
    const float age = (ring.time - METEOR_WARNING) / EMBERS_TIME;
    for (uint64_t i = 0; i < 5; ++i) {
        // Made of the id and the index alone, so an ember stays where it is from frame to frame.
        const uint64_t hash = stable_hash(ring.id, i);
        const float angle = float(hash & 1023) / 1023 * TAU;
        // Takes the ten bits above those of the angle, so the two are independent. Embers lie
        // between 0.35 and 1.25 of the radius, some of them outside the blast.
        const float off = radius * (0.35f + 0.9f * float(hash >> 10 & 1023) / 1023);
        const Vec3 place = ring.pos + Vec3{off * std::cos(angle), 4, off * std::sin(angle)};
        const float size = (1 - 0.8f * age) * (5 * ring.size + 9);
        const float turns = 1.7f * pass.game.clock + 0.37f * float(i);
        flat_drawing_push(pass.out, SpriteShape::fire, raised(place, 0.6f * size), size,
                          {1, 0.52f, 0.16f}, 0.25f + 0.5f * (turns - std::floor(turns)),
                          float(ring.id + 131 * i));
        glow_push(pass.out, place, 2.2f * size, {1, 0.45f, 0.12f}, 0.9f * (1 - age), MARK_FULL);
    }
}

}  // namespace

void drawn_meteors(SpritePass& pass) {
    const auto& meteors = pass.game.level.meteors;
    if (!meteors) return;
    for (const StormImpact& impact : meteors->impacts)
        floor_ring_push(pass.out, pass.game.level, SpriteShape::crater,
                        {
                            .centre = raised(impact.pos, 0.5f),
                            .size = 0.95f * METEOR_BLAST * impact.size,
                            .colour = {1, 0.42f, 0.1f},
                            .age = impact.age / METEOR_MARK_LIFE,
                            .seed = impact.id
        });
    for (const StormRing& ring : meteors->rings) {
        const float radius = METEOR_BLAST * ring.size;
        const float left = METEOR_WARNING - ring.time;
        if (left <= 0) {
            embers_push(pass, ring, radius);
            continue;
        }
        warning_push(pass, ring, radius);
        if (left <= 1) rock_push(pass, ring);
    }
}
