/*
 * Checks what survives when a game moves between sectors: entering, advancing, restarting and
 * starting a new cycle. The tests mostly follow one path: they build a game, write the progress
 * straight into its doors, props, pickups or gear, call the transition and look at the game again.
 * Iterators and references taken before a transition must not be relied on after it, so doors are
 * found again or kept as an index. Some tests also run steps, to see that the next ticks don't
 * undo what the transition restored.
 */
#include "game/sectors.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "app/play.h"
#include "base/trig.h"
#include "enemies/damage.h"
#include "game/game_messages.h"
#include "levels/world.h"
#include "small_game.h"

// One game goes through all eleven sectors in turn, so leftovers of one would show in the next.
// The feet, not the eyes, are handed to the fit test, hence the height less EYE_HEIGHT.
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

TEST(Sectors, MachinesWatchWhereMarinesWillTurnUp) {
    const std::pair<const char*, float> cases[] = {
        {"########/#M....g#/########",                   PI     },
        {"########/#M....##/#####.##/#g....##/########", 0      }, // the corner, not through the wall
        {"########/#.....g#/#.######/#.M....#/########", PI     },
        {"########/#g+....#/######.#/#M.....#/########", 0      },
        {"####/#M.#/##.#/##.#/##g#/####",                -PI / 2},
    };
    // The start is set to where the map puts the marine before the machines choose where to look.
    // Yaw 0 looks along +x and -PI / 2 along -z. Wrapping the difference makes PI and -PI the same
    // direction, and 0.4 leaves about 23 degrees of play.
    for (const auto& [map, yaw] : cases) {
        Game game = game_from_map(map);
        game.level.start = ground(game.players[0].pos);
        machines_look_out(game);
        EXPECT_NEAR(angle_wrap(game.machines[0].yaw - yaw), 0, 0.4f) << map;
    }
}

TEST(Sectors, MarinesKeepWhatTheyCarryOnlyOnTheWayOn) {
    Game game = game_new(0);
    game.players[0].health = 37;
    // Only the bit is set, without ammunition. That tells the two transitions apart: after the
    // advance there are still 0 slugs, after the restart 8.
    game.players[0].gear.owned |= 1 << RAILGUN;
    sector_advance(game);
    // Given after the advance, so it isn't among the things carried into the sector, and the
    // restart takes it away again.
    game.players[0].gear.owned |= 1 << ROCKET_LAUNCHER;
    EXPECT_EQ(game.level.index, 1);
    EXPECT_EQ(game.players[0].health, 37);
    EXPECT_EQ(game.players[0].gear.ammo[SLUGS], 0);
    sector_restart(game);
    EXPECT_EQ(game.players[0].health, 100);
    EXPECT_EQ(game.players[0].gear.ammo[SLUGS], 8);  // the weapon comes back with its first rounds
    EXPECT_FALSE(marine_owns(game.players[0], ROCKET_LAUNCHER)) << "found before any gate was won";
}

TEST(Sectors, ARunNeverLeadsIntoTheArenas) {
    // Plain counting holds for 10, 11 and 96, but 89 must go on to 96, past 90 to 95.
    for (const auto& [sector, next] : {
             std::pair{10u, 11u},
             {11u, 12u},
             {89u, 96u},
             {96u, 97u}
    }) {
        Game game = game_new(0);
        sector_enter(game, level_build(sector), true);
        sector_advance(game);
        EXPECT_EQ(game.level.index, next);
    }
}

// From the fall of the boss to the first steps in the next sector.
TEST(Sectors, AWonSectorLeadsOnWithWeaponsAndTotals) {
    // The portal has to stay shut while the boss lives, then open and carry the marine on.
    // Standing in the exit from the start makes the boss's fall the only thing that changes
    // between the two waits.
    Game game = game_new(0);
    game.ready_up.enabled = true;
    game.cheat.no_harm = true;
    Player& marine = game.players[0];
    marine.health = 61;
    marine.gear.owned |= 1 << RAILGUN;
    marine.gear.ammo = {9, 0, 0, 0, 3};
    marine.pos = *game.level.exit + Vec3{0, EYE_HEIGHT, 0};
    // Counted now, because the advance replaces the level and its doors; the run's total is
    // compared with this number later.
    const auto secrets = std::ranges::count_if(game.level.doors, &Door::secret);
    const Vec3 exit = marine.pos;
    // Steps at 60 ticks a second, but stops as soon as the sector changes, so the marine isn't
    // dragged to the old exit's position in the new level. The marine is looked up anew on each
    // tick.
    const auto wait = [&](int seconds) {
        for (int tick = 0; tick < 60 * seconds && game.level.index == 0; ++tick) {
            game.players[0].pos = exit;  // whatever pushes it
            game_step(game, {}, {});
        }
    };
    wait(1);
    EXPECT_EQ(game.level.index, 0) << "the portal is shut";

    const auto boss = std::ranges::find_if(
        game.machines, [](const Machine& machine) { return is_boss_kind(machine.kind); });
    ASSERT_NE(boss, game.machines.end());
    // Names marine 0 as the one who does the harm, so that the kill lands in that marine's
    // statistics.
    game.harm.actor = 0;
    machine_take_damage(game, size_t(boss - game.machines.begin()), {.damage = 100000});
    wait(5);
    ASSERT_EQ(game.level.index, 1);
    EXPECT_FALSE(game.boss_down);
    // The sector's own count starts again at 0, while the kill has moved into the totals of the
    // run.
    EXPECT_EQ(game.kills, 0);
    EXPECT_EQ(game.players[0].health, 61);
    EXPECT_TRUE(game.players[0].gear.owned >> RAILGUN & 1);
    EXPECT_EQ(game.players[0].gear.ammo, (std::array{9, 0, 0, 0, 3}));
    EXPECT_EQ(game.run.kills, 1);
    EXPECT_EQ(game.run.secrets_total, secrets);
    EXPECT_EQ(game.stats.run.at(0).counters[MarineStats::boss_kills], 1);
    ASSERT_TRUE(game.stats.last_sector);
    EXPECT_EQ(game.stats.last_sector->list.at(0).counters[MarineStats::boss_kills], 1);
    EXPECT_TRUE(game.stats.sector.empty());
    EXPECT_EQ(game.ready_up.state, 1);
}

