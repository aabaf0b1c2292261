/*
 * Adds the lights of living coils and serpents and the marks where they come through the floor.
 * For each machine with a body, a living one gets its breakthrough warning and then its glowing
 * eyes, vents or mouth, placed by the shaken segment frames. Scorch marks follow from the body's
 * list of recent surfacings, for wrecks too until their wreck time is over. Cracks and pulses are
 * worked out anew each frame from the id, the clock and the state.
 */
#include <cmath>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/snakes.h"
#include "gfx/gfx_snakes.h"
#include "levels/world.h"
#include "render_scene/sprites_build.h"

// What shines on coils and serpents, and the marks that serpents leave on the floor.

namespace {

constexpr Vec3 EMBER{1, 0.36f, 0.08f};

// A burning eye: something that can be shot at now.
void eye_glow_push(SpriteBuilder& out, Vec3 eye, float size, float time, float strength) {
    const float pulse = 0.65f + 0.35f * std::sin(7 * time);
    glow_push(out, eye, 0.45f * size, {1, 0.96f, 0.86f}, 1.6f * strength, MARK_FULL);
    glow_push(out, eye, (1.1f + 0.15f * pulse) * size, {0.95f, 0.06f, 0.1f},
              0.95f * pulse * strength, MARK_FULL);
    for (int i = 0; i < 8; ++i) {
        const float angle = float(i) * PI / 4 + 1.5f * time;
        const Vec3 way = out.view.up * std::cos(angle) + out.view.right * std::sin(angle);
        glow_push(out, eye + way * (0.8f * size), 0.22f * size, {1, 0.12f, 0.14f},
                  0.9f * pulse * strength, MARK_FULL);
    }
}

void coil_glow(SpritePass& pass, const Machine& machine, const SegmentFrame& head) {
    // The id shifts the time, so that several coils do not pulse in step.
    const float time = float(machine.id) + pass.game.clock;
    eye_glow_push(pass.out, segment_point(head, COIL_EYE_PLACE), 4, time, 0.8f);
    if (machine.state != MachineState::windup) return;
    // During the windup the mouth light grows from 3 to 7 and its strength from 0.6 to 2, which
    // shows how close the attack is.
    const float progress = machine_progress(machine);
    glow_push(pass.out, segment_point(head, {3, 2, 0}), 3 + 4 * progress, {1, 0.12f, 0.06f},
              0.6f + 1.4f * progress, MARK_FULL);
}

// An open vent gets the burning eye only when it is unbroken and has finished moving. While it
// moves, or if it is broken, it gets a dull glow instead. A closed vent flickers if broken and is
// dark otherwise.
void vent_glow(SpritePass& pass, const Machine& machine, size_t vent, Vec3 point) {
    const float clock = pass.game.clock;
    const bool broken = machine.parts.broken_zones >> vent & 1;
    const float time = machine.body->vent_change_time[vent];
    if (machine.body->vents_open >> vent & 1) {
        if (!broken && time >= VENT_MOVE_TIME)
            return eye_glow_push(pass.out, point, 22, float(vent) + clock, 1);
        // Halfway through the move this gives a size of 16 and a strength of 0.2. A broken vent
        // that stays open settles at 22 and 0.4.
        const float open = std::min(time / VENT_MOVE_TIME, 1.0f);
        glow_push(pass.out, point, 10 + 12 * open, {1, 0.3f, 0.1f}, 0.4f * open, MARK_FULL);
    } else if (broken) {
        const float flicker = std::abs(std::sin(float(vent) + 13 * clock));
        glow_push(pass.out, point, 9, {1, 0.35f, 0.1f}, 0.3f + 0.3f * flicker, MARK_FULL);
    }
}

void serpent_glow(SpritePass& pass, const Machine& machine,
                  const std::vector<SegmentFrame>& frames) {
    for (size_t vent = 0; vent < SERPENT_VENTS; ++vent)
        vent_glow(pass, machine, vent, segment_point(frames[vent_segment(vent)], VENT_PLACE));
    const float mouth_time = machine.body->mouth_time;
    if (mouth_time <= 0) return;
    const float open = std::min(mouth_time / MOUTH_OPEN_TIME, 1.0f);
    glow_push(pass.out, segment_point(frames[0], {30, 0, 0}), 30 + 50 * open, {1, 0.42f, 0.08f},
              0.5f + 0.9f * open, MARK_FULL);
    // The eye appears once the mouth is fully open; until then only the growing fire shows.
    if (mouth_time >= MOUTH_OPEN_TIME)
        eye_glow_push(pass.out, segment_point(frames[0], MOUTH_PLACE), 26, pass.game.clock, 1);
}

// --- Where it will break through

void floor_glow_push(SpriteBuilder& out, Vec3 middle, Vec3 along, float half_width,
                     float strength) {
    // A quarter turn of the way within the floor plane. It needs a way with some level length, or
    // there is nothing to scale.
    const Vec3 across = unit({-along.z, 0, along.x}) * half_width;
    sprite_quad_push(out.glows, middle, along, across, lit(EMBER, strength),
                     sprite_kind(SpriteShape::halo));
}

// Nine cracks of two pieces each, the same ones as long as the machine comes.
void cracks_push(SpriteBuilder& out, uint8_t machine, Vec3 hole, float progress, float pulse) {
    constexpr uint32_t LOW_24 = 0xFFFFFF;
    const float strength = pulse * (1.2f * progress + 0.4f);
    const float reach = 20 + 60 * progress;
    for (uint32_t i = 0; i < 9; ++i) {
        // Unsigned arithmetic, so the product may wrap without harm. The id and the crack's number
        // are the only inputs, which keeps the pattern still from frame to frame.
        const uint32_t hash = ((machine * 3635633u & LOW_24) ^ (40503 * i & LOW_24)) * 2246822519u;
        // Reads the bits under the mask as a share from 0 to 1, so most must be a run of ones such
        // as 15 or 255.
        const auto part = [&](int shift, uint32_t most) {
            return float(hash >> shift & most) / float(most);
        };
        // Half a piece, as quads stretch both ways from their middle. With a reach of 80 the
        // shares give halves of 24 to 40, so pieces 48 to 80 long.
        const float half = 0.5f * (0.6f + 0.4f * part(8, 255)) * reach;
        // The cracks start evenly spaced, 40 degrees apart, and each is then turned by up to half
        // a radian. Each piece bends by at most 0.35 radians more.
        const float angle = float(i) * TAU / 9 + 0.5f * part(0, 255);
        const auto direction = [&](int shift) {
            const float turned = angle + 0.7f * (part(shift, 15) - 0.5f);
            return Vec3{std::cos(turned), 0, std::sin(turned)};
        };
        const Vec3 first = direction(16) * half, second = direction(20) * half;
        floor_glow_push(out, hole + first, first, 1.6f + 1.6f * progress, strength);
        // The first piece runs from the hole to twice first; the second is centred one half
        // further on, so it begins where the first ends.
        floor_glow_push(out, hole + first * 2 + second, second, 1.6f + 0.96f * progress, strength);
    }
}

// Reads surface_point without a check, so the caller must have made sure that it is set.
void breakthrough_push(SpritePass& pass, const Machine& machine) {
    const Vec2 place = ground(*machine.body->surface_point);
    const float progress = machine_progress(machine);
    // It blinks ever faster, at 6 to 20 radians a second.
    const float pulse = 0.7f + 0.3f * std::sin((6 + 7 * progress) * machine.state_time);
    const Vec3 hole = at_height(place, level_floor_at(pass.game.level, place) + 1.2f);
    cracks_push(pass.out, machine.id, hole, progress, pulse);
    const float half = 20 + 60 * progress;
    sprite_quad_push(pass.out.glows, raised(hole, 0.4f), {half, 0, 0}, {0, 0, half},
                     lit({1, 0.3f, 0.06f}, 0.35f * progress * pulse),
                     sprite_kind(SpriteShape::halo));
    flat_drawing_push(pass.out, SpriteShape::smoke, raised(hole, 16 + 20 * progress),
                      30 + 50 * progress, {0.32f, 0.28f, 0.24f}, 0.3f + 0.4f * progress,
                      float(machine.id));
}

// A scorched hole with embers round it, which cool first.
void scorch_push(SpritePass& pass, const Machine& machine, const Surfacing& surfacing) {
    // The mark stays whole for 20 seconds and is gone at 30; the embers cool to nothing by 12. At
    // an age of 6 the heat is 0.5, at 25 half the mark is left without embers.
    const float left = clamp(1 - (surfacing.age - 20) / 10, 0, 1);
    if (left == 0) return;
    const Vec2 place = ground(surfacing.point);
    const float radius = 1.25f * segment_radius(machine.kind, SegmentKind::head);
    const Vec3 hole = at_height(place, level_floor_at(pass.game.level, place) + 0.9f);
    const float seed = remainder_of(0.31f * place.x + 0.17f * place.z, 50.0f);
    sprite_quad_push(pass.out.smoke, hole, {radius, 0, 0}, {0, 0, radius},
                     lit({0.03f, 0.025f, 0.02f}, 0.95f * left),
                     sprite_kind(SpriteShape::puff, MARK_NONE, truncate_to<uint32_t>(seed)));
    const float heat = left * clamp(1 - surfacing.age / 12, 0, 1);
    if (heat == 0) return;
    for (int i = 0; i < 12; ++i) {
        const float angle = float(i) * PI / 6;
        const Vec3 way{std::cos(angle), 0, std::sin(angle)};
        glow_push(pass.out, raised(hole, 2) + way * (0.9f * radius), 0.22f * radius, EMBER,
                  0.6f * heat, MARK_FULL);
    }
}

void living_glow(SpritePass& pass, const Machine& machine) {
    // Comes before the test for closed, so that a machine still closed can show where it will
    // break through.
    if (machine.state == MachineState::deploy && machine.body->surface_point)
        breakthrough_push(pass, machine);
    if (machine.closed) return;
    const auto frames = serpent_segment_points_shaken(machine, pass.out.view.tick_blend);
    if (machine.kind == MachineKind::coil)
        coil_glow(pass, machine, frames[0]);
    else
        serpent_glow(pass, machine, frames);
}

}  // namespace

void drawn_snakes(SpritePass& pass) {
    for (const Machine& machine : pass.game.machines) {
        if (!machine.body) continue;
        if (machine.alive)
            living_glow(pass, machine);
        else if (machine.death_time > wreck_time(machine.kind))
            continue;
        for (const Surfacing& surfacing : machine.body->recent_surfacings)
            scorch_push(pass, machine, surfacing);
    }
}
