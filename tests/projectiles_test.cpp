/*
 * Checks shots in flight and the burning pools that some machines leave. Shots are put straight
 * into the list of a small game, then only the projectile step runs, sixty times for each second,
 * so marines and machines stay where the map put them. Results are read from health, from the
 * events and from what is left in the list.
 */
#include <gtest/gtest.h>

#include "game/downed.h"
#include "game/pools.h"
#include "game/shots.h"
#include "small_game.h"

namespace {

void fly(Game& game, float seconds) {
    for (int tick = 0; tick < int(seconds * 60); ++tick) projectiles_step(game);
}

// Makes a shot at a height of 30 that flies along +x. Shots not fired by a marine get 255 as their
// owner, and marines' shots get 0, the first player.
Projectile shot_from(Vec2 place, ProjectileType type, bool from_marine) {
    return {.pos = at_height(place, 30),
            .dir = Vec3{1},
            .life = 3,
            .damage = 1,
            .owner = from_marine ? uint8_t(0) : uint8_t(255),
            .type = type,
            .from_marine = from_marine};
}

}  // namespace

TEST(Projectiles, StrikeTheOtherSideAndBurst) {
    using enum ProjectileType;
    struct Case {
        ProjectileType type;
        bool from_marine;
        int health_lost;  // of the marine in the way
        EventKind event;
    };
    const Case cases[] = {
        {bolt,           false, 10, EventKind::machine_bolt_hit    },
        {bullet,         false, 2,  EventKind::bullet_hit          },
        {seeker,         false, 18, EventKind::machine_seeker_blast},
        {machine_rocket, false, 14, EventKind::pod_blast           },
        {bolt,           true,  0,  EventKind::bolt_hit            }, // flies on to the wall
        {nail,           true,  0,  EventKind::nail_hit            },
        {rocket,         true,  0,  EventKind::rocket_blast        },
    };
    for (const Case& c : cases) {
        Game game = game_from_map("###########/#....M....#/###########");
        game.projectiles = {shot_from({96, 96}, c.type, c.from_marine)};
        // This is shorter than the life of 3 that the shots are given, so an empty list means that
        // they struck something and did not just run out.
        fly(game, 2.5f);
        EXPECT_TRUE(game.projectiles.empty()) << int(c.type);
        // The shots all carry a damage of 1, so the differences in health come from their type and
        // side.
        EXPECT_NEAR(100 - game.players[0].health, c.health_lost, 3) << int(c.type);
        ASSERT_FALSE(game.events.empty()) << int(c.type);
        EXPECT_EQ(game.events[0].kind, c.event) << int(c.type);
    }
}

TEST(Projectiles, TheirDamageAloneIsPutDownToTheMachineBehindThem) {
    const auto shot = [](Game& game) {
        game.projectiles = {shot_from({96, 96}, ProjectileType::bolt, false)};
        game.projectiles[0].source_kind = MachineKind::spitter;
        fly(game, 2.5f);
    };
    const auto pool = [](Game& game) {
        burning_pool_add(game, at_height(game.players[0].pos, 0), MachineKind::spitter);
        for (int tick = 0; tick < 60; ++tick) burning_pools_step(game);
    };
    // The plus turns each lambda into a plain function pointer, which gives the two a common type
    // for the list.
    for (void (*harm)(Game&) : {+shot, +pool}) {
        Game game = game_from_map("###########/#....M....#/###########");
        Player& marine = game.players[0];
        // Held by reference, so it shows the tally as it stands after the harm.
        const int& tally = game.harm.damage_by_kind[size_t(MachineKind::spitter)];
        harm(game);
        const int lost = 100 - marine.health;
        EXPECT_GT(lost, 0);
        // Clears the pause after a hit, so that the 20 below count. They have no machine behind
        // them: health falls further, but the tally stays at what the shot or pool took.
        marine.hit_cooldown = 0;
        player_take_damage(game, 0, 20);
        EXPECT_LT(marine.health, 100 - lost);
        EXPECT_EQ(tally, lost);
    }
}

