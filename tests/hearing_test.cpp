#include <gtest/gtest.h>

#include "audio/ears.h"
#include "small_game.h"

namespace {

// A sound of gain 1 as it arrives at the marine.
HeardSound heard_from(const Game& game, Vec2 source) {
    EarsState ears;
    ears_build(ears, game);
    ears.one_shots.clear();
    ears_emit(ears, game, Sound::hit_metal, at_height(source, 30));
    return ears.one_shots.empty() ? HeardSound{.gain = 0} : ears.one_shots.front();
}

}  // namespace

TEST(Hearing, AShutDoorMakesASoundDullAndQuiet) {
    const char* const MAP = "#########/#M..+.B.#/#########";
    Game game = game_from_map(MAP);
    game.level.doors[0].openness = 1;
    const HeardSound open = heard_from(game, map_spot(MAP, 'B'));
    game.level.doors[0].openness = 0;
    const HeardSound shut = heard_from(game, map_spot(MAP, 'B'));
    EXPECT_GT(shut.gain, 0);
    EXPECT_LT(shut.gain, 0.5f * open.gain);
    EXPECT_LT(shut.cutoff, 0.2f * open.cutoff);
}

// Where nobody sees the source, the corner before it sounds.
TEST(Hearing, ASoundComesRoundTheCorner) {
    const char* const MAP = "#######/#M....#/#####.#/#####.#/#####B#/#######";
    const Game game = game_from_map(MAP);
    const Vec2 source = map_spot(MAP, 'B');
    const HeardSound heard = heard_from(game, source);
    const Vec3 ear = game.players[0].pos;
    EXPECT_GT(heard.gain, 0);
    EXPECT_LT(std::abs(heard.pos.z - ear.z), 0.4f * (heard.pos.x - ear.x));
    EXPECT_GT(length(heard.pos - ear), length(ground(ear) - source)) << "a detour";
}
