/*
 * Checks that hanging ropes move alike at different picture rates and stay where the game expects
 * them. One test drives rope_integrate directly; the others call scene_build_dynamic picture after
 * picture with one SceneCache, which carries the rope states along. Nothing steps the game itself,
 * so clock, timers and places are set by hand.
 */
#include "rigs/ropes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ranges>

#include "game/hazards.h"
#include "game/sectors.h"
#include "render_scene/scene_dynamic.h"
#include "small_game.h"

namespace {

constexpr RopeHold HOLD{
    .anchor = {0, 100, 0},
      .rest = 5, .radius = 1, .floor = 0
};

// A rope of ten links whose anchor is carried 60 units aside in half a second, then stands.
RopeState rope_swung(int pictures, bool halted) {
    std::vector<Vec3> points;
    for (int i = 0; i <= 10; ++i) points.push_back({0, 100 - 5 * float(i), 0});
    RopeState rope = rope_state_new(points, HOLD, {1, 0});
    const float seconds = 1 / float(pictures);
    for (int i = 1; i <= 12 * pictures; ++i) {
        RopeHold hold = HOLD;
        // Twice the time, held at 1, reaches 60 units after half a second and stays there for the
        // rest of the 12 seconds.
        hold.anchor.x = 60 * std::min(2 * float(i) * seconds, 1.0f);
        rope_integrate(rope, hold, seconds);
        // Steps of no time, as in a halted game, must not change where the rope comes to rest.
        for (int still = 0; halted && still < 5; ++still) rope_integrate(rope, hold, 0);
        const Vec3 whole = rope.points.back() - rope.points.front();
        // The 50 units of rope may stretch by one, and the end must stay more than 12 below the
        // start, so the rope may not fly out level.
        EXPECT_LE(length(whole), 51) << pictures;
        EXPECT_LT(whole.y, -12) << pictures;
    }
    return rope;
}

}  // namespace

TEST(Ropes, ComeToRestBelowTheirAnchorAtAnyRate) {
    for (const int pictures : {20, 60, 144}) {
        for (const bool halted : {false, true}) {
            const Vec3 end = rope_swung(pictures, halted).points.back();
            EXPECT_NEAR(end.x, 60, 2) << pictures << halted;
            EXPECT_NEAR(end.y, 50, 2) << pictures << halted;
        }
    }
}

namespace {

// A kit with a cable of 34 units is carried 60 units aside in half a second, then stands. Gives how
// far the cable's end hangs behind its start, four times a second.
std::vector<float> cable_swing(int pictures) {
    Game game = game_from_map("#####/#...#/#.M.#/#####");
    game.level.kits.push_back({
        .name = "kit_cables", .pos = {100, 150, 100}
    });
    SceneCache cache;
    std::vector<float> behind;
    for (int picture = 1; picture <= 2 * pictures; ++picture) {
        // The clock stands at the next whole tick and the blend goes back from there: picture 1 of
        // 144 a second is at tick 0.42, so the clock is at tick 1 and the blend is 0.42.
        const float time = float(picture) / float(pictures), ticks = std::ceil(60 * time);
        game.clock = ticks * TICK;
        game.level.kits[0].pos.x = 100 + 60 * std::min(2 * time, 1.0f);
        SceneBuilder out;
        scene_build_dynamic(game, rigs_shared(), out, {.tick_blend = 60 * time - ticks + 1}, {}, 0,
                            cache);
        const RopeState& cable = cache.ropes.rope_states.begin()->second;
        // Each rate gives eight values at the same times, from every 5th picture at 20 a second
        // and every 36th at 144, so they can be compared one by one.
        if (4 * picture % pictures == 0)
            behind.push_back(cable.points.front().x - cable.points.back().x);
    }
    return behind;
}

}  // namespace

TEST(Ropes, SwingAlikeAtAnyRateAlsoBetweenTicks) {
    const std::vector<float> usual = cable_swing(60);
    for (const int pictures : {20, 144}) {
        const std::vector<float> behind = cable_swing(pictures);
        for (size_t i = 0; i < usual.size(); ++i) EXPECT_NEAR(behind[i], usual[i], 5) << pictures;
    }
}

TEST(Ropes, AChainRunsOverItsSheaveWithTheLoadThatItHeld) {
    Game game = game_from_map("#########/#.......#/#.......#/#.......#/#.......#/#########");
    const Vec3 lug{300, 0, 160};
    game.level.loads.push_back({
        .dir = {1,    0  },
        .pos = { 300, 500, 280},
        .anchor = lug,
        .supports = 1,
        .kind = LoadKind::chained
    });
    DropLoad& load = game.level.loads[0];
    SceneCache cache;
    // Moves the clock and the load's timer on together and returns a copy of the points, which
    // later pictures leave alone.
    const auto slack_after = [&](int ticks) {
        for (int tick = 0; tick < ticks; ++tick) {
            game.clock += TICK;
            load.timer += TICK;
            SceneBuilder out;
            scene_build_dynamic(game, rigs_shared(), out, {}, {}, 0, cache);
        }
        return cache.ropes.rope_states.begin()->second.points;
    };
    load.state = LoadState::falling;
    const std::vector<Vec3> held = slack_after(1);
    EXPECT_LT(length(held.back() - lug), 30);
    const std::vector<Vec3> runs = slack_after(24);
    EXPECT_LT(runs.size() + 5, held.size()) << "the load draws it in";
    EXPECT_GT(length(runs.back() - lug), 100) << "nothing holds its end any more";
    // Though points are lost as the chain runs, those that stay may not be pulled apart.
    for (size_t i = 1; i < runs.size(); ++i) EXPECT_LT(length(runs[i] - runs[i - 1]), 10) << i;
}

// They have a light there, which would else look like a lamp.
TEST(Ropes, StayWhereAShotPartsThem) {
    for (const uint32_t sector : {6u, 7u, 8u}) {
        Game game = game_new(0);
        sector_enter(game, level_build(sector), false);
        SceneCache cache;
        // The ropes get 300 ticks to settle first, for hanging_points is given the game alone and
        // not the cache with their swing.
        for (int tick = 0; tick < 300; ++tick) {
            game.clock += TICK;
            SceneBuilder out;
            scene_build_dynamic(game, rigs_shared(), out, {}, {}, TICK, cache);
        }
        const std::vector<HangingPoint> points = hanging_points(game);
        // Without any points the loop below would check nothing.
        EXPECT_FALSE(points.empty()) << sector;
        for (const HangingPoint& hanging : points) {
            const auto distance = [&](const RopeVertex& corner) {
                return length(corner.position - hanging.point);
            };
            EXPECT_LT(std::ranges::min(cache.ropes.rope_vertices | std::views::transform(distance)),
                      STRUT_RADIUS / 2)
                << sector;
        }
    }
}
