#pragma once

#include "game/game.h"
#include "gfx/view.h"

// What lies over the end of a cycle: those who made the game, then what the marines have done.
void hud_draw_ending(Canvas& page, const FrameCamera& camera, const Game& game);

// Just before that the sector grows dark; what is written over it stays until the end.
void hud_darken_before_ending(Canvas& page, const Ending& ending);
