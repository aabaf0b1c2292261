#pragma once

#include "audio/hearing.h"
#include "game/game.h"

// The eyes of a citadel, its halls, and floors that move.
void gaze_heard(EarsState& ears, const Game& game);
