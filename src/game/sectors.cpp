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
