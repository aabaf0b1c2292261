#pragma once

#include "game/game.h"
#include "gfx/view.h"

// All that lies over the picture: an open menu, the card between two sectors, or the HUD.
void hud_draw_page(Canvas& page, View& view, const Game& game);
