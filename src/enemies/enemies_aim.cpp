/*
 * Works out where a machine should point and how exactly, and files the result as requests in
 * machine.turn. attack_aim_yaw joins the target's offset, the lead for its movement and the
 * correction for a gun at the side; machine_face_target and machine_aim_beam pass that heading on
 * to machine_turn_to. Neither yaw nor pitch is changed here directly. aim_begin has to run before
 * machine_aim_beam, since it sets the side from which the beam starts.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "game/shots.h"

namespace {

// Seconds of the target's way by which it aims ahead.
float lead_seconds(const Machine& machine, const MachineSense& sense, const MachineAttack& attack) {
    // An unseen target is not led: the aim stays on the place where it was last seen.
    if (!sense.sees) return 0;
    const MachineSight& sight = machine.sight;
    const float trust = attack_lead_trust(machine, attack);
    switch (attack.kind) {
        case AttackKind::melee:
            // A blow leads its target only while winding up. Once the attack runs, the aim goes to
            // where the target is, with nothing added.
            return machine.state == MachineState::windup ? 0.22f * sight.aim_skill : 0;
        case AttackKind::shot: {
            // At least 1, because attack_lead_time divides by it.
            const float speed = std::max(shot_row(attack.projectile).speed, 1.0f);
            return attack_lead_time(sense.offset, sight.target_velocity, speed, trust);
        }
        case AttackKind::lash: {
            const float speed = shot_row(ProjectileType::hook).speed;
            return std::min(attack_lead_time(sense.offset, sight.target_velocity, speed, trust),
                            0.9f);
        }
        default:
            return 0;
    }
}

// A gun at the machine's side has to look a little inwards.
float muzzle_correction(const Machine& machine, float distance) {
    const float side = machine_scale(machine) * stats_of(machine.kind).muzzle_side;
    // With the gun 10 units to the side and the target 100 away this is about 0.1 radians. The
    // clamp holds it to about 0.52 radians when the target is very close.
    return arc_sine(clamp(side / std::max(distance, 1.0f), -0.5f, 0.5f));
}

}  // namespace

float attack_lead_trust(const Machine& machine, const MachineAttack& attack) {
    const MachineSight& sight = machine.sight;
    // Poor skill and a lead of 0 still leave 0.85 * 0.8 = 0.68 before lead_factor; full values
    // leave 1.
    return (0.85f + 0.15f * std::min(sight.aim_skill, 1.0f)) *
           (0.8f + 0.2f * std::min(attack.lead, 1.0f)) * sight.lead_factor;
}

// The target's way is taken as steady. Two rounds are enough to find where a shot will meet it.
float attack_lead_time(Vec2 offset, Vec2 velocity, float speed, float trust) {
    // Example with trust 1: offset (300, 0), velocity (0, 100), speed 300. The first round gives
    // (300, 100), the second about (300, 105), and so a time of about 1.06 seconds. The time is
    // cut to 1.6 before the trust is applied.
    Vec2 meeting = offset;
    for (int round = 0; round < 2; ++round)
        meeting = offset + velocity * (length(meeting) / speed * trust);
    return std::min(length(meeting) / speed, 1.6f) * trust;
}

float attack_aim_yaw(const Machine& machine, const MachineSense& sense,
                     const MachineAttack& attack) {
    // When the target is out of sight and nothing is remembered, the offset from the sense is used
    // after all.
    const bool remembers = !sense.sees && machine.sight.last_seen;
    const Vec2 offset = remembers ? *machine.sight.last_seen - ground(machine.pos) : sense.offset;
    const Vec2 aim = offset + machine.sight.target_velocity * lead_seconds(machine, sense, attack);
    // An offset this short gives no useful direction, so the machine keeps its heading.
    if (dot(aim, aim) <= 1) return machine.yaw;
    const bool side_gun = attack.kind == AttackKind::shot && machine.kind != MachineKind::arsenal;
    return heading_of(aim) - (side_gun ? muzzle_correction(machine, length(aim)) : 0);
}

void machine_face_target(Machine& machine, const MachineSense& sense, float rate) {
    // Its kind is melee by default, and lead_seconds gives 0 for melee outside the wind-up, so a
    // machine that is not striking faces the target without any lead.
    constexpr MachineAttack PLAIN{};
    const bool strikes =
        machine.state == MachineState::windup || machine.state == MachineState::attack;
    const MachineAttack& attack = strikes ? machine_current_attack(machine) : PLAIN;
    machine_turn_to(machine, attack_aim_yaw(machine, sense, attack), rate);
}

void machine_aim_beam(Machine& machine, const MachineSense& sense, float rate) {
    const float yaw = attack_aim_yaw(machine, sense, machine_current_attack(machine));
    // Aims half a radian to one side of the target. A sweep_side of 0 aims straight at it.
    machine_turn_to(machine, yaw + 0.5f * machine.attack.sweep_side, rate);
    machine_pitch_toward(machine, sense, rate);
}

void machine_pitch_toward(Machine& machine, const MachineSense& sense, float rate) {
    const float muzzle =
        machine.pos.y + machine_scale(machine) * stats_of(machine.kind).muzzle_height;
    // Aims 30 units above the feet. Counting the distance as at least 30 keeps the pitch from
    // turning extreme when the target is right below or beside the machine.
    const float pitch =
        arc_tangent(sense.target.y + 30 - muzzle, std::max(sense.ground_distance, 30.0f));
    const float limit = turning_of(machine.kind).head_pitch_limit + 0.35f;
    machine.turn.pitch_request = true;
    machine.turn.pitch_target = clamp(pitch, -limit, limit);
    machine.turn.pitch_rate = rate;
    // Measured against the clamped pitch, so the error can reach 0 even when the target lies
    // beyond the limit.
    machine.turn.pitch_error = std::abs(machine.turn.pitch_target - machine.pitch);
}

float attack_aim_tolerance(MachineKind kind, const MachineAttack& attack) {
    const float own = turning_of(kind).aim_tolerance;
    switch (attack.kind) {
        case AttackKind::melee:
            return 0.6f;
        case AttackKind::shot:
            // A wider fan forgives more. Five shots with a fan of 0.16 add 4 * 0.16 * 0.4 = 0.256
            // radians, and a single shot adds nothing.
            return float(attack.shots - 1) * attack.fan * 0.4f + own;
        case AttackKind::volley:
        case AttackKind::sweep:
        case AttackKind::pods:
            return 0.9f;
        case AttackKind::spear:
            return 0.09f;
        case AttackKind::beam:
            return own;
        case AttackKind::throw_:
        case AttackKind::lob:
            return 0.3f;
        case AttackKind::rail:
        case AttackKind::cannon:
            return 0.5f;
        case AttackKind::arc:
            return 1.4f;
        case AttackKind::lash:
            return 0.2f;
        case AttackKind::brood:
        case AttackKind::slam:
        case AttackKind::mend:
        case AttackKind::strikes:
            break;
    }
    // Larger than pi, the largest error a wrapped angle can have, so the test for aim passes at
    // any heading.
    return 9;  // needs no aim
}

void aim_begin(Game& game, Machine& machine) {
    // Cleared first, so kinds other than the obelisk start with no side.
    machine.attack.sweep_side = 0;
    if (machine.kind == MachineKind::obelisk) {
        // Starts before a running target, and otherwise on either side.
        const Vec2 offset = machine.sight.target_prev - ground(machine.pos);
        const Vec2 velocity = machine.sight.target_velocity;
        // The sign of this cross product tells which way the target moves around the machine:
        // offset (100, 0) with velocity (0, 80) gives 8000, so the side is 1. At a speed of 60 or
        // less the side is drawn at random.
        const bool left = length(velocity) > 60 ? offset.x * velocity.z - offset.z * velocity.x >= 0
                                                : random_unit(game.rng) < 0.5f;
        machine.attack.sweep_side = left ? 1 : -1;
    }
    machine_enter_state(machine, MachineState::aim, timings_of(machine.kind).aim_length);
}

float cannon_fire_window(const Machine& machine) {
    if (machine.state != MachineState::attack) return 0;
    // Rises from 0 at 8% of the attack to 1 at 92%, and is 0.5 at the middle.
    return clamp((machine_progress(machine) - 0.08f) / 0.84f, 0, 1);
}

float cannon_lead_yaw(const Machine& machine) {
    // Swings from one radian before strike_angle to one radian past it, crossing it halfway.
    // Outside the attack the window is 0, so this gives the starting edge.
    return machine.attack.strike_angle + 2 * cannon_fire_window(machine) - 1;
}

float spring_turn(float& speed, float to_go, float top_speed, float acceleration, float stop_factor,
                  float seconds) {
    const float distance = std::abs(to_go);
    // From which it can still stop in time.
    const float brakes = std::sqrt(2 * acceleration * distance) * stop_factor;
    // The last limit keeps one tick from turning past the goal. `seconds` must be above 0.
    const float wanted = std::copysign(std::min({brakes, top_speed, distance / seconds}), to_go);
    // The speed changes by at most acceleration * seconds. The caller has to keep it between
    // ticks, or each tick would start from rest again.
    speed = clamp(approach(speed, wanted, acceleration * seconds), -top_speed, top_speed);
    return speed * seconds;
}
