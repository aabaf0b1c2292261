#pragma once

#include "game/game.h"
#include "gfx/view.h"

// What the plain picture shares with the other one. It is listed once for both.

// What stands about in a sector: titans, scenery, loads, pads, what comes down, weapons, wrecks of
// machines, and what sets something off.
void frame_draw_scenery(View& view, const Game& game);

// Lights on what is to be had, what wants to be shot down, and where a blow gathers.
void frame_draw_signals(View& view, const Game& game);
