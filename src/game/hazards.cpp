#include "game/hazards.h"

void sandstorm_step(Game&) {}

void drop_loads_step(Game&) {}

void meteor_shower_step(Game&) {}

std::vector<StormRing> storm_step(MeteorField&) {
    return {};
}

void drop_loads_land(Game&) {}

bool ground_spot_is_open(const Game&, float, float) {
    return {};
}

bool prop_take_hit(Game&, size_t, int) {
    return {};
}

void prop_break_debris(Game&, size_t) {}

std::optional<PropHit> ray_hit_props(const Game&, Vec3, Vec3, float) {
    return {};
}

std::vector<HangingPoint> hanging_points(const Game&) {
    return {};
}

void drop_load_support_hit(Game&, uint64_t, Vec3) {}

void reactors_step(Game&) {}

std::optional<size_t> nearest_marine_for_loot(std::span<const Player>, Vec3) {
    return {};
}

void cell_set_step(Game&, size_t, float) {}

void cell_sets_apply_heights(Game&) {}

std::vector<size_t> machines_in_abyss(const Game&) {
    return {};
}

BodyContact player_collide_serpent_bodies(Game&, size_t) {
    return {};
}
