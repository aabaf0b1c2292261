#include <algorithm>
#include <string>

#include "base/text.h"
#include "game/drawing.h"
#include "hud/menu.h"
#include "hud/menu_page.h"
#include "png.h"
#include "show.h"

namespace {

// Over a grey picture, at the size of a window of 1280 x 720.
int menu_show(Words words) {
    if (words.size() != 2) return 1;
    const auto page = std::min<uint8_t>(text_number<uint8_t>(words[0]).value_or(0), 8);
    MenuState menu{.page = MenuPage(page), .selection = 1, .progress = 14, .name = "ANNA"};
    Look look;
    look_default_sets(look);
    menu.look_values = look.light;
    Canvas canvas = canvas_new(1280, 720);
    std::ranges::fill(canvas.pixels, 0xFF000000);
    menu_draw(canvas, menu_view(menu, true));
    for (uint32_t& pixel : canvas.pixels) {
        const uint32_t clear = pixel >> 24;
        uint32_t shown = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            const uint32_t light = (pixel >> shift & 255) * (255 - clear) + 128 * clear;
            shown |= light / 255 << shift;
        }
        pixel = shown;
    }
    png_write(words[1], canvas.pixels, 1280, 720);
    return 0;
}

const bool added = show_add({"menu", "PAGE PNG", "a page of the menu, 0 to 8", menu_show});

}  // namespace
