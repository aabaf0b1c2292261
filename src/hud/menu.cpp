/*
 * Turns a MenuState into what the menu shows: the items of the open page, a label for each with
 * whether it is enabled, and the title and help around them. menu_build_items picks the items,
 * menu_item_label words them from the state, and menu_view joins both with the fixed texts of the
 * page. Nothing here changes the state, and the selection is an index into the list that
 * menu_build_items returns, so it has a meaning only together with a list built from the same
 * state. The write and parse pairs at the end turn progress and map zoom into short texts and
 * back, with zero for what cannot be read.
 */
#include "hud/menu.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/fatal.h"
#include "base/few.h"
#include "base/numbers.h"
#include "base/text.h"
#include "game/records.h"
#include "levels/levels_texts.h"

namespace {

using Kind = MenuItemKind;
using Page = MenuPage;

// Items that always read the same, and the page that they open.
struct PlainItem {
    Kind kind;
    std::string_view name;
    // Empty where the item does something other than open a fixed page; menu_item_page hands that
    // on as none.
    std::optional<MenuPage> page;
};
constexpr auto PLAIN_ITEMS = std::to_array<PlainItem>({
    {Kind::resume,   "RESUME",           {}            },
    {Kind::new_game, "NEW GAME",         {}            },
    {Kind::settings, "SETTINGS",         Page::settings},
    {Kind::controls, "CONTROLS",         Page::controls},
    {Kind::quit,     "QUIT",             {}            },
    {Kind::back,     "BACK",             {}            },
    {Kind::sound,    "SOUND",            Page::sound   },
    {Kind::mouse,    "MOUSE",            Page::mouse   },
    {Kind::yes,      "YES",              {}            },
    {Kind::no,       "NO",               {}            },
    {Kind::video,    "VIDEO",            Page::video   },
    {Kind::gameplay, "GAMEPLAY",         Page::gameplay},
    {Kind::defaults, "RESTORE DEFAULTS", {}            },
});

// Null for the others.
const PlainItem* plain_item(Kind kind) {
    const auto found = std::ranges::find(PLAIN_ITEMS, kind, &PlainItem::kind);
    // Points into the constant table, so it stays valid for as long as the program runs.
    return found == PLAIN_ITEMS.end() ? nullptr : &*found;
}

// The settings of the menu and how they read: one with words shows one of them, a switch ON or OFF.
// Each page has its own in this order.
struct SettingLabel {
    MenuPage page;
    LookIndex setting;
    std::string_view name;
    // Without a card, setting_label still shows such a setting, but disabled.
    bool needs_card;  // the plain picture takes no notice of it
    // The rounded value is the index of the word, so their order matters: for QUALITY, 0 reads
    // AUTO and 2 reads LOW. CROSSHAIR fills all four places.
    Few<std::string_view, 4> words;
};
// setting_label searches by setting alone and takes the first match, so a setting has its place
// here once, on one page.
constexpr auto SETTING_LABELS = std::to_array<SettingLabel>({
    {Page::sound,    LOOK_MUSIC,             "MUSIC",             false, {}                              },
    {Page::sound,    LOOK_EFFECTS,           "EFFECTS",           false, {}                              },
    {Page::sound,    LOOK_VOICE_VOLUME,      "VOICE CHAT",        false, {}                              },
    {Page::video,    LOOK_QUALITY,           "QUALITY",           true,  {"AUTO", "HIGH", "LOW"}         },
    {Page::mouse,    LOOK_MOUSE_SENSITIVITY, "MOUSE SENSITIVITY", false, {}                              },
    {Page::mouse,    LOOK_MOUSE_INVERT,      "INVERT MOUSE",      false, {}                              },
    {Page::video,    LOOK_FOV,               "FIELD OF VIEW",     false, {}                              },
    {Page::video,    LOOK_BRIGHTNESS,        "BRIGHTNESS",        true,  {}                              },
    {Page::video,    LOOK_SHOW_FPS,          "SHOW FPS",          false, {}                              },
    {Page::gameplay, LOOK_CROSSHAIR,         "CROSSHAIR",         false, {"OFF", "CROSS", "LARGE", "DOT"}},
    {Page::gameplay, LOOK_VIEW_BOB,          "VIEW BOB",          false, {}                              },
    {Page::gameplay, LOOK_SHAKE,             "SCREEN SHAKE",      false, {}                              },
});

// The page code looks for the last minus with two blanks behind it and for a plus at the very end,
// to tell a click for less from one for more. Changing these marks here means changing
// value_middle too. A switch has neither, so its sides meet at the middle of the label.
std::string setting_text(const SettingLabel& label, float value) {
    const LookSetting& setting = LOOK_SETTINGS[label.setting];
    if (setting.kind == LookKind::toggle)
        return fmt::format("{}   {}", label.name, value > 0.5f ? "ON" : "OFF");
    const int whole = round_to<int>(value);
    if (label.words.empty()) return fmt::format("{}   -  {}{}  +", label.name, whole, setting.unit);
    const int last = int(label.words.size()) - 1;
    // A value out of range shows the nearest word instead of reading past the list: with the three
    // words of QUALITY, last is 2, so a 5 reads LOW and a -1 reads AUTO.
    return fmt::format("{}   -  {}  +", label.name, label.words[size_t(clamp(whole, 0, last))]);
}

MenuLabel setting_label(const MenuState& menu, uint32_t setting) {
    const auto label = std::ranges::find(SETTING_LABELS, setting, &SettingLabel::setting);
    // A setting reaches this point through an item's value, and setting_items takes those from the
    // same table; only an item made elsewhere can miss.
    if (label == SETTING_LABELS.end()) fatal("a setting in the menu has no label");
    return {setting_text(*label, menu.look_values[setting]), menu.has_card || !label->needs_card};
}

// The cycle is named from the second one on and counted from 1: progress 14 is 1 * 11 + 3, which
// gives SECTOR 3 and CYCLE 2, while progress 3 gives SECTOR 3 alone.
std::string sector_text(uint32_t progress) {
    const uint32_t sector = progress % CYCLE_SECTORS;
    const std::string text = fmt::format("SECTOR {}  {}", sector, sector_display_name(sector));
    if (progress < CYCLE_SECTORS) return text;
    return fmt::format("{}  CYCLE {}", text, progress / CYCLE_SECTORS + 1);
}

// Each sector in the latest cycle in which it was reached. In a cycle that has only begun, the
// sectors ahead are those of the cycle before.
std::vector<MenuItem> sector_items(uint32_t progress) {
    // Counted from 0, unlike the cycle that the player reads.
    const uint32_t cycle = std::min(progress / CYCLE_SECTORS, 999u);
    const uint32_t reached = progress % CYCLE_SECTORS;
    std::vector<MenuItem> items;
    for (uint32_t sector = 0; sector < CYCLE_SECTORS; ++sector) {
        if (sector <= reached) {
            // With progress 14, cycle is 1 and reached is 3: sectors 0 to 3 become 11 to 14, and
            // sectors 4 to 10 keep the values 4 to 10 from the cycle before.
            items.push_back({Kind::sector, cycle * CYCLE_SECTORS + sector});
        } else if (cycle > 0) {
            // In the first cycle there is none before it, so sectors ahead are left out and the
            // list is shorter. The check also keeps cycle - 1 from wrapping around.
            items.push_back({Kind::sector, (cycle - 1) * CYCLE_SECTORS + sector});
        }
    }
    items.push_back({Kind::back});
    return items;
}

// RESUME comes first during a run and moves all others down by one, so an index kept from before
// the run names another item. CONTINUE and PLAY ONLINE are listed even when they are disabled,
// which keeps the rows steady.
std::vector<MenuItem> main_items(const MenuState& menu) {
    std::vector<MenuItem> items;
    if (menu.in_game) items.push_back({Kind::resume});
    for (const Kind kind : {Kind::new_game, Kind::continue_, Kind::play_online, Kind::name,
                            Kind::settings, Kind::controls, Kind::quit}) {
        items.push_back({kind});
    }
    return items;
}

std::vector<MenuItem> setting_items(MenuPage page) {
    std::vector<MenuItem> items;
    // Not a LookIndex setting: its label comes from menu.fullscreen, so it has no row in
    // SETTING_LABELS.
    if (page == Page::video) items.push_back({Kind::display_mode});
    for (const SettingLabel& label : SETTING_LABELS)
        if (label.page == page) items.push_back({Kind::setting, uint32_t(label.setting)});
    items.push_back({Kind::defaults});
    items.push_back({Kind::back});
    return items;
}

// menu_view finds a page's entry by the number of the page, so the entries must stand in the order
// of MenuPage.
struct PageText {
    MenuPage page;
    std::string_view title;
    // CONTROLS uses all eight places.
    Few<std::string_view, 8> help;
};
// clang-format off
constexpr auto PAGE_TEXTS = std::to_array<PageText>({
    {Page::main, "", {}},
    {Page::sectors, "CONTINUE FROM", {"THE WEAPONS OF EARLIER SECTORS LIE IN NICHES ALONG THE WAY"}},
    {Page::controls, "CONTROLS", {
        "W A S D  MOVE     MOUSE  AIM     LEFT BUTTON  FIRE",
        "SPACE  JUMP     1 - 8  WEAPONS     WHEEL / Q  NEXT WEAPON",
        "RIGHT BUTTON / F  SHOULDER WEAPON (FROM THE SECOND CYCLE)",
        "HOLD V  TALK TO THE SQUAD (ONLINE)",
        "TAB  MAP     F2  LOOK AND SOUND     F11 / ALT+ENTER  FULLSCREEN",
        "ESC  MENU",
        "LIFTS AND VAULTS WORK WHEN YOU WALK UP",
        "A WALL THAT LOOKS OFF MAY GIVE WAY TO A SHOT"}},
    {Page::settings, "SETTINGS", {}},
    {Page::sound, "SOUND", {"LEFT / RIGHT OR CLICK A SIDE  CHANGE", "THE SAME AS IN THE F2 PANEL"}},
    {Page::mouse, "MOUSE", {"LEFT / RIGHT OR CLICK A SIDE  CHANGE", "ENTER  INVERT ON / OFF"}},
    {Page::video, "VIDEO", {
        "LEFT / RIGHT OR CLICK A SIDE  CHANGE",
        "QUALITY AUTO GOES LIGHT WHEN THE CARD FALLS BEHIND"}},
    {Page::gameplay, "GAMEPLAY", {"LEFT / RIGHT OR CLICK A SIDE  CHANGE"}},
    {Page::confirm, "ARE YOU SURE?", {"THIS ENDS YOUR PROGRESS IN THE CURRENT SECTOR"}},
});
// clang-format on
static_assert(table_is_complete(PAGE_TEXTS, &PageText::page));
static_assert(WEAPONS == 8, "CONTROLS and the README name the keys of the weapons");

// The numbers of a text that stand alone between blanks; other words are passed over.
std::vector<uint32_t> numbers_in(std::string_view text) {
    std::vector<uint32_t> numbers;
    for (const std::string_view word : text_words(text)) {
        if (const auto number = text_number<uint32_t>(word)) numbers.push_back(*number);
    }
    return numbers;
}

}  // namespace

