/*
 * Checks effects that depend on what changed between one picture and the next: dust under feet and
 * wrecks, flashes, the surface of a draining pool, and positions shown between two ticks. Most
 * tests keep a state object over several calls, change the game by hand and look at what the next
 * call gives. The first call on a new state has nothing to compare with. Where the number of
 * pictures for a tick varies, the result must follow game.clock and not the number of calls.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "enemies/enemies.h"
#include "fall.h"
#include "game/game_tick.h"
#include "game/sectors.h"
#include "gfx/gfx_between.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"
#include "render/render_resources.h"
#include "render_scene/flash_watch.h"
#include "render_scene/footfall.h"
#include "render_scene/render_scene_pools.h"
#include "small_game.h"

TEST(Footfall, RaisesDustWhereAFootComesDown) {
    Game game = game_from_map("M...g");
    const Machine& machine = game.machines[0];
    const auto rigs = rigs_shared();
    const Rig& rig = rigs[*rig_index_by_name(rigs, machine_rig_name(machine))].rig;
    const auto foot = std::ranges::find_if(
        rig.parts, [](const RigPart& part) { return part.name.ends_with("_foot"); });
    MachineDrawCache poses;
    MachineDrawEntry& pose = poses.poses[{machine.id, machine.kind}];
    // The other bones are left alone, so just this one foot can come down.
    pose.bones.resize(rig.parts.size());
    FootfallState state;
    const auto dust_at = [&](float lifted) {
        // The last entry of the second row is the height in the bone's matrix. Going 0, 9, 0
        // raises dust once, at the landing; lying at 0 from the start or staying there raises
        // none.
        pose.bones[size_t(foot - rig.parts.begin())].r1.w = lifted;
        game.clock += TICK;
        return footfall_step(state, game, rigs, poses);
    };
    EXPECT_TRUE(dust_at(0).empty());
    EXPECT_TRUE(dust_at(9).empty());
    const auto dust = dust_at(0);
    ASSERT_EQ(dust.size(), 1u);
    EXPECT_LT(length(ground(dust[0].point) - ground(machine.pos)), 40);
    EXPECT_TRUE(dust_at(0).empty());
}

TEST(Footfall, DustFollowsTheGameAndNotThePictures) {
    for (const float rate : {30.0f, 60.0f, 144.0f}) {
        Game game = game_from_map("M...g");
        game.machines[0].state = MachineState::dash;
        FootfallState state;
        size_t dust = 0;
        const auto picture = [&] { dust += footfall_step(state, game, rigs_shared(), {}).size(); };
        for (float time = 0; time < 2; time += 1 / rate) {
            // The clock moves in whole ticks, as in the game. At 144 pictures a second several
            // pictures see the same clock, and at 30 one picture covers about two ticks, yet both
            // must come to about 40 in two seconds.
            game.clock = std::floor(time / TICK) * TICK;
            picture();
        }
        EXPECT_NEAR(float(dust), 40, 2) << rate;
        // The clock stands still here, so these hundred pictures must add nothing.
        for (int i = 0; i < 100; ++i) picture();  // behind a menu
        EXPECT_NEAR(float(dust), 40, 2) << rate;
    }
}

// `show falls` pictures the fall.
TEST(Footfall, AWreckRaisesTheSameDustInFewPicturesAndInMany) {
    const auto brute = std::ranges::find(rigs_shared(), "brute", &NamedRig::name);
    size_t expected = 0;
    for (const int rate : {60, 20, 144}) {
        Game game = game_from_map("M");
        game.level = fall_ground(24);
        game.ragdolls.push_back(*fall_begin(*brute, game.level));
        FootfallState state;
        size_t dust = 0;
        const auto picture = [&] { dust += footfall_step(state, game, rigs_shared(), {}).size(); };
        int tick = 0;
        for (int shown = 1; shown <= 4 * rate; ++shown) {
            // Whole numbers keep the ticks in step with the pictures without rounding: at rate 20
            // each picture follows 3 ticks, at 144 there are 5 ticks in 12 pictures. Each rate
            // ends after the same 240 ticks, so the dust can be compared exactly.
            for (; tick * rate < shown * 60; ++tick) {
                ragdolls_step(game);
                game.clock += TICK;
            }
            picture();
        }
        for (int i = 0; i < 20; ++i) picture();  // behind a menu
        // The first rate, one picture a tick, sets the measure for the others.
        if (expected == 0) expected = dust;
        EXPECT_GT(dust, 1u);
        EXPECT_EQ(dust, expected) << rate;
    }
}

TEST(FlashWatch, FlashesWhenAMachineFallsOrLosesAPart) {
    constexpr float READABLE = 0.3f;
    const auto boss_falls = [](Machine& machine) {
        machine.kind = MachineKind::boss_overlord;
        machine.alive = false;
    };
    const auto falls = [](Machine& machine) { machine.alive = false; };
    const auto loses_plate = [](Machine& machine) { machine.parts.plates_lost |= 4; };
    const auto walks = [](Machine& machine) { machine.pos.x += 5; };
    const std::tuple<const char*, void (*)(Machine&), bool> cases[] = {
        {"M..g",  falls,       true },
        {"M..g",  boss_falls,  true },
        {"M..g",  loses_plate, true },
        {"M..g",  walks,       false},
        {"M##.g", falls,       false}, // out of sight
    };
    for (const auto& [map, happens, flashes] : cases) {
        Game game = game_from_map(map);
        View view;
        view.camera = {.eye = game.players[0].pos, .focal = 1};
        view.canvas = canvas_new(2, 2);
        // The watch is given the visibility that is marked here; it is what tells the machine
        // behind the walls from those in the open.
        frame_mark_visible_cells(view, game.level);
        const SceneView seen{.eye = view.camera.eye, .visibility = view.visibility};
        FlashWatch watch;
        const auto step = [&] {
            game.clock += 0.02f;
            flash_watch_step(watch, game, seen, 1.6f);
            return flash_watch_level(watch, game.clock) > 0;
        };
        // The first step takes in the machines as they are. Without it there would be no earlier
        // state from which a loss could show.
        EXPECT_FALSE(step());
        happens(game.machines[0]);
        EXPECT_EQ(step(), flashes) << map;
        const bool is_strong = flash_watch_level(watch, game.clock) > READABLE;
        // The kind is read after the change, so a machine turned into a boss counts as one. Its
        // flash alone must rise above READABLE.
        EXPECT_EQ(is_strong, is_boss_kind(game.machines[0].kind)) << map;
        game.clock += 0.1f;
        // With the step's own 0.02, the flash is 0.12 seconds old here and has to be over.
        EXPECT_FALSE(step());
    }
}

TEST(PoolSurfaces, FitInAFrameAndLieLowestOverTheHole) {
    Level level = level_build(1);
    Pool& pool = level.pools.at(0);
    pool.valve_open = 1;
    for (const float drained : {0.0f, 0.3f, 0.7f}) {
        pool.drained = drained;
        std::vector<WorldVertex> surface;
        scene_build_pool_surfaces(level, LEVEL_LAYER_BASES, surface);
        // Checked at three levels of the pool, as the surface is built anew for each.
        EXPECT_LE(surface.size(), PANEL_VERTEX_LIMIT - 1000);  // doors need some
        const auto [low, high] =
            std::ranges::minmax(surface, {}, [](const WorldVertex& vertex) { return vertex.p.y; });
        EXPECT_FLOAT_EQ(high.p.y, pool_surface(pool));
        EXPECT_LT(length(ground(low.p) - pool.pos), 33);
    }
}

// In each tick one of them vanishes and another comes.
TEST(Debris, LiesStillWhileOtherBitsComeAndGo) {
    // The size of a bit tells where it belongs: number 3 has size 3 and lies at x 24. Once the
    // first bits die, the others move up in the list. If bits were matched by their place in it,
    // number 3 could be shown halfway to number 2, at 20.
    Game game = game_from_map("M....");
    const auto come = [&](int number) {
        game.particles.push_back({.pos = Vec3(8 * float(number), 1, 32),
                                  .size = float(number),
                                  .life = 6 * TICK,
                                  .resting = true});
    };
    for (int tick = 0; tick < 20; ++tick) {
        // The positions are saved before the new bit comes, so that bit has no earlier position to
        // be shown from.
        game_save_previous_positions(game);
        come(tick);
        particles_step(game);
        game_shown_between(game, 0.5f, [](const Game& shown) {
            for (const Particle& bit : shown.particles) EXPECT_EQ(bit.pos.x, 8 * bit.size);
        });
    }
}

TEST(Shots, FlyOnTheirOwnWaysCloseBehindEachOther) {
    Game game = game_from_map("M....");
    for (const float x : {60.0f, 70.0f})
        game.projectiles.push_back(
            {.pos = Vec3(x, 40, 32), .dir = Vec3(1), .type = ProjectileType::nail});
    // Both shots flew 12, so halfway they are at 54 and 64. The first one's new place, 60, is
    // closer to the second one's old place, 58, than to its own, 48; matching by distance would
    // show it at 59.
    game.previous.projectiles = {Vec3(48, 40, 32), Vec3(58, 40, 32)};
    game_shown_between(game, 0.5f, [](const Game& shown) {
        EXPECT_EQ(shown.projectiles[0].pos.x, 54);
        EXPECT_EQ(shown.projectiles[1].pos.x, 64);
    });
}
