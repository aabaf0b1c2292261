#include "hud/menu_page.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>

#include "hud/hud.h"

namespace {

constexpr int ROW_HEIGHT = 13;   // of an item, in layout units
constexpr int LINE_HEIGHT = 9;   // of a line of help below the items
constexpr int ROOM_BELOW = 25;   // for two such lines
constexpr int ROOM_ABOVE = 17;   // for the page's title
constexpr int CLICK_WIDTH = 90;  // to both sides of the middle, at least
constexpr std::string_view TITLE = "VANTRELL";
constexpr std::string_view SUBTITLE = "A CO-OP SHOOTER ON A DEAD STATION";
constexpr std::string_view KEYS = "ARROWS / MOUSE  CHOOSE     ENTER / CLICK  SELECT     ESC  BACK";

// Below the title; a page that is too long for that begins higher.
int items_top(int height, size_t items) {
    const int room = ROW_HEIGHT * int(items) + ROOM_BELOW;
    return std::max(std::min(height * 40 / 100, height - room), ROOM_ABOVE);
}

void shaded_text(Canvas& page, int x, int y, std::string_view text, uint32_t colour, int size) {
    canvas_draw_text(page, x + 1, y + 1, text, 0x020102, size);
    canvas_draw_text(page, x, y, text, colour, size);
}

// Darkest at the upper and lower edge.
void veil_draw(Canvas& page, const HudLayout& layout) {
    for (int row = 0; row <= layout.height; ++row) {  // odd pixels too
        const float edge = 2 * std::abs(float(row) / float(layout.height) - 0.5f);
        const auto clear = uint32_t(150 - 110 * edge * edge);
        hud_fill_box(page, 0, row, layout.width + 1, row + 1, clear << 24 | 0x040306);
    }
}

// Where what lies below leaves room for it.
void title_draw(Canvas& page, const HudLayout& layout, int below) {
    const int top = layout.height * 12 / 100;
    if (below < top + 36) return;
    shaded_text(page, (layout.width - text_width(TITLE, 5)) / 2, top, TITLE, 0xF4EAD0, 5);
    shaded_text(page, (layout.width - text_width(SUBTITLE, 1)) / 2, top + 30, SUBTITLE, 0xA898B0,
                1);
}

int longest_label(const MenuView& menu) {
    size_t longest = 0;
    for (const MenuViewItem& item : menu.items) longest = std::max(longest, item.label.size());
    return int(longest);
}

// Large letters, or small ones where an item would not fit between its marks.
int letters_size(const HudLayout& layout, const MenuView& menu) {
    return 8 * (longest_label(menu) + 4) <= layout.width ? 2 : 1;
}

void box_draw(Canvas& page, const HudLayout& layout, const MenuView& menu, int size) {
    const int longest = longest_label(menu);
    const int width = longest == 0 ? 64 : (4 * longest - 1) * size + 64;
    const int left = (layout.width - width) / 2;
    const int top = items_top(layout.height, menu.items.size());
    const int lines = int(menu.help.size());
    const int below = lines == 0 ? 1 : LINE_HEIGHT * lines + 11;
    const int bottom = top + ROW_HEIGHT * int(menu.items.size()) + below;
    hud_fill_box(page, left, top - 7, left + width, bottom, 0x58040306);
}

// Of the band behind a chosen item.
int item_width(std::string_view label, int size) {
    return 4 * size * int(label.size()) + 22;
}

// How far right of the label's middle more begins: between - and + where a value stands there.
int value_middle(std::string_view label, int size) {
    const size_t minus = label.rfind("-  ");
    if (minus == label.npos || !label.ends_with('+')) return 0;
    return 2 * size * int(minus);
}

void item_draw(Canvas& page, int y, const MenuViewItem& item, int size, bool is_chosen) {
    const int page_width = hud_layout(page).width;
    std::string text = item.label;
    uint32_t colour = 0xC8C0C8;
    if (is_chosen) {
        const int width = item_width(text, size);
        const int left = (page_width - width) / 2;
        hud_fill_box(page, left, y - 3, left + width, y + 13, 0x80301808);
        text = fmt::format("> {} <", text);
        colour = 0xFFE8B0;
    }
    const int x = (page_width - text_width(text, size)) / 2;
    const int lower = size == 1 ? 2 : 0;  // in the middle of the row
    shaded_text(page, x, y + lower, text, item.enabled ? colour : 0x585058, size);
}

}  // namespace

void menu_draw(Canvas& page, const MenuView& menu) {
    const HudLayout layout = hud_layout(page);
    const int top = items_top(layout.height, menu.items.size());
    veil_draw(page, layout);
    title_draw(page, layout, menu.title.empty() ? top : top - 17);
    const int title_x = (layout.width + 1) / 2 - 2 * int(menu.title.size());
    shaded_text(page, title_x, top - 16, menu.title, HUD_GOLD, 1);

    const int size = letters_size(layout, menu);
    box_draw(page, layout, menu, size);
    int y = top;
    for (size_t i = 0; i < menu.items.size(); ++i) {
        item_draw(page, y, menu.items[i], size, i == menu.selected);
        y += ROW_HEIGHT;
    }
    y += 10;
    for (const std::string& line : menu.help) {
        shaded_text(page, (layout.width + 1 - 4 * int(line.size())) / 2, y, line, 0xB8B0C0, 1);
        y += LINE_HEIGHT;
    }
    const int keys_top = layout.height - 14;
    if (y > keys_top) return;  // a long page needs the room
    shaded_text(page, (layout.width - text_width(KEYS, 1)) / 2, keys_top, KEYS, 0x807888, 1);
}

MenuPointer menu_pointer(PageSize page, Vec2 point, const MenuView& menu) {
    const HudLayout layout = hud_layout(page);
    const size_t items = menu.items.size();
    const float top = float(items_top(layout.height, items) - 3);
    const float row = std::floor((point.z / float(layout.scale) - top) / ROW_HEIGHT);
    if (row < 0 || row >= float(items)) return {};

    const std::string_view label = menu.items[size_t(row)].label;
    const int size = letters_size(layout, menu);
    const float right = point.x / float(layout.scale) - float(layout.width) / 2;
    if (std::abs(right) >= float(std::max(CLICK_WIDTH, item_width(label, size) / 2))) return {};
    return {.row = size_t(row), .change = right < float(value_middle(label, size)) ? -1 : 1};
}
