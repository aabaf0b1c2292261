#pragma once

#include <cstddef>
#include <cstdint>

#include "game/game.h"
#include "game/inputs.h"

// A marine played by the computer. It presses the same keys as a player and obeys the same rules.

struct BotState {
    uint32_t rng = 0;  // xorshift32
    bool weapon_hold = false;  // keeps a weapon for a while once chosen
};

// The marine's input for the next tick.
LocalInput bot_tick(BotState& bot, const Game& game, size_t marine);
