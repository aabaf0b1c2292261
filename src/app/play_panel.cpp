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
static_assert(PANEL_KEYS.size() == std::tuple_size_v<decltype(App::panel_repeats)>);

// Columns of the panel's page.
constexpr float PANEL_WIDTH = 292;
constexpr float VALUE_COLUMN = 148;
constexpr float PRESET_MIDDLE = 172;
constexpr float SLIDER_START = 152;
constexpr float SLIDER_LENGTH = 82;

void keys_step(App& app, const FrameInput& input, LookPanel& look, float seconds) {
    const bool big_steps = is_held(input, Key::shift);
    for (size_t i = 0; i < PANEL_KEYS.size(); ++i) {
        const PanelKey& row = PANEL_KEYS[i];
        float& wait = app.panel_repeats[i];
        const bool is_new = is_pressed(app, input, row.key) || is_pressed(app, input, row.other);
        if (is_new) {
            wait = FIRST_REPEAT;
        } else if (is_held(input, row.key) || is_held(input, row.other)) {
            wait -= seconds;
            if (wait > 0) continue;
            wait += row.repeat;
        } else {
            continue;
        }
        look_panel_handle_keys(look, row.means, big_steps);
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
void mouse_step(const FrameInput& input, LookPanel& look) {
    const bool was_pressed = look.pressed;
    look.pressed = is_held(input, Key::mouse_left);
    if (!look.pressed) look.drag.reset();
    if (!look.pressed || !input.mouse || is_held(input, Key::mouse_right)) return;
    const PageSize page = page_size(uint32_t(input.width), uint32_t(input.height));
    const Vec2 point = page_point(page, {input.width, input.height}, *input.mouse);
    if (look.drag) return slider_drag(look, point.x);
    const auto row = row_at(look, point.z);
    if (!was_pressed && row && point.x < PANEL_WIDTH) row_press(look, *row, point.x);
}

}  // namespace

void look_panel_step(App& app, const FrameInput& input, LookPanel& look, float seconds) {
    const bool was_open = app.panel_open;
    if (is_pressed(app, input, Key::f2)) look.open = !look.open;
    if (was_open && is_pressed(app, input, Key::escape)) look.open = false;
    app.panel_open = look.open;
    if (look.open != was_open) look_save_file(look);
    if (!look.open) return;
    look.compare = is_held(input, Key::tab);
    // The key that opened it from the menu is still down.
    if (was_open) keys_step(app, input, look, seconds);
    mouse_step(input, look);
}
