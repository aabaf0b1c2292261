#pragma once

#include "game/game.h"
#include "gfx/view.h"

// Draws the game into the view's canvas, without a graphics card. The page over it, with HUD and
// menus, is the same as over the card's picture.
void software_frame_render(View& view, const Game& game);
