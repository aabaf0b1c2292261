/*
 * Paints the ground plan of a level stroke by stroke and writes it out as rows of characters.
 * `grid_paint` finds the brush by the first word, reads the area, checks that it lies in the grid
 * and hands the remaining words to the brush, which reads its own values and changes the cells.
 * The values are checked right after the stroke, so that a fault can be told beside its words.
 * Rocks are raised after the last stroke, because their tops follow from the finished floors.
 */
#include "grid.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "words.h"

namespace {

constexpr int FLOOR_STEP = 8;
constexpr int CEILING_STEP = 16;
// 33 ceiling steps of 16, so a capped rock still has a digit; the last digit would be 560.
constexpr int HIGHEST_ROCK = 528;
constexpr std::string_view DIGITS = "0123456789abcdefghijklmnopqrstuvwxyz";

template <class Change>
void each_cell(Grid& grid, const Rect& area, Change change) {
    // Goes row by row and includes both ends. Nothing is checked here, so the corners have to lie
    // in the grid before a brush is called.
    for (int z = area.z0; z <= area.z1; ++z)
        for (int x = area.x0; x <= area.x1; ++x) change(grid.at(x, z), x, z);
}

bool is_wall(const PlanCell& cell) {
    return cell.tile == '#' || cell.tile == '=';
}

void paint_room(Grid& grid, const Rect& area, Words& words) {
    // The whole cell is replaced, so a wall's `has_top` is cleared along with its tile.
    PlanCell room{.tile = '.'};
    room.floor = words.whole();
    room.ceiling = words.whole();
    room.style = words.whole();
    each_cell(grid, area, [&](PlanCell& cell, int, int) { cell = room; });
}

void paint_wall(Grid& grid, const Rect& area, Words& words, char tile) {
    // Without a top the cell keeps its old ceiling, and `has_top` stays false, which lets
    // `grid_raise_rocks` choose the height.
    const bool has_top = words.more();
    const int top = has_top ? words.whole() : 0;
    each_cell(grid, area, [&](PlanCell& cell, int, int) {
        cell.tile = tile;
        cell.has_top = has_top;
        if (has_top) cell.ceiling = top;
    });
}

void paint_rock(Grid& grid, const Rect& area, Words& words) {
    paint_wall(grid, area, words, '#');
}

void paint_steel(Grid& grid, const Rect& area, Words& words) {
    paint_wall(grid, area, words, '=');
}

void paint_liquid(Grid& grid, const Rect& area, Words& words) {
    const int floor = words.whole();
    const int style = words.whole();
    each_cell(grid, area, [&](PlanCell& cell, int, int) {
        cell.tile = '~';
        cell.floor = floor;
        cell.style = style;
    });
}

void paint_floor(Grid& grid, const Rect& area, Words& words) {
    const int floor = words.whole();
    each_cell(grid, area, [&](PlanCell& cell, int, int) { cell.floor = floor; });
}

void paint_ceiling(Grid& grid, const Rect& area, Words& words) {
    const int ceiling = words.whole();
    each_cell(grid, area, [&](PlanCell& cell, int, int) {
        // The ceiling of a wall is the height of its top, which this stroke must not change.
        if (!is_wall(cell)) cell.ceiling = ceiling;
    });
}

void paint_style(Grid& grid, const Rect& area, Words& words) {
    const int style = words.whole();
    each_cell(grid, area, [&](PlanCell& cell, int, int) { cell.style = style; });
}

void paint_steps(Grid& grid, const Rect& area, Words& words) {
    const std::string_view axis = words.word();
    const bool along_x = axis == "x";
    // A wrong axis marks the stroke as faulty; `grid_paint` sees it once the brush returns.
    words.ok = along_x || axis == "z";
    const int from = words.whole();
    const int to = words.whole();
    // At least 1, so that an area one cell long does not divide by zero.
    const int last = std::max(along_x ? area.x1 - area.x0 : area.z1 - area.z0, 1);
    each_cell(grid, area, [&](PlanCell& cell, int x, int z) {
        const int step = along_x ? x - area.x0 : z - area.z0;
        const float height = float(from) + float(to - from) * float(step) / float(last);
        // Rounds to the nearest floor step, since other heights have no digit. From 0 to 40 over
        // five cells the heights 0, 10, 20, 30, 40 become 0, 8, 24, 32, 40.
        cell.floor = FLOOR_STEP * int(std::floor(height / FLOOR_STEP + 0.5f));
    });
}

// Breaks the straight edges of a place in the rock.
void paint_broken_edge(Grid& grid, const Rect& area, Words&) {
    // Gathered first and changed afterwards: a cell turned to rock at once would count as a wall
    // for the neighbours still to come.
    std::vector<PlanCell*> broken;
    each_cell(grid, area, [&](PlanCell& cell, int x, int z) {
        if (cell.tile != '.') return;
        int walls = 0;
        for (auto [dx, dz] : {
                 std::pair{1,  0 },
                 {-1, 0 },
                 {0,  1 },
                 {0,  -1}
        })
            walls += !grid.holds(x + dx, z + dz) || is_wall(grid.at(x + dx, z + dz));
        // Exactly one wall means a straight edge; corners and passages one cell wide have two and
        // stay open. The choice depends on the place alone, so each run gives the same plan: at 2,
        // 1 the sum is 9, which leaves 2 and breaks the cell; at 1, 1 it is 5 and the cell stays.
        if (walls == 1 && (x * x + 3 * z * z + x * z) % 7 < 3) broken.push_back(&cell);
    });
    for (PlanCell* cell : broken) {
        cell->tile = '#';
        cell->style = grid.solid.style;
        cell->has_top = false;
    }
}

// Rolling ground, flat at the edge of the area.
void paint_hills(Grid& grid, const Rect& area, Words& words) {
    const double height = words.whole();
    each_cell(grid, area, [&](PlanCell& cell, int x, int z) {
        if (cell.tile != '.') return;
        // 0 on the border of the area and 4 from the fourth cell inwards, so the ground rises from
        // its old level without a cliff.
        const int edge = std::min({x - area.x0, area.x1 - x, z - area.z0, area.z1 - z, 4});
        const double wave = 2 + std::sin(x / 2.1) + std::sin(z / 2.6 + x / 7.0);
        // The wave runs from 0 to 4, so `height` is about the most that is added. With height 64,
        // edge 4 and wave 2 it is 64 * 2 / 32 = 4 steps, or 32 units, on top of the floor already
        // painted.
        cell.floor += FLOOR_STEP * int(std::floor(height * edge / 4 * wave / 32 + 0.5));
    });
}

struct Brush {
    std::string_view name;
    // Shown to the writer of a faulty stroke, so it has to name the values in the order in which
    // `paint` reads them.
    std::string_view wants;  // behind it
    void (*paint)(Grid&, const Rect&, Words&);
};
constexpr auto BRUSHES = std::to_array<Brush>({
    {"R", "X0 Z0 X1 Z1 FLOOR CEILING STYLE", paint_room       },
    {"W", "X0 Z0 X1 Z1 [TOP]",               paint_rock       },
    {"=", "X0 Z0 X1 Z1 [TOP]",               paint_steel      },
    {"~", "X0 Z0 X1 Z1 FLOOR STYLE",         paint_liquid     },
    {"F", "X0 Z0 X1 Z1 FLOOR",               paint_floor      },
    {"C", "X0 Z0 X1 Z1 CEILING",             paint_ceiling    },
    {"S", "X0 Z0 X1 Z1 STYLE",               paint_style      },
    {"U", "X0 Z0 X1 Z1 x|z FROM TO",         paint_steps      },
    {"N", "X0 Z0 X1 Z1",                     paint_broken_edge},
    {"H", "X0 Z0 X1 Z1 HEIGHT",              paint_hills      },
});

// The nearest open cell (a step to the side counts like one across), the highest one of several.
struct Ground {
    int distance = 0;
    int floor = 0;
};

Ground nearest_ground(const Grid& grid, int x, int z) {
    // Two cells of the grid are at most one less than its longer side apart, so the loop below
    // reaches all of them.
    const int farthest = std::max(grid.width, grid.height);
    for (int distance = 1; distance < farthest; ++distance) {
        int floor = -1;
        for (int j = z - distance; j <= z + distance; ++j) {
            const bool whole_row = std::abs(j - z) == distance;
            // Walks a square ring: the first and last row in full, the rows between only at their
            // two ends. At distance 2 that is 5 + 5 + 3 * 2 = 16 cells.
            for (int i = x - distance; i <= x + distance; i += whole_row ? 1 : 2 * distance)
                if (grid.holds(i, j) && !is_wall(grid.at(i, j)))
                    floor = std::max(floor, grid.at(i, j).floor);
        }
        // Painted floors are 0 or more, so -1 means that the ring held no open cell. Liquid counts
        // as open.
        if (floor >= 0) return {distance, floor};
    }
    return {};
}

bool has_digit(int value, int step) {
    // With 36 digits a floor of 280 is digit 35, while 288 would be digit 36 and has none.
    return value >= 0 && value % step == 0 && value / step < int(DIGITS.size());
}

// The grids of the text have a digit for each cell.
std::string undrawable_value(Grid& grid, const Rect& area) {
    std::string fault;
    each_cell(grid, area, [&](const PlanCell& cell, int, int) {
        if (!has_digit(cell.floor, FLOOR_STEP))
            fault = fmt::format("not {}: floors are 0, 8, 16 ... 280", cell.floor);
        if (!has_digit(cell.ceiling, CEILING_STEP))
            fault = fmt::format("not {}: ceilings are 0, 16, 32 ... 560", cell.ceiling);
        if (!has_digit(cell.style, 1))
            fault = fmt::format("not {}: styles are 0 to 35", cell.style);
    });
    return fault;
}

// A row of digits, each `step` units; nothing when a value lies between two of them.
bool digits_append(std::string& text, const Grid& grid, int step, int PlanCell::*value) {
    for (int z = 0; z < grid.height; ++z) {
        for (int x = 0; x < grid.width; ++x) {
            const int number = grid.at(x, z).*value;
            if (!has_digit(number, step)) return false;
            text += DIGITS[size_t(number / step)];
        }
        text += "\r\n";
    }
    return true;
}

}  // namespace

