#pragma once

#include "game/game.h"

// Acid and fire that shots leave on the floor.
void burning_pool_add(Game& game, Vec3 point, ProjectileType kind);
void burning_pools_step(Game& game);
