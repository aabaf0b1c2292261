/*
 * Plays two equal fights side by side for 3600 ticks, about a minute, and checks that they stay
 * the same. After each tick both games are encoded as snapshots and compared byte by byte, so the
 * test stops at the first tick that differs. Marines and machines of the first game must also stay
 * within the sector and near its floor.
 */
#include "full_fight.h"

#include <gtest/gtest.h>

#include "enemies/kinds.h"
#include "game/game_snapshot.h"
#include "levels/world.h"
#include "net/codec.h"

namespace {

void expect_on_the_ground(const Game& game, float x, float y, float z, std::string_view who) {
    const Cell cell = world_cell_at({x, z});
    // A failing ASSERT returns from this function, so the floor is not looked up for a cell that
    // is not there.
    ASSERT_TRUE(world_has_cell(game.level, cell)) << who << " left the sector at " << game.clock;
    EXPECT_GT(y, world_floor_at(game.level, cell) - 40) << who << " sank at " << game.clock;
    EXPECT_LT(y, 2000) << who << " flew off at " << game.clock;
}

}  // namespace

TEST(FullFight, StaysTheSameAndOnTheGround) {
    Game game = full_fight_new(), twin = full_fight_new();
    std::vector<uint8_t> bytes, twin_bytes;
    int shots = 0, hurt = 0;
    for (int tick = 0; tick < 60 * 60; ++tick) {
        full_fight_step(game);
        full_fight_step(twin);
        snapshot_encode(snapshot_build(game), bytes);
        snapshot_encode(snapshot_build(twin), twin_bytes);
        ASSERT_EQ(bytes, twin_bytes) << "tick " << tick;
        shots = std::max(shots, int(game.projectiles.size()));
        for (const Player& marine : game.players)
            expect_on_the_ground(game, marine.pos.x, marine.pos.y - EYE_HEIGHT, marine.pos.z,
                                 "marine");
        for (const Machine& machine : game.machines)
            expect_on_the_ground(game, machine.pos.x, machine.pos.y, machine.pos.z,
                                 stats_of(machine.kind).id);
    }
    // These last checks make sure that there was a real fight; two games in which nothing happens
    // would be equal too.
    for (const Machine& machine : game.machines) hurt += machine.health < machine.max_health;
    EXPECT_GT(shots, 30);
    EXPECT_GT(hurt, 12);
}
