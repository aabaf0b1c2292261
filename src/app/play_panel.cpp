#include "app/play_panel.h"

#include <array>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "hud/page.h"

namespace {

constexpr float FIRST_REPEAT = 0.32f;  // seconds

struct PanelKey {
    Key key;
    Key other;
    LookKey means;
    float repeat;  // seconds between further presses
};
constexpr auto PANEL_KEYS = std::to_array<PanelKey>({
    {Key::up,        Key::up,        LookKey::up,        0.05f       },
    {Key::down,      Key::down,      LookKey::down,      0.05f       },
    {Key::left,      Key::left,      LookKey::left,      0.05f       },
    {Key::right,     Key::right,     LookKey::right,     0.05f       },
    {Key::enter,     Key::space,     LookKey::enter,     FIRST_REPEAT},
    {Key::backspace, Key::backspace, LookKey::backspace, FIRST_REPEAT},
    {Key::delete_,   Key::delete_,   LookKey::delete_,   FIRST_REPEAT},
});

// Columns of the panel's page.
constexpr float PANEL_WIDTH = 292;
constexpr float VALUE_COLUMN = 148;
constexpr float PRESET_MIDDLE = 172;
constexpr float SLIDER_START = 152;
constexpr float SLIDER_LENGTH = 82;

// How often a key acts that is held so long.
float times_acted(float seconds, float repeat) {
    return seconds < FIRST_REPEAT ? 1 : 2 + std::floor((seconds - FIRST_REPEAT) / repeat);
}

bool key_acts(const App& app, const FrameInput& input, Key key, float repeat, float seconds) {
    if (is_pressed(app, input, key)) return true;
    if (!is_held(input, key) || app.keys.spent[size_t(key)]) return false;
    const float held = app.keys.seconds[size_t(key)];
    return times_acted(held, repeat) > times_acted(held - seconds, repeat);
}

void keys_step(const App& app, const FrameInput& input, LookPanel& look, float seconds) {
    const bool big_steps = is_held(input, Key::shift);
    for (const PanelKey& row : PANEL_KEYS) {
        if (key_acts(app, input, row.key, row.repeat, seconds) ||
            key_acts(app, input, row.other, row.repeat, seconds)) {
            look_panel_handle_keys(look, row.means, big_steps);
        }
    }
    for (float notch = std::abs(input.wheel); notch >= 1; --notch) {
        look_panel_handle_keys(look, input.wheel > 0 ? LookKey::up : LookKey::down, false);
    }
}

std::optional<size_t> row_at(const LookPanel& look, float y) {
    const float bottom = float(look.page_height) - 60;
    for (size_t row = 0; row < LOOK_PANEL_ROWS; ++row) {
        const float top = 20 + float(look_row_top(row)) - float(look.scroll);
        const bool is_shown = top >= 20 && top + LOOK_ROW_HEIGHT <= bottom;
        if (is_shown && y >= top && y < top + LOOK_ROW_HEIGHT) return row;
    }
    return {};
}

void row_press(LookPanel& look, size_t row, float x) {
    look.row = row;
    look.status.clear();
    if (row < LOOK_SAVE_ROW) {
        const LookKey key = x < PRESET_MIDDLE ? LookKey::left : LookKey::right;
        return look_panel_handle_keys(look, key, false);
    }
    const bool is_slider = row >= LOOK_FIRST_SETTING && x >= VALUE_COLUMN &&
                           LOOK_SETTINGS[row - LOOK_FIRST_SETTING].kind == LookKind::number;
    if (is_slider) {
        look.drag = row;
    } else {
        look_panel_handle_keys(look, LookKey::enter, false);
    }
}

void slider_drag(LookPanel& look, float x) {
    const size_t index = *look.drag - LOOK_FIRST_SETTING;
    const LookSetting& setting = LOOK_SETTINGS[index];
    const float share = clamp((x - SLIDER_START) / SLIDER_LENGTH, 0, 1);
    const float steps = std::round(share * (setting.max - setting.min) / setting.step);
    LookValues& values = look_set_edited(look, index);
    const float before = values[index];
    look_set_value(values, index, setting.min + steps * setting.step);
    if (values[index] != before) look.dirty = true;
}

// The right button turns the view meanwhile.
void mouse_step(const App& app, const FrameInput& input, LookPanel& look) {
    const bool is_down = is_held(input, Key::mouse_left);
    if (!is_down) look.drag.reset();
    const auto point = page_mouse(app, input);
    if (!is_down || !point || is_held(input, Key::mouse_right)) return;
    if (is_pressed(app, input, Key::mouse_left) && point->x < PANEL_WIDTH) {
        if (const auto row = row_at(look, point->z)) row_press(look, *row, point->x);
    }
    if (look.drag) slider_drag(look, point->x);
}

void panel_close(LookPanel& look) {
    look.open = false;
    look.drag.reset();
    look_save_file(look);
}

}  // namespace

void look_panel_open(App& app) {
    if (!app.has_card) return;
    app.look.open = true;
    keys_spend(app);
}

void look_panel_step(App& app, const FrameInput& input, float seconds) {
    LookPanel& look = app.look;
    const bool is_left = is_pressed(app, input, Key::f2) || is_pressed(app, input, Key::escape);
    if (look.open && (is_left || !app.has_card)) return panel_close(look);
    if (is_pressed(app, input, Key::f2)) look_panel_open(app);
    if (!look.open) return;
    look.compare = is_held(input, Key::tab);
    look_panel_fit(look, page_shown(app, input).height);
    keys_step(app, input, look, seconds);
    mouse_step(app, input, look);
}
