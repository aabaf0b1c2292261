/*
 * Turns letters into the cell arrays of a Level, and finds a letter's place in a map. Cells are
 * pushed row by row, so a cell has the index z * width + x in each array, and level_finish runs
 * once they are complete.
 */
#include "small_level.h"

#include "base/text.h"
#include "levels/levels_parse.h"

Level level_from_map(std::string_view map) {
    const auto rows = text_split(map, '/');
    Level level;
    // The first row sets the width. A shorter row makes at() throw, and what a longer one has
    // beyond it is ignored.
    level.width = rows[0].size();
    level.height = rows.size();
    level.ceil.assign(level.width * level.height, 160);
    for (size_t z = 0; z < level.height; ++z) {
        for (size_t x = 0; x < level.width; ++x) {
            const char letter = rows[z].at(x);
            const bool door = letter == '+';
            level.kind.push_back(letter == '#' ? CellKind::wall_1
                                 : door        ? CellKind::door
                                               : CellKind::open);
            level.style.push_back(letter == '~' ? 9 : 0);
            level.liquid.push_back(letter == '~');
            // A digit counts steps: '3' gives 72.
            level.floor.push_back(letter == '~'                    ? -160
                                  : letter >= '1' && letter <= '9' ? float(letter - '0') * 24
                                                                   : 0);
            if (!door) continue;
            // In "#.+.#" the left neighbour is no wall, so this is true. With a wall there, or in
            // an outer column, it is false.
            const bool along_z = x > 0 && x + 1 < level.width && rows[z][x - 1] != '#';
            level.doors.push_back({.cells = {{int(x), int(z)}}, .axis = along_z});
        }
    }
    level_finish(level);
    return level;
}

Vec2 map_spot(std::string_view map, char letter) {
    const auto rows = text_split(map, '/');
    for (size_t z = 0; z < rows.size(); ++z)
        if (const size_t x = rows[z].find(letter); x != rows[z].npos)
            return cell_centre({int(x), int(z)});
    return {};
}