std::vector<MenuItem> menu_build_items(const MenuState& menu) {
    switch (menu.page) {
        case Page::main:
            return main_items(menu);
        case Page::sectors:
            return sector_items(menu.progress);
        case Page::controls:
            return {{Kind::back}};
        case Page::settings:
            return {{Kind::sound},    {Kind::mouse}, {Kind::video},
                    {Kind::gameplay}, {Kind::look},  {Kind::back}};
        case Page::sound:
        case Page::mouse:
        case Page::video:
        case Page::gameplay:
            return setting_items(menu.page);
        case Page::confirm:
            // NO stands first, so a selection of 0 rests on it.
            return {{Kind::no}, {Kind::yes}};
    }
    // Reached only with a number that is no page of the enum.
    return {};
}

// Labels that depend on the state are made in the switch, the rest come from PLAIN_ITEMS. A new
// kind needs a place in one of the two, or the first page that shows it ends in fatal.
MenuLabel menu_item_label(const MenuState& menu, const MenuItem& item) {
    switch (item.kind) {
        case Kind::continue_:
            return {"CONTINUE", menu.progress != 0};
        case Kind::play_online:
            return {"PLAY ONLINE", menu.has_lobby};
        case Kind::name:
            // While the name is typed, the unfinished text is shown with an underscore as its
            // cursor; menu.name stays as it was.
            return {menu.name_edit ? fmt::format("NAME  {}_", *menu.name_edit)
                                   : fmt::format("NAME  {}", menu.name)};
        case Kind::sector:
            return {sector_text(item.value)};
        case Kind::setting:
            return setting_label(menu, item.value);
        case Kind::look:
            return {"LOOK AND MORE  F2", menu.has_card};
        case Kind::display_mode:
            return {fmt::format("DISPLAY MODE   {}", menu.fullscreen ? "FULLSCREEN" : "WINDOW")};
        default:
            break;
    }
    const PlainItem* plain = plain_item(item.kind);
    if (!plain) fatal("a menu item has no name");
    return {std::string(plain->name)};
}

