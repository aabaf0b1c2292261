/*
 * Holds the look of the picture as a light and a dark set of values, with an optional set of one's
 * own, and keeps them in a text file of "key = value" lines. Loading lays the file over the
 * shipped presets, so a key that is missing or unreadable keeps its default. The preset numbers in
 * the panel are found by comparing values, so look_match_presets has to run after the sets are
 * filled.
 */
#include "hud/style_panel.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "base/text.h"
#include "platform/files.h"
#include "platform/system.h"

namespace {

constexpr uint8_t SHIPPED_LIGHT = 1;
constexpr uint8_t SHIPPED_DARK = 3;

LookValues preset_values(size_t preset) {
    LookValues values{};
    for (const LookSetting& setting : LOOK_SETTINGS) values[setting.index] = setting.start;
    for (const auto [index, value] : LOOK_PRESETS[preset].overrides)
        look_set_value(values, index, value);
    return values;
}

// Relies on the four mute settings having successive indices.
bool lasts_one_game(size_t index) {
    return index >= LOOK_VOICE_MUTE_0 && index <= LOOK_VOICE_MUTE_3;
}

std::optional<float> value_read(std::string_view text) {
    if (text == "on") return 1;
    if (text == "off") return 0;
    return text_number<float>(text);
}

// "fov = 80"
void line_apply(LookValues& values, std::string_view line) {
    // Lines without "=", with an unknown key or with an unreadable value are skipped without a
    // message, and the rest of the file still counts.
    const auto pieces = text_split(line, '=', 2);
    if (pieces.size() < 2) return;
    const auto setting = std::ranges::find(LOOK_SETTINGS, text_trim(pieces[0]), &LookSetting::key);
    const auto value = value_read(text_trim(pieces[1]));
    if (setting == LOOK_SETTINGS.end() || !value) return;
    look_set_value(values, setting->index, *value);
}

// Appends the lines of one set. Muted voices are left out: they last for one game.
void look_format_lines(const LookValues& values, std::string& out) {
    for (const LookSetting& setting : LOOK_SETTINGS) {
        if (lasts_one_game(setting.index)) continue;
        const float value = values[setting.index];
        const std::string text = setting.kind == LookKind::number ? fmt::format("{}", value)
                                 : value > 0.5f                   ? "on"
                                                                  : "off";
        out += fmt::format("{} = {}\n", setting.key, text);
    }
}

std::string file_text(const Look& look) {
    std::string text =
        "# VANTRELL: look of the picture. Delete this file to get the defaults back.\n";
    // The light set has no heading, because look_load_file starts in it. It has to stay first.
    look_format_lines(look.light, text);
    text += "[dark]\n";
    look_format_lines(look.dark, text);
    if (!look.has_own) return text;
    text += "[mine]\n";
    look_format_lines(look.own, text);
    return text;
}

// The preset whose values these are.
std::optional<uint8_t> look_find_preset(const LookValues& values) {
    for (uint8_t preset = 0; preset < LOOK_PRESET_COUNT; ++preset)
        if (preset_values(preset) == values) return preset;
    return {};
}

// Names the preset of each set after its values have changed.
void look_match_presets(LookPanel& panel) {
    const Look& look = panel.look;
    const auto match = [&](const LookValues& values, uint8_t shipped) {
        // Values that match no preset count as one's own if such a set exists, otherwise as the
        // shipped preset of that side.
        return look_find_preset(values).value_or(look.has_own ? OWN_PRESET : shipped);
    };
    panel.preset_light = match(look.light, SHIPPED_LIGHT);
    panel.preset_dark = match(look.dark, SHIPPED_DARK);
}

}  // namespace

void look_set_value(LookValues& values, size_t index, float value) {
    const LookSetting& setting = LOOK_SETTINGS[index];
    // A NaN equals nothing, not even itself, so storing one would keep the set from ever matching
    // a preset.
    if (!std::isfinite(value)) return;
    values[index] = setting.kind == LookKind::toggle
                        ? float(value > 0.5f)
                        : std::round(clamp(value, setting.min, setting.max) * 100) / 100;
}

void look_step_value(LookValues& values, size_t index, float count) {
    const LookSetting& setting = LOOK_SETTINGS[index];
    if (setting.kind == LookKind::toggle) {
        values[index] = float(count > 0);
        return;
    }
    // Goes to the nearest whole step first, so odd values fall into line: with minimum 0 and step
    // 5, one step up from 12 gives round(2.4) = 2, then 15. look_set_value stops it at the ends of
    // the range.
    const float steps = std::round((values[index] - setting.min) / setting.step);
    look_set_value(values, index, (steps + count) * setting.step + setting.min);
}

void look_default_sets(Look& look) {
    look.light = preset_values(SHIPPED_LIGHT);
    look.dark = preset_values(SHIPPED_DARK);
    // The values in `own` stay; only the flag makes them count.
    look.has_own = false;
}

LookValues look_bare_values() {
    return preset_values(LOOK_PRESET_COUNT - 1);
}

LookValues look_preset_values(const LookPanel& panel, uint8_t set) {
    const uint8_t preset = set == 0 ? panel.preset_light : panel.preset_dark;
    // Without an own set, a number past the list falls to the last preset below.
    if (panel.look.has_own && preset >= OWN_PRESET) return panel.look.own;
    return preset_values(std::min<size_t>(preset, LOOK_PRESET_COUNT - 1));
}

LookPanel look_state_new() {
    LookPanel panel;
    look_default_sets(panel.look);
    look_match_presets(panel);
    return panel;
}

LookPanel look_state_load(const std::optional<std::filesystem::path>& path,
                          std::optional<uint32_t> rows) {
    LookPanel panel = look_state_new();
    if (path) {
        panel.path = path->string();
        panel.look = look_load_file(*path);
    }
    look_match_presets(panel);
    // Comes after the matching, so a row count from outside does not change which preset the panel
    // names.
    if (rows && *rows > 0) look_set_value(panel.look.light, LOOK_ROWS, float(*rows));
    return panel;
}

Look look_load_file(const std::filesystem::path& path) {
    Look look;
    look_default_sets(look);
    // A file that cannot be read counts as empty, which leaves the defaults standing.
    const std::string text = text_repair(file_read(path).value_or(""));
    LookValues* section = &look.light;
    // The byte order mark, three bytes in UTF-8, has to go before trimming, or the first key would
    // not be recognised.
    for (std::string_view line : text_lines(text)) {
        while (line.starts_with("\ufeff")) line.remove_prefix(3);
        line = text_trim(line);
        if (line == "[dark]") {
            section = &look.dark;
        } else if (line == "[mine]") {
            section = &look.own;
            look.has_own = true;
            // Filled in full first, so keys missing below the heading still have a value.
            look.own = preset_values(SHIPPED_LIGHT);
        } else {
            line_apply(*section, line);
        }
    }
    return look;
}

void look_save_file(LookPanel& panel) {
    if (!panel.path || !panel.dirty) return;
    const auto written = file_write(*panel.path, file_text(panel.look));
    // Stays dirty when writing fails, so the next call tries again.
    panel.dirty = !written;
    if (!written) console_line(fmt::format("cannot write {}: {}", *panel.path, written.error()));
}
