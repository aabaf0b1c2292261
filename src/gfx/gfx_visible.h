#pragma once

#include <cstdint>
#include <span>

#include "gfx/view.h"
#include "levels/levels.h"

// What the camera of the frame can see, as cells of the sector. Both renderers start with it.

constexpr float CELL_SIGHT = 998;  // world units

// Half the angle, on the ground, in which the camera sees. Looking up or down widens it, until it
// is all around.
float camera_half_fan(const View& view);

// Fills the view's `visibility` and `visible_cells`, the nearest cell first. Sight ends at walls,
// but not at doors, nor in the open, where something may rise behind any wall.
void frame_mark_visible_cells(View& view, const Level& level);

// Is one of the nine cells around the point seen? What stands on none of them need not be drawn.
bool near_visible_cell(std::span<const uint8_t> visibility, const Level& level, Vec2 at);
