/*
 * Divides a level into the rooms by which fog is lifted. Two flood fills do it: the first finds
 * connected areas that share a zone, the second repeats this but cuts large areas outside all
 * zones into blocks. fog_of_level then stores the result in both directions, as a room for each
 * cell and as one list of cells sorted by room.
 */
#include "game/fog_rooms.h"

#include <algorithm>
#include <functional>

#include "levels/world.h"

namespace {

// Keeps every room number below NO_ROOM, which marks cells without a room.
constexpr size_t MOST_ROOMS = NO_ROOM - 1;
constexpr size_t LARGEST_ROOM =
    256;  // cells; halls without a name of their own are cut into blocks
constexpr int BLOCK_CELLS = 12;
constexpr uint32_t NONE = UINT32_MAX;
using Joins = std::function<bool(Cell, Cell)>;

// Open cells in groups that hang together: a number for each cell, counted by first cells.
struct Groups {
    std::vector<uint32_t> of_cell{};
    std::vector<size_t> sizes{};
};

// Fills with a stack instead of recursion, so a large hall cannot exhaust the call stack. The
// first cell must be open and not yet in a group.
void group_fill(Groups& groups, const Level& level, Cell first, const Joins& joins) {
    const auto number = uint32_t(groups.sizes.size());
    size_t& size = groups.sizes.emplace_back();
    std::vector<Cell> open{first};
    groups.of_cell[world_index(level, first)] = number;
    while (!open.empty()) {
        const Cell cell = open.back();
        open.pop_back();
        ++size;
        for (const Cell side : CELL_SIDES) {
            const Cell next = cell + side;
            if (!world_has_cell(level, next)) continue;
            const size_t index = world_index(level, next);
            if (level.kind[index] != CellKind::open || groups.of_cell[index] != NONE) continue;
            if (!joins(cell, next)) continue;
            // Numbered when pushed, not when popped, so no cell gets onto the stack twice and
            // `size` counts it once.
            groups.of_cell[index] = number;
            open.push_back(next);
        }
    }
}

Groups groups_of(const Level& level, const Joins& joins) {
    Groups groups{.of_cell = std::vector<uint32_t>(level.kind.size(), NONE)};
    for (size_t i = 0; i < level.kind.size(); ++i) {
        if (level.kind[i] != CellKind::open || groups.of_cell[i] != NONE) continue;
        group_fill(groups, level, {int(i % level.width), int(i / level.width)}, joins);
    }
    return groups;
}

// The named area that each cell lies in.
std::vector<uint32_t> zones_of_cells(const Level& level) {
    std::vector<uint32_t> zones(level.kind.size(), NONE);
    for (size_t i = 0; i < zones.size(); ++i) {
        const int x = int(i % level.width);
        const int z = int(i / level.width);
        const auto zone = std::ranges::find_if(level.zones, [&](const Zone& area) {
            return rect_has(area, {x, z});
        });
        // Where zones overlap, the first in the level's list wins.
        if (zone != level.zones.end()) zones[i] = uint32_t(zone - level.zones.begin());
    }
    return zones;
}

// Columns 0 to 11 form one block and 12 begins the next, counted from the corner of the map.
bool are_in_one_block(Cell a, Cell b) {
    return a.x / BLOCK_CELLS == b.x / BLOCK_CELLS && a.z / BLOCK_CELLS == b.z / BLOCK_CELLS;
}

Groups rooms_of(const Level& level) {
    const std::vector<uint32_t> zones = zones_of_cells(level);
    const auto share_a_zone = [&](Cell a, Cell b) {
        return zones[world_index(level, a)] == zones[world_index(level, b)];
    };
    const Groups areas = groups_of(level, share_a_zone);
    // The size of the whole area decides, which is why it needs a finished first pass. An unnamed
    // hall of 256 cells stays whole, one of 257 is cut; a named zone is not cut at any size.
    // Looking up `a` is enough, as its open neighbour in the same zone is in the same area.
    return groups_of(level, [&](Cell a, Cell b) {
        if (!share_a_zone(a, b)) return false;
        const size_t index = world_index(level, a);
        const bool is_cut =
            zones[index] == NONE && areas.sizes[areas.of_cell[index]] > LARGEST_ROOM;
        return !is_cut || are_in_one_block(a, b);
    });
}

}  // namespace

Fog fog_of_level(const Level& level) {
    const Groups rooms = rooms_of(level);
    const size_t count = std::min(rooms.sizes.size(), MOST_ROOMS);
    Fog fog{.explored = std::vector<uint8_t>(level.kind.size()),
            .sight_stamp = std::vector<uint32_t>(level.kind.size()),
            .room_of_cell = std::vector<uint16_t>(level.kind.size(), NO_ROOM),
            .room_start = std::vector<uint32_t>(count + 1),
            .room_revealed = std::vector<uint8_t>(count),
            .width = level.width,
            .height = level.height,
            .sight_generation = 1,
            .local_room = NO_ROOM};
    // Running sums: rooms of 3 and 5 cells give the starts 0, 3 and 8. The extra last entry gives
    // the final room its end.
    for (size_t room = 0; room < count; ++room)
        fog.room_start[room + 1] = fog.room_start[room] + uint32_t(rooms.sizes[room]);
    fog.room_cells.resize(fog.room_start.back());
    // A copy that serves as write positions, so room_start itself stays intact.
    std::vector<uint32_t> next = fog.room_start;
    for (size_t i = 0; i < level.kind.size(); ++i) {
        const uint32_t room = rooms.of_cell[i];
        // Skips walls and doors, whose NONE is larger than any count, and rooms beyond the limit.
        // Both keep NO_ROOM.
        if (room >= count) continue;
        fog.room_of_cell[i] = uint16_t(room);
        fog.room_cells[next[room]++] = uint32_t(i);
    }
    return fog;
}
