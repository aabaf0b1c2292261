/*
 * Brings lines of text to the screen and, unless the game is predicted, into a short log for other
 * marines. A posted line goes through game_set_hud_text, which may lay the old one aside;
 * messages_step counts the time down and then brings up what waits. The log and its ages are two
 * lists with the same positions, so whatever adds to or erases from one must do it to the other.
 * The remaining functions find the words for marines, places, gates and bosses.
 */
#include "game/game_messages.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <utility>

#include "base/lists.h"
#include "base/text.h"
#include "enemies/enemies.h"
#include "enemies/titans.h"
#include "game/task.h"
#include "game/wardens.h"
#include "levels/levels_texts.h"
#include "levels/world.h"

namespace {

constexpr size_t LOG_TEXT_LENGTH = 96;  // characters
constexpr float LOG_TIME = 1.5f;        // seconds

// Halls of the first sector.
struct HallName {
    CellRect cells;
    std::string_view name;
};
// As good as no limit: HYDROPONICS reaches over all columns of its rows.
constexpr int ANY = 1 << 20;
constexpr auto HUB_HALLS = std::to_array<HallName>({
    {{-ANY, 1, ANY, 9}, "HYDROPONICS"},
    {{1, 10, 12, 24},   "DOCK"       },
    {{13, 10, 21, 23},  "SPINE"      },
    {{22, 10, 33, 23},  "ATRIUM"     },
    {{34, 10, 46, 23},  "ENGINE HALL"},
    {{1, 25, 21, 34},   "HAB BLOCK"  },
    {{22, 25, 46, 34},  "NEST"       },
});

// The titan that holds the door, while one is alive.
const Titan* door_titan(const Game& game, const Door& door) {
    for (const uint8_t warden : door.wardens) {
        // For a warden below FIRST_TITAN_WARDEN the unsigned difference wraps round to a huge
        // number, which the check of the size then turns away.
        const size_t titan = size_t(warden) - FIRST_TITAN_WARDEN;
        if (titan < game.titan.list.size() && game.titan.list[titan].alive)
            return &game.titan.list[titan];
    }
    return nullptr;
}

bool holds_a_shut_door(const Level& level, uint8_t machine_id) {
    return std::ranges::any_of(level.doors, [&](const Door& door) {
        return door.locked && list_has(door.wardens, machine_id);
    });
}

// The screen shows its arrival then, and no messages.
bool local_marine_arrives(const Game& game) {
    return game.local_index < game.players.size() &&
           game.players[game.local_index].state != IN_PLAY;
}

}  // namespace

void game_post_hud_message(Game& game, uint8_t marine_id, std::string_view text, float seconds) {
    if (marine_id == EVERYBODY || marine_id == game.local_id)
        game_set_hud_text(game, text, seconds);
    // A line for the local marine alone has been shown by now and needs no log. One for EVERYBODY
    // is both shown and logged.
    if (game.is_predicted || marine_id == game.local_id) return;

    HudState& hud = game.hud;
    hud.message_seq += 1;
    hud.message_log.push_back({
        .text = std::string(text_cut(text, LOG_TEXT_LENGTH)),
        .seconds = seconds,
        .sequence = hud.message_seq,
        .target = marine_id,
    });
    hud.message_ages.push_back(0);
    // The oldest line makes room, so the log never keeps more than MAX_MESSAGES.
    if (hud.message_log.size() <= MAX_MESSAGES) return;
    hud.message_log.erase(hud.message_log.begin());
    hud.message_ages.erase(hud.message_ages.begin());
}

void game_post_next_hud_message(Game& game, uint8_t marine_id, std::string_view text,
                                float seconds) {
    // There is one place to wait in: a second call replaces the line that was waiting.
    if (game.hud.seconds <= 0) return game_post_hud_message(game, marine_id, text, seconds);
    game.hud.next_message = {.text = std::string(text), .seconds = seconds, .target = marine_id};
}

// Lays the line on the screen aside if it is the task or if the new one is small. With 2.5 s left
// on a line, news of 1.2 s shows at once, and messages_step then brings the old line back for its
// 2.5 s.
void game_set_hud_text(Game& game, std::string_view text, float seconds) {
    constexpr float READING_TIME = 3;
    constexpr float SMALL_NEWS = 1.3f;  // of supplies, which lie where great things happen
    HudState& hud = game.hud;
    const std::string task = sector_task_text(game);
    // Only a task with more than a second left is worth bringing back; it then gets at least
    // READING_TIME.
    const bool hides_task = hud.seconds > 1 && hud.text == task && hud.text != text;
    const bool is_small = seconds <= SMALL_NEWS && hud.seconds > SMALL_NEWS && hud.text != text;
    if (is_small && hud.hidden) return;  // two lines wait to be read already
    if (hides_task)
        hud.hidden = HudLine{hud.text, std::max(hud.seconds, READING_TIME)};
    else if (is_small)
        hud.hidden = HudLine{hud.text, hud.seconds};
    else if (seconds > SMALL_NEWS && hud.hidden && hud.hidden->text != task)
        hud.hidden.reset();  // it may not be true any more
    hud.text = text;
    hud.seconds = seconds;
}

// Clears the waiting, the hidden and the logged copies; the line on the screen stays.
void game_take_back_message(Game& game, std::string_view text) {
    HudState& hud = game.hud;
    if (hud.next_message && hud.next_message->text == text) hud.next_message.reset();
    if (hud.hidden && hud.hidden->text == text) hud.hidden.reset();
    // From the back, because erasing moves the later entries, which have been looked at already.
    for (size_t i = hud.message_log.size(); i-- > 0;) {
        if (hud.message_log[i].text != text) continue;
        hud.message_log.erase(hud.message_log.begin() + long(i));
        hud.message_ages.erase(hud.message_ages.begin() + long(i));
    }
}

