/*
 * Finds where one can walk by flooding the grid with steps_from, each time with another test of
 * which cells let one in. reach_sections_build runs reach_flood once for each count of open gates
 * and keeps the masks in the state; walk_distance and neighbours_in work on a mask handed to them.
 * The masks are snapshots: cells changed later do not show until they are built again.
 * levelgen_keeps_passage reads the cells themselves and needs no mask.
 */
#include "levelgen/levelgen_reach.h"

#include "base/lists.h"

namespace {

// A cell without a gate bears 0, which is never above gates_open, so it passes by the last test.
bool gate_lets_pass(uint8_t gate, uint8_t gates_open, bool blast_open) {
    if (gate == BLAST_DOOR) return blast_open;
    return gate == PLAIN_DOOR || gate == SECRET_DOOR || gate <= gates_open;
}

}  // namespace

CellGrid<uint8_t> reach_flood(const GenState& state, uint8_t gates_open, bool blast_open) {
    const auto enters = [&](Cell from, Cell to) {
        const GenCell& ground = state[to];
        return ground.tile == '.' && !ground.occupied && is_step(state, from, to) &&
               gate_lets_pass(ground.gate, gates_open, blast_open);
    };
    const auto steps = steps_from(state, std::array{state.start_cell}, enters);
    CellGrid<uint8_t> mask(state.width(), state.height(), 0);
    std::ranges::transform(steps.values, mask.values.begin(), [](int way) { return way >= 0; });
    return mask;
}

void reach_sections_build(GenState& state) {
    state.section_masks.clear();
    for (int gates = 0; gates <= state.gate_count; ++gates)
        state.section_masks.push_back(reach_flood(state, uint8_t(gates), false));
    state.full_mask = reach_flood(state, state.gate_count, true);

    state.sections = {state.width(), state.height(), NO_SECTION};
    const auto mark = [&](const CellGrid<uint8_t>& mask, uint8_t section) {
        for (size_t i = 0; i < mask.values.size(); ++i)
            if (mask.values[i]) state.sections.values[i] = section;
    };
    // The widest mask goes first and narrower ones overwrite it, so the smallest number stays.
    // With two gates, a cell that needs one is written 3, 2, 1 and ends as 1.
    mark(state.full_mask, state.gate_count + 1);
    for (int gates = state.gate_count; gates >= 0; --gates)
        mark(state.section_masks[size_t(gates)], uint8_t(gates));
}

CellGrid<int> walk_distance(const GenState& state, std::span<const Cell> sources,
                            const CellGrid<uint8_t>& mask) {
    std::vector<Cell> within;
    // steps_from gives its sources 0 steps without asking `enters`, so those outside the mask must
    // go first.
    std::ranges::copy_if(sources, std::back_inserter(within), [&](Cell c) { return mask[c]; });
    return steps_from(state, within,
                      [&](Cell from, Cell to) { return mask[to] && is_step(state, from, to); });
}

std::vector<Cell> neighbours_in(Cell cell, const CellGrid<uint8_t>& mask) {
    std::vector<Cell> sides;
    for (const Cell side : CELL_SIDES)
        if (mask[cell + side]) sides.push_back(cell + side);
    return sides;
}

bool levelgen_keeps_passage(const GenState& state, std::span<const Cell> cells) {
    const auto is_taken = [&](Cell c) { return !is_inner(state, c) || state[c].reserved; };
    if (std::ranges::any_of(cells, is_taken)) return false;

    // Ways round the obstacle count only within three cells of it.
    const auto [west, east] = std::ranges::minmax(cells, {}, &Cell::x);
    const auto [north, south] = std::ranges::minmax(cells, {}, &Cell::z);
    const CellRect near{west.x - 3, north.z - 3, east.x + 3, south.z + 3};
    const auto is_open = [&](Cell c) {
        return rect_has(near, c) && is_inner(state, c) && state[c].tile == '.' &&
               !state[c].occupied && !list_has(cells, c);
    };
    std::vector<Cell> rim;
    for (const Cell cell : cells)
        for (const Cell side : CELL_SIDES)
            if (is_open(cell + side)) rim.push_back(cell + side);
    // No open floor touches the obstacle, so nothing can be cut off.
    if (rim.empty()) return true;

    // One flood from any rim cell will do, as is_step holds both ways: if it reaches the others,
    // all are joined.
    const auto steps = steps_from(state, std::array{rim.front()}, [&](Cell from, Cell to) {
        return is_open(to) && is_step(state, from, to);
    });
    return std::ranges::all_of(rim, [&](Cell c) { return steps[c] >= 0; });
}
