#pragma once

#include "game/game.h"

// The last boss has fallen there: machines drop one after the other, then the results are shown.
void ending_silence_machines(Game& game, Vec3 point);

// True while the ending has taken over the tick.
bool ending_step(Game& game, const LocalInput& local);
