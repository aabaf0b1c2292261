/*
 * Applies keys to the look panel and computes where its rows stand. look_panel_handle_keys moves
 * the chosen row itself and hands the other keys to row_change, which picks the action by row;
 * afterwards it compares the look with a copy from before to see whether the file is out of date,
 * and scrolls. Heights come from look_row_top alone, which the drawing uses as well, so scrolling
 * and picture agree.
 */
#include <algorithm>

#include "base/numbers.h"
#include "hud/style_panel.h"

namespace {

constexpr int SECTION_HEIGHT = 12;  // of a heading above a row

bool opens_section(size_t row) {
    // The first test also guards the index: for the four rows before the settings the subtraction
    // would wrap around.
    return row >= LOOK_FIRST_SETTING && !LOOK_SETTINGS[row - LOOK_FIRST_SETTING].section.empty();
}

// Sound, mouse and the like stay as they are.
void preset_choose(LookPanel& panel, uint8_t set, LookKey key) {
    uint8_t& preset = set == 0 ? panel.preset_light : panel.preset_dark;
    // The own set can be reached only once it exists: 5 presets to go through without it, 6 with
    // it.
    const uint8_t count = panel.look.has_own ? OWN_PRESET + 1 : OWN_PRESET;
    if (key == LookKey::left) {
        // Adding count - 1 steps back without going below zero: from 0 of 5 it gives 4. Enter and
        // backspace move nothing and just load the chosen preset again.
        preset = uint8_t((std::min<int>(preset, count - 1) + count - 1) % count);
    }
    if (key == LookKey::right) preset = uint8_t((preset + 1) % count);
    const LookValues values = look_preset_values(panel, set);
    LookValues& target = set == 0 ? panel.look.light : panel.look.dark;
    // Copies the settings before LOOK_PACE in the enum. The order there decides what a preset
    // touches, so a new effect has to stand before LOOK_PACE.
    std::copy_n(values.begin(), LOOK_PACE, target.begin());
}

void own_save(LookPanel& panel) {
    panel.look.has_own = true;
    panel.look.own = panel.edited == 0 ? panel.look.light : panel.look.dark;
    (panel.edited == 0 ? panel.preset_light : panel.preset_dark) = OWN_PRESET;
    // Set here because the chosen preset is not part of Look: saving the same own set again
    // changes only that number, which the comparison in look_panel_handle_keys would not notice.
    panel.dirty = true;
    panel.status = "СОХРАНЕНО КАК «МОЙ»";
}

void setting_change(LookPanel& panel, size_t setting, LookKey key, float steps) {
    LookValues& values = look_set_edited(panel, setting);
    const LookSetting& group = LOOK_SETTINGS[LOOK_SETTINGS[setting].switch_above];
    switch (key) {
        case LookKey::left:
            return look_step_value(values, setting, -steps);
        case LookKey::right:
            return look_step_value(values, setting, steps);
        case LookKey::enter:
            // Enter on a number flips the switch above it, and on a switch without one the switch
            // itself. A number that nothing governs ignores the key.
            if (group.kind != LookKind::toggle) return;
            return look_set_value(values, group.index, values[group.index] > 0.5f ? 0 : 1);
        case LookKey::backspace:
            return look_set_value(values, setting,
                                  look_preset_values(panel, look_set_of(panel, setting))[setting]);
        case LookKey::up:
        case LookKey::down:
        case LookKey::delete_:
            return;
    }
}

void row_change(LookPanel& panel, LookKey key, float steps) {
    switch (panel.row) {
        case LOOK_PRESET_ROW_LIGHT:
            return preset_choose(panel, 0, key);
        case LOOK_PRESET_ROW_DARK:
            return preset_choose(panel, 1, key);
        case LOOK_EDITED_ROW:
            // Left, right and enter all do the same, as there are just two sets. `edited` is no
            // part of the look, so this alone does not mark the file as changed.
            if (key != LookKey::backspace) panel.edited = 1 - panel.edited;
            return;
        case LOOK_SAVE_ROW:
            if (key == LookKey::enter) own_save(panel);
            return;
        default:
            return setting_change(panel, panel.row - LOOK_FIRST_SETTING, key, steps);
    }
}

void all_reset(LookPanel& panel) {
    // Takes over the whole arrays, unlike preset_choose, so the settings from LOOK_PACE on are
    // reset too.
    panel.look.light = look_preset_values(panel, 0);
    panel.look.dark = look_preset_values(panel, 1);
    panel.status = "ВСЁ ВОЗВРАЩЕНО К НАБОРУ";
}

// So far that the chosen row is seen, with one above it and two below.
void rows_scroll(LookPanel& panel) {
    const int top = look_row_top(panel.row);
    const int shown = panel.page_height - LOOK_LIST_TOP - LOOK_FOOT_HEIGHT;
    const bool has_heading = panel.row < LOOK_FIRST_SETTING || opens_section(panel.row);
    // The least scroll that shows the row and two below, and next the greatest that shows the one
    // above. With 320 pixels shown and a top of 500 that is 210 to 490; a scroll in between stays
    // as it is.
    const int lowest = top + 3 * LOOK_ROW_HEIGHT - shown;
    const int highest = top - LOOK_ROW_HEIGHT - (has_heading ? SECTION_HEIGHT : 0);
    // On a page too low for both limits the upper one wins, so the chosen row is not pushed out at
    // the top.
    const int scroll = std::min(std::max(panel.scroll, lowest), highest);
    panel.scroll = clamp(scroll, 0, std::max(look_list_length() - shown, 0));
}

}  // namespace