// None also for kinds that are not in the table, such as CONTINUE and the look panel.
std::optional<MenuPage> menu_item_page(MenuItemKind kind) {
    const PlainItem* item = plain_item(kind);
    return item ? item->page : std::nullopt;
}

MenuView menu_view(const MenuState& menu, bool demo) {
    const auto& page = PAGE_TEXTS[size_t(menu.page)];
    MenuView view{.title = std::string(page.title), .selected = menu.selection, .demo = demo};
    view.help.assign(page.help.begin(), page.help.end());
    for (const MenuItem& item : menu_build_items(menu)) {
        const MenuLabel label = menu_item_label(menu, item);
        view.items.push_back({label.text, label.enabled});
    }
    // Typing a name comes before the hint about the lobby, and both replace the page's own help
    // instead of adding to it.
    if (menu.name_edit) {
        view.help = {"TYPE THE NAME OTHERS SEE ONLINE",
                     "ENTER - KEEP IT     ESC - LEAVE IT AS IT WAS"};
    } else if (!menu.has_lobby &&
               menu_build_items(menu)[menu.selection].kind == Kind::play_online) {
        // Shown only while the disabled PLAY ONLINE is selected, to tell why. The lookup needs a
        // selection within the items of the page.
        view.help = {"NO LOBBY IS NAMED TO MEET OTHERS IN", "START THE GAME WITH  --LOBBY ADDRESS"};
    }
    const bool quits = menu.confirm && menu.confirm->kind == Kind::quit;
    if (menu.page == Page::confirm && quits) {
        view.title = "QUIT THE GAME?";
        // During a run the page's warning about lost progress stays; outside one there is nothing
        // to lose.
        if (!menu.in_game) view.help = {"THE FURTHEST SECTOR STAYS SAVED"};
    }
    return view;
}

