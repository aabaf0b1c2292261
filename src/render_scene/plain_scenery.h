#pragma once

#include "game/game.h"
#include "gfx/view.h"

// Draws what stands about in a sector on the plain picture: titans, scenery, loads, pads, what comes
// down, and weapons. It is listed once for both pictures.
void frame_draw_scenery(View& view, const Game& game);
