/*
 * Plays the lasher's attack through its states, from the thrown hook to the caught marine and back
 * to idle, and looks at both the rules and the picture. A helper steps the game until a state is
 * reached, so the tests name states instead of counting ticks. The drawn line is read back from
 * the rope vertices and draw items of a freshly built scene, which shows whether it follows the
 * hook, the marine or the winch.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "enemies/parts.h"
#include "render_scene/scene_dynamic.h"
#include "small_game.h"

namespace {

float distance(const Game& game) {
    return length(ground(game.players[0].pos) - ground(game.machines[0].pos));
}

// Until the lasher's line has reached that state, for at most ten seconds.
bool play_until(Game& game, LashState state) {
    // The state is looked at before each step, so a state that already holds returns at once and
    // the game does not move. Six hundred ticks make ten seconds at 60 a second.
    for (int tick = 0; tick < 600; ++tick) {
        if (game.machines[0].attack.lash_state == state) return true;
        game_step(game, {}, {});
    }
    return false;
}

}  // namespace

TEST(Lasher, ItsHookDragsAMarineInForABlow) {
    Game game = game_from_map("############/#..........#/#.M......l.#/#..........#/############");
    const float before = distance(game);
    ASSERT_TRUE(play_until(game, LashState::thrown));
    ASSERT_TRUE(play_until(game, LashState::caught));
    const Player& marine = game.players[0];
    EXPECT_EQ(marine.health, 94) << "the hook itself hurts";
    EXPECT_EQ(marine.pull.machine, game.machines[0].id);
    ASSERT_TRUE(play_until(game, LashState::idle)) << "the blow lets go";
    // Marine and lasher start seven cells apart, 448 units, so the pull must bring them closer
    // than 224.
    EXPECT_LT(distance(game), before / 2);
    EXPECT_LT(marine.health, 94);
    EXPECT_FALSE(marine.pull.active);
}

TEST(Lasher, ItsLineComesBackWhenNothingHangsOnIt) {
    struct Case {
        const char* name;
        LashState from;
        void (*befalls)(Game& game);
    };
    // The first two mishaps befall the hook in flight, the others a line that already holds the
    // marine. All must lead through reeling_in to idle, or the lasher could never throw again.
    const Case cases[] = {
        {"the marine steps aside",  LashState::thrown,
         [](Game& game) { game.players[0].pos.z += 90; }                                           },
        {"the hook is shot down",   LashState::thrown, [](Game& game) { game.projectiles.clear(); }},
        {"the marine leaves",       LashState::caught, [](Game& game) { game.players[0].id = 3; }  },
        {"another one has him now", LashState::caught,
         [](Game& game) { game.players[0].pull.machine = 9; }                                      },
        {"the lasher is hurt",      LashState::caught,
         [](Game& game) { machine_hurt_reaction(game.machines[0], 1); }                            },
    };
    for (const auto& [name, from, befalls] : cases) {
        Game game =
            game_from_map("############/#..........#/#.M......l.#/#..........#/############");
        ASSERT_TRUE(play_until(game, from)) << name;
        befalls(game);
        ASSERT_TRUE(play_until(game, LashState::reeling_in)) << name;
        EXPECT_TRUE(play_until(game, LashState::idle)) << name;
        EXPECT_FALSE(game.players[0].pull.active) << name;
        // A hook left flying could still catch someone after its owner has gone idle.
        EXPECT_EQ(std::ranges::count(game.projectiles, ProjectileType::hook, &Projectile::type), 0)
            << name;
    }
}

namespace {

// What a frame shows of the line.
struct SeenLine {
    std::vector<RopeVertex> chain{};
    bool has_hook = false;

    // Measures to the vertices and not to the links between them, so the limits used below have to
    // leave some slack. An empty chain gives 1e9, which counts as far away.
    float distance_to(Vec3 point) const {
        float nearest = 1e9f;
        for (const RopeVertex& vertex : chain)
            nearest = std::min(nearest, length(vertex.position - point));
        return nearest;
    }
};

SeenLine line_seen(const Game& game, bool own_eyes) {
    SceneBuilder out;
    SceneCache cache;
    const SceneView view{
        .eye = game.players[0].pos, .forward = {1, 0, 0},
             .own_eyes = own_eyes
    };
    scene_build_dynamic(game, rigs_shared(), out, view, {}, 0, cache);
    SeenLine line{.chain = cache.ropes.rope_vertices};
    // The hook is recognised by its radius of 14 among the draws; another item with that radius
    // would be taken for it.
    for (const DrawItem& item : out.draws) line.has_hook |= item.radius == 14;
    return line;
}

}  // namespace

TEST(Lasher, ItsChainIsSeenFromTheWinchToWhatTheHookHolds) {
    Game game = game_from_map("############/#..........#/#.M......l.#/#..........#/############");
    const Vec3 belt{-1, -20, 0};
    EXPECT_GT(line_seen(game, true).distance_to(game.players[0].pos), 300) << "it is not out yet";

    ASSERT_TRUE(play_until(game, LashState::thrown));
    // Nine more ticks let the hook get clear of the winch, so that the chain has a length to
    // check.
    for (int tick = 0; tick < 9; ++tick) game_step(game, {}, {});
    // The iterator is used up before the next game_step, which may change the list of projectiles.
    const auto hook = std::ranges::find(game.projectiles, ProjectileType::hook, &Projectile::type);
    ASSERT_NE(hook, game.projectiles.end());
    EXPECT_LT(line_seen(game, true).distance_to(hook->pos), 8);
    EXPECT_TRUE(line_seen(game, true).has_hook);

    ASSERT_TRUE(play_until(game, LashState::caught));
    const Vec3 marine = game.players[0].pos;
    // Through his own eyes the chain has to end 30 ahead of him and 30 below, where he can see it.
    // To others it ends at his belt, almost straight below the eye.
    EXPECT_LT(line_seen(game, true).distance_to(marine + Vec3{30, -30, 0}), 13);
    EXPECT_FALSE(line_seen(game, true).has_hook) << "it would fill the picture";
    EXPECT_LT(line_seen(game, false).distance_to(marine + belt), 13);
    EXPECT_TRUE(line_seen(game, false).has_hook);

    game.players[0].id = 3;  // he is gone
    ASSERT_TRUE(play_until(game, LashState::reeling_in));
    for (int tick = 0; tick < 9; ++tick) game_step(game, {}, {});
    // The slack chain is dragged back along the ground and must not sink into it by more than one
    // unit.
    for (const RopeVertex& vertex : line_seen(game, false).chain) EXPECT_GT(vertex.position.y, -1);
}