// The cycle counted from 1, then the sector: 14 becomes "2 3".
std::string progress_text_write(uint32_t progress) {
    return fmt::format("{} {}", progress / CYCLE_SECTORS + 1, progress % CYCLE_SECTORS);
}

uint32_t progress_text_parse(std::string_view text) {
    const auto numbers = numbers_in(text);
    if (numbers.size() == 2) {
        // A cycle of 0 counts as the first; without max, 0 - 1 would wrap to a huge number. "2 3"
        // gives 1 * 11 + 3 = 14.
        const uint32_t cycle = std::max(numbers[0], 1u) - 1;
        return std::min(cycle, 999u) * CYCLE_SECTORS + std::min(numbers[1], 10u);
    }
    // The first players had cycles of six sectors, kept as one number.
    if (numbers.size() == 1) return std::min(numbers[0] / 6, 999u) * CYCLE_SECTORS + numbers[0] % 6;
    // No number, or more than two, means the start of the game.
    return 0;
}

// The radar comes first, as zoom_text_parse tells the two apart by place alone. fmt prints a
// uint8_t as a number, not as a letter.
std::string zoom_text_write(MapZoom zoom) {
    return fmt::format("{} {}", zoom.radar, zoom.map);
}

MapZoom zoom_text_parse(std::string_view text) {
    const auto words = text_words(text);
    // Each place is judged for itself, and one that is absent, no number or above its last step
    // becomes 0: "5 2" gives radar 0 and map 2. Unlike numbers_in, a bad word keeps its place, so
    // the map's step never slides into the radar's.
    const auto step = [&](size_t place, uint8_t last) {
        const auto number =
            place < words.size() ? text_number<uint8_t>(words[place]) : std::nullopt;
        return number && *number <= last ? *number : uint8_t(0);
    };
    return {step(0, 4), step(1, 3)};
}
