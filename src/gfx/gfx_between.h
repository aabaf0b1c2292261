#pragma once

#include <functional>

#include "game/game.h"

// Pictures show moments between two ticks: everything that moves is where it was then while `draw`
// runs, and in its true place again after it.
void game_shown_between(Game& game, float tick_blend,
                        const std::function<void(const Game& shown)>& draw);
