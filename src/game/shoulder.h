#pragma once

#include "game/game.h"

// From the second cycle on marines carry a weapon on the shoulder: rockets, a rail or a tesla coil.
void shoulder_weapon_step(Game& game, size_t marine, bool trigger);

struct ShoulderMuzzle {
    Vec3 point{};
    bool clear = false;  // nothing between the eye and the muzzle
};
ShoulderMuzzle shoulder_muzzle(const Game& game, size_t marine, float side);

// `side` is -1 for the left and 1 for the right launcher.
void shoulder_rocket_fire(Game& game, size_t marine, float side);
