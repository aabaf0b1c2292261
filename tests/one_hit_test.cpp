/*
 * Strikes single machines in a tiny map and checks what each hit costs: health, the zone that was
 * struck, plates, attacks and the counts of kills. Most tests call the rules for damage directly
 * on the machine at index 0; the last ones step the game to see that a death runs its course and
 * is counted once. They share game_with, which makes a machine that is awake and faces the marine,
 * so front and back are known.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/trig.h"
#include "enemies/damage.h"
#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "enemies/zones.h"
#include "small_game.h"

// A hit is handed from rule to rule. Each of them may take it, and only one.

namespace {

using enum MachineKind;

Game game_with(MachineKind kind, MachineRank rank) {
    // Three rows parted by strokes, with the marine at M and a machine at g. The machine from the
    // map just lends its place to the one that is built below.
    Game game = game_from_map("##########/#M...g...#/##########");
    game.rigs = rigs_shared();
    Machine machine = machine_new(kind, ground(game.machines[0].pos), game);
    machine_set_strength(machine, rank, false, 1);
    machine.id = 1;
    machine.closed = false;
    machine.awake = true;
    machine.yaw = machine.move_yaw = PI;  // looks at the marine
    game.machines[0] = std::move(machine);
    return game;
}

}  // namespace

TEST(OneHit, EachPartTakesItsShare) {
    struct Case {
        // Expected losses, taken from one hit on a fresh machine. Ten on a grey's head cost 15
        // health, one and a half times as much. With 26 that would be 39, but the head falls, 40
        // are lost and the machine is dead.
        MachineKind kind;
        MachineRank rank;
        int zone;  // -1 the body
        int damage;
        int health_lost;
        int zone_lost;
        bool alive;
    };
    using enum MachineRank;
    const Case cases[] = {
        {grey,    common,   -1, 10,  10,  0,  true }, // its body
        {grey,    common,   0,  10,  15,  10, true }, // its head
        {grey,    common,   0,  26,  40,  26, false}, // the head falls
        {grey,    common,   1,  10,  5,   10, true }, // chest armour
        {grey,    common,   2,  10,  10,  0,  true }, // covered by the chest armour
        {brute,   common,   4,  80,  120, 80, true }, // lives on without its head
        {warrior, common,   0,  10,  6,   10, true }, // its gun
        {loader,  common,   2,  10,  10,  0,  true }, // shut eye
        {grey,    champion, -1, 70,  70,  0,  false},
        {turret,  common,   -1, 400, 320, 0,  false},
    };
    for (const auto& [kind, rank, zone, damage, health_lost, zone_lost, alive] : cases) {
        Game game = game_with(kind, rank);
        Machine& machine = game.machines[0];
        // Health and zones are copied before the hit, as machine_break_part changes the machine in
        // place.
        const int health = machine.health;
        const auto zones = machine.parts.zone_health;
        const auto struck = zone < 0 ? std::nullopt : std::optional(size_t(zone));
        machine_break_part(game, 0, struck,
                           {damage, machine_aim_point(machine), Vec2(0, 96), Vec2(10, 0)});
        const std::string name = machine_display_name(machine) + " zone " + std::to_string(zone);
        EXPECT_EQ(health - machine.health, health_lost) << name;
        // A hit on the body has no zone of its own, so zone 0 is looked at instead and must have
        // lost nothing.
        const size_t known = struck.value_or(0);
        EXPECT_EQ(zones[known] - machine.parts.zone_health[known], zone_lost) << name;
        EXPECT_EQ(machine.alive, alive) << name;
        EXPECT_EQ(game.run.kills, alive ? 0 : 1) << name;
        // Large machines are counted when they have fallen apart.
        EXPECT_EQ(game.kills, !alive && !is_large_kind(kind)) << name;
    }
}

TEST(OneHit, PlatesTakeTheWholeHitAndFallOff) {
    Game game = game_with(grey, MachineRank::armoured);
    Machine& machine = game.machines[0];
    const Rig& rig = *machine_rig(game, machine);
    // The point is worked out before the first hit and used for both, so the second one strikes
    // just where the plate has been.
    const Vec3 plate = machine_part_points(rig, machine, rig.plates)[0];
    const int health = machine.health;
    machine_break_part(game, 0, {}, {30, plate, Vec2(0, 96)});
    EXPECT_EQ(machine.health, health);
    EXPECT_EQ(machine.parts.plates_lost, 1);
    EXPECT_TRUE(machine.awake);
    machine_break_part(game, 0, {}, {30, plate, Vec2(0, 96)});
    EXPECT_EQ(machine.health, health - 30) << "the bare spot is hit";
}

TEST(OneHit, RaysFindWhatTheyAimAt) {
    Game game = game_with(grey, MachineRank::common);
    const Machine& machine = game.machines[0];
    const Vec3 eye{96, 45, machine.pos.z};
    for (const ZonePoint& zone : machine_zone_points(machine_rig(game, machine), machine)) {
        const Vec3 way = zone.point - eye;
        // Dividing by the length makes the direction a unit vector, so that the 1000 is a distance
        // in the map. One hit is expected for one machine, even where the ray passes through
        // several of its zones.
        const auto hits = machine_ray_hits(game, eye, way * (1 / length(way)), 1000);
        ASSERT_EQ(hits.size(), 1);
        EXPECT_EQ(hits[0].zone, zone.zone);
    }
    EXPECT_TRUE(machine_ray_hits(game, eye, {0, 1, 0}, 1000).empty());
    EXPECT_TRUE(machine_ray_hits(game, eye, {1, 0, 0}, 100).empty()) << "too far";
}

// Legs and arms stand far out of the round bodies that stop other machines.
TEST(OneHit, WhateverIsSeenOfAMachineCanBeHit) {
    for (const auto& [kind, giant] : {
             std::pair{siege,         false},
             std::pair{stalker,       false},
             std::pair{boss_overlord, true }
    }) {
        Game game = game_with(kind, MachineRank::common);
        Machine& machine = game.machines[0];
        // game_with has made a machine of common size; this sets its strength once more with the
        // giant flag, before the rig's stance is taken.
        machine_set_strength(machine, MachineRank::common, giant, 1);
        const Rig& rig = *machine_rig(game, machine);
        const MachineStance stance = machine_stance(&rig, machine);
        std::vector<Vec3> places, normals;
        rig_skin_vertices(rig, machine_layers(rig, machine), stance.bends, places, normals);
        const Vec3 eye = machine.pos + Vec3{-400, 45, 60};
        // Every seventh face is enough to cover the whole skin and keeps the test short.
        for (size_t i = 0; i < rig.faces.size(); i += 7) {
            const auto [a, b, c] = rig.faces[i].vertex;
            const Vec3 middle = (places[a] + places[b] + places[c]) * (1.0f / 3);
            const Vec2 ahead = heading_direction(stance.yaw);
            // Turns the middle of the face from the machine's own axes into the map's. With
            // `ahead` at (-1, 0) the point (10, 20, 5) becomes (-10, 20, -5) from the machine's
            // position.
            const Vec3 point = machine.pos + Vec3{middle.x * ahead.x - middle.z * ahead.z, middle.y,
                                                  middle.x * ahead.z + middle.z * ahead.x};
            EXPECT_FALSE(machine_ray_hits(game, eye, unit_vector(point - eye), 1000).empty())
                << stats_of(kind).id << " face " << i;
        }
    }
}

TEST(OneHit, MachinesWithoutTheirLastGunBreakOffTheAttack) {
    Game game = game_with(warrior, MachineRank::common);
    Machine& machine = game.machines[0];
    machine_choose_attack(machine, 0);
    ASSERT_EQ(machine.state, MachineState::windup);
    machine.hurt.flinch_guard = 5;  // it is the loss that stops it, not the pain
    // Zone 0 is the warrior's gun, and 28 is enough to break it. Attack 0 needs the gun and is
    // given up in the middle of its windup; attack 1 stays.
    machine_break_part(game, 0, 0, {28, machine_aim_point(machine), Vec2(0, 96)});
    EXPECT_EQ(machine.state, MachineState::ready);
    EXPECT_FALSE(attack_usable(machine, 0));
    EXPECT_TRUE(attack_usable(machine, 1)) << "it strikes with the broken arm";
}

TEST(OneHit, ShieldsAndArmourOfSomeKinds) {
    Game game = game_with(obelisk, MachineRank::common);
    Machine& guard = game.machines[0];
    guard.deployed = true;
    guard.state = MachineState::hold;
    const int health = guard.health;
    // The machine looks toward smaller x, so a source at x = 0 is in front of it and one at x =
    // 1000 behind it.
    machine_take_damage(game, 0, {.damage = 50, .source = Vec2(0, guard.pos.z + 5)});
    EXPECT_EQ(guard.health, health) << "from the front";
    machine_take_damage(game, 0, {.damage = 50, .source = Vec2(1000, guard.pos.z)});
    EXPECT_EQ(guard.health, health - 50) << "from behind";

    // Replaces the whole game, so `guard` must not be used from here on.
    game = game_with(boss_voidtyrant, MachineRank::common);
    Machine& tyrant = game.machines[0];
    machine_break_part(game, 0, {}, {40, machine_aim_point(tyrant), Vec2(0, 96)});
    EXPECT_EQ(tyrant.health, 1200);
    machine_break_part(game, 0, {}, {40, machine_aim_point(tyrant), Vec2(0, 96)});
    EXPECT_GT(tyrant.parts.exposed_timer, 0) << "much fire opens it";
    // The second and third hit cost 50 health between them, now that it is open.
    machine_break_part(game, 0, 2, {40, machine_aim_point(tyrant), Vec2(0, 96)});
    EXPECT_EQ(tyrant.health, 1150);
}

TEST(OneHit, LargeMachinesFallApartBeforeTheyAreGone) {
    Game game = game_with(turret, MachineRank::common);
    machine_take_damage(game, 0, {.damage = 1000, .source = Vec2(0, 96)});
    int ticks = 0;
    // Stops after 1000 ticks if the machine never goes, and at the first failure, which would
    // otherwise be repeated every tick.
    for (; !game.machines.empty() && ticks < 1000 && !HasFailure(); ++ticks) {
        // The test moves the time of death on by itself, since the whole game is not stepped here.
        game.machines[0].death_time += TICK;
        machines_dying_step(game);
        machines_remove_dead(game);
        // The kill is expected from 1.8 seconds on and not a tick earlier. An empty list is asked
        // for first, because there is no machine to look at then.
        EXPECT_EQ(game.kills, game.machines.empty() || game.machines[0].death_time >= 1.8f);
    }
    // 7.6 seconds or 456 ticks in all, give or take three.
    EXPECT_NEAR(float(ticks) / 60, 4 + 1.8f + 1.8f, 0.05f);
    EXPECT_EQ(game.kills, 1);
    EXPECT_EQ(game.run.kills, 1);
}

TEST(OneHit, ADeadBossFallsApartAndThenThePortalOpens) {
    Game game = game_with(boss_overlord, MachineRank::common);
    machine_apply_damage(game.machines[0], 100000);
    const auto wait = [&game](float seconds) {
        for (int tick = 0; float(tick) < seconds * 60; ++tick) game_step(game, {}, {});
    };
    // The portal must still be shut after 150 ticks and open 30 ticks later.
    wait(2.5f);
    EXPECT_FALSE(game.boss_down);
    wait(0.5f);
    EXPECT_TRUE(game.boss_down);
}

TEST(OneHit, AMarineShootsAMachineAndEachHitCountsOnce) {
    Game game = game_with(grey, MachineRank::common);
    game.machines[0].waits = true;
    Player& marine = game.players[0];
    marine.gear.ammo[SHELLS] = 30;
    const auto impacts = [&] {
        return std::ranges::count(game.events, EventKind::pellet_hit, &GameEvent::kind);
    };
    game_step(game, {.fire = true}, {});
    EXPECT_EQ(impacts(), 6) << "one for each pellet";
    for (int tick = 0; tick < 1200 && game.machines[0].alive; ++tick)
        game_step(game, {.fire = true}, {});
    EXPECT_FALSE(game.machines[0].alive);
    EXPECT_EQ(game.kills, 1);
    EXPECT_EQ(game.run.kills, 1);
    ASSERT_EQ(game.stats.sector.size(), 1);
    const auto& counters = game.stats.sector[0].counters;
    EXPECT_EQ(counters[MarineStats::kills], 1);
    // One shell makes one shot, however many pellets fly. Hits are counted by the shot too, so
    // they cannot outnumber the shots although six pellets strike at once.
    EXPECT_EQ(counters[MarineStats::shots], 30 - marine.gear.ammo[SHELLS]);
    EXPECT_LE(counters[MarineStats::hits], counters[MarineStats::shots]);
    EXPECT_GE(counters[MarineStats::damage], 40);
}