TEST(Sectors, ARunThatBeginsInALaterCycleHasAllWeapons) {
    // The last argument is the cycle. Without it, the same start in sector 3 gives owned == 3, the
    // two lowest weapon bits.
    const Game game = run_game_new({}, 3, 2);
    const MarineGear& gear = game.players.at(0).gear;
    EXPECT_EQ(gear.owned, ALL_WEAPONS);
    for (size_t slot = SHOTGUN; slot < WEAPONS; ++slot) {
        const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[slot];
        // At least, not exactly: there are five pools for more weapons than that, so one pool can
        // hold the rounds of several.
        EXPECT_GE(gear.ammo[weapon.pool], weapon.found) << weapon.name;
    }
    EXPECT_EQ(run_game_new({}, 3).players.at(0).gear.owned, 3);
}

// Pictures and sounds drop what they keep; marines forget the map only when they leave it.
TEST(Sectors, EveryEntryIsANewOneButNotEveryMap) {
    Game game = game_new(0);
    uint64_t seen = 0;
    // The call also stores the entry it saw in seen, which is why asking again at once says no.
    EXPECT_TRUE(sector_is_new(seen, game));
    EXPECT_FALSE(sector_is_new(seen, game));
    const uint64_t map = game.visit.map;
    // Two kinds of memory: secrets found belong to the map and outlast a restart, the times of
    // hints belong to the entry and don't.
    game.hud.hints.found_secrets = {0};
    game.hud.hints.last_shown[1] = 5;

    sector_restart(game);
    EXPECT_TRUE(sector_is_new(seen, game));
    EXPECT_EQ(game.visit.map, map);
    EXPECT_EQ(game.hud.hints.found_secrets.size(), 1u);
    EXPECT_TRUE(game.hud.hints.last_shown.empty()) << "who starts again reads all hints again";

    sector_enter(game, level_generated(5, 1), true);
    const uint64_t drawn = game.visit.map;
    EXPECT_NE(drawn, map);
    EXPECT_TRUE(game.hud.hints.found_secrets.empty());
    sector_enter(game, level_generated(16, 1), true);
    EXPECT_NE(game.visit.map, drawn) << "another seed, with the same number";

    // Numbers of entries and maps must differ between games too. If each game counted from the
    // same value, a holder of seen would take the new game for the old one.
    seen = game.visit.entry;
    game = game_new(0);
    EXPECT_TRUE(sector_is_new(seen, game));
    EXPECT_NE(game.visit.map, map) << "another game";
}

TEST(Sectors, ANewCycleKeepsTheWeaponsAndSendsStrongerMachines) {
    Game game = game_new(0);
    const int health = game.machines[0].max_health;
    MarineGear& gear = game.players[0].gear;
    gear.owned |= 1 << ROCKET_LAUNCHER | 1 << SWARM;
    gear.weapon = SWARM;
    // The first pool keeps its 77, the second loses its 5 and the third is raised from 3 to 12.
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
    // An index stays good when the restart builds the doors anew; the iterator would not.
    const size_t number = size_t(door - game.level.doors.begin());
    const size_t machines = game.machines.size();
    door->locked = false;
    // Searches on each call, so the same words find the first secret door both before and after
    // the restart.
    const auto secret = [&] { return std::ranges::find(game.level.doors, true, &Door::secret); };
    secret()->locked = false;
    // No advance follows this, yet the weapon is kept: with a gate won, a restart keeps what was
    // found in the sector.
    game.players[0].gear.owned |= weapon_bit(LIGHTNING);
    sector_restart(game);
    EXPECT_TRUE(marine_owns(game.players[0], LIGHTNING)) << "found in this sector";
    EXPECT_FALSE(game.level.doors[number].locked);
    EXPECT_FALSE(secret()->locked) << "found once";
    EXPECT_LT(game.machines.size(), machines);
    // The count of spawned machines must leave out those that don't come back, or a total based on
    // it could never be reached.
    EXPECT_EQ(game.machines_spawned, int(game.machines.size()));
    const Player& marine = game.players[0];
    const Vec2 way = door_centre(game.level.doors[number]) - ground(marine.pos);
    // A positive dot product means the door lies in the half of the plane the marine faces.
    EXPECT_GT(dot(heading_direction(marine.yaw), way), 0) << "looks back into the won hall";
}

