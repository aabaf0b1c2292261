#include "game/combat.h"

void machine_take_damage(Game&, size_t, int, Vec2, Vec2) {}

void immune_ping(Game&, Vec3, Vec3) {}

void particles_burst(Game&, Vec3, size_t, uint32_t, float, float) {}

void marine_shove(Player&, Vec2, float, float) {}

void machine_attack_event(Game&, size_t, size_t, uint8_t) {}

Vec3 machine_muzzle_point(const Game&, size_t, float) {
    return {};
}

Vec3 machine_default_muzzle_point(const Machine&, float) {
    return {};
}

std::optional<Vec3> pose_named_point(const Rig&, const Machine&, std::string_view) {
    return {};
}

void machine_slam(Game&, size_t, int, float) {}

void machine_attack_shot(Game&, size_t, size_t, uint8_t) {}

void machine_attack_pods(Game&, size_t, size_t, uint8_t) {}

void machine_attack_volley(Game&, size_t, size_t, uint8_t) {}

void machine_attack_throw(Game&, size_t, size_t, uint8_t) {}

void machine_attack_lob(Game&, size_t, size_t, uint8_t) {}

void machine_attack_strikes(Game&, size_t, size_t, uint8_t) {}

void machine_attack_rail(Game&, size_t, size_t, uint8_t) {}

void machine_attack_arc(Game&, size_t, size_t, uint8_t) {}

void machine_attack_lash(Game&, size_t, size_t, uint8_t) {}

void machine_spawn_brood_child(Game&, size_t, size_t, float) {}
