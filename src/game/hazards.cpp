#include "game/hazards.h"

void sandstorm_step(Game&) {
    // not written yet
}

void drop_loads_step(Game&) {
    // not written yet
}

void meteor_shower_step(Game&) {
    // not written yet
}

std::vector<StormRing> storm_step(MeteorField&) {
    // not written yet
    return {};
}

void drop_loads_land(Game&) {
    // not written yet
}

bool ground_spot_is_open(const Game&, float, float) {
    // not written yet
    return {};
}

void cell_set_step(Game&, size_t, float) {
    // not written yet
}

void cell_sets_apply_heights(Game&) {
    // not written yet
}

std::vector<size_t> machines_in_abyss(const Game&) {
    // not written yet
    return {};
}

BodyContact player_collide_serpent_bodies(Game&, size_t) {
    // not written yet
    return {};
}
