#include "enemies/enemies.h"

#include <algorithm>

#include "base/numbers.h"
#include "enemies/kinds.h"

namespace {

struct GiantNames {
    std::string_view rig;
    std::string_view display;
};

GiantNames giant_names(MachineKind kind) {
    switch (kind) {
        case MachineKind::boss_overlord:
            return {"boss_overlord_champion_giant", "GREAT OVERLORD"};
        case MachineKind::boss_broodmother:
            return {"boss_broodmother_champion_giant", "GREAT BROODMOTHER"};
        case MachineKind::boss_voidtyrant:
            return {"boss_voidtyrant_champion_giant", "GREAT VOID TYRANT"};
        default:
            return {"arsenal_champion_giant", "GREAT ARSENAL"};
    }
}

}  // namespace

float machine_scale(const Machine& machine) {
    return machine.giant ? 1.8f : 1;
}

float machine_eye_height(const Machine& machine) {
    const float share = machine.crouched ? 0.38f : 0.55f;
    return share * MACHINE_STATS[size_t(machine.kind)].height * machine_scale(machine);
}

std::span<const MachineAttack> machine_attack_list(MachineKind, uint8_t) {
    return {};
}

const MachineAttack& machine_current_attack(const Machine&) {
    static const MachineAttack NONE{};
    return NONE;
}

void machine_choose_attack(Machine&, uint8_t) {}

Vec3 machine_aim_point(const Machine& machine) {
    return {machine.x, machine.y + machine_eye_height(machine), machine.z};
}

bool machine_can_be_hit(const Machine& machine) {
    const bool digs = machine.kind == MachineKind::driller || machine.kind == MachineKind::serpent;
    return machine.alive && !machine.sealed && !(digs && machine.closed);
}

std::string_view machine_rig_name(const Machine& machine) {
    if (machine.giant && has_giant_rig(machine.kind)) return giant_names(machine.kind).rig;
    return MACHINE_NAMES[size_t(machine.kind)].model[size_t(machine.rank)];
}

const Rig* machine_rig(const Game& game, const Machine& machine) {
    return rig_find_loaded(game.rigs, machine_rig_name(machine));
}

std::string machine_display_name(const Machine& machine) {
    if (machine.giant) return std::string(giant_names(machine.kind).display);
    return std::string(MACHINE_NAMES[size_t(machine.kind)].display[size_t(machine.rank)]);
}

MachineStepEvent machine_step(Game&, Machine&, Vec3, bool) {
    return {};
}

void machine_enter_state(Machine& machine, MachineState state, float length) {
    machine.state = state;
    machine.state_length = length;
    machine.state_time = 0;
    machine.state_retry = 0;
    machine.events_fired = 0;
}

void machine_turn_step(Game&, Machine&) {}

ClipChoice machine_pick_clip(const Machine&) {
    return {};
}

Few<ActionRequest, 3> machine_action_requests(const Machine& machine) {
    const auto& [clip, previous, time, blend, clock] = machine.anim;
    ActionRequest action = clip;
    Few<ActionRequest, 3> requests;
    auto add = [&](const ActionRequest& request) { requests.entries[requests.count++] = request; };
    const bool strikes =
        machine.state == MachineState::windup || machine.state == MachineState::attack;
    if (machine.crouched && strikes) {
        add({.action = "crouch", .phase = 1});
        action.weight = 0.55f;
    } else if (time < blend) {
        add(previous);
        action.weight = time / blend;
    }
    add(action);
    if (machine.alive && machine.hurt.time > 0) {
        // Rises fast, fades slowly, and never hides what the machine is doing.
        const float phase = 1 - machine.hurt.time / 0.35f;
        const float shown = clamp(std::min(phase / 0.15f, (1 - phase) / 0.4f), 0, 1);
        add({.action = "hurt", .phase = phase, .weight = 0.7f * shown});
    }
    return requests;
}

float attack_aim_yaw(const Machine&, const MachineSense&, const MachineAttack&) {
    return {};
}

void machine_face_target(Machine&, const MachineSense&, float) {}

void machine_aim_beam(Machine&, const MachineSense&, float) {}

void machine_pitch_toward(Machine&, const MachineSense&, float) {}

float attack_aim_tolerance(MachineKind, const MachineAttack&) {
    return {};
}

std::optional<uint8_t> machine_pick_ready_attack(const Machine&, const MachineSense&) {
    return {};
}

bool attack_usable(const Machine&, uint8_t) {
    return {};
}

bool attack_is_shot(std::optional<uint8_t>, uint8_t, MachineKind) {
    return {};
}

bool gun_zones_broken(MachineKind, uint8_t) {
    return {};
}

bool attack_hold_for_aim(Machine&, float) {
    return {};
}

void attack_give_up(Machine&) {}

void attack_finish(Game&, Machine&) {}

void recover_finish(Machine&, bool, MachineStepEvent&) {}

void aim_begin(Game&, Machine&) {}

void lash_attack_step(Game&, Machine&, const MachineSense&, MachineStepEvent&) {}

void lasher_hold_step(Machine&, bool) {}

void lash_reel_in(Machine&) {}

float cannon_fire_window(const Machine&) {
    return {};
}

float cannon_lead_yaw(const Machine&) {
    return {};
}

float attack_speed_factor(const Machine&) {
    return {};
}

void machine_keep_spacing(Game&, Machine&, const MachineSense&) {}

float spring_turn(float&, float, float, float, float, float) {
    return {};
}