int look_row_top(size_t row) {
    int top = int(row) * LOOK_ROW_HEIGHT;
    // Includes the row's own heading, so the result is the top of the row below it: if row 4 opens
    // a section, it stands at 40 + 12 = 52.
    for (size_t i = 0; i <= row; ++i) top += opens_section(i) ? SECTION_HEIGHT : 0;
    return top;
}

int look_list_length() {
    return look_row_top(LOOK_PANEL_ROWS - 1) + LOOK_ROW_HEIGHT;
}

bool look_is_common(size_t setting) {
    const size_t group = LOOK_SETTINGS[setting].switch_above;
    // Two groups of effects are shared, and everything from LOOK_PACE on by its place in the enum.
    return group == LOOK_GLOOM || group == LOOK_ROWS || setting >= LOOK_PACE;
}

uint8_t look_set_of(const LookPanel& panel, size_t setting) {
    return look_is_common(setting) ? 0 : panel.edited;
}

LookValues& look_set_edited(LookPanel& panel, size_t setting) {
    return look_set_of(panel, setting) == 0 ? panel.look.light : panel.look.dark;
}

void look_panel_handle_keys(LookPanel& panel, LookKey key, bool big_steps) {
    const Look before = panel.look;
    // Cleared before the key acts, so that a message set by the action survives until the next
    // key.
    panel.status.clear();
    switch (key) {
        case LookKey::up:
            // The count is added first because the index is unsigned; from row 0 this leads to the
            // last row.
            panel.row = (panel.row + LOOK_PANEL_ROWS - 1) % LOOK_PANEL_ROWS;
            break;
        case LookKey::down:
            panel.row = (panel.row + 1) % LOOK_PANEL_ROWS;
            break;
        case LookKey::delete_:
            all_reset(panel);
            break;
        case LookKey::left:
        case LookKey::right:
        case LookKey::enter:
        case LookKey::backspace:
            row_change(panel, key, big_steps ? 5 : 1);
            break;
    }
    if (panel.look != before) panel.dirty = true;
    rows_scroll(panel);
}

void look_panel_fit(LookPanel& panel, int page_height) {
    // Without this return every call would pull the list back to the chosen row.
    if (panel.page_height == page_height) return;
    panel.page_height = page_height;
    rows_scroll(panel);
}
