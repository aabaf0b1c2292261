#pragma once

#include "game/game.h"

// Acid and fire that shots leave on the floor. They burn whoever stands in them.

// A shot of that machine has come down there.
void burning_pool_add(Game& game, Vec3 point, MachineKind source);
void burning_pools_step(Game& game);