std::string grid_paint(Grid& grid, std::string_view stroke) {
    Words words{stroke};
    if (!words.more()) return {};
    const std::string_view name = words.word();
    const auto brush = std::ranges::find(BRUSHES, name, &Brush::name);
    if (brush == BRUSHES.end())
        return fmt::format("no stroke begins with \"{}\" but with one of R W = ~ F C S U N H",
                           name);
    Rect area;
    for (int* side : {&area.x0, &area.z0, &area.x1, &area.z1}) *side = words.whole();
    // Has to come before the brush, because `Grid::at` does not check its place. When a number was
    // unreadable, the message about the words is given instead.
    if (words.ok && (!grid.holds(area.x0, area.z0) || !grid.holds(area.x1, area.z1)))
        return fmt::format("it leaves the {} x {} cells", grid.width, grid.height);
    if (words.ok) brush->paint(grid, area, words);
    if (words.ok && !words.more()) return undrawable_value(grid, area);
    // Either a word too many, which is the next one, or the word that could not be read.
    const std::string wrong = words.ok ? std::string(words.word()) : std::string(words.last);
    return fmt::format("{}; it is {} {}",
                       wrong.empty() ? "a word is missing" : fmt::format("not \"{}\"", wrong),
                       brush->name, brush->wants);
}

