#include "game/wardens.h"

void wardens_step(Game&) {}

void seals_step(Game&) {}

std::optional<size_t> door_find_live_guard(const Game&, size_t) {
    return {};
}
