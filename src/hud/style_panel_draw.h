#pragma once

#include "gfx/view.h"
#include "hud/style_panel.h"

// Draws the look panel at the left edge of the page, with the share of the dark set in the picture.
void look_panel_draw(Canvas& page, const LookPanel& panel, float dark_share);
