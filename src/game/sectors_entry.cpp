/*
 * Puts a game into a level, whether new, next or repeated. The order in sector_enter matters: the
 * old level is compared with the new one before it is replaced, marines are made while the old
 * ones and the crew's entry state still exist, and only then is the game rebuilt from the few
 * fields that outlast a sector. Things, cover and titans are put into that cleared game.
 */
#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <utility>

#include "base/trig.h"
#include "enemies/squad.h"
#include "enemies/titan_fight.h"
#include "enemies/titans.h"
#include "game/downed.h"
#include "game/game_messages.h"
#include "game/sectors.h"
#include "game/settings.h"
#include "game/wardens.h"
#include "game/weapons.h"
#include "levels/levels_texts.h"
#include "levels/world.h"

namespace {

bool is_same_map(const Level& a, const Level& b) {
    return a.index == b.index && a.seed == b.seed && a.width == b.width && a.height == b.height;
}

// Counted over all games of the process.
SectorVisit visit_next(const Game& game, const Level& level) {
    // Atomic, so that games which enter sectors at the same time get different numbers.
    static std::atomic<uint64_t> last_entry = 0;
    const uint64_t entry = ++last_entry;
    // If entry 7 is restarted as entry 8, the map stays 7; on another map it would be 8 as well.
    return {.entry = entry, .map = is_same_map(game.level, level) ? game.visit.map : entry};
}

// What only a restart leaves: what marines know of the map, and the place in it that they have won.
void map_forget(Game& game) {
    game.fog = {};
    game.hud.hints = {};
    game.crew.respawn_point.reset();
}

std::vector<uint8_t> marine_ids(const Game& game) {
    std::vector<uint8_t> ids;
    for (const Player& marine : game.players) ids.push_back(marine.id);
    // A game without marines yet begins with the local one.
    if (ids.empty()) ids.push_back(game.local_id);
    return ids;
}

// What a marine carries from one sector to the next.
void marine_keep(Player& marine, const Player& old) {
    marine.alive = old.alive;
    marine.health = health_taken_along(old);
    marine.armour = old.armour;
    marine.gear.ammo = old.gear.ammo;
    // Held to the last slot, and the weapon in hand is then counted as owned below, so that no
    // marine holds one that it does not own.
    marine.gear.weapon = marine.gear.weapon_wanted = std::min(old.gear.weapon_wanted, WEAPONS - 1);
    marine.gear.owned = old.gear.owned | weapon_bit(marine.gear.weapon);
}

// The weapons of the run so far, each with its first rounds.
void marine_equip(Player& marine, WeaponSet owned) {
    for (size_t slot = NAILGUN; slot < WEAPONS; ++slot)
        if (owned & weapon_bit(slot)) weapon_load(marine, slot);
}

void marines_place(Game& game, bool keep_marines) {
    const auto ids = marine_ids(game);
    // The list is emptied and filled again in the order of the ids; the old marines are needed
    // until the loop is done.
    const std::vector<Player> old = std::exchange(game.players, {});
    for (const uint8_t id : ids) {
        Player marine = player_reset_spawn(game, id);
        const auto before = std::ranges::find(old, id, &Player::id);
        const auto loadout = std::ranges::find(game.crew.loadout, id, &MarineLoadout::id);
        if (before != old.end()) marine.input.seq = before->input.seq;  // its player counts on
        // Three cases: a marine who moves on keeps its things, one who restarts is armed from the
        // loadout, and one with neither has just what the spawn gives.
        if (keep_marines && before != old.end())
            marine_keep(marine, *before);
        else if (loadout != game.crew.loadout.end())
            marine_equip(marine, loadout->owned);
        game.players.push_back(marine);
    }

    // Written anew from what marines own at this moment, which is what a restart goes back to.
    game.crew.loadout.clear();
    for (const Player& marine : game.players)
        game.crew.loadout.push_back({marine.id, marine.gear.owned});
    const auto local = std::ranges::find(game.players, game.local_id, &Player::id);
    // If the local player has no marine, the index falls back to 0.
    game.local_index = local == game.players.end() ? 0 : size_t(local - game.players.begin());

    // crew_keep drops the entry state, so marines have to be held here, before sector_clear.
    if (!game.crew.entry_wait) return;
    for (Player& marine : game.players)
        if (marine.alive) marine_hold(marine, game.crew.entry_state);
}

// Moves parts out of the old display, which is of no use afterwards. Hints live on, but when they
// were last shown and which titan hints were given starts over.
HudState hud_keep(HudState& hud) {
    hud.hints.last_shown.clear();
    hud.hints.titan_hint_mask = 0;
    return {.message_log = std::move(hud.message_log),
            .message_ages = std::move(hud.message_ages),
            .message_seq = hud.message_seq,
            .banner = std::move(hud.banner),
            .announced_cycle = hud.announced_cycle,
            .hints = std::move(hud.hints),
            .shake = hud.shake,
            .flash = hud.flash};
}

// Only the rigs are kept, so the list of titans is empty until titans_place fills it.
TitanFight titan_keep(TitanFight& titan) {
    return {.rigs = std::move(titan.rigs)};
}

Crew crew_keep(Crew& crew) {
    return {.loadout = std::move(crew.loadout),
            .roster = std::move(crew.roster),
            .entry_wait = crew.entry_wait};
}

// The counters of the sector are dropped. The number of changes goes up by one and wraps from
// 65535 to 0.
Stats stats_keep(Stats& stats) {
    return {.run = std::move(stats.run),
            .last_sector = std::move(stats.last_sector),
            .changes = uint16_t(stats.changes + 1)};
}

// A sector begins with a new game: of the old one is left what is named here, and nothing else.
void sector_clear(Game& game) {
    // The new game is complete before it is assigned, so parts may be moved out of the very game
    // that they return to. A field that has to outlast a sector must be named here, or it falls
    // back to its default.
    game = Game{
        .level = std::move(game.level),
        .models = game.models,
        .rigs = game.rigs,
        .stars = std::move(game.stars),
        .players = std::move(game.players),
        .local_index = game.local_index,
        .local_id = game.local_id,
        .event_counter = game.event_counter,
        .own_sound_notes = std::move(game.own_sound_notes),
        .thuds = std::move(game.thuds),
        .pace = game.pace,
        .cycle = game.cycle,
        .visit = game.visit,
        .sector_entry = game.sector_entry,
        .ready_up = {.enabled = game.ready_up.enabled},
        .shoulder_weapons_on = game.shoulder_weapons_on,
        .run = std::move(game.run),
        .stats = stats_keep(game.stats),
        .rng = game.rng,
        .fog = std::move(game.fog),
        .is_predicted = game.is_predicted,
        .predict = std::move(game.predict),
        .crew = crew_keep(game.crew),
        .titan = titan_keep(game.titan),
        .hud = hud_keep(game.hud),
        .cheat = game.cheat,
    };
    // Marines who were dead stay so when they are kept, so a sector can begin with all of them
    // down. A game without marines counts as running.
    const bool anybody = std::ranges::any_of(game.players, &Player::alive);
    game.end_state = game.players.empty() || anybody ? EndState::running : EndState::all_down;
}

struct EntryMessage {
    std::string text{};
    float seconds = 5;
};

// The level's own brief goes first, then halls with wardens, then pylons, and last the plain order
// to destroy the giant.
EntryMessage entry_message(const Game& game) {
    const Level& level = game.level;
    if (!level.brief.empty()) return {level.brief, level.index == 0 ? 5.0f : 6.0f};
    const std::string_view name = sector_display_name(level);
    if (const size_t halls = warden_halls(level))
        return {fmt::format("{}: {} HALLS - EACH HELD BY ITS WARDEN - BREAK THEM ALL", name, halls),
                5.5f};
    const std::string_view giant = sector_giant_display_name(game);
    if (level.pylons.empty()) return {fmt::format("{}: DESTROY {} - PORTAL OPENS", name, giant)};
    return {fmt::format("{}: DESTROY {} PYLONS TO WAKE {}", name, level.pylons.size(), giant),
            5.5f};
}

Titan titan_new(const Game& game, const TitanSpot& spot, size_t number) {
    Titan titan;
    titan.route = spot.route;
    titan.pos = at_height(spot.pos, level_floor_at(game.level, spot.pos));
    titan.yaw = spot.yaw;
    titan.health = titan.max_health = titan_full_health(game, spot.kind);
    titan.step_point = titan.ring_origin = at_height(spot.pos, 0);
    titan.aim = {cosine(spot.yaw), 0, sine(spot.yaw)};
    // The first attack comes early: with a base of 5 the wait is 3.
    titan.attack_cooldown = 0.6f * TITAN_STATS[size_t(spot.kind)].attack_cooldown_base;
    titan.ring_yaw = spot.yaw;
    titan.boss = spot.boss;
    titan.kind = spot.kind;
    // Counts from 1: the titan at place 0 of the list gets 1.
    titan.id = uint8_t(number + 1);
    return titan;
}

void titans_place(Game& game) {
    if (!GAME_SWITCHES.titans) return;
    for (const TitanSpot& spot : game.level.titans)
        game.titan.list.push_back(titan_new(game, spot, game.titan.list.size()));
    // At least 1, even if nobody is there.
    game.titan.players_seen = std::max<size_t>(game.players.size(), 1);
    titan_rigs_ensure(game);
    titan_rigs_pose(game);
}

}  // namespace

void sector_enter(Game& game, Level level, bool keep_marines) {
    // visit_next runs before the exchange and still sees the old visit and the old level, so this
    // has to stay above the move of the level.
    const SectorVisit last = std::exchange(game.visit, visit_next(game, level));
    if (game.visit.map != last.map) map_forget(game);
    ++game.sector_entry;
    game.level = std::move(level);
    marines_place(game, keep_marines);
    // Everything put into the game before this line is lost unless sector_clear names it.
    sector_clear(game);
    const auto [message, seconds] = entry_message(game);
    game_post_hud_message(game, EVERYBODY, message, seconds);

    sector_place_things(game);
    machines_look_out(game);
    // Counts what the level itself has laid, before anything else is added.
    game.level_pickup_count = game.pickups.size();
    sector_map_cover(game);
    machines_give_ids(game);
    game.machines_spawned = int(game.machines.size());
    titans_place(game);
}
