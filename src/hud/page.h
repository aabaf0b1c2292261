#pragma once

#include <algorithm>
#include <cstdint>

#include "base/vectors.h"
#include "platform/window.h"

// The page over the picture, on which the HUD, the menus and the look panel are drawn. One of its
// pixels covers a square of whole window pixels.

constexpr uint32_t PAGE_ROWS = 400;     // at least, where the window has them
constexpr uint32_t PAGE_COLUMNS = 320;  // likewise

struct PageSize {
    uint32_t width = 1;
    uint32_t height = 1;
};

constexpr PageSize page_size(uint32_t window_width, uint32_t window_height) {
    const uint32_t scale =
        std::max(std::min(window_height / PAGE_ROWS, window_width / PAGE_COLUMNS), 1u);
    return {std::max(window_width / scale, 1u), std::max(window_height / scale, 1u)};
}

// The pixel of the page (x across, z down) under a point of the window.
inline Vec2 page_point(PageSize page, Vec2 window, Vec2 point) {
    const Vec2 whole{float(page.width), float(page.height)};
    const float scale = std::max(picture_scale(window, whole), 0.01f);
    return whole * 0.5f + (point - window * 0.5f) * (1 / scale);
}
