/*
 * Charges and fires the shoulder weapon, whose kind follows from the game's cycle. On each step
 * the timer moves the charge and firing time in the marine's gear, and when a shot falls due it
 * names a side, which is passed on to the rockets, the rail or the tesla. A charge of 1 means
 * ready, and a firing time above 0 means that a sequence is running. Aim is always taken from the
 * eye, while what is seen starts at the shoulder muzzle.
 */
#include "game/shoulder.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "enemies/snake_hits.h"
#include "game/acting.h"
#include "game/game_events.h"
#include "game/scores.h"
#include "game/shots.h"
#include "game/weapons.h"

namespace {

// Seconds to a full charge, in the order of ShoulderKind. The assertion below checks only the
// count, so reordering the kinds means reordering these too.
constexpr auto CHARGE_TIME = std::to_array<float>({6, 8, 7});
static_assert(CHARGE_TIME.size() == SHOULDER_KINDS);

// Charges, or goes on firing. Gives the side of the launcher that fires in this tick.
std::optional<float> shoulder_timer_step(Player& marine, ShoulderKind kind, bool trigger) {
    MarineGear& gear = marine.gear;
    // Charging goes on while the marine is dead, but not during a firing sequence. Rockets can
    // thus start about 1.2 + 6 = 7.2 seconds after the last start.
    if (gear.shoulder_time <= 0) {
        gear.shoulder_charge =
            std::min(gear.shoulder_charge + TICK / CHARGE_TIME[size_t(kind)], 1.0f);
        if (gear.shoulder_charge < 1 || !trigger || !marine.alive) return {};
        gear.shoulder_charge = 0;
        // Any value above 0 marks the sequence as running; 0 itself would mean idle, and the next
        // tick would charge again.
        gear.shoulder_time = 0.0001f;
        return {};
    }
    const float before = gear.shoulder_time;
    const float now = gear.shoulder_time = before + TICK;
    // One end of the span is open and the other closed, so each moment is passed in just one tick,
    // whatever the tick length.
    const auto passes = [&](float moment) { return before < moment && now >= moment; };
    // Death before the first shot ends the sequence at once. The charge was already spent at the
    // trigger and is not given back.
    const bool is_lost = !marine.alive && now < SHOULDER_FIRST_SHOT;
    if (now >= SHOULDER_FIRING_TIME || is_lost) gear.shoulder_time = 0;
    if (!marine.alive) return {};
    // The rail and the tesla get this side too but do not use it. Only rockets go on to a second
    // shot, from the right.
    if (passes(SHOULDER_FIRST_SHOT)) return -1.0f;
    if (passes(SHOULDER_SECOND_SHOT) && kind == ShoulderKind::rockets) return 1.0f;
    return {};
}

void shoulder_rail_fire(Game& game, size_t index) {
    Player& marine = game.players[index];
    const Vec3 direction = view_direction(marine.yaw, marine.pitch);
    railgun_fire(game, index, shot_eye(marine), direction, shoulder_muzzle(game, marine, 0).point,
                 220, marine.id | SHOULDER_BEAM);
    // Comes on top of the recoil of 60 that railgun_fire gives for the same shot.
    marine_recoil(marine, direction, 70);
}

// Only adds the beam and does no harm. The extra bit in the owner tells it from the beams of the
// weapon in hand.
void tesla_arc_show(Game& game, size_t index, Vec3 from, Vec3 to, float seconds) {
    game.beams.push_back({.start = from,
                          .end = to,
                          .strength = 1,
                          .time_left = seconds,
                          .duration = seconds,
                          .style = BeamStyle::lightning,
                          .owner = uint8_t(game.players[index].id | SHOULDER_BEAM)});
}

// What the marine looks at within the reach: a coil or serpent that the ray meets, else the machine
// nearest to the middle of the view.
std::optional<size_t> tesla_first_target(const Game& game, const Player& marine, Vec3 eye,
                                         float sight) {
    // Measured over the ground only, so height does not count against a target.
    constexpr float REACH = 1100;
    const Vec3 direction = view_direction(marine.yaw, marine.pitch);
    const auto chains = chain_body_ray_hits(game, eye, direction, sight);
    if (!chains.empty()) return chains[0].machine;
    std::optional<size_t> best;
    // Serves both as the widest aim error allowed and as the best so far. The line of sight is
    // tested last, only for a machine that would otherwise win.
    float best_error = 0.2f;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        if (!machine_can_be_hit(game.machines[i])) continue;
        const Vec3 point = machine_aim_point(game.machines[i]);
        if (length(ground(point - eye)) >= REACH) continue;
        const float error = aim_error(marine, eye, point);
        if (error >= best_error || !world_line_clear(game.level, eye, point)) continue;
        best = i;
        best_error = error;
    }
    return best;
}

// The nearest machine to which the discharge can leap on.
std::optional<size_t> tesla_next_target(const Game& game, Vec3 from,
                                        const std::vector<size_t>& struck) {
    std::optional<size_t> best;
    // Leaps are measured from the machine struck last, in all three dimensions, so the chain can
    // wander far from the marine.
    float best_distance = 340;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        if (!machine_can_be_hit(game.machines[i]) || std::ranges::count(struck, i)) continue;
        const Vec3 point = machine_aim_point(game.machines[i]);
        const float distance = length(point - from);
        if (distance >= best_distance || !world_line_clear(game.level, from, point)) continue;
        best = i;
        best_distance = distance;
    }
    return best;
}

