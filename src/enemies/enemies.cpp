/*
 * Derives the size, speed, sight height and names of a machine from its kind's tables and its own
 * flags, rank and tier. It also starts states, notes turn requests and lists the clips that make
 * up the present pose. Only machine_enter_state and machine_turn_to change the machine; the rest
 * just read it. Size flows from machine_scale through radius to weight, and from eye height to the
 * aim point, so a change to the scale reaches all of them.
 */
#include "enemies/enemies.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies_states.h"
#include "enemies/kinds.h"

float machine_scale(const Machine& machine) {
    return machine.giant ? GIANT_SCALE : 1;
}

float machine_radius(const Machine& machine) {
    return stats_of(machine.kind).radius * machine_scale(machine);
}

float machine_weight(const Machine& machine) {
    // A radius of 13 gives 1, and twice that gives about 2.4, so weight grows faster than size.
    return std::pow(machine_radius(machine) / 13, 1.25f);
}

float machine_speed(const Machine& machine) {
    // Indexed by rank, so the order has to follow the rank values, and a new rank needs an entry
    // here.
    constexpr std::array<float, 3> BY_RANK{1, 0.88f, 1.1f};
    return stats_of(machine.kind).speed * BY_RANK[size_t(machine.rank)] *
           machine_tier_factor(machine);
}

float machine_tier_factor(const Machine& machine) {
    return 1 + 0.12f * float(machine.tier);
}

float machine_leg_factor(const Machine& machine, Vec2 direction) {
    const float across = turning_of(machine.kind).sideways_factor;
    // The absolute value makes walking backward as fast as walking forward. Divided by the length
    // this is 1 along the legs and 0 across them; at 45 degrees it is 0.71, so a sideways factor
    // of 0.5 gives about 0.85. A zero direction gives the sideways factor.
    const float along = std::abs(dot(direction, heading_direction(machine.move_yaw)));
    return mix(across, 1, along / std::max(length(direction), 0.001f));
}

float machine_eye_height(const Machine& machine) {
    const float share = machine.crouched ? 0.38f : 0.55f;
    return share * stats_of(machine.kind).height * machine_scale(machine);
}

Vec3 machine_aim_point(const Machine& machine) {
    return raised(machine.pos, machine_eye_height(machine));
}

bool machine_is_buried(const Machine& machine) {
    return machine.closed && stats_of(machine.kind).rest == MachineRest::buried;
}

bool machine_can_be_hit(const Machine& machine) {
    return machine.alive && !machine.sealed && !machine_is_buried(machine);
}

std::string_view machine_rig_name(const Machine& machine) {
    const MachineNames& names = names_of(machine.kind);
    // A giant without a rig of its own uses the model of its rank.
    const bool own = machine.giant && has_giant_rig(machine.kind);
    return own ? names.giant_model : names.model[size_t(machine.rank)];
}

const Rig* machine_rig(const Game& game, const Machine& machine) {
    return rig_find_loaded(game.rigs, machine_rig_name(machine));
}

std::string machine_display_name(const Machine& machine) {
    const MachineNames& names = names_of(machine.kind);
    if (machine.giant) return fmt::format("GREAT {}", names.display[0]);
    return std::string(names.display[size_t(machine.rank)]);
}

// Clearing events_fired lets the events of the new state fire. Entering the state a machine is
// already in starts it over.
void machine_enter_state(Machine& machine, MachineState state, float length) {
    machine.state = state;
    machine.state_length = length;
    machine.state_time = 0;
    machine.state_retry = 0;
    machine.events_fired = 0;
}

float machine_progress(const Machine& machine) {
    // A state without a length stays at 0 and does not count as finished.
    return machine.state_length > 0 ? clamp(machine.state_time / machine.state_length, 0, 1) : 0;
}

void machine_turn_to(Machine& machine, float yaw, float rate) {
    machine.turn.request = true;
    machine.turn.yaw = yaw;
    machine.turn.rate = rate;
    // Wrapped, so the error is the shorter way round. A later call in the same tick replaces this
    // request.
    machine.turn.error = std::abs(angle_wrap(yaw - machine.yaw));
}

Few<ActionRequest, 3> machine_action_requests(const Machine& machine) {
    const auto& [clip, previous, time, blend, clock] = machine.anim;
    ActionRequest action = clip;
    // Room for three is enough: at most one from the branches below, then the action, then the
    // flinch.
    Few<ActionRequest, 3> requests;
    auto add = [&](const ActionRequest& request) { requests.entries[requests.count++] = request; };
    const bool strikes =
        machine.state == MachineState::windup || machine.state == MachineState::attack;
    // Keeps the crouched pose under the strike. This takes the place of the blend from the
    // previous clip.
    if (machine.crouched && strikes) {
        add({.action = "crouch", .phase = 1});
        action.weight = 0.55f;
    } else if (time < blend) {
        add(previous);
        // The new clip is laid over the old one: 0.03 seconds into a blend of 0.12 it weighs 0.25.
        // The division is sound, because a time below the blend means the blend is above 0.
        action.weight = time / blend;
    }
    add(action);
    if (machine.hurt.time > 0) {
        // Rises fast, fades slowly, and never hides what the machine is doing.
        const float phase = 1 - machine.hurt.time / FLINCH_TIME;
        // Full from phase 0.15 to 0.6, then down to 0 at the end.
        const float shown = clamp(std::min(phase / 0.15f, (1 - phase) / 0.4f), 0, 1);
        add({.action = "hurt", .phase = phase, .weight = 0.7f * shown});
    }
    return requests;
}
