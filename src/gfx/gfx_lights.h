#pragma once

#include "game/game.h"

// Fills the canvas's lights with all that shines in this frame beside the steady lamps. Both
// renderers need them. The camera must stand already; `local` is the marine who looks.
void frame_gather_lights(Game& game, size_t local);
