#include "game/game.h"

void game_step(Game& game, const LocalInput&, std::span<const TaggedInput>, const AfterTick&) {
    game.clock += TICK;
}
