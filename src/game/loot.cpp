/*
 * Chooses what a kill leaves for a marine and puts drops into the game's list of pickups. Drops
 * stand behind the level's own pickups there, have an id of their own and a limited life.
 */
#include "game/loot.h"

#include <algorithm>
#include <array>

#include "game/player.h"

namespace {

constexpr float DROP_LIFE = 60;
constexpr int LOW_HEALTH = 45;

// Indexed by pool number, so the order must follow that of the pools; the asserts below check only
// the sizes.
constexpr auto POOL_PICKUP =
    std::to_array<PickupKind>({PickupKind::shells, PickupKind::nails, PickupKind::rockets,
                               PickupKind::cells, PickupKind::slugs});
static_assert(POOL_PICKUP.size() == AMMO_POOLS);
static_assert(AMMO_CAP.size() == AMMO_POOLS && AMMO_POOLS == ENUM_SIZE<AmmoPool>);

// 1 while the marine can carry no more.
float pool_fill(const Player& marine, size_t pool) {
    return float(marine.gear.ammo[pool]) / float(AMMO_CAP[pool]);
}

// Goes on from the last id, so a freed one is not used again at once. After 255 comes 1, never 0.
// The loop ends only if some id is free.
uint8_t free_drop_id(const Game& game) {
    const auto is_used = [&](uint8_t id) {
        return std::ranges::any_of(game.pickups,
                                   [&](const Pickup& pickup) { return pickup.drop_id == id; });
    };
    uint8_t id = game.last_drop_id;
    do {
        id = id == 255 ? 1 : id + 1;
    } while (is_used(id));
    return id;
}

}  // namespace

PickupKind loot_pick_ammo_drop(const Player& marine, uint32_t roll) {
    if (roll % 3 == 0 && marine.health < LOW_HEALTH) return PickupKind::health;
    // What the marine has least of, for the weapons that it has found.
    std::optional<size_t> pool;
    // On a tie the earlier slot keeps its pool. A marine who owns none of these weapons gets
    // shells.
    for (size_t slot = NAILGUN; slot < WEAPONS; ++slot) {
        if (!marine_owns(marine, slot)) continue;
        const size_t other = WEAPON_AMMO_TABLE[slot].pool;
        if (!pool || pool_fill(marine, other) < pool_fill(marine, *pool)) pool = other;
    }
    return POOL_PICKUP[pool.value_or(SHELLS)];
}

void loot_spawn_pickup(Game& game, PickupKind kind, Vec2 at) {
    const auto first_drop = game.pickups.begin() + ptrdiff_t(game.level_pickup_count);
    // With the list full, the drop with the least life left makes room; the level's own pickups
    // are never removed here.
    if (game.pickups.end() - first_drop >= ptrdiff_t(MAX_DROPS))
        game.pickups.erase(
            std::min_element(first_drop, game.pickups.end(),
                             [](const Pickup& a, const Pickup& b) { return a.life < b.life; }));
    const uint8_t id = free_drop_id(game);
    game.last_drop_id = id;
    game.pickups.push_back(
        {.pos = at, .phase = float(id) * 1.3f, .life = DROP_LIFE, .drop_id = id, .kind = kind});
}
