/*
 * Starts the campaign again one cycle higher: the run's records are cleared, sector 0 is entered
 * with fresh marines, and each then gets back the weapons held before.
 */
#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "game/game_messages.h"
#include "game/game_ready.h"
#include "game/sectors.h"

namespace {

// Every weapon has at least the rounds that lie with it.
void gear_return(MarineGear& gear, const MarineGear& kept) {
    gear.owned |= kept.owned;
    for (size_t slot = SHOTGUN; slot < WEAPONS; ++slot) {
        if (!(gear.owned & weapon_bit(slot))) continue;
        const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[slot];
        int& rounds = gear.ammo[weapon.pool];
        // With 20 rounds now, 5 kept and 10 found with the weapon, the pool stays at 20.
        rounds = std::max({rounds, kept.ammo[weapon.pool], weapon.found});
    }
    gear.weapon = gear.weapon_wanted = kept.weapon;
}

}  // namespace

void game_start_next_cycle(Game& game) {
    const std::vector<Player> before = game.players;
    // Raised before the entry, since machines take their rank and strength from it.
    ++game.cycle;
    game.run = {};
    game.stats = {.changes = uint16_t(game.stats.changes + 1)};
    game.crew.loadout.clear();
    sector_enter(game, level_build(0), false);

    // The entry has noted the starting gear here; the returned weapons replace it.
    game.crew.loadout.clear();
    for (Player& marine : game.players) {
        const auto old = std::ranges::find(before, marine.id, &Player::id);
        if (old != before.end()) gear_return(marine.gear, old->gear);
        game.crew.loadout.push_back({marine.id, marine.gear.owned});
    }
    game_post_hud_message(game, EVERYBODY,
                          fmt::format("CYCLE {} - {}", game.cycle, cycle_news(game.cycle)), 6);
    ready_up_begin(game);
}
