#include "game/weapons.h"

void player_weapon_step(Game&, size_t, bool) {}

void player_fire_weapon(Game&, size_t, bool) {}

bool weapon_try_fire(Player&) {
    return {};
}

void weapon_fall_back(Player&) {}

void imploder_launch(Game&, size_t) {}

void weapon_noise(Game&, size_t) {}
