/*
 * Checks the dangers of a level one at a time: pools and their valves, hanging loads, sandstorms
 * and meteors. The tests call the step function of one hazard directly instead of running the
 * whole game, so they move the clock and clear events or messages themselves where the check needs
 * it. Two helpers place a pool or a load on a small text map with known distances and counts.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "game/drains.h"
#include "game/hazards.h"
#include "game/sectors.h"
#include "small_game.h"

namespace {

// A marine, a pool of acid with its valve, and dry ground behind it.
Game game_with_pool(float valve_distance) {
    Game game = game_from_map("M..~~..");
    Level& level = game.level;
    const Vec2 valve = ground(game.players[0].pos) + Vec2{valve_distance, 0};
    level.props.push_back({.pos = valve, .kind = PropKind::valve});
    Pool& pool = level.pools.emplace_back();
    pool.cells = {
        Cell{3, 0},
        Cell{4, 0}
    };
    pool.pos = cell_centre({3, 0});
    pool.top = -24;
    pool.bottom = -160;
    pool.seconds = 4;
    // One entry for each of the seven cells of the map: 1 marks the two cells of the first pool, 0
    // the dry ones. It has to agree with pool.cells above.
    level.pool_of = {0, 0, 0, 1, 1, 0, 0};
    return game;
}

// A load over the first machine, held up by `supports` of its kind.
Game game_with_load(LoadKind kind, uint8_t supports) {
    Game game = game_from_map("......./......./..M.g../......./.......");
    DropLoad& load = game.level.loads.emplace_back();
    load.cell0 = {4, 2};
    load.cell1 = {5, 2};
    load.dir = {1, 0};
    load.pos = at_height(game.machines[0].pos, 420);
    // Two hits break a support, so the shots needed grow with the number of supports.
    load.support_hits.fill(2);
    load.supports = supports;
    load.kind = kind;
    return game;
}

}  // namespace

TEST(Pools, DrainWhenTheirValveIsReached) {
    // The two distances lie just inside and just outside the 70 units at which the valve opens.
    for (const float distance : {69.9f, 70.1f}) {
        Game game = game_with_pool(distance);
        int ticks = 0;
        for (; ticks < 600 && game.level.pools[0].drained < 1; ++ticks) pools_step(game);
        const bool opens = distance < 70;
        EXPECT_EQ(world_cell_is_wet(game.level, {3, 0}), !opens);
        // Opening takes 0.35 * 2.6 s, about 55 ticks, and draining the pool's 4 s, 240 ticks:
        // about 295 in all. A valve out of reach runs into the limit of 600.
        EXPECT_NEAR(ticks, opens ? 0.35f * 2.6f * 60 + 4 * 60 : 600, 2);
    }
}

TEST(Pools, BurnWhoStandsInThemFourTimesASecond) {
    for (const bool is_deep : {false, true}) {
        Game game = game_with_pool(500);
        Player& marine = game.players[0];
        // The position is that of the eyes, so the feet come to -26 or -26.1. The surface is at
        // -24: 2 units deep does not burn yet, 2.1 does.
        marine.pos = at_height(cell_centre({3, 0}), EYE_HEIGHT - (is_deep ? 26.1f : 26));
        for (int tick = 0; tick <= 60; ++tick) {
            game.clock += TICK;
            pools_contact_step(game);
        }
        EXPECT_EQ(marine.health, is_deep ? 80 : 100);
    }
}

TEST(Loads, CrushWhatStandsBelowAndBecomeFloor) {
    struct Case {
        LoadKind kind;
        uint8_t supports;
        int shots;  // that bring it down
    };
    for (const auto& [kind, supports, shots] : {
             // Without supports a single shot is enough; otherwise it is two for each support, so
             // three supports take six.
             Case{LoadKind::hoist,   0, 1},
             Case{LoadKind::hoist,   3, 6},
             Case{LoadKind::propped, 2, 4},
             Case{LoadKind::chained, 1, 2},
    }) {
        Game game = game_with_load(kind, supports);
        game.machines[0].health = game.machines[0].max_health = 800;
        const DropLoad& load = game.level.loads[0];
        int shot = 0;
        while (load.state == LoadState::still && shot < 20) {
            // The points are asked for anew before each shot and the first is hit, so the shots
            // work through the supports one after another. The limit of 20 ends the loop if the
            // load will not fall.
            const SupportPoint support = drop_load_support_points(load, game.clock)[0];
            drop_load_support_hit(game, support_id({.number = support.support}), support.point);
            ++shot;
        }
        EXPECT_EQ(shot, shots);
        for (int tick = 0; tick < 120; ++tick) drop_loads_step(game);
        drop_loads_land(game);
        EXPECT_FALSE(game.machines[0].alive);
        EXPECT_EQ(game.kills, 1);
        // The second cell of the load is raised as well, not just the one where the machine stood.
        EXPECT_EQ(world_floor_at(game.level, {5, 2}), 62);
        const Player& marine = game.players[0];
        EXPECT_LT(marine.velocity.x, 0) << "thrown aside";
        EXPECT_EQ(marine.health, 100);
    }
}

TEST(Storms, ComeFromAnotherSideEachTime) {
    Game game = game_from_map("M");
    game.level.storm.emplace().reach = 900;
    std::vector<std::string> told;
    int first = 0;
    for (int tick = 1; tick < 60 * 60 * 20; ++tick) {
        // The text is emptied before each step, so whatever stands there afterwards was announced
        // in this very tick.
        game.hud.text.clear();
        sandstorm_step(game);
        if (game.hud.text.empty()) continue;
        if (told.empty()) first = tick;
        told.push_back(game.hud.text);
    }
    EXPECT_NEAR(first, 540, 1);
    ASSERT_GE(told.size(), 15u);
    EXPECT_EQ(told[0], "SANDSTORM FROM THE NORTH-EAST");
    // No two successive storms may be announced alike; a side may return later.
    EXPECT_EQ(std::ranges::adjacent_find(told), told.end());
}

TEST(Meteors, StrikeWhereARingHasWarnedAndSpareTheStart) {
    Game game = game_new(0);
    sector_enter(game, level_build(10), false);
    ASSERT_TRUE(game.level.meteors);
    game.machines.clear();
    const MeteorField& meteors = *game.level.meteors;
    std::set<uint16_t> struck;
    for (int tick = 0; tick < 60 * 60; ++tick) {
        game.clock += TICK;
        game.events.clear();
        meteor_shower_step(game);
        EXPECT_LE(meteors.rings.size(), 16u);
        size_t blasts = 0;
        for (const StormImpact& mark : meteors.impacts) {
            // A mark stays in the list for more than one tick. Its id tells whether it is new, so
            // that a strike counts once.
            if (!struck.insert(mark.id).second) continue;
            ++blasts;
            EXPECT_GT(length(ground(mark.pos) - game.level.start), 400);
            EXPECT_TRUE(world_cell_is_under_sky(game.level, world_cell_at(ground(mark.pos))));
        }
        EXPECT_EQ(game.events.size(), blasts);
        // During the first six seconds nothing may strike.
        EXPECT_TRUE(tick > 60 * 6 || struck.empty());
    }
    EXPECT_GT(struck.size(), 30u);
}

TEST(Pools, SwallowMachinesThatFallIn) {
    Game game = game_from_map("M.g~~..g");
    EXPECT_TRUE(machines_fallen(game).empty());
    Machine& machine = game.machines[0];
    // Height 0 is level with the ground around the pool: being above its cells is not enough, the
    // machine must also have sunk.
    machine.pos = at_height(cell_centre({3, 0}), 0);
    EXPECT_TRUE(machines_fallen(game).empty()) << "thrown over it";
    machine.pos.y = -150;
    EXPECT_EQ(machines_fallen(game), std::vector<size_t>{0});
}