void tesla_strike(Game& game, size_t index, size_t target, Vec3 from, float damage) {
    const Player& marine = game.players[index];
    Machine& machine = game.machines[target];
    const Vec3 point = machine_aim_point(machine);
    tesla_arc_show(game, index, from, point, 0.35f);
    // The arc and the sound are made in a predicted game too, but the reaction is left out.
    if (!game.is_predicted) machine_hurt_reaction(machine, 0.7f);
    game_push_sound_event(game, point, {0, 1, 0}, EventKind::arc_hit);
    const Vec2 way = ground(machine.pos) - ground(from);
    // The push leads away from where the arc came from, while the source stays the marine. Its
    // length is 60, or less when the two are closer than 1, which also avoids dividing by zero.
    machine_break_part(game, target, {},
                       {.damage = round_to<int>(damage),
                        .point = point,
                        .source = ground(marine.pos),
                        .push = way * (60 / std::max(length(way), 1.0f))});
}

// Leaps over up to five machines, weaker each time.
void shoulder_tesla_fire(Game& game, size_t index) {
    const Player& marine = game.players[index];
    const Vec3 eye = shot_eye(marine);
    const Vec3 direction = view_direction(marine.yaw, marine.pitch);
    Vec3 from = shoulder_muzzle(game, marine, 0).point;
    weapon_noise(game, index);
    const SolidHit sight = ray_meet_solids(game, eye, direction, 1100);
    auto target = tesla_first_target(game, marine, eye, sight.distance);
    // Without a target the arc ends at the solid in view, and the loop below does not run.
    if (!target) {
        const Vec3 end = eye + direction * sight.distance;
        tesla_arc_show(game, index, from, end, 0.3f);
        game_push_sound_event(game, end + sight.normal * 1.5f, sight.normal, EventKind::arc_hit);
    }
    std::vector<size_t> struck;
    // The five strikes do 90, 72, 57.6, 46.08 and 36.86 before rounding.
    for (float damage = 90; target && struck.size() < 5; damage *= 0.8f) {
        struck.push_back(*target);
        // Read before the strike, which may change the machine, so that the next arc starts where
        // this one ended.
        const Vec3 point = machine_aim_point(game.machines[*target]);
        tesla_strike(game, index, *target, from, damage);
        from = point;
        target = tesla_next_target(game, from, struck);
    }
}

// `side` is -1 for the left and 1 for the right launcher.
void shoulder_rocket_fire(Game& game, size_t index, float side) {
    Player& marine = game.players[index];
    const Vec3 eye = shot_eye(marine);
    const Vec3 view = view_direction(marine.yaw, marine.pitch);
    const Vec3 muzzle = shoulder_muzzle(game, marine, 2.6f * side).point;
    float distance = ray_meet_solids(game, eye, view, 3000).distance;
    // Searched only up to the solid in view, so the rocket is not aimed at a machine behind a
    // wall.
    const auto machines = machine_ray_hits(game, eye, view, distance);
    if (!machines.empty()) distance = machines[0].distance;

    // Converges on what the marine looks at, unless that is too close.
    const Vec3 way = eye + view * distance - muzzle;
    // Close up, the line from the shoulder to the target would veer far off the view. The limit
    // also keeps the length from being zero in the division.
    const Vec3 direction = length(way) > 40 ? way * (1 / length(way)) : view;
    Projectile rocket = marine_projectile(game, marine, ProjectileType::rocket, muzzle, direction);
    rocket.shoulder = true;
    game.projectiles.push_back(rocket);
    marine_recoil(marine, direction, 10);
    weapon_noise(game, index);
}

void shoulder_fire(Game& game, size_t index, ShoulderKind kind, float side) {
    switch (kind) {
        case ShoulderKind::rockets:
            return shoulder_rocket_fire(game, index, side);
        case ShoulderKind::rail:
            return shoulder_rail_fire(game, index);
        case ShoulderKind::tesla:
            return shoulder_tesla_fire(game, index);
    }
}

}  // namespace

std::optional<ShoulderKind> shoulder_kind(const Game& game) {
    if (game.cycle < 2 || !game.shoulder_weapons_on) return {};
    // Cycle 2 gives rockets, 3 the rail, 4 the tesla and 5 rockets again. The test above keeps the
    // subtraction from going below zero.
    return ShoulderKind((game.cycle - 2) % SHOULDER_KINDS);
}

void shoulder_weapon_step(Game& game, size_t index, bool trigger) {
    Player& marine = game.players[index];
    const std::optional<ShoulderKind> kind = shoulder_kind(game);
    if (!kind) {
        // Kept full while there is no weapon, so that the first one is ready as soon as it is
        // handed out.
        marine.gear.shoulder_charge = 1;
        marine.gear.shoulder_time = 0;
        return;
    }
    const auto side = shoulder_timer_step(marine, *kind, trigger);
    if (!side) return;
    // Lives until the function returns, so both the count and the firing fall within it.
    const Acting acting(
        game,
        {.marine = marine.id, .weapon = SHOULDER_WEAPON, .input_seq = game.harm.actor_input_seq});
    // Runs once per shot, so a full volley of rockets counts as two.
    stats_add_shot(game, marine.id);
    shoulder_fire(game, index, *kind, *side);
}

ShoulderMuzzle shoulder_muzzle(const Game& game, const Player& marine, float side) {
    const Vec2 ahead = heading_direction(marine.yaw);
    const Vec3 view = view_direction(marine.yaw, marine.pitch);
    const Vec3 right{-ahead.z, 0, ahead.x};
    const Vec3 eye = shot_eye(marine);
    // Sits 9 to the right of the eye plus the side: rockets leave at 9 - 2.6 = 6.4 and 9 + 2.6 =
    // 11.6.
    const Vec3 muzzle = raised(eye, -1) + right * (side + 9) + view * 14;
    // If a wall stands between eye and shoulder, the shot starts in front of the eye instead, so
    // that it does not begin on the far side.
    if (world_line_clear(game.level, eye, muzzle)) return {muzzle, true};
    return {eye + view * 8, false};
}
