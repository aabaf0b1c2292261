/*
 * Turns a titan's aim into harm. titan_aim_begin and titan_aim_track set titan.aim, and
 * titan_beams_step then follows that aim from the emitter of each titan to the first wall, other
 * titan or prop. What comes out is a beam in game.beams, faint as a warning or at full strength,
 * and the full one also burns marines and props. titan_shell_burst uses the same search but sets
 * off an explosion at its end.
 */
#include <algorithm>
#include <array>

#include "base/lists.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/titan_fight.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/game_events.h"
#include "game/hazards.h"
#include "levels/world.h"

// Titans aim slowly, and what they fire goes straight ahead: a beam, or the great shot of a
// fortress.

namespace {

using enum TitanPhase;

// What a shot along its aim meets first.
struct TitanShot {
    // The prop is set just when a prop is what was met first; its normal is then simply the way
    // back along the aim.
    Vec3 origin{};
    float length = 0;
    Vec3 normal{};
    std::optional<size_t> prop{};
};

TitanShot titan_shoot(const Game& game, size_t index) {
    const Vec3 aim = game.titan.list[index].aim;
    const Vec3 origin = titan_emitter_point_of(game, index);
    // The search narrows: each test looks no farther than the length found so far, so whatever it
    // reports is nearer and may replace the shot. The titan itself is left out, or its own body
    // around the emitter could stop the beam.
    const RayHit wall = world_ray_march(game.level, origin, aim, TITAN_SIGHT);
    TitanShot shot{origin, wall.distance, wall.normal};
    const TitansRayHit other = titans_ray_hit(game, origin, aim, shot.length, index);
    if (other.hit.kind != TitanRayKind::nothing)
        shot = {origin, other.hit.distance, other.hit.normal};
    if (const auto prop = ray_hit_props(game, origin, aim, shot.length))
        shot = {origin, prop->distance, -aim, prop->prop};
    return shot;
}

// 0 without a beam. Full ones burn, others only warn.
float beam_strength(const Titan& titan) {
    // From 0.08 up to 0.45, where it stays: halfway through the time it is 0.265. It cannot reach
    // 1, the mark of a full beam.
    const auto grows = [&](float seconds) {
        return 0.08f + 0.37f * std::min(titan.phase_time / seconds, 1.0f);
    };
    if (!titan.alive) return 0;
    if (titan.phase == charge) return grows(1.5f);
    if (titan.phase == open && titan.kind == TitanKind::bastion) return grows(3);
    return titan.phase == fire || titan.phase == salvo ? 1 : 0;
}

// How far along the beam the marine stands in it.
std::optional<float> beam_meets(const Player& marine, const TitanShot& shot, Vec3 aim) {
    const float along = dot(raised(marine.pos, -18) - shot.origin, aim);
    const Vec3 nearest = shot.origin + aim * clamp(along, 0, shot.length);
    // Measured as an upright cylinder around the marine: 24 to the side, and from 53 below his
    // position to 14 above it.
    const bool meets = marine.alive && length(ground(nearest) - ground(marine.pos)) <= 24 &&
                       nearest.y > marine.pos.y - 53 && nearest.y < marine.pos.y + 14;
    if (!meets) return {};
    // Not clamped, so it can be below 0 or beyond the shot when the marine stands close to either
    // end.
    return along;
}

void beam_burn(Game& game, size_t index, const TitanShot& shot, std::span<const size_t> marines) {
    constexpr std::array<int, 3> HERALD_DAMAGE{7, 9, 11};
    const Titan& titan = game.titan.list[index];
    const int damage =
        titan.kind == TitanKind::herald ? HERALD_DAMAGE[std::min<size_t>(titan.splits, 2)] : 12;
    for (const size_t marine : marines) player_take_damage(game, marine, damage);
    // Sixtieths of a second in this phase, rounded because the summed time is not exact. It spaces
    // out the prop damage to one in 3 and the hit event to one in 4, while marines are hurt at
    // each call.
    const int tick = round_to<int>(titan.phase_time * 60);
    if (shot.prop && tick % 3 == 0 && !list_has(game.level.pylons, *shot.prop))
        prop_take_hit(game, *shot.prop, 2);
    if (tick % 4 == 0)
        game_push_sound_event(game, shot.origin + titan.aim * shot.length, shot.normal,
                              EventKind::heavy_beam_hit);
}

void titan_beam(Game& game, size_t index) {
    const Titan& titan = game.titan.list[index];
    const float strength = beam_strength(titan);
    if (strength == 0) return;
    const TitanShot shot = titan_shoot(game, index);
    float seen = shot.length;  // it ends at the first marine, but burns those behind him too
    std::vector<size_t> marines;
    for (size_t i = 0; i < game.players.size(); ++i) {
        const auto along = beam_meets(game.players[i], shot, titan.aim);
        if (!along) continue;
        marines.push_back(i);
        // Shrinks to the nearest marine in whatever order they come: from 900 to 600 and then 400
        // for marines at those distances, with both on the list.
        seen = clamp(*along, 0, seen);
    }
    game.beams.push_back({.start = shot.origin,
                          .end = shot.origin + titan.aim * seen,
                          .strength = strength,
                          .style = BeamStyle::titan,
                          .hostile = true,
                          .owner = uint8_t(FIRST_TITAN_BAR + index)});
    // An exact comparison works, as beam_strength returns a literal 1 for full beams. Warning
    // beams are shown too but hurt nobody.
    if (strength == 1) beam_burn(game, index, shot, marines);
}

// Poses the rig anew for this moment. Both pointers of the form must be set.
Vec3 emitter_now(const Titan& titan, const TitanForm& form) {
    return titan_emitter_point(titan, *form.form, titan_pose_clips(titan, *form.form, *form.rig),
                               form.rig->part_centres);
}

}  // namespace

