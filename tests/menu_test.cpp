/*
 * Drives the program from its title with keys, mouse and typed text, and checks what the menu
 * shows and does. TestTitle holds the App and a clock of its own: step moves the clock by a
 * millisecond and runs frame_step, and press, click and enter build on it. They add a frame with
 * nothing held, so that the next press counts as a new one. The chosen label is read from
 * app.view, which a frame has to fill first. A few tests need no App and ask menu_build_items,
 * menu_view or menu_pointer directly.
 */
#include "hud/menu.h"

#include <gtest/gtest.h>

#include <stdlib.h>

#include <set>

#include "app/play.h"
#include "hud/menu_page.h"
#include "temporary_folder.h"

namespace {

// A program at its title, driven by keys.
struct TestTitle {
    App app{};
    // Has to stand after app, because members are set up in this order and its first value is
    // app.last_frame.
    Instant now{};

    explicit TestTitle(NetRole role = {})
        : app(app_new({.role = std::move(role), .player_name = "ANNA", .name_given = true}, {})),
          now(app.last_frame) {
        // The first frame fills the view, without which chosen would have no menu to read.
        step({.active = true});
    }
    // The software picture has 640 x 400 pixels, each of them twice as large in this window.
    FrameOutput click(Vec2 mouse, double until_next = 0) {
        // Returns what the frame with the button down gave. The second frame lets go, and
        // until_next then passes without a frame, which sets the pause before another click.
        FrameInput input{.width = 1280, .height = 800, .mouse = mouse, .active = true};
        input.actions[size_t(Key::mouse_left)] = true;
        FrameOutput out = step(input);
        input.actions = {};
        step(input);
        now = instant_after(now, until_next);
        return out;
    }
    // A letter of the chosen item, which is 32 pixels wide there.
    Vec2 letter(char sign) const {
        const std::string label = chosen();
        // Labels are centred on x 640. In "MOUSE SENSITIVITY   -  120%  +", with 30 signs, the +
        // is number 29, so it lies 29.5 - 15 = 14.5 letters to the right, at 1104. rfind takes the
        // last such sign, in case the name has one too.
        const float from_middle = float(label.rfind(sign)) + 0.5f - float(label.size()) / 2;
        return {640 + 32 * from_middle, 340 + 52 * float(app.menu.selection)};
    }
    FrameOutput press(Key key, const std::string& typed = "") {
        FrameInput input{.typed = typed, .active = true};
        input.actions[size_t(key)] = true;
        FrameOutput out = step(input);
        step({.active = true});
        return out;
    }
    FrameOutput step(const FrameInput& input) {
        now = instant_after(now, 0.001);
        return frame_step(app, input, now);
    }
    std::string chosen() const {
        // Throws when no menu is shown, so this may be asked only while one is open.
        const MenuView& view = app.view.menu_view.value();
        return view.items[view.selected].label;
    }
    // Goes down to the item and enters it.
    FrameOutput enter(std::string_view item) {
        // Compares only the beginning, since many labels have a value behind their name. Going
        // down from the last item leads to the first again, so the start does not matter, and 20
        // steps keep a missing item from looping for ever.
        for (int i = 0; i < 20 && !chosen().starts_with(item); ++i) press(Key::down);
        EXPECT_TRUE(chosen().starts_with(item)) << item;
        return press(Key::enter);
    }
};

std::string items_of(const MenuState& menu) {
    std::string text;
    for (const MenuItem& item : menu_build_items(menu)) {
        text += (text.empty() ? "" : ", ") + menu_item_label(menu, item).text;
    }
    return text;
}

}  // namespace

TEST(Menu, SectorsAreOfferedInTheLatestCycleThatReachedThem) {
    // A cycle has 11 sectors, and values go on counting through the cycles. With progress 14 the
    // second cycle has reached its sectors 0 to 3, which are 11 to 14, while 4 to 10 are still
    // offered from the first.
    const std::pair<uint32_t, std::vector<uint32_t>> cases[] = {
        {0,  {0}                                         },
        {3,  {0, 1, 2, 3}                                },
        {14, {11, 12, 13, 14, 4, 5, 6, 7, 8, 9, 10}      },
        {21, {11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21}},
    };
    for (const auto& [progress, values] : cases) {
        const auto items = menu_build_items({.page = MenuPage::sectors, .progress = progress});
        // One more than the sectors, for the item that follows them.
        ASSERT_EQ(items.size(), values.size() + 1);
        for (size_t i = 0; i < values.size(); ++i) EXPECT_EQ(items[i].value, values[i]);
    }
    // 12 is 11 + 1: sector 1 in the second cycle.
    const MenuItem sector{MenuItemKind::sector, 12};
    EXPECT_EQ(menu_item_label({}, sector).text, "SECTOR 1  ACID GARDENS  CYCLE 2");
}

