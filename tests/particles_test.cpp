/*
 * Checks the marks and rings that hits leave behind. A test makes a small game from a drawn map,
 * pushes a hit event into it and calls fx_step, which turns events into particles in an FxState
 * that outlives the step. The state also remembers which game and which events it has seen, so it
 * must be kept from step to step.
 */
#include "render_scene/particles.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "game/game_events.h"
#include "levels/world.h"
#include "scene/scene.h"
#include "small_game.h"

namespace {

size_t fx_count(const FxState& state, FxKind kind) {
    return size_t(std::ranges::count(state.particles, kind, &FxParticle::kind));
}

// What a shot from the marine's eye hits that way.
void shoot(Game& game, EventKind kind, Vec3 way) {
    const Player& marine = game.players[0];
    const Vec3 eye = marine.pos;
    const RayHit hit = world_ray_march(game.level, eye, way, 1000);
    game_push_sound_event(game, eye + way * hit.distance, hit.normal, kind);
}

}  // namespace

TEST(Particles, HitsLeaveMarksOnFloorsWallsAndDoors) {
    // An empty normal means that no mark is expected, as for the last kind of hit.
    const std::tuple<const char*, Vec3, EventKind, Vec3, FxSupport::Kind> cases[] = {
        {"M..", {0.6f, -0.8f, 0}, EventKind::nail_hit, {0, 1, 0},  FxSupport::ground},
        {"M.#", {1, 0, 0},        EventKind::nail_hit, {-1, 0, 0}, FxSupport::ground},
        {"M.+", {1, 0, 0},        EventKind::acid_hit, {-1, 0, 0}, FxSupport::door  },
        {"M.#", {1, 0, 0},        EventKind::core_hit, {},         FxSupport::ground},
    };
    for (const auto& [map, way, kind, normal, support] : cases) {
        Game game = game_from_map(map);
        // Starts in the sector of the game, so that the very first step already shows the shot.
        FxState state{.sector = game.visit.entry};
        shoot(game, kind, way);
        fx_step(state, game);
        const bool is_acid = kind == EventKind::acid_hit;
        const auto mark = std::ranges::find(
            state.particles, is_acid ? FxKind::puddle : FxKind::scorch, &FxParticle::kind);
        ASSERT_EQ(mark != state.particles.end(), normal != Vec3{}) << map;
        if (normal == Vec3{}) continue;
        EXPECT_EQ(mark->normal, normal) << map;
        EXPECT_EQ(mark->support.kind, support) << map;
        EXPECT_EQ(fx_count(state, FxKind::hole), is_acid ? 0u : 1u) << map;
    }
}

TEST(Particles, MarksLieOnTheBrokenRockOfAllFourWalls) {
    Game game = game_from_map("###/#M#/###");
    std::ranges::fill(game.level.style, 7);
    // Halfway up the wall; 32 further in any of the four directions lies the face of the rock.
    const Vec3 middle = at_height(ground(game.players[0].pos), 64);
    for (const Vec3 way : {
             Vec3{1,  0, 0 },
             Vec3{-1, 0, 0 },
             Vec3{0,  0, 1 },
             Vec3{0,  0, -1}
    }) {
        FxState state{.sector = game.visit.entry};
        const Vec3 corner = middle + way * 32;  // where rock is displaced, and straight between
        game_push_sound_event(game, corner, -way, EventKind::nail_hit);
        fx_step(state, game);
        // Only the distance along the direction of the shot counts, so a shift sideways on the
        // wall does no harm.
        const Vec3 off = state.particles.back().pos - world_rough_point(game.level, corner);
        EXPECT_NEAR(dot(off, way), 0, 0.6f) << way.x << " " << way.z;
    }
}

TEST(Particles, AMarkGoesWhenItsDoorMoves) {
    Game game = game_from_map("M.+");
    FxState state{.sector = game.visit.entry};
    shoot(game, EventKind::nail_hit, {1, 0, 0});
    // The first step makes the hole and the later ones must not make another. A door open by 0.01
    // still keeps it, at 0.05 it is gone.
    for (const float openness : {0.0f, 0.01f, 0.05f}) {
        game.level.doors[0].openness = openness;
        fx_step(state, game);
        EXPECT_EQ(fx_count(state, FxKind::hole), openness < 0.02f ? 1u : 0u) << openness;
    }
}

TEST(Particles, EachEventIsSeenOnceAlsoInANewGame) {
    FxState state;
    for (int run = 0; run < 2; ++run) {
        Game game = game_from_map("M.#");
        // Both runs start at the same time, so the clock alone cannot tell the state that the game
        // is another.
        game.clock = 1;
        fx_step(state, game);  // another game: the old particles are gone
        EXPECT_EQ(fx_count(state, FxKind::ring), 0u);
        shoot(game, EventKind::bolt_hit, {1, 0, 0});
        // The event is pushed once and stepped over three times, yet only one ring may come of it.
        for (int frame = 0; frame < 3; ++frame, game.clock += TICK) fx_step(state, game);
        EXPECT_EQ(fx_count(state, FxKind::ring), 1u);
    }
}
