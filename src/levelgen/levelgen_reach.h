#pragma once

#include "levelgen/levelgen_state.h"

// Where a marine can walk.

// From the start, with the first gates open: 1 or 0 for each cell.
CellGrid<uint8_t> reach_flood(const GenState& state, uint8_t gates_open, bool blast_open);

// Fills the masks and sections of the state. To be called again whenever something solid was put up
// on the way.
void reach_sections_build(GenState& state);

// Steps from the nearest source within a mask. Sources outside of it do not count.
CellGrid<int> walk_distance(const GenState& state, std::span<const Cell> sources,
                            const CellGrid<uint8_t>& mask);

// The cells beside one that the mask holds.
std::vector<Cell> neighbours_in(Cell cell, const CellGrid<uint8_t>& mask);

// Whether the floor around these cells stays in one piece when something solid stands on them. No
// when one of them is reserved.
bool levelgen_keeps_passage(const GenState& state, std::span<const Cell> cells);
