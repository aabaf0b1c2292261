#pragma once

#include "game/game.h"
#include "gfx/view.h"

// What a picture drawn on the processor needs of a sector: its textures with smaller copies of the
// surfaces, and the light of the lamps on each floor, ceiling and wall, in the view's canvas. Made
// for the first such picture of a sector; where the graphics card draws, nobody ever asks.
void textures_rebuild_and_bake(View& view, const Game& game);
