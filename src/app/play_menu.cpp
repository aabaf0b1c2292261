/*
 * Works the menu: moves the choice by key or mouse, changes settings in place, and opens pages or
 * starts runs. Each frame menu_step builds the items of the current page, settles which one is
 * chosen, reads what the player wants of it and acts. MenuState holds the page, the choice, a name
 * being typed and an action waiting for confirmation. Choices that would end a run detour through
 * the confirm page, and requests to the caller go out in FrameOutput.
 */
#include "app/play_menu.h"

#include <algorithm>
#include <utility>

#include "app/play_panel.h"
#include "hud/menu_page.h"
#include "net/peers.h"

namespace {

using Kind = MenuItemKind;

// What the player wants of the chosen item.
struct Wish {
    // For a setting this is one step down or up; other items ignore it and need enter.
    int change = 0;      // -1 less, 1 more
    bool enter = false;  // by key or click
};

void page_open(MenuState& menu, MenuPage page, size_t selection = 0) {
    menu.page = page;
    menu.selection = selection;
}

void menu_close(MenuState& menu) {
    // The page is reset as well, so nothing of the page left behind remains chosen.
    page_open(menu, MenuPage::main);
    menu.open = false;
}

void name_type(std::string& name, char c) {
    if (c != '\b') return player_name_type(name, c);
    if (!name.empty()) name.pop_back();
}

// Takes the whole input while a name is typed, so letters such as W or S do not move the choice.
// Escape drops the edit, and Enter on an empty name ends it with the old name kept.
void name_entry_step(App& app, const FrameInput& input, FrameOutput& out) {
    MenuState& menu = app.menu;
    menu.hover = input.mouse;  // moved while typing, it chooses nothing afterwards
    for (const char c : input.typed) name_type(*menu.name_edit, c);
    if (is_pressed(app, input, Key::escape)) {
        menu.name_edit.reset();
    } else if (is_pressed(app, input, Key::enter)) {
        // Taken out of the edit first, which ends typing even when the name turns out to be empty.
        const std::string name = *std::exchange(menu.name_edit, std::nullopt);
        if (name.empty()) return;
        menu.name = player_name_clean(name);
        out.name = menu.name;
    }
}

// On the menu as the player sees it, which is that of the last frame.
MenuPointer pointer_read(const App& app, const FrameInput& input) {
    const auto point = page_mouse(app, input);
    if (!point || !app.view.menu_view) return {};
    return menu_pointer(page_shown(app, input), *point, *app.view.menu_view);
}

// A resting mouse leaves the choice to the keys, and so does one that has just appeared, wherever
// it wandered unseen. A click chooses what it hits.
void selection_move(App& app, const FrameInput& input, const MenuPointer& pointed, size_t items) {
    MenuState& menu = app.menu;
    const auto any = [&](Key a, Key b) {
        return is_pressed(app, input, a) || is_pressed(app, input, b);
    };
    // Adding the count before subtracting keeps the unsigned value from wrapping: from row 0 of 5,
    // (0 + 5 - 1) % 5 gives 4, the last row. The page must have at least one item.
    if (any(Key::up, Key::w)) menu.selection = (menu.selection + items - 1) % items;
    if (any(Key::down, Key::s)) menu.selection = (menu.selection + 1) % items;
    const bool has_moved = menu.hover && input.mouse != menu.hover;
    const bool points = has_moved || is_pressed(app, input, Key::mouse_left);
    if (points && pointed.row) menu.selection = *pointed.row;
    menu.hover = input.mouse;
    // The choice may come from page_open or from last frame's view, and either can lie beyond the
    // items of now.
    menu.selection = std::min(menu.selection, items - 1);
}

Wish wish_read(const App& app, const FrameInput& input, const MenuPointer& pointed) {
    const auto any = [&](Key a, Key b) {
        return is_pressed(app, input, a) || is_pressed(app, input, b);
    };
    Wish wish{.change = int(any(Key::right, Key::d)) - int(any(Key::left, Key::a)),
              .enter = any(Key::enter, Key::space)};
    // Counts only on the chosen row, so a click beside the rows does nothing. selection_move has
    // to run first, because it makes the clicked row the chosen one. A click replaces whatever the
    // keys asked for.
    if (is_pressed(app, input, Key::mouse_left) && pointed.row == app.menu.selection) {
        wish = {.change = pointed.change, .enter = true};
    }
    return wish;
}

// Saves at once with each change, while a drag in the look panel only marks the values as dirty
// and leaves the saving to the panel's closing.
void settings_save(LookPanel& look) {
    look.dirty = true;
    look_save_file(look);
}

// A number moves by its step and ignores Enter, while a switch flips on Enter or on either
// direction. Nothing is saved if the value comes out as it was.
void setting_change(LookPanel& look, size_t setting, const Wish& wish) {
    LookValues& values = look.look.light;
    const LookSetting& row = LOOK_SETTINGS[setting];
    const float before = values[setting];
    if (row.kind == LookKind::number) {
        look_set_value(values, setting, before + float(wish.change) * row.step);
    } else if (wish.change != 0 || wish.enter) {
        look_set_value(values, setting, before > 0.5f ? 0 : 1);
    }
    if (values[setting] != before) settings_save(look);
}

// Resets only the settings on the page that is open; those of other pages keep their values.
void page_defaults(const MenuState& menu, LookPanel& look) {
    for (const MenuItem& item : menu_build_items(menu)) {
        if (item.kind != Kind::setting) continue;
        look_set_value(look.look.light, item.value, LOOK_SETTINGS[item.value].start);
    }
    settings_save(look);
}

void confirm_ask(MenuState& menu, const MenuItem& item) {
    menu.confirm = item;
    // Page and row are noted before page_open overwrites them, so that a refusal leads back to the
    // same item.
    menu.confirm_return_page = menu.page;
    menu.confirm_return_selection = menu.selection;
    page_open(menu, MenuPage::confirm);
}

void confirm_refuse(MenuState& menu) {
    menu.confirm.reset();
    page_open(menu, menu.confirm_return_page, menu.confirm_return_selection);
}

// What would end a run that goes on is asked for first.
void run_ending_action(App& app, const MenuItem& item, FrameOutput& out) {
    switch (item.kind) {
        case Kind::new_game:
            return app_new_run(app, 0, false);
        case Kind::play_online:
            return app_new_run(app, app.menu.progress, true);
        case Kind::sector:
            return app_new_run(app, item.value, false);
        default:
            // Quit ends up here. A new kind that ends a run needs its own case, or it would leave
            // the program.
            out.quit = true;
    }
}

void confirm_accept(App& app, FrameOutput& out) {
    // Emptied before acting, so the same answer cannot be carried out twice. Without a waiting
    // item only the main page opens.
    const auto item = std::exchange(app.menu.confirm, std::nullopt);
    page_open(app.menu, MenuPage::main);
    if (item) run_ending_action(app, *item, out);
}

void page_leave(MenuState& menu) {
    switch (menu.page) {
        case MenuPage::main:
            // Before a run there is nothing to go back to, so the main page then stays open.
            if (menu.in_game) menu_close(menu);
            return;
        case MenuPage::sectors:
        case MenuPage::controls:
        case MenuPage::settings:
            return page_open(menu, MenuPage::main);
        case MenuPage::sound:
        case MenuPage::mouse:
        case MenuPage::video:
        case MenuPage::gameplay:
            // Puts the choice on the row the page was opened from. This needs the four pages to
            // follow one another in MenuPage in the order of their rows: sound gives 0, and the
            // page after it 1.
            return page_open(menu, MenuPage::settings, size_t(menu.page) - size_t(MenuPage::sound));
        case MenuPage::confirm:
            return confirm_refuse(menu);
    }
}

void item_enter(App& app, const MenuItem& item, FrameOutput& out) {
    MenuState& menu = app.menu;
    if (const auto page = menu_item_page(item.kind)) return page_open(menu, *page);
    switch (item.kind) {
        case Kind::resume:
            return menu_close(menu);
        case Kind::new_game:
        case Kind::play_online:
        case Kind::sector:
            // A new run asks first only if one is going on; quitting asks in either case.
            if (menu.in_game) return confirm_ask(menu, item);
            return run_ending_action(app, item, out);
        case Kind::quit:
            return confirm_ask(menu, item);
        case Kind::continue_:
            // Starts on the sector reached within the cycle: a progress of CYCLE_SECTORS + 3
            // chooses row 3.
            return page_open(menu, MenuPage::sectors, menu.progress % CYCLE_SECTORS);
        case Kind::name:
            menu.name_edit = menu.name;
            return;
        case Kind::back:
            return page_leave(menu);
        case Kind::look:
            return look_panel_open(app);
        case Kind::display_mode:
            out.toggle_fullscreen = true;
            return;
        case Kind::defaults:
            return page_defaults(menu, app.look);
        case Kind::yes:
            return confirm_accept(app, out);
        case Kind::no:
            return confirm_refuse(menu);
        case Kind::settings:
        case Kind::controls:
        case Kind::sound:
        case Kind::mouse:
        case Kind::video:
        case Kind::gameplay:  // pages, opened above
        case Kind::setting:   // changed to the left and right
            return;
    }
}

}  // namespace

void menu_open(App& app) {
    page_open(app.menu, MenuPage::main);
    app.menu.open = true;
    // With no earlier position to compare, a mouse that happens to rest on a row does not choose
    // it.
    app.menu.hover.reset();
    keys_spend(app);
}

void menu_step(App& app, const FrameInput& input, FrameOutput& out) {
    MenuState& menu = app.menu;
    if (menu.name_edit) return name_entry_step(app, input, out);

    const auto items = menu_build_items(menu);
    const MenuPointer pointed = pointer_read(app, input);
    selection_move(app, input, pointed, items.size());
    const MenuItem item = items[menu.selection];
    const Wish wish = wish_read(app, input, pointed);
    // Checked before the item itself, so Escape works on a disabled row too.
    if (is_pressed(app, input, Key::escape)) return page_leave(menu);
    if (!menu_item_label(menu, item).enabled) return;
    if (item.kind == Kind::setting) return setting_change(app.look, item.value, wish);
    if (!wish.enter) return;
    const MenuPage page = menu.page;
    item_enter(app, item, out);
    // The Enter or click that led here is still down. Spending it keeps it from acting on the new
    // page, or from firing once the menu has closed.
    if (menu.page != page || !menu.open) keys_spend(app);
}
