#pragma once

#include "game/game.h"
#include "gfx/view.h"

// The sector from above, north up, as far as the marines have explored it: a small radar in the
// corner, or the whole screen.

// `goal` and the view's radar are those of this picture.
void hud_draw_radar(Canvas& page, const View& view, const Game& game, const MapGoal* goal);
void hud_draw_sector_map(Canvas& page, const View& view, const Game& game, const MapGoal* goal);
