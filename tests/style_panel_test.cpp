/*
 * Checks the table of look settings, the values held in it, the style file and the panel that
 * edits them. Values pass through look_set_value and look_step_value, which keep them in range.
 * LookPanel carries the state between the keys and the file: its dirty mark decides whether
 * look_save_file writes, and it is cleared only by a save that worked.
 */
#include "hud/style_panel_draw.h"

#include <gtest/gtest.h>

#include <limits>
#include <set>

#include "platform/files.h"
#include "temporary_folder.h"

TEST(StylePanel, TheTableIsInOrder) {
    for (size_t i = 0; i < LOOK_COUNT; ++i) {
        const LookSetting& setting = LOOK_SETTINGS[i];
        EXPECT_EQ(setting.index, i);
        // A switch names itself as the switch above it, so one lookup is enough to reach it from
        // any setting.
        EXPECT_EQ(LOOK_SETTINGS[setting.switch_above].switch_above, setting.switch_above);
        LookValues values{};
        // Fails if a start value lies outside its own range or off its grid, since setting it
        // would change it.
        look_set_value(values, i, setting.start);
        EXPECT_EQ(values[i], setting.start) << setting.key;
    }
}

TEST(StylePanel, ValuesStayInRangeAndOnTheirGrid) {
    LookValues values = look_bare_values();
    look_set_value(values, LOOK_ROWS, std::numeric_limits<float>::quiet_NaN());
    EXPECT_EQ(values[LOOK_ROWS], 270);
    const auto stepped = [&](size_t index, float from, float count) {
        look_set_value(values, index, from);
        look_step_value(values, index, count);
        return values[index];
    };
    // The flash pause moves by 0.2 within 0.4 to 5: five steps from 1.6 give 2.6, from 4.8 they
    // stop at 5. The comparison is exact, so float errors must not pile up over the steps.
    EXPECT_EQ(stepped(LOOK_FLASH_PAUSE, 1.6f, 5), 2.6f);
    EXPECT_EQ(stepped(LOOK_FLASH_PAUSE, 4.8f, 5), 5);
    EXPECT_EQ(stepped(LOOK_FLASH_PAUSE, 0.4f, -1), 0.4f);
    // A step is 2 and ends on the grid: 75 goes to 78, not to 77.
    EXPECT_EQ(stepped(LOOK_FOV, 75, 1), 78);
    EXPECT_EQ(stepped(LOOK_GLOOM, 0, -5), 0);
    EXPECT_EQ(stepped(LOOK_GLOOM, 0, 1), 1);
}

TEST(StylePanel, TheFileComesBackAndSurvivesDamage) {
    const TemporaryFolder folder;
    // The folder "deep" does not exist yet, so saving has to create it.
    const auto path = folder.path / "deep" / "style.txt";
    LookPanel panel = look_state_load(path, 300);
    EXPECT_EQ(panel.look.light[LOOK_ROWS], 300);
    EXPECT_EQ(panel.preset_dark, 3);

    look_save_file(panel);
    EXPECT_FALSE(file_read(path)) << "nothing has changed yet";
    panel.dirty = true;
    panel.look.has_own = true;
    panel.look.own = look_bare_values();
    look_set_value(panel.look.own, LOOK_FLASH_PAUSE, 2.2f);
    look_set_value(panel.look.light, LOOK_VOICE_MUTE_1, 1);
    look_save_file(panel);
    EXPECT_FALSE(panel.dirty);
    const Look loaded = look_load_file(path);
    EXPECT_EQ(loaded.own, panel.look.own);
    EXPECT_EQ(loaded.dark, panel.look.dark);
    EXPECT_EQ(loaded.light[LOOK_ROWS], 300);
    EXPECT_EQ(loaded.light[LOOK_VOICE_MUTE_1], 0) << "lasts one game";

    // Bad lines are skipped one by one: words and inf as numbers, a key with a capital, a colon
    // for the equals sign, broken characters. Lines before the first header belong to the light
    // set. [light] is no header, so the fov = 100 below it still goes to the dark set.
    const std::string spoilt =
        "\xef\xbb\xbf fov=81\r\nrows = 1000\nsway = abc\nroom = inf\nFov = 90\nfov: 90\n\xff\xfe = "
        "3\n"
        "gloom = 0.4\npalette_colors = on\n[dark]\n[light]\nfov = 100\n[mine]\nexposure = 150.004";
    file_write(path, spoilt).value();
    const Look read = look_load_file(path);
    Look expected;
    look_default_sets(expected);
    expected.has_own = true;
    // Copied before the light values change below: [mine] starts from the defaults, not from the
    // lines read so far.
    expected.own = expected.light;
    expected.own[LOOK_EXPOSURE] = 150;
    expected.light[LOOK_FOV] = 81;
    // 1000 rows are held to the most allowed, a gloom of 0.4 is rounded to 0, and "on" stands for
    // 16 colours.
    expected.light[LOOK_ROWS] = 540;
    expected.light[LOOK_GLOOM] = 0;
    expected.light[LOOK_PALETTE_COLORS] = 16;
    expected.dark[LOOK_FOV] = 100;
    EXPECT_EQ(read, expected);
}