TEST(Menu, SettingsSayWhatTheyAre) {
    MenuState menu{.page = MenuPage::gameplay};
    // A crosshair is shown by name and the others in percent. Screen shake is left as it is in a
    // new MenuState.
    menu.look_values[LOOK_CROSSHAIR] = 7;
    menu.look_values[LOOK_VIEW_BOB] = 60;
    EXPECT_EQ(items_of(menu),
              "CROSSHAIR   -  DOT  +, VIEW BOB   -  60%  +, SCREEN SHAKE   -  0%  +, "
              "RESTORE DEFAULTS, BACK");
}

TEST(Menu, ARunBeginsAndIsLeftOnlyWhenConfirmed) {
    TestTitle title;
    EXPECT_EQ(title.chosen(), "NEW GAME");
    title.press(Key::up);
    EXPECT_EQ(title.chosen(), "QUIT");
    title.enter("CONTINUE");  // nothing to go on with yet
    EXPECT_TRUE(title.app.demo_bot);
    title.enter("NEW GAME");
    EXPECT_FALSE(title.app.demo_bot);
    EXPECT_FALSE(title.app.view.menu_view);

    title.press(Key::escape);
    EXPECT_EQ(title.chosen(), "RESUME");
    // Choosing QUIT only asks. The program is told to quit by the frame that answers YES, and NO
    // leads back with QUIT still chosen.
    EXPECT_FALSE(title.enter("QUIT").quit);
    EXPECT_EQ(title.app.view.menu_view->title, "QUIT THE GAME?");
    title.enter("NO");
    EXPECT_EQ(title.chosen(), "QUIT");
    title.enter("QUIT");
    EXPECT_TRUE(title.enter("YES").quit);
}

TEST(Menu, WithoutALobbyNobodyIsLookedFor) {
    TestTitle title({.mode = NetMode::online});
    title.enter("PLAY ONLINE");
    EXPECT_TRUE(title.app.menu.open);
    ASSERT_FALSE(title.app.view.menu_view->help.empty());
    EXPECT_NE(title.app.view.menu_view->help[0].find("NO LOBBY"), std::string::npos);
    // The failed search must leave nothing behind: a game for one still begins, without a session.
    title.enter("NEW GAME");
    EXPECT_FALSE(title.app.menu.open);
    EXPECT_FALSE(title.app.net.session);
}

TEST(Menu, ANameIsTyped) {
    TestTitle title;
    title.enter("NAME");
    // Five backspaces meet the four letters of ANNA, and the one too many does nothing. Then b and
    // c become capitals, the space and the ! are dropped, and BC-1 remains. The _ shown at the end
    // is not part of the name.
    title.press(Key::backspace, "\b\b\b\b\bb c-1!");
    EXPECT_EQ(title.chosen(), "NAME  BC-1_");
    EXPECT_EQ(title.press(Key::enter).name, "BC-1");
    title.enter("NAME");
    // The letters come in the same frame as escape, which throws them away and keeps the old name.
    title.press(Key::escape, "XYZ");
    EXPECT_EQ(title.chosen(), "NAME  BC-1");
}

TEST(Menu, AMouseThatRestsWhileANameIsTypedChoosesNothing) {
    TestTitle title;
    title.enter("NAME");
    const FrameInput resting{.width = 1280, .height = 800, .mouse = Vec2(640, 330), .active = true};
    // The mouse gets its place while the name is typed and does not move afterwards. When enter
    // brings the choice back, the item under it must not take over from NAME.
    title.step(resting);
    FrameInput enter = resting;
    enter.actions[size_t(Key::enter)] = true;
    title.step(enter);
    title.step(resting);
    EXPECT_EQ(title.chosen(), "NAME  ANNA");
}

TEST(Menu, EscapeAndEnterGoOnWithAFightWhereverTheHiddenMouseHasWandered) {
    TestTitle title;
    title.enter("NEW GAME");
    FrameInput input{.width = 1280, .height = 800, .active = true};
    input.actions[size_t(Key::escape)] = true;
    title.step(input);
    input.actions = {};
    // The mouse first shows up here, after the menu has opened. Its first place chooses nothing;
    // the move by one pixel below does.
    input.mouse = Vec2(640, 500);
    title.step(input);
    EXPECT_EQ(title.chosen(), "RESUME");
    input.mouse = Vec2(640, 501);
    title.step(input);
    EXPECT_NE(title.chosen(), "RESUME");
    // Escape goes back to the fight although another item than RESUME is now chosen.
    title.press(Key::escape);
    EXPECT_FALSE(title.app.menu.open);
}

