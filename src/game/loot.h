#pragma once

#include "base/trig.h"
#include "game/game.h"

constexpr size_t MAX_DROPS = 24;  // that lie there at a time

// Drops fade after a while; marines take what they can use.
void pickups_step(Game& game);

// How far above the floor one hovers: it bobs.
inline float pickup_lift(const Pickup& pickup) {
    return 8 + 4 * (sine(pickup.phase) + 1);
}

// What a kill drops for that marine.
PickupKind loot_pick_ammo_drop(const Player& marine, uint32_t roll);

void loot_spawn_pickup(Game& game, PickupKind kind, Vec2 at);
