#pragma once

#include <cstddef>
#include <optional>

#include "base/vectors.h"
#include "gfx/view.h"

// Title and menus as they lie on the page.

void menu_draw(Canvas& page, const MenuView& menu);

// The item under the mouse, and on which side of its middle the mouse is: -1 left, 1 right.
struct MenuPointer {
    std::optional<size_t> row{};
    int side = 1;
};
MenuPointer menu_pointer(Vec2 window, Vec2 mouse, size_t items);
