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

void local_index_find(Game& game) {
    const auto own = marine_of_seat(game, game.local_id);
    game.local_index = own == game.players.end() ? 0 : size_t(own - game.players.begin());
}

void marine_leave(Net& net, Game& game, const SeatEvent& event) {
    console_line(fmt::format("marine {} left", event.seat));
    const auto marine = marine_of_seat(game, event.seat);
    if (marine == game.players.end() || event.seat == game.local_id) return;
    host_reserve_seat(*net_host(net), event.name, event.seat);
    host_keep_departed_marine(net.departed, {event.name, *marine, game.visit.entry});
    game.players.erase(marine);
    local_index_find(game);
}

std::optional<DepartedMarine> departed_take(std::vector<DepartedMarine>& departed,
                                            std::string_view name) {
    const auto found = std::ranges::find(departed, name, &DepartedMarine::name);
    if (found == departed.end()) return {};
    const DepartedMarine taken = std::move(*found);
    departed.erase(found);
    return taken;
}

// The sector has not ended meanwhile: nothing is different.
Player marine_resume(Player marine, uint8_t seat) {
    marine.id = seat;
    marine.velocity = {};
    marine.input = {};
    return marine;
}

// In another sector the marine begins at the start, with what it carried.
Player marine_follow(const Game& game, const Player& old, uint8_t seat) {
    Player marine = player_reset_spawn(game, seat);
    if (old.alive) {
        marine.health = old.health;
        marine.armour = old.armour;
        marine.gear.ammo = old.gear.ammo;
    } else {
        for (size_t pool = 0; pool < AMMO_POOLS; ++pool)
            marine.gear.ammo[pool] = std::max(marine.gear.ammo[pool], old.gear.ammo[pool]);
    }
    marine.gear.weapon = marine.gear.weapon_wanted = std::min(old.gear.weapon_wanted, WEAPONS - 1);
    marine.gear.owned |= old.gear.owned | weapon_bit(marine.gear.weapon);
    return marine;
}

// In later cycles everybody else has found every weapon.
Player marine_new(const Game& game, uint8_t seat) {
    Player marine = player_reset_spawn(game, seat);
    if (game.cycle < 2) return marine;
    for (size_t slot = NAILGUN; slot < WEAPONS; ++slot) weapon_load(marine, slot);
    return marine;
}

// When the sector is played once more, the marine has what it came with, not what the seat's last
// marine had.
void loadout_note(Game& game, const Player& marine) {
    std::vector<MarineLoadout>& loadout = game.crew.loadout;
    std::erase_if(loadout, [&](const MarineLoadout& row) { return row.id == marine.id; });
    loadout.push_back({marine.id, marine.gear.owned});
}

void marine_arrive(Game& game, Player marine, uint8_t state) {
    if (game.crew.entry_wait && marine.alive) marine_hold(marine, state);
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
    ++stats.changes;
}

void marine_come_back(Game& game, const DepartedMarine& departed, uint8_t seat) {
    const Player& old = departed.player;
    const bool same_sector = departed.visit == game.visit.entry;
    const Player marine = same_sector ? marine_resume(old, seat) : marine_follow(game, old, seat);
    if (!same_sector) loadout_note(game, marine);
    marine_arrive(game, marine, ARRIVING_SHORT);
    console_line(
        fmt::format("marine {} joined ({}): the same marine is back (health {}, armour "
                    "{}, weapons {:#010b})",
                    seat, departed.name, old.health, old.armour, old.gear.owned));
}

void marine_join(Net& net, Game& game, const SeatEvent& event) {
    const auto [seat, name, joined] = event;
    const bool has_room =
        game.players.size() < SEATS && marine_of_seat(game, seat) == game.players.end();
    if (const auto departed = departed_take(net.departed, name)) {
        if (has_room) return marine_come_back(game, *departed, seat);
        console_line(fmt::format("marine {} joined ({}); no room for the old marine", seat, name));
        return;
    }
    console_line(fmt::format("marine {} joined ({})", seat, name));
    scores_forget(game.stats, seat);
    if (!has_room) return;
    const Player marine = marine_new(game, seat);
    loadout_note(game, marine);
    marine_arrive(game, marine, ARRIVING_LONG);
}

}  // namespace

void marines_come_and_go(Net& net, Game& game, const std::vector<SeatEvent>& events, Instant now) {
    for (const SeatEvent& event : events) {
        if (!event.joined) {
            marine_leave(net, game, event);
            continue;
        }
        marine_join(net, game, event);
        rare_news_again(net, now);
    }
}
