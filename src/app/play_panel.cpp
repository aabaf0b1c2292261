/*
 * Runs the look panel, in which settings are changed while the game goes on behind it.
 * look_panel_step opens or closes it, then passes keys, wheel and mouse on as panel keys or slider
 * positions. Held keys repeat by the times kept in the app's key latch, and a slider being dragged
 * is remembered in LookPanel until the button is released. Closing the panel saves the values.
 */
#include "app/play_panel.h"

#include <array>
#include <cmath>

#include "hud/style_panel_draw.h"

namespace {

constexpr float FIRST_REPEAT = 0.32f;  // seconds

struct PanelKey {
    Key key;
    // The same as key where there is no second one.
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

// How often a key acts that is held so long.
float times_acted(float seconds, float repeat) {
    // One for the press itself, a second at 0.32 seconds and more after each repeat: with a repeat
    // of 0.05, a key held for 0.4 seconds has acted 3 times.
    return seconds < FIRST_REPEAT ? 1 : 2 + std::floor((seconds - FIRST_REPEAT) / repeat);
}

bool key_acts(const App& app, const FrameInput& input, Key key, float repeat, float seconds) {
    if (is_pressed(app, input, key)) return true;
    if (!is_held(input, key) || app.keys.spent[size_t(key)]) return false;
    const float held = app.keys.seconds[size_t(key)];
    // Acts if the count rose during this frame: going from 0.31 to 0.33 seconds raises it from 1
    // to 2. However long the frame, that is one action. The seconds must be those that keys_follow
    // added.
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
    // One action for each whole notch: 2.5 gives two, and 0.5 gives none.
    for (float notch = std::abs(input.wheel); notch >= 1; --notch) {
        look_panel_handle_keys(look, input.wheel > 0 ? LookKey::up : LookKey::down, false);
    }
}

void row_press(LookPanel& look, const LookPointer& pointed) {
    if (!pointed.row) return;
    look.row = *pointed.row;
    look.status.clear();
    if (pointed.slider) {
        // Only marks the slider as held; mouse_step then sets its value in the same frame.
        look.drag = pointed.row;
    } else {
        look_panel_handle_keys(look, pointed.key, false);
    }
}

void slider_drag(LookPanel& look, float share) {
    // Rows count from the top of the panel, settings from LOOK_FIRST_SETTING on, so only a
    // setting's row may be dragged.
    const size_t index = *look.drag - LOOK_FIRST_SETTING;
    const LookSetting& setting = LOOK_SETTINGS[index];
    // Rounds to whole steps: on a range of 0 to 10 with steps of 2, a share of 0.33 is 1.65 steps,
    // which become 2 and give 4.
    const float steps = std::round(share * (setting.max - setting.min) / setting.step);
    LookValues& values = look_set_edited(look, index);
    const float before = values[index];
    look_set_value(values, index, setting.min + steps * setting.step);
    if (values[index] != before) look.dirty = true;
}

// The right button turns the view meanwhile.
void mouse_step(const App& app, const FrameInput& input, LookPanel& look) {
    const bool is_down = is_held(input, Key::mouse_left);
    // Done before the returns below, so a drag also ends if the button comes up outside the page.
    // While it stays down, leaving the page merely pauses the drag.
    if (!is_down) look.drag.reset();
    const auto point = page_mouse(app, input);
    if (!is_down || !point || is_held(input, Key::mouse_right)) return;
    const LookPointer pointed = look_panel_pointer(look, *point);
    if (is_pressed(app, input, Key::mouse_left)) row_press(look, pointed);
    if (look.drag) slider_drag(look, pointed.share);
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
    // The key or click that opened the panel must not act in it.
    keys_spend(app);
}

void look_panel_step(App& app, const FrameInput& input, float seconds) {
    LookPanel& look = app.look;
    const bool is_left = is_pressed(app, input, Key::f2) || is_pressed(app, input, Key::escape);
    // Closing returns at once, or the F2 that closed the panel would open it again below. A panel
    // left without a card closes too, and is saved like the rest.
    if (look.open && (is_left || !app.has_card)) return panel_close(look);
    if (is_pressed(app, input, Key::f2)) look_panel_open(app);
    if (!look.open) return;
    look.compare = is_held(input, Key::tab);
    look_panel_fit(look, int(page_shown(app, input).height));
    keys_step(app, input, look, seconds);
    mouse_step(app, input, look);
}
