/*
 * Follows a marine from the blow to the way back: armour takes its share, health runs out, and a
 * standing mate makes the difference between dead and downed. Blows come straight from
 * player_take_damage, while game_step moves the clocks for help, bleeding out and return. The
 * restart button is played through the input given to ticks.
 */
#include <gtest/gtest.h>

#include "game/acting.h"
#include "game/downed.h"
#include "game/game.h"
#include "game/sectors.h"
#include "small_game.h"

namespace {

void ticks(Game& game, float seconds, const LocalInput& input = {}) {
    for (int tick = 0; tick < int(seconds * 60); ++tick) game_step(game, input, {});
}

}  // namespace

TEST(Downed, DamageGoesThroughArmourAndTakesMarinesDown) {
    struct Case {
        const char* map;
        int armour;
        uint32_t cycle;
        int damage;
        int health_left;
        int armour_left;
        bool alive;
    };
    // Armour takes 60 percent of a blow while it lasts: of 25 it stops 15, which leaves 35 of 50,
    // and 10 go to health. With 4 armour, 21 get through. The same 10 damage costs 13 health in
    // cycle 3 and 16 in cycle 9.
    const Case cases[] = {
        {"M",  50, 1, 25,  90, 35, true },
        {"M",  4,  1, 25,  79, 0,  true },
        {"M",  0,  3, 10,  87, 0,  true },
        {"M",  0,  9, 10,  84, 0,  true },
        {"M",  0,  1, 100, 0,  0,  false},
        {"MM", 0,  1, 100, 1,  0,  true }, // down, for somebody can help
    };
    for (const Case& c : cases) {
        Game game = game_from_map(c.map);
        game_step(game, {}, {});
        game.cycle = c.cycle;
        Player& marine = game.players[0];
        marine.armour = c.armour;
        player_take_damage(game, 0, c.damage);
        player_take_damage(game, 0, c.damage);  // too soon after the first
        EXPECT_EQ(marine.health, c.health_left) << c.damage;
        EXPECT_EQ(marine.armour, c.armour_left) << c.damage;
        EXPECT_EQ(marine.alive, c.alive) << c.map;
    }
}

TEST(Downed, WhoFallsReadsWhatItWas) {
    const struct {
        Actor actor;
        const char* fate;
    } cases[] = {
        {{.machine = MachineKind::siege}, "SIEGE WALKER GOT YOU"  },
        {{.marine = 0},                   "YOUR OWN BLAST GOT YOU"},
        {{.marine = 1, .thing = "LOAD"},  "LOAD GOT YOU"          },
        {{},                              "THE HERALD GOT YOU"    },
    };
    // Alone the marine dies, with a mate it goes down; the words must be the same.
    for (const char* map : {"M", "MM"}) {
        for (const auto& [actor, fate] : cases) {
            Game game = game_from_map(map);
            ticks(game, 0.1f);
            game.titan.list = {Titan{.kind = TitanKind::herald}};
            // player_take_damage is given no actor, so this object has to be alive around the call
            // to name one.
            const Acting acting(game, actor);
            player_take_damage(game, 0, 500);
            EXPECT_EQ(game.hud.fate, fate) << map;
        }
    }
}

TEST(Downed, AMateHelpsUpAndWithoutOneAMarineBleedsOut) {
    Game game = game_from_map("#######/#MM...#/#######");
    Player& marine = game.players[0];
    Player& mate = game.players[1];
    ticks(game, 0.1f);
    player_take_damage(game, 0, 500);
    ASSERT_TRUE(marine_is_downed(marine));
    // The two stand 64 apart, near enough for help: past 0.7 after 2 seconds, and up again by 2.6.
    ticks(game, 2);
    EXPECT_GT(marine.revive, 0.7f);
    ticks(game, 0.6f);
    EXPECT_FALSE(marine_is_downed(marine));
    EXPECT_EQ(marine.health, 30);

    // Now 214 apart, too far to help.
    mate.pos.x += 150;
    ticks(game, 2);
    player_take_damage(game, 0, 500);
    // Still alive after 14.9 seconds on the ground, dead after 15.1.
    ticks(game, 14.9f);
    EXPECT_TRUE(marine_is_downed(marine));
    ticks(game, 0.2f);
    EXPECT_FALSE(marine.alive);

    // Back after 15 seconds, for a mate still stands.
    ticks(game, 14.8f, {.restart = true});
    EXPECT_FALSE(marine.alive);
    ticks(game, 0.4f, {.restart = true});
    EXPECT_TRUE(marine.alive);
    EXPECT_EQ(marine.health, 100);
}

TEST(Downed, WhoIsTakenAlongIsHelpedUp) {
    Game game = game_new(0);
    game.players.push_back(player_reset_spawn(game, 1));
    // Health 5 is merely hurt and gets nothing; health 1 with bleed_out running is a downed
    // marine.
    game.players[0].health = 5;
    game.players[1].health = 1;
    game.players[1].bleed_out = BLEED_OUT_TIME;
    sector_advance(game);
    EXPECT_EQ(game.players[0].health, 5);
    EXPECT_EQ(game.players[1].health, 30);
    EXPECT_FALSE(marine_is_downed(game.players[1]));
}

TEST(Downed, TheSectorStartsAnewWhenEverybodyIsDown) {
    Game game = game_from_map("#######/#MM...#/#######");
    ticks(game, 0.1f);
    player_take_damage(game, 0, 500);
    player_take_damage(game, 1, 500);
    ticks(game, 0.1f, {.restart = true});
    EXPECT_EQ(game.end_state, EndState::all_down);
    const uint8_t entry = game.sector_entry;
    ticks(game, 2, {.restart = true});  // held since before
    EXPECT_EQ(game.sector_entry, entry);
    // A button held through the fall does not count: it must be let go and pressed again.
    ticks(game, 0.1f);
    ticks(game, 0.1f, {.restart = true});
    EXPECT_EQ(game.sector_entry, entry + 1);
    EXPECT_EQ(game.end_state, EndState::running);

    player_take_damage(game, 0, 500);
    player_take_damage(game, 1, 500);
    ticks(game, 0.2f);
    ticks(game, 0.1f, {.restart = true});  // as soon as the screen asks for it
    // The early press is not acted on yet, but it is kept: the restart follows within the next
    // second with no button held.
    EXPECT_EQ(game.sector_entry, entry + 1);
    ticks(game, 1);
    EXPECT_EQ(game.sector_entry, entry + 2);
}
