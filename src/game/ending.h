#pragma once

#include <string_view>

#include "game/game.h"

// The boss of the sector has been beaten: the portal opens, or the cycle ends.
void boss_beaten(Game& game, std::string_view name);
bool boss_ends_cycle(const Game& game);

// From the death of the last boss on nothing takes the victory away, though it still has to fall.
bool cycle_is_won(const Game& game);

// The last boss has fallen there: machines drop where they stand, and the ending begins.
void ending_silence_machines(Game& game, Vec3 point);

// True while the ending has taken over the tick: the marines stand in a line and see what they have
// done, until the next cycle begins.
bool ending_step(Game& game, const LocalInput& local);

// Whether the results of the cycle are on the screen.
bool ending_is_shown(const Game& game);

// The camera goes round the line-up, so many seconds after the results have come up.
struct EndingShot {
    Vec3 eye{};
    Vec3 look{};
};
EndingShot ending_shot(const Level& level, const Ending& ending, size_t marines, float time);
