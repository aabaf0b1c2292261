/*
 * Answers ray queries for machines and chain bodies with empty lists, and lets hits, wounds and
 * destroyed vents pass without any effect.
 */
#include "game/snakes.h"

std::vector<MachineRayHit> machine_ray_hits(const Game&, Vec3, Vec3, float) {
    return {};
}

std::vector<MachineRayHit> chain_body_ray_hits(const Game&, Vec3, Vec3, float) {
    return {};
}

void chain_body_take_hit(Game&, size_t, std::optional<Vec3>, int, Vec2, Vec2) {}

void chain_body_hit_effects(Game&, size_t, int, Vec3, Vec3) {}

void chain_body_wound(Game&, size_t, int, Vec2, Vec3) {}

void serpent_vent_destroyed(Game&, size_t, size_t) {}
