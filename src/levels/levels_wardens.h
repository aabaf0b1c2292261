#pragma once

#include <cstddef>
#include <expected>
#include <span>
#include <vector>

#include "levels/levels.h"
#include "levels/levels_parse.h"

// The last steps of reading a level text, when all that it places is known.

// Where the wardens of a door stand, in cells.
struct DoorGuards {
    size_t line = 0;  // of the text
    size_t door = 0;
    std::vector<Vec2> points{};
};

// Ties each guarded door to the machines or titans on its points, and each dark lamp to the door
// whose wardens power it. Says what is missing.
std::expected<void, LevelFault> level_link_wardens(Level& level,
                                                   std::span<const DoorGuards> guards);
