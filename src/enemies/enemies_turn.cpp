#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"

// A machine turns in three parts: legs toward where it walks, the body toward its target, the head
// toward what it looks at. The body twists on the legs only so far; then the legs step round.

namespace {

constexpr float GLANCE_TIME = 1.9f;  // seconds between two glances around

// Machines of later cycles live a little faster.
float turn_seconds(const Machine& machine) {
    return machine_tier_factor(machine) * TICK;
}

float twist_of(const Machine& machine) {
    return angle_wrap(machine.yaw - machine.move_yaw);
}

float side_of(float angle) {
    return angle < 0 ? -1.0f : 1.0f;
}

// -1 .. 1, another one after each glance, without spending a draw.
float glance_side(const Machine& machine) {
    const auto glance = truncate_to<uint32_t>(machine.walk.idle_clock / GLANCE_TIME);
    const uint32_t hash = glance * 2654435769u ^ machine.id * 2246822507u;
    return float(hash >> 22) / 512 - 1;
}

struct Look {
    float angle = 0;  // against the body
    float rate = 1;   // share of the head's turn rate
};

Look look_at(const Machine& machine, Vec2 point) {
    return {.angle = angle_wrap(heading_of(point - ground(machine.pos)) - machine.yaw)};
}

Look machine_look(const Machine& machine, Vec3 target, bool sees) {
    const MachineSight& sight = machine.sight;
    if (sight.noise_look_time > (machine.awake ? GLANCE_TIME : 0))
        return look_at(machine, sight.noise_point);
    if (sees && machine.awake) return look_at(machine, ground(target));
    if (sight.last_seen) {
        Look look = look_at(machine, *sight.last_seen);
        look.angle = angle_wrap(look.angle + 0.45f * sine(1.9f * machine.walk.idle_clock));
        return look;
    }
    if (sight.look_point) return look_at(machine, *sight.look_point);
    const float limit = turning_of(machine.kind).head_yaw_limit;
    return {.angle = glance_side(machine) * 0.85f * limit, .rate = 0.3f};
}

void head_step(Machine& machine, Vec3 target, bool sees) {
    const MachineTurning& turning = turning_of(machine.kind);
    machine.walk.idle_clock += TICK;
    machine.sight.noise_look_time = std::max(machine.sight.noise_look_time - TICK, 0.0f);
    const auto [angle, rate] = machine_look(machine, target, sees);
    const float limit = turning.head_yaw_limit;
    const bool behind = std::abs(angle) > limit + 0.9f;  // for the body to turn to
    const bool ahead = behind || (turning.head_locked && machine.awake);
    machine.head_yaw = approach(machine.head_yaw, ahead ? 0 : clamp(angle, -limit, limit),
                                rate * turning.head_turn_rate * TICK);
}

float pitch_to_target(const Machine& machine, Vec3 target) {
    const float muzzle = stats_of(machine.kind).muzzle_height * machine_scale(machine);
    const float distance = std::max(length(ground(target) - ground(machine.pos)), 40.0f);
    const float limit = turning_of(machine.kind).head_pitch_limit;
    return clamp(arc_tangent(target.y + 30 - machine.pos.y - muzzle, distance), -limit, limit);
}

void pitch_step(Machine& machine, Vec3 target, bool sees) {
    const MachineTurning& turning = turning_of(machine.kind);
    MachineTurn& turn = machine.turn;
    float pitch = sees && machine.awake ? pitch_to_target(machine, target) : 0;
    float rate = turning.pitch_rate;
    if (turn.pitch_request) {
        pitch = turn.pitch_target;
        rate = std::min(turn.pitch_rate, rate);
    }
    machine.pitch +=
        spring_turn(turn.pitch_speed, pitch - machine.pitch, rate,
                    turning.pitch_rate / turning.response_time, 1, turn_seconds(machine));
}

// How far the legs have to go round on that side until they look at the requested heading.
float way_round(const Machine& machine, float side) {
    return remainder_of(side * (machine.turn.yaw - machine.move_yaw), TAU);
}

// The side on which a long turn is done sooner; it keeps to one that it has begun.
float long_turn_side(const Machine& machine) {
    const MachineTurning& turning = turning_of(machine.kind);
    const auto seconds = [&](float side) {
        const float leg_rate = machine.deployed ? 0.01f : turning.leg_turn_rate;
        const float legs = (way_round(machine, side) - turning.body_limit) / leg_rate;
        const float body =
            std::abs(side * turning.body_limit - twist_of(machine)) / turning.turn_rate;
        return std::max(legs, body) - (machine.turn.sign == side ? 0.5f : 0);
    };
    return seconds(1) > seconds(-1) ? -1 : 1;
}

void body_step(Machine& machine) {
    const MachineTurning& turning = turning_of(machine.kind);
    MachineTurn& turn = machine.turn;
    float to_go = 0;
    float rate = turning.turn_rate;
    float stop_factor = 1;
    const bool too_far = std::abs(angle_wrap(turn.yaw - machine.move_yaw)) > turning.body_limit;
    if (!turn.request) {
        turn.sign = 0;
    } else {
        const bool long_turn = has_legs(machine.kind) && too_far;
        turn.sign = long_turn ? long_turn_side(machine) : 0;
        to_go = long_turn ? turn.sign * turning.body_limit - twist_of(machine)
                          : angle_wrap(turn.yaw - machine.yaw);
        rate = std::min(turn.rate, rate);
        stop_factor = turning.stop_factor;
    }
    const float step =
        spring_turn(turn.yaw_speed, to_go, rate, turning.turn_rate / turning.response_time,
                    stop_factor, turn_seconds(machine));
    machine.yaw = angle_wrap(machine.yaw + step);
}

// Where the machine travels, if it does.
std::optional<Vec2> travel_direction(const Machine& machine) {
    using enum MachineState;
    const MachineWalk& walk = machine.walk;
    const bool flies = machine.state == leap || machine.state == land || machine.state == dash;
    if (flies && !is_card_giant_kind(machine.kind) && walk.rush_dir != Vec2{}) return walk.rush_dir;
    if (machine.state == charge) return heading_direction(machine.yaw);
    if (walk.moved && walk.move_dir != Vec2{}) return walk.move_dir;
    return {};
}

// Backward when that lets the body look where it wants, and turns the legs less.
bool walks_backward(const Machine& machine, float travel) {
    if (machine.state == MachineState::charge) return false;
    const float wanted = machine.turn.request ? machine.turn.yaw : machine.yaw;
    const float margin = turning_of(machine.kind).body_limit + 0.1f;
    const bool forward = std::abs(angle_wrap(wanted - travel)) <= margin;
    const bool backward = std::abs(angle_wrap(wanted - travel - PI)) <= margin;
    const float turn = std::abs(angle_wrap(travel - machine.move_yaw));
    const bool far = turn > PI / 2 + (machine.walk.backing ? -0.3f : 0.3f);
    return backward && (far || !forward);
}

// A charge goes where the legs point, so they have to come round before it.
constexpr float CHARGE_TWIST = 0.3f;
bool takes_aim_to_charge(const Machine& machine) {
    return machine.state == MachineState::crouch && MACHINE_MOVES[size_t(machine.kind)].charges;
}

// The angle by which the legs have to turn.
float legs_to_go(Machine& machine) {
    MachineWalk& walk = machine.walk;
    const float limit = turning_of(machine.kind).body_limit;
    if (const auto direction = travel_direction(machine)) {
        const float travel = heading_of(*direction);
        walk.stepping = false;
        walk.backing = walks_backward(machine, travel);
        return angle_wrap(travel + (walk.backing ? PI : 0) - machine.move_yaw);
    }
    if (const float side = machine.turn.sign; side != 0) {
        walk.stepping = true;
        return side * std::max(way_round(machine, side) - 0.6f * limit, 0.0f);
    }
    // Standing still, the legs come after the body when it has twisted far, and then all the way.
    const float twist = twist_of(machine);
    if (takes_aim_to_charge(machine)) {
        walk.stepping = std::abs(twist) > CHARGE_TWIST;
        return walk.stepping ? twist : 0;
    }
    const bool heavy = is_card_giant_kind(machine.kind);
    const float begins = (heavy ? 0.9f : 0.6f) * limit;
    const float ends = heavy ? 0.4f * limit : 0.08f;
    walk.stepping = std::abs(twist) > (walk.stepping ? ends : begins);
    return walk.stepping ? twist : 0;
}

void legs_step(Machine& machine) {
    MachineTurn& turn = machine.turn;
    if (!has_legs(machine.kind) || machine.deployed) {
        turn.move_yaw_speed = 0;
        machine.walk.stepping = false;
        return;
    }
    const MachineTurning& turning = turning_of(machine.kind);
    const float to_go = legs_to_go(machine);
    const float step = spring_turn(turn.move_yaw_speed, to_go, turning.leg_turn_rate,
                                   turning.leg_turn_rate / turning.response_time,
                                   turning.stop_factor, turn_seconds(machine));
    machine.move_yaw = angle_wrap(machine.move_yaw + step);
    if (machine.walk.stepping) machine.walk.phase += 2.4f * std::abs(step);
}

void body_limit_step(Machine& machine) {
    if (!has_legs(machine.kind) || machine.state == MachineState::charge) return;
    const float limit = turning_of(machine.kind).body_limit;
    const float twist = twist_of(machine);
    if (std::abs(twist) <= limit) return;
    machine.yaw = angle_wrap(machine.move_yaw + side_of(twist) * limit);
    if (machine.turn.yaw_speed * twist > 0) machine.turn.yaw_speed = 0;
}

// Rolling, all of it comes round to the way of the roll.
void roll_turn_step(Machine& machine) {
    constexpr float STEP = 16 * TICK;
    const auto toward = [](float from, float to) {
        return angle_wrap(from + clamp(angle_wrap(to - from), -STEP, STEP));
    };
    machine.yaw = toward(machine.yaw, heading_of(machine.walk.rush_dir));
    machine.move_yaw = toward(machine.move_yaw, machine.yaw);
    machine.turn.yaw_speed = machine.turn.move_yaw_speed = 0;
}

}  // namespace

void machine_turn_step(Machine& machine, Vec3 target, bool sees) {
    head_step(machine, target, sees);
    pitch_step(machine, target, sees);
    if (machine.state == MachineState::roll) return roll_turn_step(machine);
    body_step(machine);
    legs_step(machine);
    body_limit_step(machine);
}
