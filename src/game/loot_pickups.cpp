/*
 * Runs the pickups for one tick: ages them and removes drops that are over, then offers each
 * remaining one to a marine in reach. pickup_take changes the marine or the fuse count and posts
 * the messages, and its result decides the rest: a colour marks the pickup as taken, an empty
 * result leaves it lying for a later tick. The second pass removes nothing from the list, so a
 * drop taken there goes at the next ageing.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "base/random.h"
#include "game/game_messages.h"
#include "game/hides.h"
#include "game/loot.h"
#include "game/task.h"
#include "levels/world.h"

// How marines take what lies in the sector.

namespace {

constexpr float PICKUP_RADIUS = 30;
constexpr float PICKUP_HEIGHT = 34;

struct AmmoPickup {
    PickupKind kind;
    std::string_view name;
    size_t pool;
    float amount;
};
// Looked up by kind, so the order of the rows is free. The amounts are those before the sector's
// bonus.
constexpr auto AMMO_PICKUPS = std::to_array<AmmoPickup>({
    {PickupKind::shells,  "SHELLS",  SHELLS,  8 },
    {PickupKind::nails,   "NAILS",   NAILS,   25},
    {PickupKind::rockets, "ROCKETS", ROCKETS, 4 },
    {PickupKind::cells,   "CELLS",   CELLS,   15},
    {PickupKind::slugs,   "SLUGS",   SLUGS,   4 },
});

// Later sectors give more, by their number.
constexpr std::array<float, 8> AMMO_BONUS{0, 0, 0, 0.1f, 0.2f, 0.5f, 0.5f, 0.75f};

constexpr ScreenFlash SUPPLY_FLASH{0.32f, 1, 1, 0.85f, 2.2f};
constexpr ScreenFlash FUSE_FLASH{0.55f, 1, 0.85f, 0.35f, 2.2f};
constexpr ScreenFlash MAP_FLASH{0.5f, 0.3f, 1, 0.6f, 2.2f};

// Ageing moves the phase from which pickup_lift gets the bobbing height, and takes one tick off
// the life.
void pickups_age(Game& game) {
    for (Pickup& pickup : game.pickups) {
        pickup.phase += 0.05f;
        pickup.life -= TICK;
    }
    // The level's own pickups fill the first places and stay there even when taken, so that
    // level_pickup_count still tells where the drops begin. The smaller of the two numbers keeps
    // the iterator inside a shorter list.
    const auto first_drop =
        game.pickups.begin() + ptrdiff_t(std::min(game.level_pickup_count, game.pickups.size()));
    game.pickups.erase(
        std::remove_if(first_drop, game.pickups.end(),
                       [](const Pickup& pickup) { return pickup.life <= 0 || pickup.taken; }),
        game.pickups.end());
}

// The first marine in reach is the only one who may take it in this tick.
std::optional<size_t> taker_of(const Game& game, const Pickup& pickup) {
    // The marine's position is at eye height, so EYE_HEIGHT is taken off to compare its feet with
    // the floor under the pickup. One who stands 34 or more above or below that floor cannot reach
    // it.
    const float floor = level_floor_at(game.level, pickup.pos);
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        const Vec2 way = ground(marine.pos) - pickup.pos;
        if (marine.alive && dot(way, way) <= PICKUP_RADIUS * PICKUP_RADIUS &&
            std::abs(floor - (marine.pos.y - EYE_HEIGHT)) < PICKUP_HEIGHT)
            return i;
    }
    return {};
}

// The part behind the point is a chance for one more.
int ammo_amount(const AmmoPickup& ammo, uint32_t sector, float chance) {
    // Sector 3 adds a tenth: 8 shells become 8.8, which gives 8, and a ninth when chance is below
    // 0.8. Sectors past the end of the table use its last bonus.
    const float bonus = AMMO_BONUS[std::min<size_t>(sector, AMMO_BONUS.size() - 1)];
    const float amount = ammo.amount * (1 + bonus);
    const float whole = std::floor(amount);
    return int(whole) + (chance < amount - whole ? 1 : 0);
}

// The kind must have a row in AMMO_PICKUPS, because the result of the search is used unchecked. A
// full pool refuses the pickup; otherwise the rounds stop at the cap.
bool ammo_take(Game& game, Player& marine, PickupKind kind, float chance) {
    const AmmoPickup& ammo = *std::ranges::find(AMMO_PICKUPS, kind, &AmmoPickup::kind);
    int& rounds = marine.gear.ammo[ammo.pool];
    if (rounds >= AMMO_CAP[ammo.pool]) return false;
    const int amount = ammo_amount(ammo, game.level.index, chance);
    rounds = std::min(rounds + amount, AMMO_CAP[ammo.pool]);
    game_post_hud_message(game, marine.id, fmt::format("{} +{}", ammo.name, amount), 1.3f);
    return true;
}

// The fuse being picked up is not yet marked as taken at this point, so it is left out by its
// address.
std::string fuses_left_text(const Game& game, const Pickup& taken) {
    std::vector<Vec2> places;
    for (const Pickup& fuse : game.pickups)
        if (fuse.kind == PickupKind::fuse && !fuse.taken && &fuse != &taken)
            places.push_back(fuse.pos);
    return place_names(game, places);
}

std::string fuse_text(const Game& game, const Pickup& taken) {
    const Level& level = game.level;
    if (game.fuses < FUSES_NEEDED)
        return fmt::format("{} {}/3 - NEXT: {}", level.fuse_word, game.fuses,
                           fuses_left_text(game, taken));
    const auto door = std::ranges::find_if(level.doors, is_blast_door);
    // Sector 0 gets the fixed text even if it has a blast door. The test for a missing door also
    // guards the use of the iterator below.
    if (level.index == 0 || door == level.doors.end())
        return "FUSE 3/3 - BLAST DOOR UNLOCKED! GO TO THE NEST (SOUTH-EAST)";
    const Vec2 at = door_centre(*door);
    return fmt::format("{} 3/3 - {} UNSEALED", level.fuse_word, sector_name_at(game, at));
}

// A marine without a name goes by its place in the list here.
std::string finder_name(const Game& game, const Player& taker) {
    if (std::ranges::count(game.crew.roster, taker.id, &RosterEntry::id) > 0)
        return marine_name(game, taker.id);
    // The place comes from the address, so taker must be an element of game.players and not a
    // copy. The first in the list is MARINE 1.
    return fmt::format("MARINE {}", &taker - game.players.data() + 1);
}

void map_found_tell(Game& game, const Player& taker) {
    const std::string news =
        fmt::format("{} FOUND THE SECTOR MAP - IT IS ON YOUR MAP", finder_name(game, taker));
    for (const Player& marine : game.players) {
        const bool is_taker = &marine == &taker;
        game_post_hud_message(
            game, marine.id, is_taker ? "SECTOR MAP FOUND - THE WHOLE SECTOR IS ON YOUR MAP" : news,
            4.5f);
    }
}

// The colour in which the screen lights up; none when the marine has no use for it.
std::optional<ScreenFlash> pickup_take(Game& game, Player& marine, const Pickup& pickup,
                                       float chance) {
    switch (pickup.kind) {
        case PickupKind::health:
            if (marine.health >= 100) return {};
            // Health of 60 becomes 85 and 90 becomes 100: capping before adding keeps the sum at
            // 100 or less. Armour below works the same way with 80 and 20.
            marine.health = std::min(marine.health, 75) + 25;
            game_post_hud_message(game, marine.id, "HEALTH +25", 1.3f);
            return SUPPLY_FLASH;
        case PickupKind::armour:
            if (marine.armour >= 100) return {};
            marine.armour = std::min(marine.armour, 80) + 20;
            game_post_hud_message(game, marine.id, "ARMOR +20", 1.3f);
            return SUPPLY_FLASH;
        case PickupKind::shells:
        case PickupKind::nails:
        case PickupKind::rockets:
        case PickupKind::cells:
        case PickupKind::slugs:
            if (!ammo_take(game, marine, pickup.kind, chance)) return {};
            return SUPPLY_FLASH;
        case PickupKind::fuse:
            // Counted before fuse_text reads the number, so that the message includes this fuse.
            ++game.fuses;
            game_post_hud_message(game, EVERYBODY, fuse_text(game, pickup), 3.2f);
            return FUSE_FLASH;
        case PickupKind::map:
            map_found_tell(game, marine);
            return MAP_FLASH;
    }
    return {};
}

}  // namespace

// Ageing comes first, so a drop whose life runs out in this tick can no longer be taken.
void pickups_step(Game& game) {
    pickups_age(game);
    for (Pickup& pickup : game.pickups) {
        if (pickup.taken) continue;
        const std::optional<size_t> taker = taker_of(game, pickup);
        if (!taker) continue;
        // Also drawn before it is known whether the marine can use the pickup, so a refusal uses
        // up one random number just as a success does.
        const float chance = random_unit(game.rng);  // drawn for every kind
        const auto flash = pickup_take(game, game.players[*taker], pickup, chance);
        if (!flash) continue;
        pickup.taken = true;
        // The pickup takes effect for whichever marine took it, but the screen lights up only if
        // that is the local one.
        if (*taker == game.local_index) screen_flash(game, *flash);
    }
}
