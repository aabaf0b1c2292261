#pragma once

#include "gfx/view.h"
#include "render/style_panel.h"

// Draws the look panel at the left edge of the page. The panel learns the size of the page.
void look_panel_draw(Canvas& page, LookPanel& panel);
