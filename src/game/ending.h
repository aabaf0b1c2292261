#pragma once

#include "game/game.h"

// The last boss has fallen there: machines drop where they stand, and the ending begins.
void ending_silence_machines(Game& game, Vec3 point);

// True while the ending has taken over the tick: the marines stand in a line and see what they have
// done, until the next cycle begins.
bool ending_step(Game& game, const LocalInput& local);

// The camera goes round the line-up, so many seconds after the results have come up.
struct EndingShot {
    Vec3 eye{};
    Vec3 look{};
};
EndingShot ending_shot(const Level& level, const Ending& ending, size_t marines, float time);
