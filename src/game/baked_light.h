#pragma once

#include "game/game.h"

// What a picture drawn on the processor needs of a sector: its textures with smaller copies of the
// surfaces, and the light of the lamps on each floor, ceiling and wall, in game.view.canvas. The
// first such picture of a sector makes it; where the graphics card draws, and on a server, nobody
// ever asks.
void textures_rebuild_and_bake(Game& game);

// For a new sector.
void baked_light_drop(Game& game);