TEST(Sectors, ABossWhosePylonsAreGoneNeedsNoneInARestart) {
    Game game = game_new(0);
    sector_enter(game, level_build(4), false);
    ASSERT_TRUE(game.machines[0].sealed);
    // Both conditions of progress are written in: the gates are open and the pylons broken. The
    // restart has to carry the pylons over and derive from them that the boss needs no seal.
    for (Door& door : game.level.doors)
        if (!door.wardens.empty()) door.locked = false;
    for (const uint64_t pylon : game.level.pylons) game.level.props[pylon].standing = false;
    sector_restart(game);
    for (const uint64_t pylon : game.level.pylons) EXPECT_FALSE(game.level.props[pylon].standing);
    EXPECT_FALSE(game.machines[0].sealed);
}

TEST(Sectors, ARestartTellsHowMuchOfTheTaskIsLeft) {
    const struct {
        uint32_t sector;
        size_t gates;   // won
        size_t pylons;  // broken
        std::string_view task;
    } cases[] = {
        {4, 1, 0, "BREAK THE 3 ENERGY PYLONS IN FURNACES, CASTING PITS AND ARMOURY"},
        {4, 1, 1, "BREAK 2 MORE ENERGY PYLONS: CASTING PITS / ARMOURY"             },
        {4, 1, 2, "BREAK THE LAST ENERGY PYLON: ARMOURY"                           },
        {4, 1, 3, ""                                                               },
        {7, 2, 0, "DESTROY 4 MORE WARDENS: WELD BAY / PAINT SHOP / TEST TRACK"     },
        {7, 5, 0, ""                                                               },
    };
    // Each row wins the first gates and breaks the first pylons in list order, so the names drop
    // out from the front: with one pylon broken, FURNACES is gone and two remain.
    for (const auto& [sector, gates, pylons, task] : cases) {
        Game game = game_new(0);
        sector_enter(game, level_build(sector), false);
        // The count goes up only at doors with wardens, since the test before it stops the others.
        // With gates = 2 the first two such doors open.
        size_t won = 0;
        for (Door& door : game.level.doors)
            if (!door.wardens.empty() && won++ < gates) door.locked = false;
        for (size_t i = 0; i < pylons; ++i) game.level.props[game.level.pylons[i]].standing = false;
        sector_restart(game);
        EXPECT_TRUE(game.hud.text.ends_with("THE HALLS BEHIND YOU STAY WON"));
        // The restart's own message comes first. A little over four seconds of message steps let
        // it run out, so that the task, or nothing, takes its place.
        for (float time = 0; time < 4.1f; time += TICK) messages_step(game);
        EXPECT_EQ(game.hud.text, task);
    }
}

TEST(Sectors, AWonHallOfTheCitadelStaysSilentInARestart) {
    Game game = game_new(0);
    sector_enter(game, level_build(5), false);
    for (Door& door : game.level.doors)
        if (!door.wardens.empty()) door.locked = false;
    // Marks the fuses as taken without going through the pickup code; the restart must count 3
    // from the pickups alone. Other kinds keep their state.
    for (Pickup& pickup : game.pickups) pickup.taken |= pickup.kind == PickupKind::fuse;
    sector_restart(game);
    EXPECT_EQ(game.fuses, 3);
    EXPECT_EQ(std::ranges::count(game.level.sections, SectionState::cleared, &Section::state), 1);
    // The step gives triggers a chance to fire. With the fuses already held, an ambush that looked
    // only at their number would open its closet here.
    game_step(game, {}, {});
    EXPECT_TRUE(std::ranges::none_of(game.level.doors, [](const Door& door) {
        return door.closet && !door.locked;
    })) << "the ambushes at the fuses have sprung already";
}

TEST(Sectors, AcidThatHidTheGateStaysDrainedInARestart) {
    Game game = game_new(0);
    sector_enter(game, level_build(1), false);
    for (Door& door : game.level.doors)
        if (!door.wardens.empty()) door.locked = false;
    ASSERT_FALSE(game.level.pools.empty());
    // 1 is drained to the end. The step after the restart must neither refill the pool nor set off
    // what draining it once set off.
    game.level.pools[0].drained = 1;
    sector_restart(game);
    game_step(game, {}, {});
    EXPECT_EQ(game.level.pools[0].drained, 1);
    EXPECT_FALSE(world_cell_is_wet(game.level, world_cell_at(ground(game.players[0].pos))));
    const auto ambush = std::ranges::find(game.level.doors, 1, &Door::closet);
    ASSERT_NE(ambush, game.level.doors.end());
    EXPECT_TRUE(ambush->locked) << "it has sprung already";
}
