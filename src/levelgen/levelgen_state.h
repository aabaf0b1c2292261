#pragma once

#include <algorithm>
#include <cstdint>
#include <expected>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "base/random.h"
#include "base/vectors.h"
#include "levelgen/levelgen_themes.h"
#include "levels/levels.h"

// What one attempt at a sector works on. Whoever places something draws from `rng`, in an order
// that never changes: else the same seed would give another sector.

constexpr int STEP = 24;  // the highest step between two floors that machines and marines take

// A value for each cell of the map, row by row.
template <class T>
struct CellGrid {
    int width = 0;
    int height = 0;
    std::vector<T> values{};

    CellGrid() = default;
    CellGrid(int columns, int rows, T value)
        : width(columns), height(rows), values(size_t(columns) * size_t(rows), value) {}

    T& operator[](Cell cell) { return values[size_t(cell.z) * size_t(width) + size_t(cell.x)]; }
    const T& operator[](Cell cell) const {
        return values[size_t(cell.z) * size_t(width) + size_t(cell.x)];
    }
};

// Who owns a cell: a room by its index, a corridor by this number + the index of its door, or one
// of the others.
constexpr uint16_t FIRST_CORRIDOR = 1000;
constexpr uint16_t NICHE = 3000;  // with a gun in it
constexpr uint16_t CACHE = 4000;  // behind a secret door
constexpr uint16_t NOBODY = 0xFFFF;

// What bars a cell: nothing, a gate by its number, or a door.
constexpr uint8_t PLAIN_DOOR = 100;
constexpr uint8_t BLAST_DOOR = 200;
constexpr uint8_t SECRET_DOOR = 201;

struct GenCell {
    char tile = '#';  // '.' floor, '~' liquid
    uint8_t style = 0;
    uint8_t gate = 0;
    bool occupied = false;  // something solid stands there
    bool reserved = false;  // nothing else may be put there
    uint16_t owner = NOBODY;
    int floor = 0;
    int ceil = 0;
};

enum class RoomKind : uint8_t { start, plain, hall, store, pool, round, boss };

struct GenRoom {
    uint16_t owner = 0;  // its index, which its cells bear
    std::vector<Cell> slots{};
    int x = 0;  // its first column and row, and its size
    int z = 0;
    int w = 0;
    int h = 0;
    int floor = 0;
    int ceil = 0;
    RoomKind kind = RoomKind::plain;
    uint8_t style = 0;
    bool is_round = false;
    uint8_t section = 0;              // gates to open before one enters it
    std::vector<Cell> door_cells{};   // in its wall
    std::vector<Cell> entry_cells{};  // its own, beside them
    int machine_cost = 0;
    std::string name{};

    // In cells.
    Vec2 centre() const { return {float(x) + 0.5f * float(w), float(z) + 0.5f * float(h)}; }
};

enum class GenDoorKind : uint8_t { open, plain, gate, blast };

// A way between two rooms. Once carved, `room_a` lies in the west or north.
struct GenDoor {
    size_t room_a = 0;
    size_t room_b = 0;
    bool is_required = false;
    std::vector<Cell> cells{};   // of the corridor, without its ends
    std::vector<Cell> side_a{};  // its ends, in the walls of the rooms
    std::vector<Cell> side_b{};
    char axis = 'x';  // along which a door stands in it
    GenDoorKind kind = GenDoorKind::open;
    uint8_t number = 0;        // of the gate
    bool stands_at_b = false;  // the door itself

    const std::vector<Cell>& door_cells() const { return stands_at_b ? side_b : side_a; }
    size_t door_room() const { return stands_at_b ? room_b : room_a; }
};

struct GenState {
    const Theme& theme;
    uint64_t seed = 0;
    uint32_t depth = 1;
    uint32_t attempt = 0;
    uint64_t rng = 0;

    Cell slot_size{};
    CellGrid<GenCell> cells{};
    std::vector<GenRoom> rooms{};  // the marines start in the first
    std::vector<GenDoor> doors{};
    size_t giant_room = 0;
    uint8_t gate_count = 0;

    std::vector<std::string> lines{};  // of the level text
    size_t lamp_count = 0;
    std::string name{};
    std::string brief{};

    Cell start_cell{};
    Cell portal_cell{};
    Cell giant_cell{};
    std::vector<Cell> relay_cells{};  // the console of each gate, in their order
    std::vector<Cell> fuse_cells{};
    std::vector<Cell> machine_cells{};
    std::vector<Cell> pickup_cells{};
    std::vector<Cell> gun_cells{};
    std::vector<Cell> niche_cells{};  // in which some of them lie
    std::vector<Vec2> keep_clear{};

    // Where one can go with the first gates open, from none to all of them; and with all doors
    // open.
    std::vector<CellGrid<uint8_t>> section_masks{};
    CellGrid<uint8_t> full_mask{};
    // The fewest gates that lead to a cell. One more than all: only the blast door does.
    CellGrid<uint8_t> sections{};

