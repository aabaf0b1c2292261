#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "levels/levels.h"

// Steps that add to a level from code. Rectangles include both ends; draws come from the caller's
// xorshift32 state.

// Cells that are taken already: 1 a cell, row by row.
struct LevelMask {
    std::vector<uint8_t> taken{};
    size_t width = 0;
};

// Opens the rectangle, but never the outermost rows and columns.
void rows_carve(std::span<std::string> rows, CellRect rect);

void mask_mark_square(LevelMask& mask, Cell centre, int reach);
bool mask_has(const LevelMask& mask, Cell cell);

void level_set_heights(Level& level, CellRect rect, float floor, float ceiling);

// Shines all round, `height` above the floor of the cell.
void level_add_lamp(Level& level, Cell cell, float height, Vec3 colour, float range, float size);

// Sizes and hit points by kind and scale. The caller puts it in its place.
size_t level_add_prop(Level& level, PropKind kind, float rotation, float scale);

// Turns the open cells among them into door cells. The axis counts for a door of one cell.
size_t level_add_door(Level& level, std::vector<Cell> cells, bool along_z, bool locked);

void level_add_lift(Level& level, Cell cell, float from, float to);

void level_scatter_things(Level& level, std::span<const SpawnKind> kinds, int count, uint32_t& rng,
                          LevelMask& mask, CellRect rect);
void level_scatter_props(Level& level, std::span<const PropKind> kinds, int count, uint32_t& rng,
                         LevelMask& mask, CellRect rect);
