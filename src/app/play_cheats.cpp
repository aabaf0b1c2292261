/*
 * Listens to what is typed while playing and carries out the words it knows. Letters and digits
 * gather in app.cheat_ring, whose end is compared with the table and with the warp word after each
 * one. Lasting cheats live in game.cheat, and marks_copy must follow each change of no_harm or
 * door_pass, because the marine has copies of its own. Words work only for a player who is alone,
 * and the lasting cheats end as soon as that is no longer so.
 */
#include "app/play_cheats.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "base/text.h"
#include "base/trig.h"
#include "game/game_messages.h"
#include "game/sectors.h"
#include "levels/levels_texts.h"
#include "levels/world.h"

namespace {

// Must hold the longest entry, VORTEL with its two digits, which is 8.
constexpr size_t RING_LENGTH = 12;
constexpr float MESSAGE_TIME = 4.5f;
constexpr float BODY_RADIUS = 14;

void say(Game& game, std::string_view text) {
    game_set_hud_text(game, text, MESSAGE_TIME);
}

// The rules read the marine's own copies.
void marks_copy(Game& game) {
    Player* marine = local_marine(game);
    if (!marine) return;
    marine->no_harm = game.cheat.no_harm;
    marine->door_pass = game.cheat.door_pass;
}

void harm_switch(Game& game) {
    game.cheat.no_harm = !game.cheat.no_harm;
    marks_copy(game);
    if (!game.cheat.no_harm) return say(game, "KWOXB - GOD MODE OFF");
    Player* marine = local_marine(game);
    // Only ever raises: 40 becomes 100 and 150 stays. A dead marine is not brought back by it.
    if (marine && marine->alive) marine->health = std::max(marine->health, 100);
    say(game, "KWOXB - GOD MODE ON: NOTHING CAN HURT YOU - HEALTH 100");
}

// Returns the text instead of showing it, so that PRUZE can add its fuses and gates. Armour above
// 200 is kept.
std::string gear_fill(Game& game, std::string_view word) {
    if (Player* marine = local_marine(game)) {
        marine->gear.owned = ALL_WEAPONS;
        marine->gear.ammo = AMMO_CAP;
        marine->armour = std::max(marine->armour, 200);
    }
    return fmt::format("{} - ALL {} WEAPONS, FULL AMMO, {} ARMOUR", word, WEAPONS, 200);
}

// How many gates have opened by it.
size_t doors_unlock(Level& level) {
    // A set, since several doors may belong to one gate. Doors with the gates 1, 1 and 0 all open,
    // but count as one gate, as 0 stands for none.
    std::set<uint8_t> gates;
    for (Door& door : level.doors) {
        // Secret doors, doors of closets and those with wardens keep their lock.
        if (!door.locked || door.secret || door.closet != 0 || !door.wardens.empty()) continue;
        door.locked = false;
        if (door.gate != 0) gates.insert(door.gate);
    }
    return gates.size();
}

void gear_and_ways(Game& game) {
    std::string text = gear_fill(game, "PRUZE") + ", 3 FUSES";
    game.fuses = 3;
    for (Pickup& pickup : game.pickups) {
        // The fuses still lying about are marked as taken, because the marine now has all three.
        if (pickup.kind == PickupKind::fuse) pickup.taken = true;
    }
    const size_t gates = doors_unlock(game.level);
    if (gates > 0) text += fmt::format(", {} GATE{} UNSEALED", gates, gates == 1 ? "" : "S");
    say(game, text);
}

// Out of the door or wall in which the marine has come to stand.
void marine_free(const Level& level, Player& marine) {
    // The position is that of the eyes, while the test for room needs the floor under the feet.
    const float feet = marine.pos.y - EYE_HEIGHT;
    const auto fits = [&](Vec2 place) {
        return world_circle_fits(level, place, BODY_RADIUS, feet, false);
    };
    const Vec2 here = ground(marine.pos);
    if (fits(here)) return;
    // Rings from 6 to 120 units, the nearest first, with 16 directions 22.5 degrees apart. The
    // first place that fits is taken at the same height; if none does, the marine stays put.
    for (int ring = 1; ring <= 20; ++ring) {
        for (int k = 0; k < 16; ++k) {
            const Vec2 place = here + heading_direction(float(k) * PI / 8) * (6 * float(ring));
            if (!fits(place)) continue;
            marine.pos = at_height(place, marine.pos.y);
            return;
        }
    }
}

void doors_switch(Game& game) {
    game.cheat.door_pass = !game.cheat.door_pass;
    marks_copy(game);
    if (game.cheat.door_pass) {
        return say(game, "TANWEX - YOU WALK THROUGH CLOSED DOORS AND GATES");
    }
    // Only on switching off, since until then the marine may stand inside a door.
    if (Player* marine = local_marine(game)) marine_free(game.level, *marine);
    say(game, "TANWEX OFF - DOORS STOP YOU AGAIN");
}

void map_switch(Game& game) {
    constexpr auto TEXTS = std::to_array<std::string_view>({
        "QEMB OFF - THE MAP IS AS IT WAS",
        "QEMB - THE MAP SHOWS EVERY SECRET - TAB TO SEE IT",
        "QEMB - THE MAP SHOWS EVERY MACHINE TOO",
    });
    // Goes 0, 1, 2 and back to 0. The new value also picks its text, so the order of TEXTS
    // matters.
    game.cheat.map_reveal = uint8_t((game.cheat.map_reveal + 1) % TEXTS.size());
    say(game, TEXTS[game.cheat.map_reveal]);
}

void place_tell(Game& game) {
    constexpr size_t LONGEST = 78;
    const Player* marine = local_marine(game);
    if (!marine) return game_set_hud_text(game, "BELCRUZ - NOBODY HERE", 8);
    const float turn = remainder_of(marine->yaw * 180 / PI, 360.0f);
    const Cell cell = world_cell_at(ground(marine->pos));
    // The rounded angle is taken modulo 360 once more, because 359.7 would otherwise be shown as
    // 360.
    std::string text = fmt::format(
        "BELCRUZ - X {:.0f} Z {:.0f} FLOOR {:.0f} - CELL {}/{} - FACING {}", marine->pos.x,
        marine->pos.z, marine->pos.y - EYE_HEIGHT, cell.x, cell.z, int(std::round(turn)) % 360);
    const std::string place = sector_name_at(game, ground(marine->pos));
    // The 3 is for the dash and its spaces. With 60 letters so far, a name of 15 still fits and
    // one of 16 is left out whole.
    if (!place.empty() && text.size() + place.size() + 3 <= LONGEST) text += " - " + place;
    game_set_hud_text(game, text, 8);
}

// Any of a thousand million, by the clock.
uint64_t seed_draw() {
    const auto since_1970 = std::chrono::system_clock::now().time_since_epoch();
    const auto now = uint64_t(std::chrono::nanoseconds(since_1970).count());
    // The mixing makes seeds drawn shortly after each other differ widely. The remainder keeps
    // them below a thousand million.
    return splitmix_once(now ^ 0xE05EF70ACC75EF05) % 1'000'000'000;
}

// Others build a sector from its number alone, and would walk in another map than a random one.
void sector_warp(App& app, uint32_t sector) {
    Game& game = app.game;
    const bool is_campaign = sector < CYCLE_SECTORS;
    // A random level needs a game that is neither hosted nor in an online session. Otherwise the
    // number alone decides.
    const bool is_random = !is_campaign && !net_host(app.net) && !app.net.session;
    Level level = is_random ? level_generated(seed_draw(), sector - 10) : level_build(sector);
    // The generator was not told the sector's own number, so it is set here.
    level.index = sector;
    // A copy, taken before the level is moved into the game.
    const std::string name(sector_display_name(level));
    Player* marine = local_marine(game);
    if (is_campaign && marine && !marine->alive) {
        marine->alive = true;
        marine->health = 100;
    }
    sector_enter(game, std::move(level), true);
    game.cheat.used = true;
    // After entering, so that the marine's copies match game.cheat whatever the new sector did to
    // them.
    marks_copy(game);
    const std::string_view way = is_random ? "RANDOM SECTOR:" : "WARP TO";
    // The sector has at least two digits, 7 being shown as 07, and a long text is cut after 76
    // letters.
    say(game, fmt::format("VORTEL {:02} - {} {}", sector, way, name).substr(0, 76));
}

struct CheatWord {
    std::string_view word;
    void (*act)(Game& game);
};
// Matched against the end of the ring, so letters typed before a word do no harm. VORTEL is not in
// here because it needs its digits.
constexpr auto CHEAT_WORDS = std::to_array<CheatWord>({
    {"KWOXB",   harm_switch                                           },
    {"PRUZE",   gear_and_ways                                         },
    {"ZAPK",    [](Game& game) { say(game, gear_fill(game, "ZAPK")); }},
    {"TANWEX",  doors_switch                                          },
    {"QEMB",    map_switch                                            },
    {"BELCRUZ", place_tell                                            },
});

// The sector behind a VORTEL at the end of the ring.
std::optional<uint32_t> warp_asked(std::string_view ring) {
    constexpr std::string_view WORD = "VORTEL";
    if (ring.size() < WORD.size() + 2) return {};
    // Keeps the last eight: ABVORTEL07 becomes VORTEL07, and its digits give sector 7. With only
    // one digit typed so far the word is out of place and nothing is found.
    ring = ring.substr(ring.size() - WORD.size() - 2);
    const std::string_view digits = ring.substr(WORD.size());
    const bool are_digits =
        std::ranges::all_of(digits, [](char c) { return c >= '0' && c <= '9'; });
    if (!ring.starts_with(WORD) || !are_digits) return {};
    return text_number<uint32_t>(digits);
}

bool is_alone(const App& app) {
    // A guest does not count as alone, even while its game knows of fewer than two marines. A host
    // whom nobody has joined does.
    return app.game.players.size() < 2 && !net_is_guest(app.net);
}

// Another marine has come: the game is fair again.
void cheats_end(Game& game) {
    const Cheats& cheat = game.cheat;
    // With no lasting cheat on there is nothing to end. This also keeps the message from coming
    // again in each frame, as the reset below leaves all three off.
    if (!cheat.no_harm && !cheat.door_pass && cheat.map_reveal == 0) return;
    // The counter of the proving ground is carried over, so its row of machines does not begin
    // anew.
    game.cheat = {.arena_spawned = cheat.arena_spawned};
    marks_copy(game);
    say(game, "CHEATS OFF - ANOTHER MARINE IS IN YOUR GAME");
}

void letter_take(App& app, char letter) {
    // Other signs are skipped and do not break a word: PRU ZE works like PRUZE.
    const bool counts = (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9');
    if (!counts) return;
    std::string& ring = app.cheat_ring;
    ring += letter;
    if (ring.size() > RING_LENGTH) ring.erase(0, 1);

    const auto word = std::ranges::find_if(
        CHEAT_WORDS, [&](const CheatWord& row) { return ring.ends_with(row.word); });
    const auto sector = warp_asked(ring);
    // Both cannot match at once, since the words end in a letter and a warp in a digit.
    if (word == CHEAT_WORDS.end() && !sector) return;
    // Emptied even when the cheat is then refused, so the next one has to be typed in full.
    ring.clear();
    if (!is_alone(app)) return say(app.game, "CHEATS WORK ONLY IN SINGLE PLAYER");
    if (sector) return sector_warp(app, *sector);
    word->act(app.game);
}

}  // namespace

void cheats_step(App& app, std::string_view typed) {
    // Before the letters, so cheats end when another marine comes, even if nothing is typed.
    if (!is_alone(app)) cheats_end(app.game);
    // Capitals and small letters count the same. Taking them one by one lets two words typed
    // within one frame both work.
    for (const char letter : typed) letter_take(app, letter_upper(letter));
}
