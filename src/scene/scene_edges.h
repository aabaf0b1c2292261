#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "levels/levels.h"
#include "scene/wall_layers.h"

// The edges of a sector that get trims, small pieces of geometry that break a straight line. The
// plain faces make room for them.

// Sides of a cell: 0 is -z, 1 +x, 2 +z, 3 -x. Side n runs from corner n to corner n + 1.
constexpr std::array<Cell, 4> SIDE_STEPS{
    {{0, -1}, {1, 0}, {0, 1}, {-1, 0}}
};
constexpr std::array<Cell, 4> CORNERS{
    {{0, 0}, {1, 0}, {1, 1}, {0, 1}}
};

// Sides and corners go round: 4 is 0 again.
constexpr Cell side_step(size_t side) {
    return SIDE_STEPS[side % 4];
}
constexpr Cell corner_of(Cell cell, size_t corner) {
    return cell + CORNERS[corner % 4];
}

enum class TrimMaterial : uint8_t { rock, steel, stone, torn };

// What becomes of an edge at its end.
enum class EdgeEnd : uint8_t {
    blocked,   // something higher stands there
    rise,      // the ground beside it rises
    straight,  // runs on into the next cell's edge
    outer,     // turns round its own cell
    inner,     // turns along the cell diagonally across
    open,
};

struct EdgeTrim {
    bool present = false;
    bool narrow = false;  // a stair's step, or a roof that no open ground lies under
    TrimMaterial material = TrimMaterial::rock;
    float width = 0;
    float base = 0;                 // height of the edge
    std::array<EdgeEnd, 2> ends{};  // where the side starts and where it ends
    std::array<float, 2> end_widths{};
};

// By cell and side.
using EdgeTable = std::vector<EdgeTrim>;

// Trim that runs up a corner of walls.
struct CornerColumn {
    bool present = false;
    bool rock = false;
    TrimMaterial material = TrimMaterial::rock;
    int layer = 0;
    float bottom = 0;
    float top = 0;
    float bottom_width = 0;  // 0 where it narrows to nothing
    float top_width = 0;
    std::array<float, 2> span{};  // over which the wall's texture is laid out
    float room_floor = 0;
    float room_ceiling = 0;
};

struct TrimEdges {
    size_t width = 0;  // of the grid
    size_t height = 0;
    EdgeTable lips{};                     // of drops indoors
    EdgeTable roofs{};                    // of roofs and cliffs under the sky
    EdgeTable feet{};                     // of walls
    EdgeTable rims{};                     // of pits
    std::vector<CornerColumn> columns{};  // by cell and corner
};

TrimEdges scene_find_edges(const Level& level, const WallLayers& layers);

// None outside of the grid.
EdgeTrim edge_trim_at(const TrimEdges& trims, const EdgeTable& table, Cell cell, size_t side);
CornerColumn corner_column_at(const TrimEdges& trims, Cell cell, size_t corner);

bool level_is_pit(const Level& level, Cell cell);

// Of pits nobody sees the floor: their walls end far above it. Liquids hide theirs.
float level_drawn_floor(const Level& level, Cell cell);

// What is seen from above: roofs and blocks, or the ground under the sky.
float level_roof_top(const Level& level, Cell cell);

// The style of the wall that the cell shows to a room beside it.
uint8_t level_wall_style_towards(const Level& level, Cell cell, Cell room);
