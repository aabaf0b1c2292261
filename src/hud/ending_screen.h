#pragma once

#include "game/game.h"
#include "gfx/view.h"

// What lies over the end of a cycle: those who made the game, then what the marines have done.
void hud_draw_ending(Canvas& page, const FrameCamera& camera, const Game& game);
