#pragma once

#include <cstdint>

#include "game/game.h"
#include "levels/levels.h"

// The sector of that number: 0 to 10 are the campaign, 11 to 89 are generated, from 90 on there are
// arenas to try things in.
Level level_build(uint32_t index);

// Makes it the game's sector and puts everything in its place. `keep_marines` leaves the marines
// with what they carry.
void sector_enter(Game& game, Level level, bool keep_marines);
