/*
 * Sets off blasts, shots and hits in tiny games built from text maps and checks who is hurt and
 * what gives way. The first tests call explosion_apply_damage with one shared rocket; the later
 * ones break props and supports one after the other, where the last of a group must bring about
 * the change. State carries over within a test, so the order of its hits matters.
 */
#include <gtest/gtest.h>

#include "enemies/damage.h"
#include "enemies/enemies.h"
#include "game/combat.h"
#include "game/hazards.h"
#include "small_game.h"

namespace {

// A marine takes at most 40 from it, others up to 100.
constexpr BlastParams ROCKET{.amount = 100, .marine_amount = 40, .radius = 100, .by_marine = true};

}  // namespace

TEST(Blasts, HurtByDistanceAndThrowMarinesUp) {
    Game game = game_from_map("##########/#M.b....B#/##########");
    Player& marine = game.players[0];
    marine.armour = 100;
    Machine& brute = game.machines[0];
    const int strength = brute.health;
    // The marine stands two cells away, 128 units, beyond the radius of 100.
    explosion_apply_damage(game, at_height(brute.pos, 20), ROCKET);
    EXPECT_EQ(marine.health, 100) << "out of reach";
    EXPECT_LT(brute.health, strength);
    EXPECT_TRUE(game.level.props[0].standing);

    explosion_apply_damage(game, at_height(marine.pos, 20), ROCKET);
    // 39 of the 40 are lost although armour is at 100.
    EXPECT_EQ(marine.health, 61) << "armour does not help against one's own rocket";
    EXPECT_GT(marine.velocity.y, 600);

    // At the place of the prop but in the marine's row, 20 above the ground.
    explosion_apply_damage(game, {game.level.props[0].pos.x, 20, marine.pos.z}, ROCKET);
    EXPECT_FALSE(game.level.props[0].standing);
}

// However wide and high they are.
TEST(Blasts, HurtGiantsAtTheirHull) {
    Game game = game_from_map("##########/#........#/##########");
    game.machines.push_back(machine_new(MachineKind::arsenal, {300, 96}, game));
    Machine& giant = game.machines[0];
    machine_set_strength(giant, MachineRank::common, true, 1);
    for (const float height : {20.0f, 160.0f}) {
        // Read anew for each height, since the second blast hits a giant already hurt by the
        // first.
        const int before = giant.health;
        // 10 units outside the hull, beside the feet and then high up. Damage has to be reckoned
        // from the hull, not from the middle of so wide a machine.
        const Vec3 hull = giant.pos + Vec3{machine_radius(giant) + 10, height, 0};
        explosion_apply_damage(game, hull, ROCKET);
        EXPECT_GE(before - giant.health, 40) << height;
    }
}

TEST(Blasts, ShootDownWhatTheOtherSideFired) {
    struct Case {
        ProjectileType type;
        bool from_marine;
        int damage_left;
    };
    // -80 is 20 less the full 100. The marine's own seeker is spared by a marine's rocket, but a
    // mine goes off whoever laid it.
    for (const auto& [type, from_marine, damage_left] : {
             Case{ProjectileType::seeker, false, -80},
             Case{ProjectileType::seeker, true,  20 },
             Case{ProjectileType::mine,   true,  -80},
    }) {
        Game game = game_from_map("...");
        game.projectiles = {
            {.damage = 20, .type = type, .from_marine = from_marine}
        };
        explosion_apply_damage(game, {50, 0, 0}, ROCKET);
        EXPECT_EQ(game.projectiles[0].damage, damage_left);
    }
}

TEST(Props, BrokenRelaysOpenTheirGate) {
    Game game = game_from_map("#######/#M+BBB#/#######");
    Door& gate = game.level.doors[0];
    gate.locked = true;
    gate.gate = 3;
    // The number 3 ties relays to the gate. The middle prop has no entry, so breaking it must
    // leave the gate locked.
    game.level.breakers = {
        {.prop = 0, .number = 3},
        {.prop = 2, .number = 3}
    };
    // The result tells whether this hit broke the prop: 5 is too little, 50 is enough.
    EXPECT_FALSE(prop_take_hit(game, 0, 5));
    EXPECT_TRUE(prop_take_hit(game, 0, 50));
    EXPECT_EQ(game.hud.text, "RELAY 1/2 DOWN - NEXT: HYDROPONICS");
    EXPECT_TRUE(prop_take_hit(game, 1, 50));
    EXPECT_TRUE(gate.locked);
    EXPECT_TRUE(prop_take_hit(game, 2, 50));
    EXPECT_FALSE(gate.locked);
    EXPECT_EQ(game.hud.text, "RELAY DOWN - HYDROPONICS OPEN");
}

TEST(Props, MachinesSleepUntilTheLastPylonFalls) {
    Game game = game_from_map("#########/#M.b.BB.#/#########");
    Machine& boss = game.machines[0];
    boss.sealed = true;
    boss.awake = false;
    game.level.pylons = {0, 1};
    explosion_apply_damage(game, at_height(boss.pos, 20), ROCKET);
    player_hitscan(game, 0, 0, 0, 50, 900);
    // Neither the blast nor the shot may take health while it is sealed.
    EXPECT_EQ(boss.health, boss.max_health);
    EXPECT_TRUE(std::ranges::any_of(game.events, is_loud_ping)) << "and shots glance off it";
    prop_take_hit(game, 0, 50);
    EXPECT_TRUE(game.hud.text.starts_with("ENERGY PYLON 1/2 DOWN - NEXT: ")) << game.hud.text;
    // One pylon still stands. The second both unseals and wakes the machine.
    EXPECT_TRUE(boss.sealed);
    prop_take_hit(game, 1, 50);
    EXPECT_FALSE(boss.sealed);
    EXPECT_TRUE(boss.awake);
}

TEST(Supports, FallWithTheLastOne) {
    Game game = game_from_map("#######/#M....#/#######");
    game.level.loads = {
        {.cell0 = {3, 1},
         .cell1 = {4, 1},
         .dir = Vec2{1},
         .pos = Vec3{256, 120, 96},
         .support_hits = {2, 1},
         .supports = 2,
         .kind = LoadKind::hoist}
    };
    DropLoad& load = game.level.loads[0];
    // Support 0 bears two hits and support 1 a single one. The third hit on support 0 is one too
    // many and must not count against the other, so the load is still at rest before the last hit.
    for (const uint64_t support : {0, 0, 0, 1}) {
        EXPECT_EQ(load.state, LoadState::still);
        drop_load_support_hit(game, support, {});
    }
    EXPECT_EQ(load.state, LoadState::shaking);
}
