#pragma once

#include <cstdint>
#include <expected>
#include <span>
#include <string>
#include <string_view>

#include "levels/levels.h"
#include "levels/levels_lines.h"

// Reads a sector from its text: a header with four grids of letters, then a line for each thing
// that stands, hangs, shines or waits in it. An error names its line.
std::expected<Level, std::string> level_parse(std::string_view text, uint32_t index);

struct LevelFault {
    size_t line = 0;  // of the text, the first is 1; 0 where no line is to blame
    std::string text{};
};

// The same for those who write levels: they also want to hear of words that mean nothing, like
// "lokced" behind a door.
std::expected<Level, LevelFault> level_read(std::string_view text, uint32_t index, IdleWords idle);

// The last call of whoever makes or changes a level, when everything lies in its lists: works out
// what follows from them, from the wardens of guarded doors to what is found by its cell. Says what
// a guarded door or a dark lamp lacks.
std::expected<void, LevelFault> level_finish(Level& level);

// An empty level with the walls, the start and the things that the letters of the rows stand for.
// Shorter rows are filled up with wall.
Level level_grid_from_tiles(std::span<const std::string> rows);