    GenCell& operator[](Cell cell) { return cells[cell]; }
    const GenCell& operator[](Cell cell) const { return cells[cell]; }
    int width() const { return cells.width; }
    int height() const { return cells.height; }

    // The giant is a champion, and nearly twice as large as others of its kind.
    bool has_great_giant() const { return depth >= 3 && !theme.giant_is_tough; }
};
constexpr uint8_t NO_SECTION = 255;

using GenResult = std::expected<void, std::string>;

constexpr Cell operator-(Cell a, Cell b) {
    return {a.x - b.x, a.z - b.z};
}
// To the cell on its left and, the other way, on its right.
constexpr Cell beside(Cell way) {
    return {way.z, way.x};
}
constexpr Vec2 centre_of(Cell cell) {
    return {float(cell.x) + 0.5f, float(cell.z) + 0.5f};
}
// Both ways at most so many cells apart.
constexpr bool is_within(Cell a, Cell b, int cells) {
    return std::abs(a.x - b.x) <= cells && std::abs(a.z - b.z) <= cells;
}
inline bool is_any_within(std::span<const Cell> list, Cell cell, int cells) {
    return std::ranges::any_of(list, [&](Cell other) { return is_within(other, cell, cells); });
}

// Not in the outermost ring, nor in the so many rings within it.
inline bool is_inner(const GenState& state, Cell cell, int rings = 0) {
    return rings < cell.x && cell.x < state.width() - 1 - rings && rings < cell.z &&
           cell.z < state.height() - 1 - rings;
}
inline bool is_wall(const GenState& state, Cell cell) {
    return is_inner(state, cell) && state[cell].tile == '#';
}
inline bool is_clear_of_doors(const GenRoom& room, Cell cell, int cells) {
    return !is_any_within(room.door_cells, cell, cells);
}
inline bool is_room(uint16_t owner) {
    return owner < FIRST_CORRIDOR;
}
// Open floor on which something may be put.
inline bool levelgen_cell_free(const GenState& state, Cell cell) {
    const GenCell& ground = state[cell];
    return ground.tile == '.' && !ground.occupied && !ground.reserved && !ground.gate;
}
// Bare floor of that room.
inline bool is_floor_of(const GenState& state, const GenRoom& room, Cell cell) {
    return is_inner(state, cell) && state[cell].tile == '.' && state[cell].owner == room.owner;
}
inline bool is_step(const GenState& state, Cell from, Cell to) {
    return std::abs(state[from].floor - state[to].floor) <= STEP;
}

// Calls for every cell of a rectangle, row by row.
void each_cell(int x, int z, int w, int h, auto call) {
    for (int row = z; row < z + h; ++row)
        for (int column = x; column < x + w; ++column) call(Cell{column, row});
}
void each_cell(const GenRoom& room, auto call) {
    each_cell(room.x, room.z, room.w, room.h, call);
}
void each_inner_cell(const GenState& state, auto call) {
    each_cell(1, 1, state.width() - 2, state.height() - 2, call);
}

// Draws.
inline int draw_below(uint64_t& rng, uint64_t count) {
    return int(splitmix_draw(rng) % count);
}
inline int draw_roll(uint64_t& rng) {
    return draw_below(rng, 100);
}
// Both ends included. None is drawn where there is no choice.
inline int draw_between(uint64_t& rng, int lowest, int highest) {
    return highest > lowest ? lowest + draw_below(rng, uint64_t(highest - lowest + 1)) : lowest;
}
const auto& draw_from(uint64_t& rng, const auto& list) {
    return list[size_t(draw_below(rng, list.size()))];
}
void shuffle(uint64_t& rng, auto& list) {
    for (size_t i = list.size(); i > 1; --i)
        std::swap(list[i - 1], list[size_t(draw_below(rng, i))]);
}

// Steps to each cell from the nearest source, -1 where no way leads. A step goes to one of the four
// cells beside, never into the outermost ring, and only where `enters` lets it.
template <class Enters>
CellGrid<int> steps_from(const GenState& state, std::span<const Cell> sources, Enters enters) {
    CellGrid<int> steps(state.width(), state.height(), -1);
    std::vector<Cell> queue;
    for (const Cell source : sources) {
        if (steps[source] == 0) continue;
        steps[source] = 0;
        queue.push_back(source);
    }
    for (size_t next = 0; next < queue.size(); ++next) {
        const Cell from = queue[next];
        for (const Cell side : CELL_SIDES) {
            const Cell to = from + side;
            if (!is_inner(state, to) || steps[to] >= 0 || !enters(from, to)) continue;
            steps[to] = steps[from] + 1;
            queue.push_back(to);
        }
    }
    return steps;
}
