#pragma once

#include "game/game.h"
#include "gfx/view.h"
#include "render/render.h"

// Draws the page of the frame, with all that lies over the picture, and hands it to the card. The
// panel tells the share of the dark set.
void render_overlay_draw(Renderer& renderer, const LookPanel& panel, float dark_share, View& view,
                         const Game& game);
