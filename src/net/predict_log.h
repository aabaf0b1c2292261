#pragma once

#include "game/game.h"
#include "game/snapshot.h"

// A line on the console for each correction of the own marine, with what may have caused it.
void predict_log(const Game& game, const SnapMarine& told, float error);