TEST(Menu, WhatOpensTheLookPanelChangesNothingThere) {
    TestTitle title;
    title.app.has_card = true;
    LookPanel& look = title.app.look;
    look.row = LOOK_FIRST_SETTING;
    const Look before = look.look;
    title.enter("SETTINGS");
    while (!title.chosen().starts_with("LOOK")) title.press(Key::down);
    // Held for a second, the key or the button that opens it would act again and again.
    const auto hold = [&](std::initializer_list<Key> keys) {
        FrameInput input{.width = 1280, .height = 800, .mouse = Vec2(100, 300), .active = true};
        for (const Key key : keys) input.actions[size_t(key)] = true;
        // 100 frames of 0.01 seconds with no release between them: the frame that opens the panel
        // and all that follow see the same keys held.
        for (int i = 0; i < 100; ++i) {
            title.now = instant_after(title.now, 0.01);
            frame_step(title.app, input, title.now);
        }
        EXPECT_TRUE(look.open);
        EXPECT_EQ(look.look, before);
        EXPECT_EQ(look.row, LOOK_FIRST_SETTING);
        title.step({.active = true});
    };
    hold({Key::enter});
    title.press(Key::f2);
    title.press(Key::escape);
    title.enter("NEW GAME");
    hold({Key::f2, Key::space, Key::mouse_left});  // in a jump, firing
    // A fresh press does change the look, which shows that the panel was listening and that
    // holding was what it ignored.
    title.press(Key::enter);
    EXPECT_NE(look.look, before);
}

TEST(Menu, AClickShorterThanTwoPicturesMovesASliderOfTheLookPanel) {
    TestTitle title;
    title.app.has_card = true;
    title.press(Key::f2);
    LookPanel& look = title.app.look;
    const size_t row = LOOK_FIRST_SETTING + LOOK_GLOOM_POWER;
    // The page has half of the window's pixels; its list begins at 20, the slider at 152.
    const Vec2 start{2 * 153, 2 * float(25 + look_row_top(row))};
    FrameInput click{.width = 1280, .height = 800, .mouse = start, .active = true};
    click.actions[size_t(Key::mouse_left)] = true;
    // The button is down for this one frame only. The panel has to act on it at once, as the next
    // frame has neither button nor mouse.
    title.step(click);
    title.step({.active = true});
    EXPECT_EQ(look.row, row);
    EXPECT_EQ(look.look.light[LOOK_GLOOM_POWER], 0);
    EXPECT_TRUE(look.dirty);
}

TEST(Menu, EveryItemOfTheLongestPageIsInTheWindow) {
    // Progress 10 offers all 11 sectors of the first cycle, and one more item follows them.
    const MenuView menu = menu_view({.page = MenuPage::sectors, .progress = 10}, false);
    const PageSize low{320, 200};
    for (const PageSize page : {page_size(1280, 800), page_size(800, 600), page_size(1920, 1080),
                                page_size(700, 1200), low}) {
        std::set<size_t> rows;
        // Goes down the middle of the page pixel by pixel and collects the rows that the pointer
        // finds. An item beyond the edge or hidden behind another would be missing from the set.
        for (uint32_t y = 0; y < page.height; ++y) {
            const Vec2 point{float(page.width) / 2, float(y)};
            if (const auto row = menu_pointer(page, point, menu).row) rows.insert(*row);
        }
        EXPECT_EQ(rows.size(), menu.items.size()) << page.width;
    }
}

TEST(Menu, TheMouseChoosesWhatItPointsAtInEveryWindowOfTheSoftwarePicture) {
    // The points fit a picture of 640 x 400 that is centred and enlarged by whole numbers, with
    // CONTINUE 19 of its pixels above the middle. 2560 x 1080 has room for it twice, which gives
    // 540 - 2 * 19 = 502. The smallest window shows it at 0.75, which gives 150 - 14 = 136.
    const std::pair<Vec2, Vec2> cases[] = {
        {{1280, 800},  {640, 362} }, // window, and where CONTINUE lies in it
        {{2560, 1080}, {1280, 502}},
        {{800, 1200},  {400, 581} },
        {{480, 300},   {240, 136} },
    };
    for (const auto& [window, mouse] : cases) {
        TestTitle title;
        // Starts in the corner, because the mouse has to move before it chooses anything.
        FrameInput input{.width = window.x, .height = window.z, .mouse = Vec2{}, .active = true};
        title.step(input);
        input.mouse = mouse;
        title.step(input);
        EXPECT_EQ(title.chosen(), "CONTINUE") << window.x;
    }
}

