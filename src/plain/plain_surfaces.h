#pragma once

#include "game/game.h"
#include "gfx/view.h"

// The sector itself on the software picture. Its steps, in their order; each reads the cells that
// the camera sees.

// Nothing under a roof.
void frame_draw_sky(View& view, const Level& level);
void frame_draw_floors(View& view, const Game& game);
void frame_draw_walls(View& view, const Game& game);
void frame_draw_doors(View& view, const Game& game);
