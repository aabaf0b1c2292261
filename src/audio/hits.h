#pragma once

#include "audio/hearing.h"
#include "game/game.h"

// Missiles that pass by, and all that strikes and bursts.
void flights_heard(EarsState& ears, const Game& game);
void hits_heard(EarsState& ears, const Game& game);
