#include <gtest/gtest.h>

#include <algorithm>

#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "game/game_tick.h"
#include "small_game.h"

namespace {

float distance(const Game& game) {
    return length(ground(game.players[0].pos) - ground(game.machines[0].pos));
}

// Until the lasher's line has reached that state, for at most ten seconds.
bool play_until(Game& game, LashState state) {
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
        EXPECT_EQ(std::ranges::count(game.projectiles, ProjectileType::hook, &Projectile::type), 0)
            << name;
    }
}
