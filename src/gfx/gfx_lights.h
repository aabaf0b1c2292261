#pragma once

#include <vector>

#include "game/game.h"
#include "gfx/view.h"

// Fills the canvas's lights with all that shines in this frame beside the sector's lamps. Both
// renderers need them. The camera must stand already; `local` is the marine who looks.
void frame_gather_lights(View& view, const Game& game, size_t local);

// What the lamps near the eye that flicker add to their baked light. They take no place among the
// lights of the frame. The graphics card lets all lamps flicker by itself.
std::vector<CanvasLight> frame_flickering_lamps(const Game& game, Vec3 eye);
