/*
 * Paints the look panel and tells what lies under a point of it; the LookPanel itself is only
 * read. Drawing goes from back to front: ground, title, rows, shares, scroll bar, foot. Painting
 * and pointing both ask row_y where a row stands, so a press hits what is seen, and a row must not
 * be placed in any other way. The rows end by panel.page_height while the foot hangs on
 * page.height, so look_panel_fit has to bring the two together beforehand.
 */
#include "hud/style_panel_draw.h"

#include <fmt/format.h>

#include <array>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "base/text.h"
#include "gfx/gfx.h"

namespace {

// The top byte of a colour is its transparency.
constexpr uint32_t GROUND = 0x22090A0D;
// A transparency of 0x14 is 20 of 255, so a little of the ground shows through; the colours below
// have 0 there and cover fully.
constexpr uint32_t CHOSEN_BAND = 0x14282420;
constexpr uint32_t FRAME = 0x484440;
constexpr uint32_t GOLD = 0xE8C060;
constexpr uint32_t PLAIN = 0xB8B4A8;
constexpr uint32_t FAINT = 0x6C6A64;
constexpr uint32_t BLUE = 0x60B0C0;
constexpr uint32_t RED = 0xC04030;
constexpr uint32_t GREEN = 0x70C060;

constexpr int WIDTH = 292;
constexpr int VALUE_X = 152;
constexpr int SLIDER_LENGTH = 82;
constexpr int LETTER = 6;
// 46 letters of 6 pixels make 276, which from x = 8 end at 284, inside the width of 292.
constexpr size_t LINE_LETTERS = 46;

// Counts characters, not bytes: a Cyrillic letter takes two bytes in UTF-8, so size() would give
// twice the width. The view is a copy, so the loop can use it up.
int letters(std::string_view text) {
    int count = 0;
    while (!text.empty()) {
        text_take_character(text);
        ++count;
    }
    return count;
}

// Aligns to the right, with `end` as the place where the text stops: "50%" with end 283 starts at
// 283 - 18 = 265.
void text_before(Canvas& page, int end, int y, std::string_view text, uint32_t colour) {
    canvas_draw_panel_text(page, end - LETTER * letters(text), y, text, colour);
}

std::string_view preset_name(const LookPanel& panel, uint8_t set) {
    return LOOK_PRESETS[set == 0 ? panel.preset_light : panel.preset_dark].name;
}

// Empty while the row is scrolled out of the list.
std::optional<int> row_y(const LookPanel& panel, size_t row) {
    // On a page of 400 a row is shown with y from 20 to 330. One that would reach over the title
    // or the foot is left out whole, not clipped.
    const int y = LOOK_LIST_TOP + look_row_top(row) - panel.scroll;
    const bool is_shown =
        y >= LOOK_LIST_TOP && y + LOOK_ROW_HEIGHT <= panel.page_height - LOOK_FOOT_HEIGHT;
    return is_shown ? std::optional(y) : std::nullopt;
}

// A row of settings, and the set of values that it shows.
struct SettingRow {
    // Refers into the constant table LOOK_SETTINGS, so a row can be returned by value.
    const LookSetting& setting;
    float value = 0;
    bool is_on = true;  // the switch above it
    bool is_changed = false;
    uint32_t colour = PLAIN;
};

SettingRow setting_row(const LookPanel& panel, size_t index) {
    const LookSetting& setting = LOOK_SETTINGS[index];
    const uint8_t set = look_set_of(panel, index);
    const LookValues& values = set == 0 ? panel.look.light : panel.look.dark;
    const LookSetting& group = LOOK_SETTINGS[setting.switch_above];
    SettingRow row{.setting = setting, .value = values[index]};
    // A switch with none above it is its own group and dims itself when off; a number that no
    // switch governs counts as on.
    row.is_on = group.kind != LookKind::toggle || values[group.index] > 0.5f;
    row.is_changed = row.value != look_preset_values(panel, set)[index];
    if (!row.is_on) row.colour = FAINT;
    // Comes after the faint colour so that the chosen row is gold even when its switch is off.
    // setting_draw takes GOLD as the sign that a row is chosen.
    if (panel.row == LOOK_FIRST_SETTING + index) row.colour = GOLD;
    return row;
}

void switch_draw(Canvas& page, int y, bool is_on, bool is_chosen) {
    canvas_fill_rect(page, VALUE_X, y, 16, 7, 0x202020);
    canvas_outline_rect(page, VALUE_X, y, 16, 7, is_chosen ? GOLD : FRAME);
    // The knob moves inside a frame from 152 to 168: off it covers 155 to 158, on 162 to 165.
    canvas_fill_rect(page, is_on ? 162 : 155, y + 2, 4, 3, is_on ? GREEN : 0x605450);
    canvas_draw_panel_text(page, 174, y, is_on ? "ВКЛ" : "ВЫКЛ", is_on ? GREEN : FAINT);
}

std::string number_text(const SettingRow& row) {
    constexpr auto QUALITY = std::to_array<std::string_view>({"АВТО", "ПОЛНОЕ", "ЛЁГКОЕ"});
    if (row.setting.index == LOOK_QUALITY) {
        // Rounded and clamped before it becomes an index, so a value outside 0 to 2 still picks
        // one of the three names.
        return std::string(QUALITY[size_t(clamp(round_to<int>(row.value), 0, 2))]);
    }
    if (row.setting.step < 1) return fmt::format("{:.1f}{}", row.value, row.setting.unit);
    return fmt::format("{:.0f}{}", row.value, row.setting.unit);
}

void number_draw(Canvas& page, int y, const SettingRow& row) {
    const LookSetting& setting = row.setting;
    // Divides by the range, so a number in the table needs max above min. A value midway gives 41
    // filled pixels, and the knob covers x 192 to 194, around the end of the filled part.
    const float share = (row.value - setting.min) / (setting.max - setting.min);
    const int filled = round_to<int>(SLIDER_LENGTH * share);
    canvas_fill_rect(page, VALUE_X, y + 2, SLIDER_LENGTH, 3, 0x242422);
    canvas_fill_rect(page, VALUE_X, y + 2, filled, 3, row.is_on ? 0x807040 : 0x403C38);
    canvas_fill_rect(page, VALUE_X - 1 + filled, y, 3, 7, row.colour);
    canvas_draw_panel_text(page, 242, y, number_text(row), row.colour);
}

void heading_draw(Canvas& page, int y, std::string_view section) {
    canvas_draw_panel_text(page, 8, y - 10, section, RED);
    // The text starts at 8, so the rule begins three pixels after its last letter and runs to 284.
    const int start = LETTER * letters(section) + 11;
    canvas_fill_rect(page, start, y - 7, 284 - start, 1, 0x302A28);
}

void setting_draw(Canvas& page, const LookPanel& panel, size_t index, int y) {
    const SettingRow row = setting_row(panel, index);
    const LookSetting& setting = row.setting;
    // row_y vouches only for the row itself. A heading stands up to 10 pixels higher and needs y
    // of at least LOOK_LIST_TOP + 12, else it would run into the panel's title.
    if (!setting.section.empty() && y >= 32) heading_draw(page, y, setting.section);
    // Settings under another one's switch are indented; the blue mark of a changed value keeps its
    // distance to the title in both cases.
    const int x = setting.switch_above == setting.index ? 8 : 18;
    canvas_draw_panel_text(page, x, y, setting.title, row.colour);
    if (row.is_changed) canvas_fill_rect(page, x - 5, y + 2, 2, 3, BLUE);
    if (setting.kind == LookKind::toggle) {
        switch_draw(page, y, row.value > 0.5f, row.colour == GOLD);
    } else {
        number_draw(page, y, row);
    }
}

void preset_draw(Canvas& page, const LookPanel& panel, uint8_t set, int y, uint32_t colour) {
    const std::string_view title = set == 0 ? "НАБОР НА СВЕТУ" : "НАБОР В ТЕМНОТЕ";
    canvas_draw_panel_text(page, 8, y, title, colour);
    canvas_draw_panel_text(page, VALUE_X, y, fmt::format("< {} >", preset_name(panel, set)),
                           colour);
}

// How much of each set is in the picture now, behind the rows of their presets.
void shares_draw(Canvas& page, const LookPanel& panel, float dark_share) {
    // Runs after rows_draw, so that the band of the chosen row lies under the percentage and not
    // over it.
    for (const size_t row : {LOOK_PRESET_ROW_LIGHT, LOOK_PRESET_ROW_DARK}) {
        const auto y = row_y(panel, row);
        if (!y) continue;
        const float share = row == LOOK_PRESET_ROW_DARK ? dark_share : 1 - dark_share;
        const std::string percent = fmt::format("{:.0f}%", share * 100);
        // Judges the rounded text, not the number: a share of 0.004 reads "0%" and is faint too.
        text_before(page, 283, *y, percent, percent == "0%" ? FAINT : BLUE);
    }
}

void row_draw(Canvas& page, const LookPanel& panel, size_t row, int y) {
    const bool is_chosen = row == panel.row;
    const uint32_t colour = is_chosen ? GOLD : PLAIN;
    if (is_chosen) {
        canvas_fill_rect(page, 0, y - 1, 288, 10, CHOSEN_BAND);
        canvas_fill_rect(page, 0, y - 1, 2, 10, GOLD);
    }
    if (row >= LOOK_FIRST_SETTING) return setting_draw(page, panel, row - LOOK_FIRST_SETTING, y);
    if (row == LOOK_PRESET_ROW_LIGHT) return preset_draw(page, panel, 0, y, colour);
    if (row == LOOK_PRESET_ROW_DARK) return preset_draw(page, panel, 1, y, colour);
    if (row == LOOK_SAVE_ROW) {
        return canvas_draw_panel_text(page, 8, y, "СОХРАНИТЬ КАК «МОЙ»", colour);
    }
    // Only LOOK_EDITED_ROW gets this far; the other rows have returned above.
    canvas_draw_panel_text(page, 8, y, "НАСТРАИВАЮ НИЖЕ", colour);
    canvas_draw_panel_text(page, VALUE_X, y, panel.edited == 0 ? "< НА СВЕТУ >" : "< В ТЕМНОТЕ >",
                           colour);
}

void rows_draw(Canvas& page, const LookPanel& panel) {
    for (size_t row = 0; row < LOOK_PANEL_ROWS; ++row) {
        if (const auto y = row_y(panel, row)) row_draw(page, panel, row, *y);
    }
}

void scroll_draw(Canvas& page, const LookPanel& panel) {
    const int whole = look_list_length();
    const int shown = panel.page_height - LOOK_LIST_TOP - LOOK_FOOT_HEIGHT;
    // Nothing to scroll, or no room for a bar. Past this line whole - shown is above 0, which the
    // division below relies on.
    if (shown >= whole || shown <= 0) return;
    // The bar is to its track as the visible part is to the list. With 320 of 960 pixels shown it
    // is 106 long; at the last scroll, 640, its top is 214, and 214 + 106 ends exactly at 320.
    const int length = shown * shown / whole;
    const int top = panel.scroll * (shown - length) / (whole - shown);
    canvas_fill_rect(page, 289, LOOK_LIST_TOP, 2, shown, 0x181818);
    canvas_fill_rect(page, 289, LOOK_LIST_TOP + top, 2, length, FRAME);
}

std::string_view status_tag(const LookPanel& panel) {
    if (panel.compare) return "БЕЗ ЭФФЕКТОВ";
    // Compares the complete sets, so one differing value in either of them is enough, whichever
    // set the rows show.
    const bool is_changed = panel.look.light != look_preset_values(panel, 0) ||
                            panel.look.dark != look_preset_values(panel, 1);
    return is_changed ? "ИЗМЕНЕНО" : "";
}

std::string_view foot_text(const LookPanel& panel) {
    // A message hides the description of the row until the next key clears it. The view returned
    // points into the panel and must not outlive it.
    if (!panel.status.empty()) return panel.status;
    switch (panel.row) {
        case LOOK_PRESET_ROW_LIGHT:
            return LOOK_PRESETS[panel.preset_light].description;
        case LOOK_PRESET_ROW_DARK:
            return LOOK_PRESETS[panel.preset_dark].description;
        case LOOK_EDITED_ROW:
            return "К какому из двух наборов относятся строки ниже";
        case LOOK_SAVE_ROW:
            return "Enter - запомнить настроенный ниже набор как свой";
        default:
            // The four cases above cover every row below LOOK_FIRST_SETTING, so the subtraction
            // cannot wrap around.
            return LOOK_SETTINGS[panel.row - LOOK_FIRST_SETTING].description;
    }
}

// Breaks at the last blank of the first line.
void foot_draw(Canvas& page, std::string_view text) {
    const int height = int(page.height);
    std::string_view rest = text;
    size_t end = 0;
    // `end` is a byte offset that moves by whole characters, so the text is never cut inside a
    // letter.
    for (size_t count = 0; count < LINE_LETTERS && !rest.empty(); ++count) {
        text_take_character(rest);
        end = text.size() - rest.size();
    }
    // A text that fits in 46 letters has no break at all. A longer one with blanks after 20 and 43
    // letters breaks after 43; without a blank it is cut hard after 46.
    const size_t blank = rest.empty() ? text.npos : text.substr(0, end).rfind(' ');
    if (blank != text.npos) end = blank;
    canvas_draw_panel_text(page, 8, height - 53, text.substr(0, end), PLAIN);
    // Trimming removes the blank at the break. What is left is not broken again, so descriptions
    // have to fit in two lines.
    canvas_draw_panel_text(page, 8, height - 44, text_trim(text.substr(end)), PLAIN);
    constexpr auto KEYS = std::to_array<std::string_view>({
        "СТРЕЛКИ ВЫБОР  SHIFT КРУПНЕЕ  ENTER ВКЛ",
        "BACKSPACE СТРОКА  DEL ВСЁ  TAB СРАВНИТЬ",
        "ПРАВАЯ КНОПКА МЫШИ - ОСМОТРЕТЬСЯ",
    });
    int y = height - 31;
    for (const std::string_view line : KEYS) {
        canvas_draw_panel_text(page, 8, y, line, FAINT);
        y += 10;
    }
}

}  // namespace