TEST(Menu, ADoubleClickDoesNotChooseOnThePageThatItOpens) {
    TestTitle title;
    title.enter("NEW GAME");
    title.press(Key::escape);
    const Vec2 new_game{640, 368};
    // The first click opens the question. The second comes 0.2 seconds later and falls on YES, but
    // must not count. The third, at least 0.25 seconds after that, does.
    title.click(new_game, 0.2);
    title.click(new_game, 0.25);  // YES lies there now
    EXPECT_EQ(title.app.view.menu_view.value().title, "ARE YOU SURE?");
    title.step({.active = true});
    title.click(new_game);
    EXPECT_FALSE(title.app.view.menu_view);
}

TEST(Menu, TheClickOnResumeFiresNothingAndTheNextOneAsLongAsItIsHeld) {
    TestTitle title;
    title.enter("NEW GAME");
    FrameInput input{.width = 1280, .height = 800, .mouse = Vec2(640, 316), .active = true};
    // Runs the game with the button held or free and tells whether a shell was spent. The button
    // stays as it is between calls, so a new press needs a call with holds false before it.
    const auto fires_within = [&](double seconds, bool holds) {
        input.actions[size_t(Key::mouse_left)] = holds;
        const int shells = title.app.game.players[0].gear.ammo[SHELLS];
        for (double time = 0; time < seconds; time += 0.02) {
            title.now = instant_after(title.now, 0.02);
            title.step(input);
        }
        return title.app.game.players[0].gear.ammo[SHELLS] < shells;
    };
    // Lets the arrival pass before anything is measured.
    fires_within(ARRIVALS[1].length, false);
    const auto pause = [&] {
        title.press(Key::escape);
        input.mouse->x += 1;  // a mouse that rests chooses nothing
        EXPECT_FALSE(fires_within(0.1, false));
        EXPECT_EQ(title.chosen(), "RESUME");
    };
    pause();
    // The press that chooses RESUME is held for a whole second and must not reach the weapon. Only
    // after it is let go does the next press fire.
    EXPECT_FALSE(fires_within(1, true));
    EXPECT_FALSE(title.app.menu.open);
    EXPECT_FALSE(fires_within(0.1, false));
    EXPECT_TRUE(fires_within(1, true));
    // Also when it follows the first one closely.
    pause();
    EXPECT_FALSE(fires_within(0.1, true));
    EXPECT_FALSE(fires_within(0.1, false));
    EXPECT_TRUE(fires_within(1, true));
}

TEST(Menu, AClickOnMinusOrPlusDoesWhatItSays) {
    TestTitle title;
    title.enter("SETTINGS");
    title.enter("MOUSE");
    // The place is worked out anew for each click from the label as it then stands. Two steps of
    // 10 lead from 100 to 120.
    title.click(title.letter('+'));
    title.click(title.letter('+'));
    EXPECT_EQ(title.chosen(), "MOUSE SENSITIVITY   -  120%  +");
    title.click(title.letter('-'));
    EXPECT_EQ(title.chosen(), "MOUSE SENSITIVITY   -  110%  +");
}

TEST(Menu, SettingsAreChangedAndSaved) {
    const TemporaryFolder folder;
    TestTitle title;
    // The settings go to a file in a folder of the test's own. The folder is declared before title
    // and so is removed after it.
    title.app.look = look_state_load(folder.path / "style.txt", {});
    title.enter("SETTINGS");
    title.enter("SOUND");
    title.press(Key::down);
    title.press(Key::left);
    EXPECT_EQ(title.chosen(), "EFFECTS   -  90%  +");
    // Read back from the file, so the change must have been saved at once and not when the page is
    // left.
    EXPECT_EQ(look_load_file(folder.path / "style.txt").light[LOOK_EFFECTS], 90);

    // "MUSIC   -  100%  +" has 18 signs, so at 32 pixels each its + reaches from 896 to 928.
    title.click({900, 340});  // the + of the item above
    EXPECT_EQ(title.chosen(), "MUSIC   -  110%  +");
    title.press(Key::escape);
    EXPECT_EQ(title.chosen(), "SOUND");
}

TEST(Menu, HasTheKeysAgainWhenTheGraphicsCardIsLostUnderTheLookPanel) {
    TestTitle title;
    title.app.has_card = true;
    title.press(Key::f2);
    // While the panel is open it takes the keys, so the menu's choice stays where it is.
    title.press(Key::down);
    EXPECT_EQ(title.chosen(), "NEW GAME");
    title.app.has_card = false;
    // One frame has to pass without the card before the menu gets the keys back.
    title.step({.active = true});
    title.press(Key::down);
    EXPECT_EQ(title.chosen(), "CONTINUE");
}