void grid_raise_rocks(Grid& grid) {
    each_cell(grid, {0, 0, grid.width - 1, grid.height - 1}, [&](PlanCell& cell, int x, int z) {
        // Only ceilings of walls change below and only floors of open cells are read, so the order
        // of the cells does not matter.
        if (!is_wall(cell) || cell.has_top) return;
        const Ground ground = nearest_ground(grid, x, z);
        const int i = x / 3;
        const int j = z / 3;
        // One value from 0 to 3 for each block of 3 x 3 cells, which breaks the rock into crags.
        const int crags = (5 * i + 7 * j + i * j) % 4;
        const int top = ground.floor + 112 + 32 * std::min(ground.distance - 1, 6) + 32 * crags;
        // Floors go in steps of 8 and ceilings in steps of 16, so the top is rounded down. Beside
        // a floor of 8, with no crag, 120 becomes 112.
        cell.ceiling = std::min(top / CEILING_STEP * CEILING_STEP, HIGHEST_ROCK);
    });
}

std::string grid_text(const Grid& grid) {
    std::string text = "tiles\r\n";
    for (int z = 0; z < grid.height; ++z) {
        for (int x = 0; x < grid.width; ++x) text += grid.at(x, z).tile;
        text += "\r\n";
    }
    text += "floor\r\n";
    bool ok = digits_append(text, grid, FLOOR_STEP, &PlanCell::floor);
    text += "ceil\r\n";
    // The call stands before `ok`, so each grid is tried and one failure is enough to give up the
    // text. Cells that no stroke touched are checked only here.
    ok = digits_append(text, grid, CEILING_STEP, &PlanCell::ceiling) && ok;
    text += "style\r\n";
    ok = digits_append(text, grid, 1, &PlanCell::style) && ok;
    return ok ? text : std::string{};
}
