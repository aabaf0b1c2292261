/*
 * Turns the joins and leaves that the host hears into changes of the game's list of marines. Who
 * leaves is packed up with scores and weapons, put into net.departed and erased from the list. Who
 * joins is looked up there by name, then put back as it was, rebuilt for another sector, or made
 * new. Marines are found by seat number, not by position, so whatever adds or erases a player here
 * calls local_index_find afterwards.
 */
#include "net/net_marines.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "game/downed.h"
#include "game/weapons.h"
#include "net/net.h"
#include "net/net_snapshots.h"
#include "platform/system.h"

namespace {

auto marine_of_seat(Game& game, uint8_t seat) {
    return std::ranges::find(game.players, seat, &Player::id);
}

// When no marine has the local id the index falls back to 0, which may be somebody else's place
// or, in an empty list, nobody's. Readers have to compare the id as well.
void local_index_find(Game& game) {
    const auto own = marine_of_seat(game, game.local_id);
    game.local_index = own == game.players.end() ? 0 : size_t(own - game.players.begin());
}

void marine_leave(Net& net, Game& game, const SeatEvent& event) {
    console_line(fmt::format("marine {} left", event.seat));
    const auto marine = marine_of_seat(game, event.seat);
    // A guest who joined without room has no marine to keep, and the host's own marine stays in
    // the game.
    if (marine == game.players.end() || event.seat == game.local_id) return;
    host_reserve_seat(*net_host(net), event.name, event.seat);
    // Must come before the erase: `marine` points into game.players, and its scores are looked up
    // by its id.
    host_keep_departed_marine(net.departed, marine_remember(game, event.name, *marine));
    game.players.erase(marine);
    local_index_find(game);
}

// Of namesakes the one that had the seat, else the last that left.
std::optional<DepartedMarine> departed_take(std::vector<DepartedMarine>& departed,
                                            std::string_view name, uint8_t seat) {
    // Say ANN left seat 2 last and seat 1 before that. Joining on seat 1 gives her the older
    // marine of seat 1; joining on seat 3 matches no seat, and the search by name alone takes the
    // first entry, the newest, because the list is kept newest first.
    auto found = std::ranges::find_if(departed, [&](const DepartedMarine& marine) {
        return marine.name == name && marine.player.id == seat;
    });
    if (found == departed.end()) found = std::ranges::find(departed, name, &DepartedMarine::name);
    if (found == departed.end()) return {};
    const DepartedMarine taken = std::move(*found);
    departed.erase(found);
    return taken;
}

// The sector has not ended meanwhile: nothing is different.
Player marine_resume(Player marine, uint8_t seat) {
    marine.id = seat;
    // Movement and keys from before the leave must not act on until the guest's own input comes.
    marine.velocity = {};
    marine.input = {};
    return marine;
}

// In later cycles everybody else has found every weapon.
Player marine_new(const Game& game, uint8_t seat) {
    Player marine = player_reset_spawn(game, seat);
    if (game.cycle < 2) return marine;
    for (size_t slot = NAILGUN; slot < WEAPONS; ++slot) weapon_load(marine, slot);
    return marine;
}

// In another sector the marine begins at the start, with what it carried, and in another cycle with
// what everybody has there.
Player marine_follow(const Game& game, const DepartedMarine& departed, uint8_t seat) {
    // Health and armour go along only if the marine lived; a dead one keeps what the spawn gave.
    const Player& old = departed.player;
    const bool is_same_cycle = departed.cycle == game.cycle;
    Player marine = is_same_cycle ? player_reset_spawn(game, seat) : marine_new(game, seat);
    if (old.alive) {
        marine.health = health_taken_along(old);
        marine.armour = old.armour;
    }
    for (size_t pool = 0; pool < AMMO_POOLS; ++pool) {
        int& rounds = marine.gear.ammo[pool];
        // Say the spawn gives 50 rounds and the marine left with 5. Alive and in the same cycle it
        // gets 5, so leaving is no way to refill. Dead, or in another cycle, it gets the larger
        // number, 50.
        rounds = old.alive && is_same_cycle ? old.gear.ammo[pool]
                                            : std::max(rounds, old.gear.ammo[pool]);
    }
    // Wanted and held weapon are made equal so that no change of weapon is under way, and the
    // limit keeps the slot valid for weapon_bit. The next line adds that bit, so the weapon in
    // hand is an owned one.
    marine.gear.weapon = marine.gear.weapon_wanted = std::min(old.gear.weapon_wanted, WEAPONS - 1);
    marine.gear.owned |= old.gear.owned | weapon_bit(marine.gear.weapon);
    return marine;
}

// When the sector is played once more, the marine has what it came with, not what the seat's last
// marine had.
void loadout_note(Game& game, uint8_t seat, WeaponSet brought) {
    std::vector<MarineLoadout>& loadout = game.crew.loadout;
    // The old row goes first, so a seat has one row at most; marine_remember takes the first it
    // finds.
    std::erase_if(loadout, [&](const MarineLoadout& row) { return row.id == seat; });
    loadout.push_back({seat, brought});
}

void marine_arrive(Game& game, Player marine, uint8_t state) {
    // While the world stands nobody could end the arrival.
    const bool world_runs = game.end_state == EndState::running;
    if (game.crew.entry_wait && marine.alive && world_runs) marine_hold(marine, state);
    game.players.push_back(std::move(marine));
    local_index_find(game);
}

// The seat's last marine was somebody else.
void scores_forget(Stats& stats, uint8_t seat) {
    const auto forget = [&](std::vector<MarineStats>& rows) {
        std::erase_if(rows, [&](const MarineStats& row) { return row.id == seat; });
    };
    forget(stats.sector);
    forget(stats.run);
    if (stats.last_sector) forget(stats.last_sector->list);
    // Raised even if no row was erased: scores_are_due compares this number to see that there is
    // something new to tell.
    ++stats.changes;
}

std::optional<MarineStats> scores_of(const std::vector<MarineStats>& rows, uint8_t seat) {
    const auto row = std::ranges::find(rows, seat, &MarineStats::id);
    return row == rows.end() ? std::nullopt : std::optional(*row);
}

void scores_give(std::vector<MarineStats>& rows, std::optional<MarineStats> scores, uint8_t seat) {
    if (!scores) return;
    scores->id = seat;
    // Rows stay in ascending order of seats, which the search relies on: seat 2 goes between 1 and
    // 3. The seat's former row has to be gone already, or it would have two.
    rows.insert(std::ranges::lower_bound(rows, seat, {}, &MarineStats::id), *scores);
}

void scores_return(Game& game, const DepartedMarine& departed, uint8_t seat) {
    Stats& stats = game.stats;
    // Clears the seat in all lists first, also in those that get nothing back below. Run scores
    // return within the same cycle, sector scores only if the sector has not been entered anew
    // since.
    scores_forget(stats, seat);
    if (departed.cycle == game.cycle) scores_give(stats.run, departed.run_scores, seat);
    if (departed.visit != game.visit.entry) return;
    scores_give(stats.sector, departed.sector_scores, seat);
    if (stats.last_sector) scores_give(stats.last_sector->list, departed.last_sector_scores, seat);
}

void marine_come_back(Game& game, const DepartedMarine& departed, uint8_t seat) {
    const Player& old = departed.player;
    const bool same_sector = departed.visit == game.visit.entry;
    const Player marine =
        same_sector ? marine_resume(old, seat) : marine_follow(game, departed, seat);
    // In the same sector the loadout is what the marine once brought, so weapons found since then
    // do not count for a restart. Elsewhere it begins afresh with what it owns now.
    loadout_note(game, seat, same_sector ? departed.brought : marine.gear.owned);
    scores_return(game, departed, seat);
    marine_arrive(game, marine, ARRIVING_SHORT);
    // Health, armour and weapons are those the marine left with, which may differ from what
    // marine_follow made of them.
    console_line(
        fmt::format("marine {} joined ({}): the same marine is back (health {}, armour "
                    "{}, weapons {:#010b})",
                    seat, departed.name, old.health, old.armour, old.gear.owned));
}

void marine_join(Net& net, Game& game, const SeatEvent& event) {
    const auto [seat, name, joined] = event;
    // The seat itself must be free in the game too: of two marines with one id, marine_of_seat
    // would find only the first.
    const bool has_room =
        game.players.size() < SEATS && marine_of_seat(game, seat) == game.players.end();
    if (const auto departed = departed_take(net.departed, name, seat)) {
        if (has_room) return marine_come_back(game, *departed, seat);
        console_line(fmt::format("marine {} joined ({}); no room for the old marine", seat, name));
        return;
    }
    console_line(fmt::format("marine {} joined ({})", seat, name));
    scores_forget(game.stats, seat);
    if (!has_room) return;
    const Player marine = marine_new(game, seat);
    loadout_note(game, seat, marine.gear.owned);
    marine_arrive(game, marine, ARRIVING_LONG);
}

}  // namespace

DepartedMarine marine_remember(const Game& game, std::string_view name, const Player& marine) {
    const auto& loadout = game.crew.loadout;
    const auto row = std::ranges::find(loadout, marine.id, &MarineLoadout::id);
    const auto& last = game.stats.last_sector;
    // The visit and the cycle are what a return is judged by: the same visit resumes the marine,
    // the same cycle alone keeps its run scores and ammunition. Without a loadout row the weapons
    // it owns now count as brought.
    return {.name = std::string(name),
            .player = marine,
            .visit = game.visit.entry,
            .cycle = game.cycle,
            .brought = row == loadout.end() ? marine.gear.owned : row->owned,
            .sector_scores = scores_of(game.stats.sector, marine.id),
            .last_sector_scores = last ? scores_of(last->list, marine.id) : std::nullopt,
            .run_scores = scores_of(game.stats.run, marine.id)};
}

void marines_come_and_go(Net& net, Game& game, const std::vector<SeatEvent>& events, Instant now) {
    for (const SeatEvent& event : events) {
        if (!event.joined) {
            marine_leave(net, game, event);
            continue;
        }
        marine_join(net, game, event);
        // Done after a join only, since whoever stays has already been told.
        rare_news_again(net, now);
    }
}
