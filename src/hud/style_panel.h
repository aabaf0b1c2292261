#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/few.h"

// The look of the picture: settings that the player changes while playing, in a panel, and that
// `style.txt` keeps. There are two sets of them, for light and for darkness; the picture moves
// between both. Sound, mouse and other options share panel and file; they live in the light set.
// Main thread only.

// clang-format off
enum LookIndex : size_t {
    LOOK_GLOOM, LOOK_GLOOM_POWER, LOOK_GLOOM_AT, LOOK_PALETTE, LOOK_PALETTE_AMOUNT,
    LOOK_PALETTE_COLORS, LOOK_PALETTE_DITHER, LOOK_PALETTE_SHIFT, LOOK_ACCENT, LOOK_ACCENT_GREY,
    LOOK_OUTLINE, LOOK_OUTLINE_POWER, LOOK_OUTLINE_COLOR, LOOK_OUTLINE_EDGE, LOOK_OUTLINE_LAMP,
    LOOK_TWOS, LOOK_TWOS_RATE, LOOK_TWOS_PLACE, LOOK_SMEAR, LOOK_SMEAR_LENGTH, LOOK_FLASH,
    LOOK_FLASH_POWER, LOOK_FLASH_PAUSE, LOOK_TOON, LOOK_TOON_RATE, LOOK_TOON_SIZE, LOOK_FLOW,
    LOOK_FLOW_SPEED, LOOK_FLOW_POWER, LOOK_LIGHT_STEPS, LOOK_LIGHT_STEP_COUNT,
    LOOK_LIGHT_DITHER, LOOK_FOG, LOOK_FOG_POWER, LOOK_AIR, LOOK_AIR_POWER, LOOK_SHAFTS,
    LOOK_SHAFT_POWER, LOOK_DUST, LOOK_DUST_POWER, LOOK_ROWS, LOOK_SHADES, LOOK_SHADE_COUNT,
    LOOK_EXPOSURE, LOOK_CONTRAST, LOOK_SATURATION, LOOK_SWAY, LOOK_PACE, LOOK_VOLUME,
    LOOK_MUSIC, LOOK_EFFECTS, LOOK_ROOM, LOOK_DRIVE, LOOK_WIDTH, LOOK_VOICE, LOOK_VOICE_VOLUME,
    LOOK_VOICE_MIC, LOOK_VOICE_MUTE_0, LOOK_VOICE_MUTE_1, LOOK_VOICE_MUTE_2, LOOK_VOICE_MUTE_3,
    LOOK_QUALITY, LOOK_PROFILER, LOOK_MOUSE_SENSITIVITY, LOOK_MOUSE_INVERT, LOOK_FOV,
    LOOK_BRIGHTNESS, LOOK_SHOW_FPS, LOOK_CROSSHAIR, LOOK_VIEW_BOB, LOOK_SHAKE,
    LOOK_COUNT
};
// clang-format on

using LookValues = std::array<float, LOOK_COUNT>;  // by LookIndex; a switch holds 0 or 1

enum class LookKind : uint8_t { toggle, number };

struct LookSetting {
    LookIndex index;
    LookIndex switch_above;  // without it this one has no effect; itself where none governs
    LookKind kind;
    float min;
    float max;
    float step;
    float start;
    std::string_view key;  // in style.txt
    std::string_view unit;
    std::string_view section;  // heading of the panel that this row opens
    std::string_view title;
    std::string_view description;
};
extern const std::array<LookSetting, LOOK_COUNT> LOOK_SETTINGS;

struct LookOverride {
    LookIndex index;
    float value;
};

struct LookPreset {
    std::string_view name;
    std::string_view description;
    Few<LookOverride, 20> overrides;  // of the start values
};
constexpr size_t LOOK_PRESET_COUNT = 5;
constexpr uint8_t OWN_PRESET = LOOK_PRESET_COUNT;  // stands for the player's own set
extern const std::array<LookPreset, LOOK_PRESET_COUNT + 1> LOOK_PRESETS;

struct Look {
    bool has_own = false;
    LookValues own{};
    LookValues light{};
    LookValues dark{};
    bool operator==(const Look&) const = default;
};

struct LookPanel {
    Look look{};
    uint8_t preset_light = 0;
    uint8_t preset_dark = 0;
    std::optional<std::string> path{};  // of style.txt
    bool dirty = false;                 // changed since the file was written

    bool open = false;
    bool compare = false;  // the key is held that shows the picture without its look
    uint8_t edited = 0;    // the set that is changed: 0 light, 1 dark
    size_t row = 0;
    std::optional<size_t> drag{};  // the row whose slider the mouse holds
    int scroll = 0;                // pixels of the page
    int page_height = 400;
    std::string status{};
};

// Holds a number to its range and to hundredths; a switch is on above a half. What is not finite is
// ignored.
void look_set_value(LookValues& values, size_t index, float value);

// Moves a number by so many steps of its grid; a switch goes on for more than 0, else off.
void look_step_value(LookValues& values, size_t index, float count);

// Both sets as the game ships them, no own set.
void look_default_sets(Look& look);

// The picture without any effect, for comparison.
LookValues look_bare_values();

// The values of the preset chosen for a set, 0 light or 1 dark.
LookValues look_preset_values(const LookPanel& panel, uint8_t set);

// A fresh panel with the shipped look.
LookPanel look_state_new();

// A fresh panel with the look of that file, which may be missing. `rows` overrides the height of
// the picture. Without a path nothing is ever saved.
LookPanel look_state_load(const std::optional<std::filesystem::path>& path,
                          std::optional<uint32_t> rows);

// Lines that cannot be read are skipped; what no line names has its shipped value.
Look look_load_file(const std::filesystem::path& path);

// Writes the panel's file when something has changed. A failure is told on the console, leaves the
// old file, and is tried again with the next save.
void look_save_file(LookPanel& panel);

// The panel is a list of rows: a preset for each set, which set is changed, saving it, and then the
// settings in the order of their table.
constexpr size_t LOOK_PRESET_ROW_LIGHT = 0;
constexpr size_t LOOK_PRESET_ROW_DARK = 1;
constexpr size_t LOOK_EDITED_ROW = 2;
constexpr size_t LOOK_SAVE_ROW = 3;
constexpr size_t LOOK_FIRST_SETTING = 4;
constexpr size_t LOOK_PANEL_ROWS = LOOK_FIRST_SETTING + LOOK_COUNT;

// In pixels of the page. The list lies between the panel's title and the help at its foot.
constexpr int LOOK_LIST_TOP = 20;
constexpr int LOOK_FOOT_HEIGHT = 60;
constexpr int LOOK_ROW_HEIGHT = 10;

// From the top of the list; headings of sections stand between the rows.
int look_row_top(size_t row);

// With all rows.
int look_list_length();

// No matter of light and darkness: both sets share the value, which lives in the light one.
bool look_is_common(size_t setting);

// The set that a setting's row shows and changes, 0 light or 1 dark.
uint8_t look_set_of(const LookPanel& panel, size_t setting);
LookValues& look_set_edited(LookPanel& panel, size_t setting);

enum class LookKey : uint8_t { up, down, left, right, enter, backspace, delete_ };

void look_panel_handle_keys(LookPanel& panel, LookKey key, bool big_steps);

// For a page of another height: scrolls so far that the chosen row is seen.
void look_panel_fit(LookPanel& panel, int page_height);
