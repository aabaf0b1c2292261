#include "game/game_ready.h"

void ready_up_begin(Game&) {}

void ready_up_step(Game&, const LocalInput&, std::span<const TaggedInput>) {}

bool restart_presses_step(Game&, const LocalInput&, std::span<const TaggedInput>) {
    return {};
}

void restart_wait_step(Game&, bool) {}
