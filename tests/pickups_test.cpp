/*
 * Checks what pickups give, how many may lie about, which ammunition is dropped and how vaults
 * hand out weapons. Each test builds a small level from a text map, whose rows are parted by
 * slashes, changes a few fields by hand and calls the step under test itself. Nothing else in the
 * game moves meanwhile, so a changed value comes from that step.
 */
#include <gtest/gtest.h>

#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "game/loot.h"
#include "game/vaults.h"
#include "small_game.h"

TEST(Pickups, GiveWhatTheMarineCanUse) {
    struct Case {
        PickupKind kind;
        int health;
        int health_after;
        int shells;
        int shells_after;
        bool taken;
    };
    // Health gives 25 and shells give 8, both capped at 100: 90 health becomes 100 and not 115. A
    // marine who is already full leaves the thing where it lies.
    for (const Case& c : {
             Case{PickupKind::health, 60,  85,  30,  30,  true },
             Case{PickupKind::health, 90,  100, 30,  30,  true },
             Case{PickupKind::health, 100, 100, 30,  30,  false},
             Case{PickupKind::shells, 100, 100, 30,  38,  true },
             Case{PickupKind::shells, 100, 100, 95,  100, true },
             Case{PickupKind::shells, 100, 100, 100, 100, false},
    }) {
        Game game = game_from_map("M");
        Player& marine = game.players[0];
        marine.health = c.health;
        marine.gear.ammo[SHELLS] = c.shells;
        loot_spawn_pickup(game, c.kind, {marine.pos.x + 29, marine.pos.z});
        pickups_step(game);
        EXPECT_EQ(marine.health, c.health_after);
        EXPECT_EQ(marine.gear.ammo[SHELLS], c.shells_after);
        EXPECT_EQ(game.pickups[0].taken, c.taken);
        // The first step only marks a thing as taken, which is why it can still be read above. The
        // second removes it from the list.
        pickups_step(game);
        EXPECT_EQ(game.pickups.empty(), c.taken);
    }
}

TEST(Pickups, MatesHearWhoFoundTheMap) {
    Game game = game_from_map("M..M");
    game.players[1].id = 3;
    loot_spawn_pickup(game, PickupKind::map, ground(game.players[1].pos));
    pickups_step(game);
    // The number in the message is not the id, which was set to 3 above.
    EXPECT_EQ(game.hud.text, "MARINE 2 FOUND THE SECTOR MAP - IT IS ON YOUR MAP");
}

TEST(Pickups, DropsAreLimitedAndFitTheWeaponsOfTheMarine) {
    Game game = game_from_map("M.F");
    // The fuse of the map and 30 drops make 31 things, 6 over the limit of 25. The oldest drops go
    // and the fuse stays, so drops 7 to 30 are left behind it.
    for (int i = 0; i < 30; ++i) loot_spawn_pickup(game, PickupKind::cells, {500, 500});
    ASSERT_EQ(game.pickups.size(), 25u);
    EXPECT_EQ(game.pickups[0].kind, PickupKind::fuse);
    EXPECT_EQ(game.pickups[1].drop_id, 7);

    Player& marine = game.players[0];
    EXPECT_EQ(loot_pick_ammo_drop(marine, 1), PickupKind::shells);
    marine.gear.owned |= 1 << NAILGUN | 1 << RAILGUN;
    marine.gear.ammo = {0, 100, 0, 0, 9};
    EXPECT_EQ(loot_pick_ammo_drop(marine, 1), PickupKind::slugs);
    marine.health = 44;
    EXPECT_EQ(loot_pick_ammo_drop(marine, 3), PickupKind::health);
}

TEST(Vaults, OpenForWhoIsNearAndSeesThem) {
    const std::pair<const char*, bool> cases[] = {
        {"V.M",  true },
        {"V..M", false},
        {"V#M",  false},
    };
    // The first and last maps have the same distance and differ only in the wall between, so sight
    // decides there; the second is one cell too far.
    for (auto [map, opens] : cases) {
        Game game = game_from_map(map);
        vaults_step(game);
        EXPECT_EQ(game.level.vaults[0].state == VaultState::opening, opens) << map;
    }
}

TEST(Vaults, GiveTheWeaponToEverybody) {
    Game game = game_from_map("V.MM");
    Vault& vault = game.level.vaults[0];
    vault.weapon = ROCKET_LAUNCHER;
    Player& marine = game.players[0];
    const auto wait = [&](float seconds) {
        for (int tick = 0; tick < int(seconds * 60); ++tick) vaults_step(game);
    };
    wait(4.1f);
    EXPECT_EQ(vault.state, VaultState::open);
    marine.pos.x = 60;
    wait(0.1f);
    EXPECT_EQ(marine.gear.weapon, size_t(ROCKET_LAUNCHER));
    EXPECT_EQ(marine.gear.ammo[ROCKETS], 10);
    EXPECT_EQ(game.hud.banner.title, "ROCKETS ARMED");
    EXPECT_EQ(vault.state, VaultState::open) << "one still lacks it";
    game.players[1].pos.x = 60;
    // The first marine still stands at the vault during this wait, yet his rockets stay at 10.
    wait(0.1f);
    EXPECT_EQ(vault.state, VaultState::emptied);
    EXPECT_EQ(marine.gear.ammo[ROCKETS], 10) << "only once";
}

TEST(Pickups, LootLiesBesideTheWreckWhereTheMarineSeesIt) {
    for (const char kind : {'g', 'b'}) {  // leave one thing and two
        Game game = game_from_map(std::string("#########/#.......#/#.M...") + kind +
                                  ".#/#.......#/#########");
        const Machine& machine = game.machines[0];
        const Vec2 marine = ground(game.players[0].pos);
        const Vec2 wreck = ground(machine.pos);
        machine_kill(game, 0, {});
        EXPECT_FALSE(game.pickups.empty());
        for (const Pickup& loot : game.pickups) {
            // Loot must lie clear of the wreck's radius by more than 10, and the next check wants
            // it on the marine's side.
            EXPECT_GT(length(loot.pos - wreck), machine_radius(machine) + 10) << kind;
            EXPECT_LT(length(loot.pos - marine), length(wreck - marine)) << kind;
        }
    }
}