TEST(Projectiles, MarinesShotsHurtMachinesThroughTheirParts) {
    for (const ProjectileType type : {ProjectileType::nail, ProjectileType::rocket}) {
        Game game = game_from_map("###########/#....b....#/###########");
        const int strength = game.machines[0].health;
        game.projectiles = {shot_from({96, 96}, type, true)};
        fly(game, 1.5f);
        const int lost = strength - game.machines[0].health;
        EXPECT_GE(lost, type == ProjectileType::nail ? 9 : 140);
    }
}

TEST(Projectiles, ASplitterFallsInSixPiecesAndAnImplosionLeavesItsField) {
    Game game = game_from_map("###########/#.........#/#.........#/#.........#/###########");
    game.projectiles = {shot_from({96, 160}, ProjectileType::splitter, false)};
    // The splitter breaks up after 0.1 seconds, halfway through the flight below.
    game.projectiles[0].fall_delay = 0.1f;
    fly(game, 0.2f);
    ASSERT_EQ(game.projectiles.size(), 6u);
    EXPECT_EQ(game.projectiles[0].type, ProjectileType::fragment);

    // Replacing the list also clears away the six pieces. The implosion first turns into a field,
    // which must end with its blast within the next 0.4 seconds.
    game.projectiles = {shot_from({600, 160}, ProjectileType::implosion, true)};
    fly(game, 0.35f);
    ASSERT_EQ(game.projectiles.size(), 1u);
    EXPECT_EQ(game.projectiles[0].type, ProjectileType::implosion_field);
    fly(game, 0.4f);
    EXPECT_TRUE(game.projectiles.empty());
    EXPECT_EQ(game.events.back().kind, EventKind::implosion_blast);
}

// The list changes while it is walked.
TEST(Projectiles, AFightFullOfShotsComesToItsEnd) {
    Game game =
        game_from_map("##############/#M..g.B.w..b.#/#.~..1....s..#/#M...B..+...t#/##############");
    for (int i = 0; i < 220; ++i) {
        // Goes through the projectile types in turn, while the side changes after every 22 shots,
        // so that types and sides mix.
        const auto type = ProjectileType(size_t(i) % PROJECTILE_TYPES);
        Projectile shot =
            shot_from({float(96 + i * 37 % 700), float(96 + i * 61 % 128)}, type, i / 22 % 2 == 0);
        // The remainders 0, 1 and 2 give the directions -x, +z and +x, so no shot is left without
        // one.
        shot.dir.x = float(i % 3 - 1);
        shot.dir.z = i % 3 == 1 ? 1 : 0;
        shot.gravity = i % 5 == 0;
        shot.fall_delay = float(i % 4) * 0.2f;
        shot.target_id = uint8_t(i % 4);
        game.projectiles.push_back(shot);
    }
    // Twice the life of a shot, which leaves time for the pieces and fields that shots turn into.
    fly(game, 6);
    EXPECT_TRUE(game.projectiles.empty());
}

TEST(BurningPools, BurnWhoStandsInThemTwiceASecond) {
    for (const auto& [source, health] : {
             std::pair{MachineKind::spitter, 88},
             std::pair{MachineKind::serpent, 80}
    }) {
        Game game = game_from_map("M");
        Player& marine = game.players[0];
        burning_pool_add(game, at_height(marine.pos, 60), source);
        burning_pool_add(game, {marine.pos.x + 20, 60, marine.pos.z}, source);  // the same pool
        ASSERT_EQ(game.burning_pools.size(), 1u);
        // Somewhat over two seconds, enough for four burns: 4 * 3 takes a marine from 100 to 88,
        // and 4 * 5 takes him to 80.
        for (int tick = 0; tick < 130; ++tick) burning_pools_step(game);
        EXPECT_EQ(marine.health, health);
    }
}