TEST(StylePanel, AFailedSaveIsTriedAgain) {
    const TemporaryFolder folder;
    const auto blocked = folder.path / "style.txt";
    // A folder in the file's place makes the write fail, whatever rights the user has.
    std::filesystem::create_directory(blocked);
    LookPanel panel = look_state_load(blocked, {});
    panel.dirty = true;
    testing::internal::CaptureStdout();
    look_save_file(panel);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "cannot write " + blocked.string() + ": Is a directory\n");
    // The mark has to stay, or the next save would write nothing and the changes would be lost.
    EXPECT_TRUE(panel.dirty);
    std::filesystem::remove(blocked);
    look_save_file(panel);
    EXPECT_FALSE(panel.dirty);
    EXPECT_EQ(look_load_file(blocked), panel.look);
}

TEST(StylePanel, KeysChangeTheRowThatIsChosen) {
    LookPanel panel = look_state_new();
    const auto press = [&](std::initializer_list<LookKey> keys) {
        for (const LookKey key : keys) look_panel_handle_keys(panel, key, false);
    };
    const auto choose = [&](LookIndex setting) { panel.row = LOOK_FIRST_SETTING + setting; };
    // Up from the first row comes round to the last. Moving alone is no change to save.
    press({LookKey::up});
    EXPECT_EQ(panel.row, LOOK_PANEL_ROWS - 1);
    EXPECT_FALSE(panel.dirty);

    panel.edited = 1;
    // The dark set is being edited, yet the field of view changes in the light set, where common
    // settings are kept.
    choose(LOOK_FOV);  // common to light and darkness
    press({LookKey::right});
    EXPECT_EQ(panel.look.light[LOOK_FOV], 76);
    choose(LOOK_FOG_POWER);
    press({LookKey::right});
    EXPECT_NE(panel.look.dark[LOOK_FOG_POWER], look_preset_values(panel, 1)[LOOK_FOG_POWER]);
    // Backspace puts only the chosen row back to its preset.
    press({LookKey::backspace});
    EXPECT_EQ(panel.look.dark[LOOK_FOG_POWER], look_preset_values(panel, 1)[LOOK_FOG_POWER]);

    panel.row = LOOK_PRESET_ROW_LIGHT;
    press({LookKey::right, LookKey::left});
    EXPECT_EQ(panel.look.light[LOOK_FOV], 76) << "presets leave the options alone";
    panel.row = LOOK_SAVE_ROW;
    press({LookKey::enter});
    EXPECT_TRUE(panel.look.has_own);
    EXPECT_EQ(panel.preset_dark, OWN_PRESET);
    // Delete resets the settings, although the save row is the chosen one.
    press({LookKey::delete_});
    EXPECT_EQ(panel.look.light[LOOK_FOV], 74);
}

TEST(StylePanel, TheChosenRowIsAlwaysSeenAndCanBePressed) {
    for (const int height : {200, 400, 540, 1000}) {
        LookPanel panel = look_state_new();
        // Fitted once per height, so the keys themselves have to scroll the panel.
        look_panel_fit(panel, height);
        for (size_t row = 0; row < LOOK_PANEL_ROWS; ++row) {
            std::set<size_t> pressed;
            // Tries every line of the panel with the pointer and collects the rows that answer.
            // The chosen row has to be among them.
            for (int y = 0; y < height; ++y) {
                const LookPointer pointer = look_panel_pointer(panel, {100, float(y)});
                if (pointer.row) pressed.insert(*pointer.row);
            }
            EXPECT_TRUE(pressed.contains(row)) << row << " " << height;
            look_panel_handle_keys(panel, LookKey::down, false);
        }
    }
}
