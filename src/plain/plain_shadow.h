#pragma once

#include "game/game.h"
#include "gfx/view.h"

// Darkens floors and walls beside whatever stands before a lamp. What casts the shadows is drawn
// after it.
void frame_draw_shadows(View& view, const Game& game);

// The outline of points on a plane: counter-clockwise, without points on its edges.
std::vector<Vec2> convex_hull_2d(std::vector<Vec2> points);
