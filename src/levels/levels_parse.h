#pragma once

#include <cstdint>
#include <expected>
#include <span>
#include <string>
#include <string_view>

#include "levels/levels.h"

// Reads a sector from its text: a header with four grids of letters, then a line for each thing
// that stands, hangs, shines or waits in it. An error names its line.
std::expected<Level, std::string> level_parse(std::string_view text, uint32_t index);

// The last call of whoever makes or changes a level, when everything lies in its lists: works out
// what follows from them, from the wardens of guarded doors to what is found by its cell. Says what
// a guarded door or a dark lamp lacks.
std::expected<void, std::string> level_finish(Level& level);

// An empty level with the walls, the start and the things that the letters of the rows stand for.
// Shorter rows are filled up with wall.
Level level_grid_from_tiles(std::span<const std::string> rows);
