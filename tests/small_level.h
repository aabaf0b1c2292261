#pragma once

#include <string_view>

#include "levels/levels.h"
#include "levels/world.h"

// A level drawn in letters, one a cell, rows parted by '/':
//     #  wall      +  shut door      ~  acid      1..9  floor that many steps of 24 high
// Everything else is floor at height 0 under a ceiling at 160.
Level level_from_map(std::string_view map);

// The middle of the first cell with that letter.
Vec2 map_spot(std::string_view map, char letter);