void look_panel_draw(Canvas& page, const LookPanel& panel, float dark_share) {
    const int height = int(page.height);
    canvas_fill_rect(page, 0, 0, WIDTH, height, GROUND);
    canvas_fill_rect(page, WIDTH, 0, 1, height, FRAME);
    canvas_draw_panel_text(page, 8, 6, "ВИД КАРТИНКИ", GOLD);
    text_before(page, 285, 6, status_tag(panel), BLUE);
    canvas_fill_rect(page, 0, 17, WIDTH, 1, FRAME);
    rows_draw(page, panel);
    shares_draw(page, panel, dark_share);
    scroll_draw(page, panel);
    canvas_fill_rect(page, 0, height - 58, WIDTH, 1, FRAME);
    foot_draw(page, foot_text(panel));
}

LookPointer look_panel_pointer(const LookPanel& panel, Vec2 point) {
    // Filled in before any test, so the share holds for points beyond the panel or between rows
    // too. x = 193 gives 41 / 82 = 0.5, and what lies left or right of the slider gives 0 or 1.
    LookPointer pointer{.share = clamp((point.x - VALUE_X) / SLIDER_LENGTH, 0, 1)};
    if (point.x < 0 || point.x >= WIDTH) return pointer;
    for (size_t row = 0; row < LOOK_PANEL_ROWS; ++row) {
        const auto y = row_y(panel, row);
        // A heading belongs to no row: a point on it leaves `row` empty.
        if (y && point.z >= float(*y) && point.z < float(*y + LOOK_ROW_HEIGHT)) pointer.row = row;
    }
    if (!pointer.row) return pointer;
    // The two presets and the choice of the set: left of x = 172, around the "<", a press steps
    // back, elsewhere forward. The save row keeps the default, enter.
    if (*pointer.row < LOOK_SAVE_ROW) {
        pointer.key = point.x < VALUE_X + 20 ? LookKey::left : LookKey::right;
    } else if (*pointer.row >= LOOK_FIRST_SETTING) {
        const LookSetting& setting = LOOK_SETTINGS[*pointer.row - LOOK_FIRST_SETTING];
        // Starts 4 pixels early so that the knob can be caught at its lowest place, x = 151. A
        // press on the title stays an enter, which flips the switch that governs the row.
        pointer.slider = setting.kind == LookKind::number && point.x >= VALUE_X - 4;
    }
    return pointer;
}
