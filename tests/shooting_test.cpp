/*
 * Fires weapons by feeding trigger input straight to one marine's step, tick by tick, and then
 * looks at ammunition, projectiles, beams and what was hit. Most tests don't run the rest of the
 * game, so projectiles stay where they were launched and can simply be counted. The tests that
 * need flight or particles step those themselves. Times are in ticks, 60 to the second.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "game/combat.h"
#include "game/game.h"
#include "game/game_tick.h"
#include "game/hazards.h"
#include "game/player.h"
#include "game/sectors.h"
#include "game/shots.h"
#include "game/weapons.h"
#include "small_game.h"

namespace {

constexpr const char* RANGE = "############/#M.........#/############";

// Armed to the teeth, the weapon in hand.
Game armed_game(size_t weapon) {
    Game game = game_from_map(RANGE);
    MarineGear& gear = game.players[0].gear;
    gear.owned = ALL_WEAPONS;
    // Both are set, so the marine isn't in the middle of changing weapons when the trigger is
    // pulled.
    gear.weapon = gear.weapon_wanted = weapon;
    gear.ammo = {100, 200, 50, 100, 20};
    return game;
}

void hold(Game& game, bool fire, int ticks) {
    for (int tick = 0; tick < ticks; ++tick) marine_input_step(game, 0, LocalInput{.fire = fire});
}

// Sums all pools, so a shot that took rounds from the wrong pool as well would show in the
// difference.
int ammo_sum(const Game& game) {
    int sum = 0;
    for (const int rounds : game.players[0].gear.ammo) sum += rounds;
    return sum;
}

}  // namespace

TEST(Shooting, EachWeaponSpendsAmmunitionAtItsPace) {
    struct Case {
        size_t weapon;
        int spent;  // in three seconds on the trigger
        size_t projectiles;
        size_t beams;
    };
    // Rounds and launches differ: the swarm sends two missiles for each round, 12 for 6, and the
    // imploder takes 20 for each of its 2 shots.
    const Case cases[] = {
        {FIST,            0,  0,  0 },
        {SHOTGUN,         5,  0,  0 },
        {NAILGUN,         26, 26, 0 },
        {ROCKET_LAUNCHER, 4,  4,  0 },
        {LIGHTNING,       36, 0,  36},
        {RAILGUN,         2,  0,  2 },
        {SWARM,           6,  12, 0 },
        {IMPLODER,        40, 2,  0 },
    };
    // A new weapon doesn't compile until it has a row here.
    static_assert(std::size(cases) == WEAPONS);
    for (const auto& [weapon, spent, projectiles, beams] : cases) {
        Game game = armed_game(weapon);
        const int before = ammo_sum(game);
        hold(game, true, 180);
        const std::string name(WEAPON_AMMO_TABLE[weapon].name);
        EXPECT_EQ(before - ammo_sum(game), spent) << name;
        EXPECT_EQ(game.projectiles.size(), projectiles) << name;
        EXPECT_EQ(game.beams.size(), beams) << name;
    }
}

TEST(Shooting, ChargesTakeTheirTime) {
    struct Case {
        size_t weapon;
        int held;
        int cells_or_slugs;
        int spent;
    };
    const Case cases[] = {
        {IMPLODER, 1,  20, 20}, // goes on by itself
        {IMPLODER, 1,  19, 0 },
        {RAILGUN,  14, 20, 0 }, // let go too early
        {RAILGUN,  16, 20, 1 },
        {RAILGUN,  61, 20, 1 },
    };
    for (const auto& [weapon, held, rounds, spent] : cases) {
        Game game = armed_game(weapon);
        // A reference into the game, so after the holds it shows what is left.
        int& pool = game.players[0].gear.ammo[WEAPON_AMMO_TABLE[weapon].pool];
        pool = rounds;
        hold(game, true, held);
        // The imploder gets 28 ticks in all, mostly with the trigger free, to show that its charge
        // runs on. The railgun needs just one tick of release to fire; after 61 ticks it has fired
        // by itself, and letting go must not cost a second slug.
        hold(game, false, weapon == IMPLODER ? 28 - held : 1);
        EXPECT_EQ(rounds - pool, spent) << WEAPON_AMMO_TABLE[weapon].name << " " << held;
    }
    Game game = armed_game(RAILGUN);
    hold(game, true, 60);
    EXPECT_EQ(game.players[0].gear.ammo[SLUGS], 20);
    hold(game, true, 1);
    EXPECT_EQ(game.players[0].gear.ammo[SLUGS], 19) << "at the full charge it fires by itself";
}

TEST(Shooting, AnEmptyWeaponGivesWayToTheNextLowerOne) {
    Game game = armed_game(LIGHTNING);
    Player& marine = game.players[0];
    // One cell is left for the lightning gun and the pools between it and the shells are empty, so
    // the choice has to go past the weapons that need those.
    marine.gear.ammo = {5, 0, 0, 1, 0};
    // At one cell every five ticks, the second shot falls due within these 12 and finds nothing.
    // The wanted weapon changes at once; the one in hand follows during the next hold.
    hold(game, true, 12);
    EXPECT_EQ(marine.gear.weapon_wanted, SHOTGUN);
    hold(game, true, 60);
    EXPECT_EQ(marine.gear.weapon, SHOTGUN);
    EXPECT_LT(marine.gear.ammo[SHELLS], 5);
}

TEST(Shooting, AClientScattersItsPelletsAsTheHostDoes) {
    Game host = armed_game(NAILGUN);
    Game client = armed_game(NAILGUN);
    client.is_predicted = true;
    for (int shot = 0; shot < 3; ++shot) {
        // Seven ticks are one nail's interval, so each round of the loop launches one.
        hold(host, true, 7);
        hold(client, true, 7);
    }
    ASSERT_EQ(host.projectiles.size(), 3);
    ASSERT_EQ(client.projectiles.size(), 3);
    EXPECT_EQ(client.projectiles[2].dir.z, host.projectiles[2].dir.z);
    // Without any scatter the comparison above would hold for nothing; two nails of one game must
    // differ.
    EXPECT_NE(host.projectiles[1].dir.z, host.projectiles[2].dir.z);
}

TEST(Shooting, AShotOpensASecretDoor) {
    Game game = armed_game(SHOTGUN);
    // The new map has its open cell for the marine in the same place, so the position from
    // armed_game still fits.
    game.level = level_from_map("############/#M.+.......#/############");
    game.level.doors[0].secret = game.level.doors[0].locked = true;
    hold(game, true, 1);
    EXPECT_FALSE(game.level.doors[0].locked);
}

TEST(Shooting, ABlastOfTheShotgunFromTenMetresPartsAChain) {
    Game game = armed_game(SHOTGUN);
    game.level = level_build(6);
    const std::vector<Prop> props = game.level.props;
    const Vec3 light = hanging_points(game)[0].point;
    Player& marine = game.players[0];
    marine.pos = at_height(ground(light) - Vec2{263, 0}, EYE_HEIGHT);
    // Aims from the eye at the hanging point, 263 away along x.
    marine.pitch = std::atan2(light.y - shot_eye(marine).y, 263.0f);
    // The input number varies the scatter of the pellets, so the chain has to part for twenty
    // different patterns. The props are put back each time, and the second hold gives the shotgun
    // time to be ready again.
    for (uint32_t scatter = 0; scatter < 20; ++scatter) {
        game.level.props = props;
        game.harm.actor_input_seq = scatter;
        hold(game, true, 1);
        EXPECT_EQ(hanging_points(game).size(), 1) << scatter;
        hold(game, false, 60);
    }
}

TEST(Shooting, AFistReachesGiantsInTouch) {
    for (const MachineKind kind : {MachineKind::boss_overlord, MachineKind::arsenal}) {
        Game game = armed_game(FIST);
        game.machines.push_back(machine_new(kind, {400, 96}, game));
        Machine& giant = game.machines[0];
        machine_set_strength(giant, MachineRank::common, true, 1);
        // The distance is the sum of both radii, so the two just touch, however large the giant
        // is.
        game.players[0].pos.x = 400 - machine_radius(giant) - MARINE_RADIUS;
        hold(game, true, 5);
        EXPECT_LT(giant.health, giant.max_health) << int(kind);
    }
}

TEST(Shooting, AFistFeelsASecretDoorJustBeyondItsReach) {
    // The door's cell begins at x = 192. From 76 away the blow opens it, from 90 it doesn't, and
    // in neither case is a hit of the fist reported.
    for (const float gap : {76.0f, 90.0f}) {
        Game game = armed_game(FIST);
        game.level = level_from_map("############/#M.+.......#/############");
        Door& door = game.level.doors[0];
        door.secret = door.locked = true;
        game.players[0].pos.x = 3 * CELL_SIZE - gap;
        hold(game, true, 30);
        EXPECT_EQ(door.locked, gap > 80) << gap;
        EXPECT_EQ(std::ranges::count(game.events, EventKind::fist_hit, &GameEvent::kind), 0) << gap;
    }
}

// Who stands behind a crate sees machines, and hits them; also from the shoulder, with another
// weapon in each cycle.
TEST(Shooting, EveryWeaponReachesWhoStandsBehindACrate) {
    const std::pair<size_t, uint32_t> weapons[] = {
        {SHOTGUN,         1},
        {NAILGUN,         1},
        {ROCKET_LAUNCHER, 1},
        {LIGHTNING,       1},
        {RAILGUN,         1},
        {SWARM,           1},
        {IMPLODER,        1},
        {FIST,            2},
        {FIST,            3},
        {FIST,            4}
    };
    for (const auto& [weapon, cycle] : weapons) {
        Game game = armed_game(weapon);
        game.level = level_from_map("###########/#....b....#/###########");
        game.cycle = cycle;
        const Vec3 place = game.players[0].pos;
        // The crate's near edge is 16 ahead of the marine. Its 999 points must stay whole, which
        // shows that the shots pass it instead of breaking it.
        game.level.props = {
            {.pos = ground(place) + Vec2{36, 0}, .radius = 20, .height = 43, .hp = 999}
        };
        game.machines.push_back(machine_new(MachineKind::brute, {450, 96}, game));
        // The trigger is held for 90 ticks and free for 60, so charged weapons can let go and
        // projectiles have time to arrive. The marine is put back on each tick, so that nothing
        // pushes it away from the crate.
        for (int tick = 0; tick < 150; ++tick) {
            game.players[0].pos = place;
            marine_input_step(game, 0, LocalInput{.fire = tick < 90, .shoulder = true});
            projectiles_step(game);
        }
        const Machine& machine = game.machines[0];
        EXPECT_LT(machine.health, machine.max_health - 3) << weapon << " in cycle " << cycle;
        EXPECT_EQ(game.level.props[0].hp, 999) << weapon << " in cycle " << cycle;
    }
}

TEST(Particles, BurstsSpreadOverTheSkyUntilTheListIsFull) {
    Game game;
    particles_burst(game, {10, 20, 30}, 5, 0xFFFFFF, 100, 2);
    // The shades climb evenly by 18 in each channel, from 165 to 237, rather than at random, so
    // they can be listed.
    const uint32_t shades[] = {0xA5A5A5, 0xB7B7B7, 0xC9C9C9, 0xDBDBDB, 0xEDEDED};
    for (size_t i = 0; i < 5; ++i) {
        EXPECT_EQ(game.particles[i].colour, shades[i]);
        EXPECT_GT(game.particles[i].vel.y, 0);
    }
    // 300 more don't fit; the list stops at its limit.
    particles_burst(game, {}, 300, 0, 100, 2);
    EXPECT_EQ(game.particles.size(), MAX_PARTICLES);
}

TEST(Particles, FlyInHighHallsToo) {
    Game game;
    game.level = level_from_map("999/999/999");
    std::ranges::fill(game.level.ceil, 400);
    const float height = game.level.floor[0] + 50;
    particles_burst(game, {96, height, 96}, 20, 0, 200, 2);
    for (int tick = 0; tick < 6; ++tick) particles_step(game);
    // The highest particle is compared, since others may well have fallen below the start.
    EXPECT_GT(std::ranges::max(game.particles, {}, [](auto& each) { return each.pos.y; }).pos.y,
              height);
}

TEST(Shooting, EmptyWeaponsGiveWayToOthers) {
    for (const size_t weapon : {NAILGUN, RAILGUN, IMPLODER}) {
        Game game = armed_game(weapon);
        game.players[0].gear.ammo[WEAPON_AMMO_TABLE[weapon].pool] = 0;
        hold(game, true, 1);
        // One tick on the trigger is enough to choose another weapon, and the choice goes down the
        // slots, not up.
        EXPECT_LT(game.players[0].gear.weapon_wanted, weapon);
    }
}

TEST(Shooting, TheDeadLaunchNoMoreMissiles) {
    Game game = armed_game(SWARM);
    hold(game, true, 1);
    // A swarm round sends two missiles, one of them later. Death comes between the two, so the
    // second must not follow.
    game.players[0].alive = false;
    hold(game, false, 60);
    EXPECT_EQ(game.projectiles.size(), 1);
}

TEST(Shooting, WhatStandsBehindAnObelisksShieldIsSafe) {
    for (const bool shields : {true, false}) {
        Game game = game_from_map("##########/#M..o..B.#/##########");
        MarineGear& gear = game.players[0].gear;
        gear.owned = ALL_WEAPONS;
        gear.weapon = gear.weapon_wanted = RAILGUN;
        gear.ammo[SLUGS] = 1;
        game.players[0].pitch = -0.05f;  // at the middle of the barrel
        Machine& obelisk = game.machines[0];
        // Turned to face the marine, who stands on the side of -x, so the shield is in the line of
        // fire.
        obelisk.yaw = obelisk.move_yaw = PI;
        obelisk.deployed = shields;
        obelisk.state = MachineState::hold;
        // The railgun fires by itself on tick 61, so 65 are enough to spend the one slug.
        hold(game, true, 65);
        // The run without the shield proves that the shot would reach the barrel and that the
        // shield is what saves it.
        EXPECT_EQ(game.level.props[0].standing, shields);
    }
}
