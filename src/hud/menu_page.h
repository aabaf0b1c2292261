#pragma once

#include <cstddef>
#include <optional>

#include "base/vectors.h"
#include "gfx/view.h"
#include "hud/page.h"

// Title and menus as they lie on the page.

void menu_draw(Canvas& page, const MenuView& menu);

// The item under that point of the page, and what a click there means for its value: -1 less, 1
// more.
struct MenuPointer {
    std::optional<size_t> row{};
    int change = 1;
};
MenuPointer menu_pointer(PageSize page, Vec2 point, const MenuView& menu);
