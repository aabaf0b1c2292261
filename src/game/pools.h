#pragma once

#include "game/game.h"

// Acid and fire that shots leave on the floor. They burn whoever stands in them.

constexpr size_t MAX_BURNING_POOLS = 14;

// It spreads quickly and dies away slowly: 0 new .. 1 .. 0 gone.
float burning_pool_strength(const BurningPool& pool);
float burning_pool_radius(const BurningPool& pool);

// A shot of that machine has come down there.
void burning_pool_add(Game& game, Vec3 point, MachineKind source);
void burning_pools_step(Game& game);
