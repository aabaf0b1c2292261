/*
 * Opens valves, empties acid pools and burns the marines in them. In pools_step a shut valve opens
 * when a marine reaches it, its turn goes on by itself, and past a certain point the pool begins
 * to drain; the flooded cells are marked last, after the pool has changed. `valve_open` and
 * `drained`, both from 0 to 1, carry the whole progress, and the steam is worked out from them and
 * the clock without a timer.
 */
#include "game/drains.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/game_messages.h"
#include "levels/world.h"

namespace {

constexpr float VALVE_REACH = 70;
constexpr float VALVE_HEIGHT = 40;    // a marine reaches it from the same floor alone
constexpr float VALVE_TIME = 2.6f;    // seconds of its whole turn
constexpr float VALVE_GIVES = 0.35f;  // of the turn, from where on the acid runs off
constexpr float SHORTEST_DRAIN = 0.5f;

constexpr int ACID_DAMAGE = 5;
constexpr int ACID_BURNS = 4;  // a second

bool valve_is_reached(const Game& game, const Pool& pool) {
    const Vec2 valve = game.level.props[pool.valve].pos;
    // A marine's position is at eye height, so EYE_HEIGHT comes off before it is compared with
    // this floor. Being alive is enough: a downed marine also opens the valve.
    const float floor = level_floor_at(game.level, valve);
    return std::ranges::any_of(game.players, [&](const Player& marine) {
        return marine.alive && length(ground(marine.pos) - valve) < VALVE_REACH &&
               std::abs(marine.pos.y - EYE_HEIGHT - floor) < VALVE_HEIGHT;
    });
}

void pool_drain(Game& game, Pool& pool) {
    if (pool.valve_open <= 0) return;
    pool.valve_open = std::min(pool.valve_open + TICK / VALVE_TIME, 1.0f);
    // About 0.9 s pass before the acid moves. Leaving when the pool is empty also keeps the
    // message below from being posted again.
    if (pool.valve_open < VALVE_GIVES || pool.drained >= 1) return;
    // The lower limit keeps a pool with zero seconds from dividing by zero.
    pool.drained = std::min(pool.drained + TICK / std::max(pool.seconds, SHORTEST_DRAIN), 1.0f);
    if (pool.drained < 1) return;
    game_post_hud_message(
        game, EVERYBODY,
        fmt::format("{} DRAINED - THE WAY ON IS OPEN BELOW", sector_name_at(game, pool.pos)), 4);
}

bool stands_in_acid(const Level& level, const Player& marine) {
    const Cell cell = world_cell_at(ground(marine.pos));
    if (!marine.alive || !world_cell_is_wet(level, cell)) return false;
    // Pool numbers start at 1 here, and 0 means none, hence the `- 1` below. The feet must be more
    // than 2 under the surface to burn.
    const size_t pool = level.pool_of.empty() ? 0 : level.pool_of[world_index(level, cell)];
    return pool && marine.pos.y - EYE_HEIGHT < pool_surface(level.pools[pool - 1]) - 2;
}

// Three small clouds a puff. They leave the hole in turn, all around it.
void steam_puff(Game& game, size_t index, uint32_t puff, float strength) {
    const Pool& pool = game.level.pools[index];
    // Puffs of one call lie 2.1 apart, the clock turns them on, and the index keeps pools from
    // steaming alike.
    const float angle = 2.1f * float(puff) + 5.3f * game.clock + float(index);
    const Vec2 spot = pool.pos + heading_direction(angle) * (14 + 22 * strength);
    const float height = std::max(pool_surface(pool), pool.bottom) + 2;
    particles_burst(game, at_height(spot, height), 3, 0xA8FF70, 70 + 90 * strength, 1.6f);
}

}  // namespace

void pools_step(Game& game) {
    for (size_t i = 0; i < game.level.pools.size(); ++i) {
        Pool& pool = game.level.pools[i];
        if (pool.valve_open <= 0 && valve_is_reached(game, pool)) pool_valve_open(game, pool);
        pool_drain(game, pool);
        pool_mark_flooded_cells(game, i);
    }
}

void pool_valve_open(Game& game, Pool& pool) {
    // Just above zero, which is what lets pool_drain carry the turn on. Calling this for an open
    // valve would start its turn again, so pools_step checks first.
    pool.valve_open = 0.001f;
    game_post_hud_message(game, EVERYBODY, "VALVE OPEN - THE ACID DRAINS", 3);
}

void pools_contact_step(Game& game) {
    const auto burns = [](float clock) { return truncate_to<uint32_t>(clock * ACID_BURNS); };
    // Goes on only in ticks where the count of quarter seconds changes. All marines in acid burn
    // in the same tick, 5 points four times a second.
    if (burns(game.clock) == burns(game.clock - TICK)) return;
    for (size_t i = 0; i < game.players.size(); ++i)
        if (stands_in_acid(game.level, game.players[i]))
            player_take_hazard_damage(game, i, ACID_DAMAGE);
}

float pool_flow(const Pool& pool) {
    constexpr float QUIET = 0.175f;  // of the valve's turn
    if (pool.valve_open < QUIET) return 0;
    // 0.825 is the rest of the turn after QUIET. With the valve fully open and nothing drained yet
    // this gives 0.3; half drained, about 0.76.
    const float grown =
        0.7f * power(pool.drained, 0.6f) + 0.3f * (pool.valve_open - QUIET) / 0.825f;
    // The first factor fades the flow over the last 8 percent: 0.5 at 0.96 drained, and 0 when
    // empty, which ends the steam.
    return std::min((1 - pool.drained) / 0.08f, 1.0f) * std::min(grown, 1.0f);
}

void pools_steam_step(Game& game, float seconds) {
    constexpr uint32_t MOST_PUFFS = 2;
    for (size_t i = 0; i < game.level.pools.size(); ++i) {
        const float strength = pool_flow(game.level.pools[i]);
        if (strength <= 0.05f) continue;
        const float interval = 0.22f - 0.14f * strength;
        const auto puffs_at = [&](float clock) { return truncate_to<uint32_t>(clock / interval); };
        // Counts the interval marks passed within the span. At strength 0.5 a puff is due every
        // 0.15 s; the cap below keeps a long span from releasing many at once.
        const uint32_t puffs = puffs_at(game.clock) - puffs_at(game.clock - seconds);
        for (uint32_t puff = 0; puff < std::min(puffs, MOST_PUFFS); ++puff)
            steam_puff(game, i, puff, strength);
    }
}

void pool_mark_flooded_cells(Game& game, size_t index) {
    Level& level = game.level;
    if (index >= level.pools.size()) return;
    const Pool& pool = level.pools[index];
    const float surface = pool_surface(pool);
    for (const Cell cell : pool.cells) {
        const size_t at = world_index(level, cell);
        // Written both ways, so cells fall dry as the pool sinks. With a floor at 10, a surface of
        // 9.5 still floods and one of 9 does not.
        level.liquid[at] = surface > level.floor[at] - 1;
    }
}
