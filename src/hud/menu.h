#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "gfx/view.h"
#include "hud/style_panel.h"

// The menu as a model, and the texts in which the player's progress and map zoom are kept.

enum class MenuPage : uint8_t {
    main,
    sectors,
    controls,
    settings,
    sound,
    mouse,
    video,
    gameplay,
    confirm,
};

enum class MenuItemKind : uint8_t {
    resume,
    new_game,
    continue_,
    play_online,
    name,
    settings,
    controls,
    quit,
    sector,  // value: a progress value
    back,
    sound,
    look,
    mouse,
    yes,
    no,
    video,
    gameplay,
    setting,  // value: a LookIndex
    display_mode,
    defaults,
};

struct MenuItem {
    MenuItemKind kind = MenuItemKind::resume;
    uint32_t value = 0;

    bool operator==(const MenuItem&) const = default;
};

struct MenuState {
    MenuPage page = MenuPage::main;
    size_t selection = 0;
    bool open = false;
    bool in_game = false;   // a run started from the menu goes on
    bool has_lobby = true;  // or nobody can be met
    bool has_card = true;   // or the picture is the plain one
    bool fullscreen = false;
    uint32_t progress = 0;  // the furthest sector reached
    std::string name{};
    std::optional<std::string> name_edit{};  // the name as far as it is typed
    std::optional<MenuItem> confirm{};       // waits for YES
    MenuPage confirm_return_page = MenuPage::main;
    size_t confirm_return_selection = 0;
    std::optional<Vec2> hover{};  // where the mouse was last
    LookValues look_values{};     // the settings in force
};

// The items of the open page, from top to bottom.
std::vector<MenuItem> menu_build_items(const MenuState& menu);

struct MenuLabel {
    std::string text{};
    bool enabled = true;
};
MenuLabel menu_item_label(const MenuState& menu, const MenuItem& item);

// The page that such an item does no more than open, from its first item on.
std::optional<MenuPage> menu_item_page(MenuItemKind kind);

// The open page as it is drawn. `demo`: a bot plays behind it.
MenuView menu_view(const MenuState& menu, bool demo);

// Progress is one number: the sector within its cycle of eleven, and 11 for each cycle before it.
// 0 is the start of the game.
constexpr uint32_t CYCLE_SECTORS = 11;
constexpr uint32_t HIGHEST_PROGRESS = 998 * CYCLE_SECTORS + 10;  // the last sector of cycle 999

std::string progress_text_write(uint32_t progress);
uint32_t progress_text_parse(std::string_view text);

struct MapZoom {
    uint8_t radar = 0;  // 0..4
    uint8_t map = 0;    // 0..3

    bool operator==(const MapZoom&) const = default;
};
std::string zoom_text_write(MapZoom zoom);
MapZoom zoom_text_parse(std::string_view text);
