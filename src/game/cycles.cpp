/*
 * Nothing here touches the game: the steps return at once and the muzzle comes back
 * value-initialised.
 */
#include "game/cycles.h"

void shoulder_weapon_step(Game&, size_t, bool) {}

ShoulderMuzzle shoulder_muzzle(const Game&, size_t, float) {
    return {};
}

void shoulder_rocket_fire(Game&, size_t, float) {}

void weapon_acquired_banner(Game&, size_t, bool) {}
