#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "gfx/view.h"
#include "hud/page.h"

// Drawing for the HUD. Places and sizes are in layout units, made for a screen of 320 x 200 and
// enlarged by a whole factor. A colour's top byte is its transparency, 0 opaque.

constexpr uint32_t HUD_TEXT = 0xE8E0D0;
constexpr uint32_t HUD_GOLD = 0xE8C060;  // headings, and what is ready
constexpr uint32_t HUD_ALARM = 0xE04030;

// By the last two bits of a marine's id.
constexpr std::array<uint32_t, 4> MARINE_COLOURS{0x46B088, 0xC85040, 0xC0A838, 0x6078D8};

struct HudLayout {
    int scale = 1;  // pixels a unit
    int width = 0;  // units
    int height = 0;
};
HudLayout hud_layout(PageSize page);
HudLayout hud_layout(const Canvas& canvas);

// From (x0, y0) up to, but not including, (x1, y1).
void hud_fill_box(Canvas& canvas, int x0, int y0, int x1, int y1, uint32_t colour);

// Shows that share of the colour, and below it the picture.
constexpr uint32_t see_through(uint32_t colour, float opacity) {
    return colour | truncate_to<uint32_t>((1 - clamp(opacity, 0, 1)) * 255) << 24;
}

// Behind texts over the picture: dark enough for them before a white sky, and still a window.
constexpr uint32_t hud_ground(float opacity = 1) {
    return see_through(0x0A0C0F, 0.8f * opacity);
}

// The colour in less light.
constexpr uint32_t colour_lit(uint32_t colour, float light) {
    uint32_t out = 0;
    for (const int shift : {16, 8, 0})
        out = out << 8 | truncate_to<uint32_t>(float(colour >> shift & 255) * light);
    return out;
}

// Units that a text takes.
constexpr int text_width(std::string_view text, int size) {
    return (4 * int(text.size()) - 1) * size;
}

// As few lines as have room, about as long as each other. They break at blanks.
std::vector<std::string_view> text_lines(std::string_view text, int width);

// Capitals, 3 x 5 dots of `size` units each. What the font lacks stays blank.
void canvas_draw_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour,
                      int size);

// The same in the middle of the canvas's width.
void hud_text_centred(Canvas& canvas, int y, std::string_view text, uint32_t colour, int size);

// The same, with small letters where the font has them: a, e and o.
void canvas_draw_title_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour,
                            int size);
