#include "game/loot.h"

void pickups_step(Game&) {}

PickupKind loot_pick_ammo_drop(const Player&, uint32_t) {
    return {};
}

void loot_spawn_pickup(Game&, PickupKind, float, float) {}