void titan_aim_begin(const TitanTurn& turn) {
    Titan& titan = turn.titan;
    // Jumps to the target at once, without a limit on the turn. There must be a target.
    const Vec3 way = turn.target->pos - emitter_now(titan, turn.form);
    titan.aim = titan_aim_direction(titan.yaw, titan.kind, way);
}

void titan_aim_track(const TitanTurn& turn, float haste) {
    Titan& titan = turn.titan;
    const Vec3 target = turn.target->pos;
    const Vec3 emitter = emitter_now(titan, turn.form);
    const bool begins = titan.phase == charge || titan.phase == open;
    const float far = std::max(length(target - emitter), 100.0f);
    // Radians per second. Once it fires, the rate falls with distance, so the beam's end sweeps
    // sideways at about 130 times the haste: at 650 away and a haste of 1 it is 0.2. Near targets
    // meet the cap of 0.45, so they can outrun it by circling.
    const float rate = haste == 0 ? 0 : begins ? 1.1f : std::min(130 * haste / far, 0.45f);
    const Vec3 wanted = titan_aim_direction(titan.yaw, titan.kind, raised(target, -12) - emitter);
    // Rounding can push the product of two unit vectors a little past 1, where the arc cosine has
    // no value.
    const float angle = arc_cosine(clamp(dot(titan.aim, wanted), -1, 1));
    const float step = rate * TICK;
    // The tiny angle is caught first, since it would be divided by. The mix is a little shorter
    // than a unit vector and goes through titan_aim_direction again, as the raw differences do.
    const Vec3 aim = angle < 1e-5f || angle <= step ? wanted : mix(titan.aim, wanted, step / angle);
    titan.aim = titan_aim_direction(titan.yaw, titan.kind, aim);
}

void titan_shell_burst(Game& game, size_t index) {
    const TitanShot shot = titan_shoot(game, index);
    // Set 4 off the surface, so that the blast does not start inside what it hit.
    const Vec3 point = shot.origin + game.titan.list[index].aim * shot.length + shot.normal * 4;
    explosion_apply_damage(
        game, point,
        {.marine_amount = 32, .radius = 100, .gain = 1.6f, .event_kind = EventKind::siege_blast},
        ImpactPoint{point, shot.normal});
}

void titan_beams_step(Game& game) {
    // Goes by index, since that also tells the search which titan to leave out and the beam who
    // owns it. Dead ones drop out with a strength of 0.
    for (size_t i = 0; i < game.titan.list.size(); ++i) titan_beam(game, i);
}
