#pragma once

#include "audio/hearing.h"
#include "game/game.h"

// Machines: voices, drives, steps, wind-ups and blows; their calls, beams, and the titans.
void machines_heard(EarsState& ears, const Game& game);
void alerts_heard(EarsState& ears, const Game& game);
void beams_heard(EarsState& ears, const Game& game);
void titans_heard(EarsState& ears, const Game& game);
