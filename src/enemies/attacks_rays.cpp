/*
 * Rail and arc settle the whole attack in one call: they trace a ray from the muzzle to the first
 * solid, leave a beam behind, and shove and hurt marines directly. The rail goes through marines
 * and tests each of them against its line, while the arc needs a clear way to its one target and
 * then jumps on from there. The lash hurts nobody here: it throws a hook projectile and marks the
 * machine's attack state as thrown, for later ticks to go on with.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/lash.h"
#include "game/downed.h"
#include "game/game_events.h"
#include "game/hazards.h"
#include "game/shots.h"
#include "levels/world.h"

// The attacks of machines that strike along a line: slugs, lightning, and the lasher's rope.

namespace {

// Where a marine's body is hit, above its feet.
constexpr float CHEST = 30;
constexpr float LIGHTNING_RISE = 34;

// A marine's pos.y is at the eyes, so taking off EYE_HEIGHT gives the feet, from which the rise is
// measured.
Vec3 lightning_point(const Player& marine) {
    return {marine.pos.x, marine.pos.y - EYE_HEIGHT + LIGHTNING_RISE, marine.pos.z};
}

void beam_flash(Game& game, const Machine& machine, Vec3 start, Vec3 end, BeamStyle style,
                float seconds) {
    game.beams.push_back({.start = start,
                          .end = end,
                          .strength = 1,
                          .time_left = seconds,
                          .duration = seconds,
                          .style = style,
                          .hostile = true,
                          .owner = machine.id});
}

// Finds the point of the slug's path closest to the body, then judges the sideways and the upright
// miss separately. The direction must have length 1, or `along` would not be a distance.
bool slug_hits(const Player& marine, Vec3 origin, Vec3 direction, float reach) {
    const Vec3 centre{marine.pos.x, marine.pos.y - EYE_HEIGHT + CHEST, marine.pos.z};
    // Held between the muzzle and the end of the path, so a marine beyond either is measured from
    // that end. With reach 100, a centre 110 along the line misses by 10 and is hit; at 120 it
    // misses by 20 and is not.
    const float along = clamp(dot(centre - origin, direction), 0, reach);
    const Vec3 miss = origin + direction * along - centre;
    return marine.alive && length(ground(miss)) < 19 && std::abs(miss.y) < 34;
}

// --- Lightning that jumps from marine to marine

constexpr size_t LONGEST_CHAIN = 4;

// The nearest one who has not been struck yet.
std::optional<size_t> next_in_chain(const Game& game, const std::vector<size_t>& struck) {
    // The search starts from the last one struck, so the list must not be empty.
    const Vec3 from = lightning_point(game.players[struck.back()]);
    std::optional<size_t> next;
    // Doubles as the longest jump: nobody at 230 or farther can be picked.
    float nearest = 230;
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Vec3 point = lightning_point(game.players[i]);
        const float distance = length(point - from);
        if (!game.players[i].alive || distance >= nearest) continue;
        // A marine who survived the last strike is at distance 0 and would otherwise be picked
        // again.
        if (std::ranges::count(struck, i) > 0) continue;
        if (!world_line_clear(game.level, from, point)) continue;
        nearest = distance;
        next = i;
    }
    return next;
}

void lightning_strike(Game& game, const Machine& machine, Vec3 from, size_t index, int damage) {
    Player& marine = game.players[index];
    // Taken before the shove, so that beam, push and sound agree on one place.
    const Vec3 point = lightning_point(marine);
    beam_flash(game, machine, from, point, BeamStyle::lightning, 0.35f);
    marine_shove(marine, way_to(ground(from), ground(point)), 90, 40);
    player_take_damage(game, index, damage);
    game_push_sound_event(game, point, {0, 1, 0}, EventKind::arc_hit);
}

// Ends after LONGEST_CHAIN marines, or sooner when nobody else can be reached. The damage stays a
// float and is rounded for each strike alone, so rounding errors do not add up: 20 becomes 20, 15,
// 11 (from 11.25) and 8 (from 8.4375).
void lightning_chain(Game& game, const Machine& machine, Vec3 from, size_t target, float damage) {
    std::vector<size_t> struck{target};
    while (true) {
        lightning_strike(game, machine, from, struck.back(), round_to<int>(damage));
        // The next beam and shove start at the marine just struck, not at the machine.
        from = lightning_point(game.players[struck.back()]);
        if (struck.size() == LONGEST_CHAIN) return;
        const auto next = next_in_chain(game, struck);
        if (!next) return;
        struck.push_back(*next);
        damage *= 0.75f;
    }
}

// --- The rope

// A little before the lasher, if there is room.
Vec3 rope_start(const Game& game, const Machine& machine, Vec3 anchor) {
    const Vec2 facing = heading_direction(machine.yaw);
    const Vec3 ahead = anchor + at_height(facing, 0) * 30;
    // With a wall closer than 30, the hook would otherwise start on its far side.
    return world_line_clear(game.level, anchor, ahead) ? ahead : anchor;
}

// From the start of the rope to where the hook will meet the marine.
Vec3 rope_aim(Game& game, const Machine& machine, const Player& marine, Vec3 start, float speed) {
    // The lead varies by up to 15 percent either way from throw to throw.
    const float trust = attack_lead_trust(machine, machine_current_attack(machine)) *
                        (0.85f + 0.3f * random_unit(game.rng));
    const Vec2 velocity = ground(marine.velocity);
    const Vec2 offset = ground(marine.pos) - ground(start);
    // The cap limits the lead: a marine running at 200 is led by 180 at most.
    const float seconds = std::min(attack_lead_time(offset, velocity, speed, trust), 0.9f);
    const Vec2 aim = offset + velocity * seconds;
    // This is an offset from the start, not a point in the world, and it aims 20 below the eyes.
    return at_height(aim, marine.pos.y - 20 - start.y);
}

}  // namespace

// Pylons take no damage from these rays, and a ray that met no prop does nothing here.
void machine_hit_prop(Game& game, std::optional<size_t> prop, int damage) {
    if (prop && std::ranges::count(game.level.pylons, *prop) == 0)
        prop_take_hit(game, *prop, damage);
}

void machine_attack_rail(Game& game, size_t index, size_t, uint8_t) {
    const Machine& machine = game.machines[index];
    const int damage = machine_current_attack(machine).damage;
    const Vec3 muzzle = machine_muzzle_point(game, index, 1);
    // Aims at the stored point rather than at where the target is now, so a marine who has left
    // that line is missed.
    const Vec3 direction = way_to(muzzle, machine.attack.aim_point);
    const SolidHit hit = ray_meet_solids(game, muzzle, direction, 3000);
    const Vec3 end = muzzle + direction * hit.distance;
    const bool heavy = machine.form >= FIRST_SHOULDER_FORM;
    beam_flash(game, machine, muzzle, end, heavy ? BeamStyle::heavy_rail : BeamStyle::rail, 0.5f);
    // There is no early exit: one slug hurts all who stand along it, up to the solid that stopped
    // it.
    for (size_t i = 0; i < game.players.size(); ++i) {
        if (!slug_hits(game.players[i], muzzle, direction, hit.distance)) continue;
        marine_shove(game.players[i], ground(direction), 220, 90);
        player_take_damage(game, i, damage);
    }
    machine_hit_prop(game, hit.prop, 40);
    game_push_sound_event(game, end, hit.normal,
                          heavy ? EventKind::heavy_beam_hit : EventKind::rail_hit);
}

void machine_attack_arc(Game& game, size_t index, size_t target, uint8_t) {
    const Machine& machine = game.machines[index];
    const MachineAttack& attack = machine_current_attack(machine);
    const Player& marine = game.players[target];
    const Vec3 muzzle = machine_muzzle_point(game, index, 1);
    const Vec3 goal = lightning_point(marine);
    const float distance = std::max(length(goal - muzzle), 1.0f);
    const Vec3 direction = way_to(muzzle, goal);
    // The ray never goes past the target. At distance 400, a reach of 300 ends short of the 398
    // asked for below, while a reach of 500 is cut to 400 and strikes if nothing is in the way.
    const float reach = std::min(attack.reach * machine_scale(machine), distance);
    const SolidHit hit = ray_meet_solids(game, muzzle, direction, reach);
    if (marine.alive && hit.distance >= distance - 2)
        return lightning_chain(game, machine, muzzle, target, float(attack.damage));

    const Vec3 end = muzzle + direction * hit.distance;
    beam_flash(game, machine, muzzle, end, BeamStyle::lightning, 0.3f);
    game_push_sound_event(game, end + hit.normal * 1.5f, hit.normal, EventKind::arc_hit);
    machine_hit_prop(game, hit.prop, 20);
}

void machine_attack_lash(Game& game, size_t index, size_t target, uint8_t) {
    Machine& machine = game.machines[index];
    const Player& marine = game.players[target];
    // Returns before anything is changed, so the lash state stays as it was.
    if (!marine.alive) return;
    const float speed_scale = 1 + 0.1f * float(machine.tier);
    const float speed = shot_row(ProjectileType::hook).speed * speed_scale;
    const Vec3 start = rope_start(game, machine, lash_anchor_point(game, index));
    const Vec3 aim = rope_aim(game, machine, marine, start, speed);
    // The hook leaves within 0.35 radians of where the body faces. The wrap is needed around the
    // half turn: from yaw 3.1 to heading -3.1 is about 0.08, not -6.2.
    const float turn = clamp(angle_wrap(heading_of(ground(aim)) - machine.yaw), -0.35f, 0.35f);
    const float rise = arc_tangent(aim.y, std::max(length(ground(aim)), 1.0f));
    const Vec3 direction = view_direction(machine.yaw + turn, clamp(rise, -0.6f, 0.6f));
    const float rope = machine_current_attack(machine).rope * machine_scale(machine);
    // The life is the rope's length as flight time: a rope of 400 at speed 800 gives 0.5 seconds.
    // The target id is the thrower's own id, not a marine's.
    game.projectiles.push_back({.pos = start,
                                .dir = direction,
                                .life = rope / speed,
                                .damage = 1,
                                .speed_scale = speed_scale,
                                .target_id = machine.id,
                                .type = ProjectileType::hook});
    machine.attack.lash_state = LashState::thrown;
    machine.attack.held_marine = 255;
    // From here on the aim point holds the start of the rope, not a target.
    machine.attack.aim_point = start;
    machine.state_retry = 0;
}
