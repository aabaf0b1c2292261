#include "game/sectors.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "app/play.h"
#include "game/shoulder.h"
#include "levels/world.h"

TEST(Sectors, EverySectorOfTheCampaignIsEntered) {
    Game game = game_new(0);
    for (uint32_t index = 0; index < 11; ++index) {
        sector_enter(game, level_build(index), true);
        ASSERT_EQ(game.players.size(), 1);
        const Player& marine = game.players[0];
        EXPECT_TRUE(world_circle_fits(game.level, ground(marine.pos), MARINE_RADIUS,
                                      marine.pos.y - EYE_HEIGHT, false))
            << index;
        EXPECT_GT(game.machines.size(), 10) << index;
        EXPECT_GT(game.squad.cover_points.size(), 50) << index;
    }
}

TEST(Sectors, MarinesKeepWhatTheyCarryOnlyOnTheWayOn) {
    Game game = game_new(0);
    game.players[0].health = 37;
    game.players[0].gear.owned |= 1 << RAILGUN;
    sector_advance(game);
    EXPECT_EQ(game.level.index, 1);
    EXPECT_EQ(game.players[0].health, 37);
    EXPECT_EQ(game.players[0].gear.ammo[SLUGS], 0);
    sector_restart(game);
    EXPECT_EQ(game.players[0].health, 100);
    EXPECT_EQ(game.players[0].gear.ammo[SLUGS], 8);  // the weapon comes back with its first rounds
}

TEST(Sectors, ARunThatBeginsInALaterCycleHasAllWeapons) {
    const Game game = run_game_new({}, 3, 2);
    const MarineGear& gear = game.players.at(0).gear;
    EXPECT_EQ(gear.owned, 255);
    for (size_t slot = SHOTGUN; slot < WEAPONS; ++slot) {
        const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[slot];
        EXPECT_GE(gear.ammo[weapon.pool], weapon.found) << weapon.name;
    }
    EXPECT_EQ(run_game_new({}, 3).players.at(0).gear.owned, 3);
}

TEST(Sectors, ANewCycleKeepsTheWeaponsAndSendsStrongerMachines) {
    Game game = game_new(0);
    const int health = game.machines[0].max_health;
    MarineGear& gear = game.players[0].gear;
    gear.owned |= 1 << ROCKET_LAUNCHER | 1 << SWARM;
    gear.weapon = SWARM;
    gear.ammo = {77, 5, 3, 0, 0};
    game.ending.emplace();
    game_start_next_cycle(game);
    const MarineGear& kept = game.players[0].gear;
    EXPECT_EQ(kept.ammo, (std::array{77, 0, 12, 0, 0}));
    EXPECT_EQ(kept.weapon, SWARM);
    EXPECT_GT(game.machines[0].max_health, health);
    EXPECT_FALSE(game.ending);
}

TEST(Sectors, WonHallsStayWonInARestart) {
    Game game = game_new(0);
    sector_enter(game, level_build(2), false);
    const auto door =
        std::ranges::find_if(game.level.doors, [](const Door& d) { return !d.wardens.empty(); });
    ASSERT_NE(door, game.level.doors.end());
    const size_t number = size_t(door - game.level.doors.begin());
    const size_t machines = game.machines.size();
    door->locked = false;
    sector_restart(game);
    EXPECT_FALSE(game.level.doors[number].locked);
    EXPECT_LT(game.machines.size(), machines);
    EXPECT_EQ(game.machines_spawned, int(game.machines.size()));
}
