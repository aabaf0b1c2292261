#pragma once

#include "game/game.h"

// Draws the game into its own canvas, without a graphics card.
void software_frame_render(Game& game);
