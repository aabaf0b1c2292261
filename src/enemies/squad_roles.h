#pragma once

#include <array>

#include "game/game.h"

// How many machines may do a thing at once: by sector, the last number for all further ones, and
// one more for each living marine beyond the first.
int squad_allowance(const Game& game, const std::array<int, 6>& by_sector);

// Some of the light and heavy fighters go straight at their target, the others around it.
void squad_rush_step(Game& game);

// One of those who shoot tells where the target is, and sends another one round it.
void squad_spotter_step(Game& game);
