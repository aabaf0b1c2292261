#pragma once

#include <string>
#include <string_view>
#include <vector>

// The ground plan of a level while it is painted. Heights are world units.

struct PlanCell {
    char tile = '#';  // '.' open, '#' and '=' walls, '~' liquid
    int floor = 0;
    int ceiling = 0;
    int style = 0;
    bool has_top = false;  // a wall under the open sky whose height the plan gives
};

struct Grid {
    int width = 0;
    int height = 0;
    PlanCell solid;  // what the level is cut out of
    std::vector<PlanCell> cells;

    bool holds(int x, int z) const { return x >= 0 && z >= 0 && x < width && z < height; }
    PlanCell& at(int x, int z) { return cells[size_t(z * width + x)]; }
    const PlanCell& at(int x, int z) const { return cells[size_t(z * width + x)]; }
};

// Both ends belong to it.
struct Rect {
    int x0 = 0;
    int z0 = 0;
    int x1 = 0;
    int z1 = 0;
};

// One stroke, "R 2 18 12 28 0 192 0"; an empty one paints nothing. Says what is wrong with it.
std::string grid_paint(Grid& grid, std::string_view stroke);

// Rock under the open sky: the farther from open ground, the higher.
void grid_raise_rocks(Grid& grid);

// The four grids of the level text, a line a row. Empty when a value has no digit.
std::string grid_text(const Grid& grid);
