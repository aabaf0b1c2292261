#include "game/sectors.h"

#include <utility>

Level level_build(uint32_t index) {
    Level level;
    level.index = index;
    return level;
}

void sector_enter(Game& game, Level level, bool) {
    game.level = std::move(level);
}

Level level_generated(uint64_t, uint32_t) {
    return {};
}

void sector_advance(Game&) {}

void sector_restart(Game&) {}

void sector_place_things(Game&) {}

void sector_map_cover(Game&) {}
