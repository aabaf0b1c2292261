/*
 * Draws the lights on titans that tell the player where to shoot and what is coming. One entry
 * point gives each posed titan its core glow and the light that gathers at its emitter; the other
 * serves living heralds, with warnings by phase, the running wave and the lightning of a split.
 * Both look a titan up through posed_titan, which pairs it with its rig and part matrices. Glows
 * go out as sprites, while arcs and bolts go out as scene beams.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/herald_fight.h"
#include "enemies/titan_fight.h"
#include "render_scene/sprites_build.h"

// Bare cores, gathering beams, and the warnings of THE HERALD.

namespace {

using enum TitanPhase;

// Refers into the fight's own lists, so it must not outlive a change to the titans or their poses.
struct PosedTitan {
    const Titan& titan;
    TitanForm form;
    std::span<const PartMatrix> pose;
};

// Titans and poses share an index. Gives nothing while the titan has no rig or its pose is not
// there yet, and callers must skip it then. The index itself has to lie within the titan list.
std::optional<PosedTitan> posed_titan(const Game& game, size_t index) {
    const TitanFight& fight = game.titan;
    const TitanForm form = titan_form(game, fight.list[index]);
    if (!form.rig || index >= fight.poses.size() || fight.poses[index].empty()) return {};
    return PosedTitan{fight.list[index], form, fight.poses[index]};
}

void core_glow(SpritePass& pass, const PosedTitan& posed, float turn) {
    const auto& [titan, form, pose] = posed;
    const float exposure = titan_core_exposure(titan, *form.form);
    if (exposure == 0) return;
    const float radius = titan_core_radius(titan, *form.form);
    // The light sits 0.7 of the radius out from the core's point along its normal, so it lies
    // towards the surface instead of inside.
    const Vec3 surface = titan_core_point(titan, *form.form, pose) +
                         titan_core_normal(titan, *form.form, pose) * (0.7f * radius);
    const float pulse = 0.5f + 0.5f * std::sin(4.2f * pass.game.clock + turn);
    // Flares when the titan is hurt and dies down within 0.3 seconds: 0.15 seconds after the hit
    // it is at one half.
    const float hit = std::max(1 - titan.since_hurt / 0.3f, 0.0f);
    glow_push(pass.out, surface, radius * (1.3f + 0.25f * pulse + 0.5f * hit), {1, 0.07f, 0.1f},
              exposure * (1 + 0.5f * pulse + 1.2f * hit), MARK_FULL);
    glow_push(pass.out, surface, radius * (0.55f + 0.25f * hit), {1, 0.86f, 0.78f},
              exposure * (1.2f + 0.8f * hit), MARK_FULL);
}

// 0 .. 1 while it gathers and fires.
float charge_of(const Titan& titan, const TitanRig& form) {
    if (!titan.alive) return 0;
    if (titan.phase == charge) return std::min(titan.phase_time / 1.5f, 1.0f);
    if (titan.phase == open)
        return std::min(titan.phase_time / std::max(form.open_len, 0.1f), 1.0f);
    return titan.phase == fire || titan.phase == salvo ? 1 : 0;
}

void charge_glow(SpritePass& pass, const PosedTitan& posed, float turn) {
    const auto& [titan, form, pose] = posed;
    const float gathered = charge_of(titan, *form.form);
    if (gathered == 0) return;
    const float flicker = 0.85f + 0.15f * std::sin(turn + 31 * pass.game.clock);
    glow_push(pass.out, titan_emitter_point(titan, *form.form, pose, form.rig->part_centres),
              10 + 26 * gathered, {1, 0.72f, 0.42f}, flicker * (1.6f * gathered + 0.6f), MARK_FULL);
}

// --- THE HERALD

constexpr Vec3 WARNING{1, 0.12f, 0.08f};

SceneBeam warning_line(float width, float power) {
    return {.colour = WARNING, .width = width, .power = power};
}

// Where the wave will run, at three distances.
void wave_warning(SpritePass& pass, const Titan& titan, float progress, float pulse) {
    // Ring kinds count from 1, so kind 2 is entry 1 of the table. Its warning hangs at the ring's
    // clearance, the others near the floor.
    const float lift = titan.ring_kind == 2 ? HERALD_RINGS[1].clearance : 6;
    for (const float radius : {380.0f, 600.0f, 900.0f})
        floor_arc_push(pass.out, pass.game.level, ground(titan.pos), radius, titan.yaw,
                       HERALD_RINGS[0].half, lift,
                       warning_line(1.4f + 1.6f * progress, pulse * (0.6f * progress + 0.3f)));
}

// Two full circles, as PI to either side goes all the way round. The inner one widens from 90 to
// 130 as the stamp nears, while the outer one stays at 575 and only brightens.
void stamp_warning(SpritePass& pass, const PosedTitan& posed, float progress, float pulse) {
    const Vec2 foot =
        ground(titan_foot_point(posed.titan, *posed.form.form, posed.pose, *posed.form.rig));
    floor_arc_push(pass.out, pass.game.level, foot, 90 + 40 * progress, 0, PI, 4,
                   warning_line(2 + 2 * progress, pulse * (0.6f * progress + 0.4f)));
    floor_arc_push(pass.out, pass.game.level, foot, 575, 0, PI, 4,
                   warning_line(1, 0.25f * pulse * progress));
}

// Lightning climbs from its crown to where the shells come from.
void barrage_warning(SpritePass& pass, const PosedTitan& posed, float progress) {
    const Vec3 crown = raised(posed.titan.pos, 1.05f * posed.form.form->rig_height);
    for (int i = 0; i < 6; ++i) {
        // Six bolts 60 degrees apart that turn slowly together. Each ends 220 out from the crown
        // and 900 above it.
        const float angle = 0.6f * pass.game.clock + float(i) * PI / 3;
        const Vec3 way{220 * std::cos(angle), 900, 220 * std::sin(angle)};
        SceneBeam bolt = warning_line(1.5f + 2 * progress, 0.3f + 0.6f * progress);
        bolt.start = crown;
        bolt.end = crown + way;
        bolt.jagged = true;
        pass.out.beams.push_back(bolt);
    }
}

void attack_warning(SpritePass& pass, const PosedTitan& posed) {
    const Titan& titan = posed.titan;
    const float pulse = 0.6f + 0.4f * std::abs(std::sin(14 * pass.game.clock));
    // Stays below 1 without a clamp because each use first tests the phase time against the same
    // length. That test also keeps out a length of zero.
    const auto progress = [&](float length) { return titan.phase_time / length; };
    const TitanRig& form = *posed.form.form;
    if (titan.phase == shockwave && titan.phase_time < form.sweep_len)
        wave_warning(pass, titan, progress(form.sweep_len), pulse);
    if (titan.phase == slam && titan.phase_time < form.slam_len)
        stamp_warning(pass, posed, progress(form.slam_len), pulse);
    if (titan.phase == barrage && titan.phase_time < form.salvo_len)
        barrage_warning(pass, posed, progress(form.salvo_len));
}

void wave_push(SpritePass& pass, const Titan& titan) {
    struct Look {
        float lift;
        Vec3 colour;
    };
    constexpr std::array<Look, 3> LOOKS{
        Look{8,  {1, 0.62f, 0.3f} },
        Look{64, {1, 0.62f, 0.3f} },
        Look{5,  {1, 0.45f, 0.15f}},
    };
    const HeraldRing* const ring = herald_ring(titan);
    // Has to come before the look is chosen: ring_kind - 1 is an index into three entries, and a
    // kind of 0 would fall outside them.
    if (!ring) return;
    const float radius = herald_ring_radius(titan, *ring);
    // From 1 at the origin down to 0 where the ring ends, so the wave dims as it runs out.
    const float left = 1 - radius / ring->ends;
    const Look& look = LOOKS[titan.ring_kind - 1];
    const auto arc = [&](float at, float lift, const SceneBeam& beam) {
        floor_arc_push(pass.out, pass.game.level, ground(titan.ring_origin), at, titan.ring_yaw,
                       ring->half, lift, beam);
    };
    arc(radius, look.lift, {.colour = look.colour, .width = 6, .power = 0.5f + 0.5f * left});
    // A paler line trails 18 behind the front. The bound of 1 keeps its radius positive while the
    // wave is still small.
    arc(std::max(radius - 18, 1.0f), 0.5f * look.lift + 2,
        {
            .colour = {1, 0.9f, 0.7f},
              .width = 3, .power = 0.6f * left
    });
}

// While it splits, lightning runs from its seams to the core.
void seams_push(SpritePass& pass, const PosedTitan& posed) {
    const auto& [titan, form, pose] = posed;
    if (titan.phase != split) return;
    const float length = form.form->stage_lens[titan.splits < 2 ? 0 : 1];
    // Rises to 1 over the stage's length, then fades within 1.6 seconds. With a length of 2, the
    // power is 0.5 both at 1 second and at 2.8.
    const float power = std::min(titan.phase_time / length, 1.0f) *
                        std::max(1 - std::max(titan.phase_time - length, 0.0f) / 1.6f, 0.0f);
    if (power <= 0.02f) return;
    const Vec3 core = titan_core_point(titan, *form.form, pose);
    for (size_t part = 0; part < form.rig->parts.size(); ++part) {
        // Seams are found by the start of their part name, so renaming those parts in the rig
        // would silence the lightning.
        if (!form.rig->parts[part].name.starts_with("seam_")) continue;
        // The pose matrix carries the centre from the part's own space to the titan's, and
        // titan_world_point carries it on into the world.
        const Vec3 seam = titan_world_point(titan, pose[part] * form.rig->part_centres[part]);
        pass.out.beams.push_back({
            .start = seam,
            .end = core,
            .colour = {1, 0.35f, 0.12f},
            .width = 4 * power + 2,
            .power = power,
            .flash = EventKind::arc_hit,
            .jagged = true
        });
    }
}

}  // namespace

void drawn_titan_cores(SpritePass& pass) {
    for (size_t i = 0; i < pass.game.titan.list.size(); ++i) {
        const auto posed = posed_titan(pass.game, i);
        if (!posed) continue;
        core_glow(pass, *posed, float(i));
        charge_glow(pass, *posed, float(i));
    }
}

void drawn_herald(SpritePass& pass) {
    for (size_t i = 0; i < pass.game.titan.list.size(); ++i) {
        const Titan& titan = pass.game.titan.list[i];
        const auto posed = posed_titan(pass.game, i);
        if (!posed || titan.kind != TitanKind::herald || !titan.alive) continue;
        attack_warning(pass, *posed);
        // Does not depend on the phase, so a wave already released keeps running when the herald
        // moves on to something else.
        wave_push(pass, titan);
        seams_push(pass, *posed);
    }
}
