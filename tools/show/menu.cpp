/*
 * Draws one page of the menu, or the look panel after a change, into a picture file. Both commands
 * set up a fresh state without a running game, bring it to the wanted point, and draw it on an
 * empty canvas. Both need exactly two words, the second being the file.
 */
#include <algorithm>

#include "base/text.h"
#include "gfx/view.h"
#include "hud/menu.h"
#include "hud/menu_page.h"
#include "hud/style_panel_draw.h"
#include "page.h"
#include "show.h"

namespace {

constexpr int HEIGHT = 720;

int menu_show(Words words) {
    if (words.size() != 2) return 1;
    // An unreadable page becomes 0 and one above 8 becomes 8, so the cast below stays within the
    // pages on offer.
    const auto page = std::min<uint8_t>(text_number<uint8_t>(words[0]).value_or(0), 8);
    MenuState menu{.page = MenuPage(page), .has_lobby = false, .progress = 14, .name = "ANNA"};
    // The third item, or the last on a page with fewer.
    menu.selection = std::min<size_t>(2, menu_build_items(menu).size() - 1);
    Look look;
    look_default_sets(look);
    menu.look_values = look.light;
    Canvas canvas = page_clear();
    menu_draw(canvas, menu_view(menu, true));
    page_save(canvas, words[1]);
    return 0;
}

int panel_show(Words words) {
    if (words.size() != 2) return 1;
    LookPanel panel = look_state_new();
    look_panel_fit(panel, HEIGHT);
    const size_t row = text_number<size_t>(words[0]).value_or(0);
    // The row is reached by key presses as a player would do it, so row 3 is three times down from
    // a new panel. One press to the right then makes the change.
    for (size_t i = 0; i < row; ++i) look_panel_handle_keys(panel, LookKey::down, false);
    look_panel_handle_keys(panel, LookKey::right, false);
    Canvas canvas = page_clear();
    look_panel_draw(canvas, panel, 0.3f);
    page_save(canvas, words[1]);
    return 0;
}

const bool panel_added =
    show_add({"panel", "ROW PNG", "the look panel after a change of that row", panel_show});
const bool added = show_add({"menu", "PAGE PNG", "a page of the menu, 0 to 8", menu_show});

}  // namespace