std::string marine_name(const Game& game, uint8_t marine_id) {
    const auto entry = std::ranges::find(game.crew.roster, marine_id, &RosterEntry::id);
    if (entry != game.crew.roster.end()) return entry->name;
    return fmt::format("MARINE {}", marine_id + 1);
}

void screen_flash(Game& game, const ScreenFlash& flash) {
    // A flash of equal strength does not replace the one that runs.
    if (game.hud.flash.strength < flash.strength) game.hud.flash = flash;
}

void messages_step(Game& game) {
    HudState& hud = game.hud;
    // The time of a line stands still while the marine arrives, or it would run out unseen.
    if (hud.seconds <= 0 || local_marine_arrives(game)) return;
    hud.seconds -= TICK;
    if (hud.seconds > 0) return;
    hud.text.clear();
    // What small news hid came before the next message; the task can wait for it.
    const bool task_waits = hud.hidden && hud.hidden->text == sector_task_text(game);
    // Hidden news goes first and the next message waits one more turn. If the task is what is
    // hidden, the next message goes first.
    if (hud.next_message && (!hud.hidden || task_waits)) {
        const MessageLogEntry next = *std::exchange(hud.next_message, std::nullopt);
        game_post_hud_message(game, next.target, next.text, next.seconds);
    } else if (const auto hidden = std::exchange(hud.hidden, std::nullopt)) {
        // The line is moved out of its slot before the call, since game_set_hud_text may clear
        // that slot while it still needs the text.
        game_set_hud_text(game, hidden->text, hidden->seconds);
    }
}

void message_log_step(Game& game) {
    HudState& hud = game.hud;
    for (float& age : hud.message_ages) age += TICK;
    // Lines are added at the end, so the front one is the oldest and the loop may stop at the
    // first that is young enough.
    while (!hud.message_ages.empty() && hud.message_ages.front() > LOG_TIME) {
        hud.message_log.erase(hud.message_log.begin());
        hud.message_ages.erase(hud.message_ages.begin());
    }
}

std::string sector_name_at(const Game& game, Vec2 at) {
    const Level& level = game.level;
    const Cell cell = world_cell_at(at);
    for (const Zone& zone : level.zones) {
        if (rect_has(zone, cell)) return zone.name;
    }
    // Zones come first, then the name of the level. The halls serve only for level 0 without a
    // name; a cell in none of them, such as column 13 in row 24, is "SHIP".
    if (!level.name.empty() || level.index != 0) return std::string(sector_display_name(level));
    for (const HallName& hall : HUB_HALLS) {
        if (rect_has(hall.cells, cell)) return std::string(hall.name);
    }
    return "SHIP";
}

std::string door_place_name(const Game& game, const Door& door) {
    const auto lies_beside = [&](const Zone& zone) {
        // One cell wider on each side, so that a door in the wall around a room touches it.
        const CellRect around{zone.x0 - 1, zone.z0 - 1, zone.x1 + 1, zone.z1 + 1};
        return std::ranges::any_of(door.cells, [&](Cell cell) { return rect_has(around, cell); });
    };
    const std::string name = sector_name_at(game, door_centre(door));
    // Another name than the sector's means that the centre of the door lies in a named place
    // already.
    if (name != sector_display_name(game.level)) return name;
    const auto room = std::ranges::find_if(game.level.zones, lies_beside);
    return room == game.level.zones.end() ? name : room->name;
}

std::string door_sealed_hint_text(const Game& game, size_t door) {
    if (door < game.level.doors.size()) {
        // Titans are asked first, as the hint for them also tells where to shoot. With neither
        // titan nor guard alive the gate is about to open.
        if (const Titan* titan = door_titan(game, game.level.doors[door]))
            return fmt::format("GATE SEALED - BRING DOWN THE {}: SHOOT ITS GLOWING CORE",
                               TITAN_STATS[size_t(titan->kind)].display);
    }
    const std::optional<size_t> guard = door_find_live_guard(game, door);
    if (!guard) return "GATE SEALED - IT OPENS IN A MOMENT";
    return fmt::format("GATE SEALED - DESTROY THE {} TO OPEN IT",
                       machine_display_name(game.machines[*guard]));
}

std::string_view sector_boss_kind_name(uint32_t sector) {
    using enum MachineKind;
    constexpr std::array<MachineKind, 3> IN_TURN{boss_overlord, boss_broodmother, boss_voidtyrant};
    // Sectors 4, 9 and 14 get the arsenal. The others go by the remainder of 3: sector 5 gives 2,
    // the voidtyrant.
    const MachineKind kind = sector % 5 == 4 ? arsenal : IN_TURN[sector % 3];
    return MACHINE_NAMES[size_t(kind)].display[0];
}

// Only reads the list of announced threats: the same ids come back on each call until they are
// entered there.
std::vector<uint8_t> guard_machines(const Game& game) {
    std::vector<uint8_t> ids;
    for (const Machine& machine : game.machines) {
        if (!machine.alive || machine.sealed || !machine.awake) continue;
        if (!is_boss_kind(machine.kind) && !holds_a_shut_door(game.level, machine.id)) continue;
        if (list_has(game.hud.hints.announced_threats, machine.id)) continue;
        ids.push_back(machine.id);
    }
    return ids;
}
