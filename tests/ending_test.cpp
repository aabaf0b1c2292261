/*
 * Plays the end of the last sector, from the fall of its boss to the first sector of the next
 * cycle. The tests turn on game.ending, which is set while the ending runs. Its timer climbs from
 * below zero: the results come first, a click on them takes it to 0, and a second click later
 * leads on.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "enemies/dying.h"
#include "enemies/titan_fight.h"
#include "game/downed.h"
#include "game/ending.h"
#include "game/sectors.h"
#include "gfx/gfx_camera.h"
#include "hud/ending_screen.h"
#include "hud/hud.h"
#include "small_game.h"

TEST(Ending, MachinesFallSilentWhereTheyStand) {
    Game game = game_from_map("M.gggggggggg");
    game.machines[9].kind = MachineKind::boss_overlord;
    game.projectiles.push_back({.from_marine = true});
    game.projectiles.push_back({.from_marine = false});
    ending_silence_machines(game, game.machines[9].pos);
    // Ten machines stand in a row and the point is the last of them, so the eight nearest fall; 0
    // and 1, the farthest, get a death_time long past.
    EXPECT_EQ(game.ragdolls.size(), 8u);
    EXPECT_EQ(game.projectiles.size(), 1u);
    for (size_t i = 0; i < game.machines.size(); ++i) {
        EXPECT_FALSE(game.machines[i].alive);
        EXPECT_EQ(game.machines[i].death_time > 100, i < 2) << "only the nearest are seen to fall";
    }
    machines_dying_step(game);
    EXPECT_EQ(game.kills, 0) << "a large one dies twice";
}

TEST(Ending, WaitsForTheFallOfTheLastTitanWhoeverStandsInThePortal) {
    Game game = game_new(0);
    sector_enter(game, level_build(10), false);
    game.cheat.no_harm = true;
    // The marine stands in the portal from the start, and must not be carried off before the titan
    // has fallen.
    game.players[0].pos = raised(*game.level.exit, EYE_HEIGHT);
    const std::vector<Titan>& titans = game.titan.list;
    const auto last = size_t(std::ranges::find(titans, true, &Titan::boss) - titans.begin());
    ASSERT_LT(last, titans.size());
    game.harm.actor = 0;
    titan_take_damage(game, last, true, titans[last].pos, {0, 1, 0}, 60);
    ASSERT_EQ(game.stats.run.size(), 1u);
    EXPECT_EQ(game.stats.run[0].counters[MarineStats::damage], 60u);
    for (int tick = 0; tick < 90 * 60 && !game.ending && game.level.index == 10; ++tick) {
        titan_take_damage(game, last, true, titans[last].pos, {0, 1, 0}, 1'000'000);
        game_step(game, {}, {});
        game.players[0].alive = !game.boss_down;  // the marine dies with it, and has won
    }
    EXPECT_TRUE(game.ending);
    EXPECT_EQ(game.level.index, 10u);
    // Protection is switched off and the death from the loop taken back, so what spares the marine
    // from here on is the ending.
    game.players[0].no_harm = false;
    game.players[0].alive = true;
    player_take_damage(game, 0, 50);
    EXPECT_EQ(game.players[0].health, 100) << "after the victory";
    game.level.liquid.assign(game.level.liquid.size(), 1);
    for (int tick = 0; tick < 60; ++tick) player_move(game, game.players[0], 0, 0, false);
    EXPECT_TRUE(game.players[0].alive) << "not even who falls into the melt";
}

TEST(Ending, NamesEveryMarineHoweverCloseTheyStand) {
    Game game = game_from_map("MMMM");
    game.ending = Ending{.timer = 7};
    Canvas page = canvas_new(320, 200);
    // The marines stand 64 apart and 432 from the eye, so 64 * 160 / 432 puts them about 24 pixels
    // from one another.
    FrameCamera camera{
        .eye = {128, 45, -400},
          .focal = 160, .centre_x = 160, .centre_y = 100
    };
    camera_look(camera, PI / 2, 0);
    hud_draw_ending(page, camera, game);
    for (const uint32_t colour : MARINE_COLOURS)
        EXPECT_GT(std::ranges::count(page.pixels, colour), 30) << colour;
}

// The marines of the last sector see the results, and a click each leads on.
TEST(Ending, LeadsIntoTheNextCycleWithWeaponsKept) {
    Game game = game_new(0);
    sector_enter(game, level_build(10), false);
    for (const uint8_t id : {1, 2}) {
        game.players.push_back(player_reset_spawn(game, id));
        game.players.back().id = id;
    }
    game.players[0].gear.owned |= weapon_bit(RAILGUN);
    // Dead when the ending begins, yet back with the others at the results.
    game.players[2].alive = false;
    ending_silence_machines(game, *game.level.exit);

    LocalInput input;
    const auto play_until = [&](float timer) {
        while (game.ending && game.ending->timer < timer) game_step(game, input, {});
    };
    // A press and a release, one tick each, so that the next click is a new press.
    const auto click = [&] {
        input.fire = true;
        game_step(game, input, {});
        input.fire = false;
        game_step(game, input, {});
    };
    play_until(-16);
    EXPECT_EQ(game.end_state, EndState::cleared);
    EXPECT_EQ(game.ending->results.size(), 3u);
    for (const Player& marine : game.players) {
        EXPECT_TRUE(marine.alive);
        EXPECT_LT(length(ground(marine.pos - *game.level.exit)), 350);
        EXPECT_TRUE(world_circle_fits(game.level, ground(marine.pos), MARINE_RADIUS,
                                      marine.pos.y - EYE_HEIGHT, false));
    }
    click();
    EXPECT_LT(game.ending->timer, -15) << "too early";
    // From about -15 on a click is taken and sends the timer to 0; the 0.05 allows for the two
    // ticks of the click.
    play_until(-14.9f);
    click();
    EXPECT_NEAR(game.ending->timer, 0, 0.05f);
    // The second click is refused at 7.5 and taken at 8. The last play_until then stops by itself
    // once game.ending is gone.
    play_until(7.5f);
    click();
    EXPECT_LT(game.ending->fade, 0) << "too early";
    play_until(8);
    click();
    play_until(10);
    ASSERT_FALSE(game.ending);
    EXPECT_EQ(game.cycle, 2u);
    EXPECT_EQ(game.level.index, 0u);
    EXPECT_TRUE(game.players[0].gear.owned & weapon_bit(RAILGUN));
}
