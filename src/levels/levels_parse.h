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

// An empty level with the walls, the start and the things that the letters of the rows stand for.
// Shorter rows are filled up with wall.
Level level_grid_from_tiles(std::span<const std::string> rows);
