#pragma once

#include "game/game.h"

// Pictures show moments between two ticks: everything that moves is put where it was then, the
// picture is drawn, and the true places come back. Always as a pair.
PreviousState frame_interpolate_positions(Game& game);
void frame_restore_positions(Game& game, const PreviousState& saved);
