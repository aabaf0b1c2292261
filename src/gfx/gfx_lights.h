#pragma once

#include "game/game.h"
#include "gfx/view.h"

// Fills the canvas's lights with all that shines in this frame beside the steady lamps. Both
// renderers need them. The camera must stand already; `local` is the marine who looks.
void frame_gather_lights(View& view, const Game& game, size_t local);
