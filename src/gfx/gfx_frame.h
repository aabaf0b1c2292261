#pragma once

#include "game/game.h"
#include "gfx/view.h"

// Draws the game into the view's canvas, without a graphics card.
void software_frame_render(View& view, const Game& game);
