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

void cell_set_step(Game&, size_t, float) {}

void cell_sets_apply_heights(Game&) {}

std::vector<size_t> machines_in_abyss(const Game&) {
    return {};
}

BodyContact player_collide_serpent_bodies(Game&, size_t) {
    return {};
}
