#include "enemies/snakes.h"

std::unique_ptr<ChainBody> serpent_body_new(MachineKind) {
    return {};
}

Spine coil_joint_setup(MachineKind) {
    return {};
}

void machine_seat_serpent_body(Machine&, const Level&) {}

MachineStepEvent chain_body_step(Game&, Machine&, Vec3, bool) {
    return {};
}

void serpent_move(Machine&, const Level&, float) {}

void spine_update(ChainBody&, const Level&) {}

bool body_all_below_floor(const ChainBody&, const Level&) {
    return {};
}

std::optional<uint8_t> serpent_pick_attack(const Machine&, float, float, const Level&) {
    return {};
}

void snake_body_pieces_update(Machine&, const Level&, float) {}

void body_turn_toward(ChainBody&, float, float) {}

bool serpent_surface_ok(const Game&, const ChainBody&, Vec2, Vec2) {
    return {};
}

std::vector<ActionRequest> serpent_segment_actions(const Machine&, size_t, const Rig&) {
    return {};
}

std::vector<WeakPoint> serpent_segment_points(const Game&, size_t) {
    return {};
}

std::vector<TargetPoint> snake_target_points(const Game&, size_t) {
    return {};
}

bool bot_view_blocked(const Game&, const Player&, float) {
    return {};
}
