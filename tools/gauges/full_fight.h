#pragma once

#include "game/game.h"

// The most that a sector may ask of a tick: four marines who fire all they have at two dozen
// machines of every kind, all awake. Nobody falls, so that it goes on as it began.
Game full_fight_new();

// One tick of it.
void full_fight_step(Game& game);
