#include "game/game.h"

Game game_new(uint8_t local_id) {
    Game game;
    game.local_id = local_id;
    return game;
}

void game_step(Game& game, const LocalInput&, std::span<const TaggedInput>, const AfterTick&) {
    game.clock += TICK;
}
