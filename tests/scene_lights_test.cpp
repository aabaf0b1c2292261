/*
 * Builds a level one cell deep from a string of characters, has the cell lists of lamps made for
 * it and reads them back as a string of lamp numbers.
 */
#include <gtest/gtest.h>

#include "scene/scene.h"

namespace {

// One row of cells: '#' a wall, ' ' open, 'o' open with a lamp.
Level row_of_cells(std::string_view row) {
    Level level;
    level.width = row.size();
    level.height = 1;
    for (size_t x = 0; x < row.size(); ++x) {
        level.kind.push_back(row[x] == '#' ? CellKind::wall_1 : CellKind::open);
        if (row[x] != 'o') continue;
        level.lamps.push_back(
            {.pos = Vec3(64 * float(x) + 32, 100, 32), .colour = Vec3(1), .range = 600});
    }
    level.style.resize(row.size());
    level.liquid.resize(row.size());
    level.floor.resize(row.size());
    level.ceil.resize(row.size(), 160);
    return level;
}

}  // namespace

TEST(SceneLights, CellsListTheLampsThatReachThem) {
    const Level level = row_of_cells("o  o#  ");
    const CellLights lights = scene_build_cell_lights(level);
    // The lists share one array: entry 2 * cell says where a cell's lamps begin, the entry after
    // it how many there are.
    const auto lamps_at = [&lights](size_t cell) {
        std::string lamps;
        for (uint32_t i = 0; i < lights.lists[2 * cell + 1]; ++i) {
            lamps += std::to_string(lights.lists[lights.lists[2 * cell] + i]);
        }
        return lamps;
    };
    EXPECT_EQ(lamps_at(0), "01");  // the stronger one first
    EXPECT_EQ(lamps_at(2), "10");
    EXPECT_EQ(lamps_at(4), "");  // a wall
    // This cell starts 160 from the second lamp, well within its range of 600, so only the wall
    // can keep it off the list.
    EXPECT_EQ(lamps_at(6), "");  // behind it
}
