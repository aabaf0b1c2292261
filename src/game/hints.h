#pragma once

#include <cmath>

#include "game/game.h"

// What a player may need to be told, on this screen only.
void hints_pick_objective_hint(Game& game);
void hints_pick_citadel_hint(Game& game);
void hints_pick_hazard_hint(Game& game);

// A pause that never ends.
constexpr float ONCE = INFINITY;

// Whether the hint has not been told for so many seconds, or not since the sector began.
bool hint_is_due(const Game& game, uint32_t id, float pause);

// Whether the point is that near on the ground, and in sight.
bool sees_near(const Game& game, const Player& marine, Vec3 point, float reach);
