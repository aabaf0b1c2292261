#pragma once

#include "game/game.h"

// Pools of acid, their valves, and who stands in them.
void pools_step(Game& game);
void pools_contact_step(Game& game);

// By who stands at the valve or has shot it. Nothing shuts it again.
void pool_valve_open(Game& game, Pool& pool);

// How strongly the acid runs off, 0 to 1: not before the valve has begun to give way.
float pool_flow(const Pool& pool);

// Steam over draining pools, for the span of time that ends now.
void pools_steam_step(Game& game, float seconds);

// Marks the cells that the pool covers at its present height.
void pool_mark_flooded_cells(Game& game, size_t pool);
