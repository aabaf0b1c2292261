/*
 * Keeps the burning patches on the floor: adds them where shots land, hurts living marines who
 * stand in them, and removes them after seven seconds. A pool holds only place, age and kind;
 * strength and radius are worked out from the age, so setting the age back is enough to revive
 * one. burning_pools_step deals damage before it ages the pools, because burns_now compares the
 * present age with that of the next tick.
 */
#include "game/pools.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "game/acting.h"
#include "game/combat.h"
#include "game/downed.h"
#include "levels/world.h"

namespace {

constexpr float LIFE = 7;
constexpr float GROWTH_TIME = 0.35f;
constexpr float FADE_TIME = 1.2f;
constexpr float BURN_PERIOD = 0.5f;
constexpr float MERGE_RADIUS = 23;

bool floor_can_burn(const Level& level, Vec3 point) {
    const Cell cell = world_cell_at(ground(point));
    // The cell must be known to exist before its index is used on level.liquid.
    if (!world_has_cell(level, cell) || !world_cell_is_open(level, cell) ||
        level.liquid[world_index(level, cell)])
        return false;
    const Door* door = world_door_at(level, cell);
    return !(door && door->openness <= DOOR_OPEN) && point.y <= world_floor_at(level, cell) + 70;
}

bool burns_now(const BurningPool& pool, const Player& marine) {
    // True only in the tick that crosses a multiple of 0.5 s, as when the age goes from 0.49 to
    // 0.51.
    if (std::floor(pool.age / BURN_PERIOD) == std::floor((pool.age + TICK) / BURN_PERIOD))
        return false;
    const float reach = 4 + burning_pool_radius(pool);
    return burning_pool_strength(pool) > 0.4f && length(ground(marine.pos - pool.pos)) < reach &&
           std::abs(marine.pos.y - EYE_HEIGHT - pool.pos.y) < 8;
}

}  // namespace

float burning_pool_strength(const BurningPool& pool) {
    // The smaller of growth and fade wins: age 0.07 gives 0.2, age 6.4 gives 0.6 / 1.2 = 0.5.
    return clamp(std::min(pool.age / GROWTH_TIME, (LIFE - pool.age) / FADE_TIME), 0, 1);
}

float burning_pool_radius(const BurningPool& pool) {
    return 46 * (0.35f + 0.65f * burning_pool_strength(pool));
}

void burning_pool_add(Game& game, Vec3 point, MachineKind source) {
    if (!floor_can_burn(game.level, point)) return;
    const bool is_fire = source == MachineKind::serpent;
    const float floor = level_floor_at(game.level, ground(point));
    particles_burst(game, at_height(point, floor + 4), 8, is_fire ? 0xFF7A20 : 0x60D030, 120, 2);

    std::vector<BurningPool>& pools = game.burning_pools;
    const auto old = std::ranges::find_if(pools, [&](const BurningPool& pool) {
        return length(ground(point - pool.pos)) < MERGE_RADIUS;
    });
    if (old != pools.end()) {
        // An old pool goes back to the moment of full strength; one still growing keeps its age.
        // No second pool is added, so shots on one spot do not stack.
        old->age = std::min(old->age, GROWTH_TIME);  // it flares up again
        return;
    }
    // New pools go to the back, so the front one was added first.
    if (pools.size() >= MAX_BURNING_POOLS) pools.erase(pools.begin());
    pools.push_back({.pos = at_height(point, floor), .kind = source});
}

void burning_pools_step(Game& game) {
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        const auto pool = std::ranges::find_if(
            game.burning_pools, [&](const BurningPool& each) { return burns_now(each, marine); });
        if (pool == game.burning_pools.end() || !marine.alive) continue;
        // Needs a name to live until the damage call below has returned; an unnamed temporary
        // would end on this line.
        const Acting acting(game, {.machine = pool->kind});
        player_take_hazard_damage(game, i, pool->kind == MachineKind::serpent ? 5 : 3);
    }
    for (BurningPool& pool : game.burning_pools) pool.age += TICK;
    std::erase_if(game.burning_pools, [](const BurningPool& pool) { return pool.age >= LIFE; });
}
