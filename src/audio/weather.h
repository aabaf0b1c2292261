#pragma once

#include "audio/hearing.h"
#include "game/game.h"

// Sandstorms, falling loads and meteors.
void weather_heard(EarsState& ears, const Game& game);
