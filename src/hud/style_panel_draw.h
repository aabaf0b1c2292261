#pragma once

#include <optional>

#include "gfx/view.h"
#include "hud/style_panel.h"

// Draws the look panel at the left edge of the page, with the share of the dark set in the picture.
void look_panel_draw(Canvas& page, const LookPanel& panel, float dark_share);

// What lies under a point of the page.
struct LookPointer {
    std::optional<size_t> row{};
    LookKey key = LookKey::enter;  // that a press there stands for
    bool slider = false;           // instead, a press there takes hold of it
    float share = 0;               // 0..1, how far along the sliders the point is
};
LookPointer look_panel_pointer(const LookPanel& panel, Vec2 point);
