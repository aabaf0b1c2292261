#include "gfx/gfx_route.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "base/lists.h"
#include "levels/world.h"

namespace {

constexpr std::array<Cell, 8> STEPS{
    {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}}
};

bool is_beside(Cell a, Cell b) {
    return std::abs(a.x - b.x) <= 1 && std::abs(a.z - b.z) <= 1;
}

// Nobody squeezes through between two corners.
bool can_step(const Level& level, Cell from, Cell step, float highest) {
    if (!map_cell_is_walkable(level, from + step)) return false;
    if (world_floor_at(level, from + step) - world_floor_at(level, from) > highest) return false;
    if (step.x == 0 || step.z == 0) return true;
    return map_cell_is_walkable(level, {from.x + step.x, from.z}) &&
           map_cell_is_walkable(level, {from.x, from.z + step.z});
}

std::vector<RouteCell> route_back(const Level& level, const std::vector<int>& parents, int at) {
    std::vector<RouteCell> route;
    const int width = int(level.width);
    for (;; at = parents[size_t(at)]) {
        route.push_back({at % width, at / width});
        if (parents[size_t(at)] == at) break;
    }
    std::ranges::reverse(route);
    return route;
}

std::vector<RouteCell> route_search(const Level& level, Cell from, Cell to, float highest) {
    const bool ends_beside = !map_cell_is_walkable(level, to);
    std::vector<int> parents(level.kind.size(), -1);
    parents[world_index(level, from)] = int(world_index(level, from));
    std::vector<Cell> queue{from};
    for (size_t next = 0; next < queue.size(); ++next) {
        const Cell cell = queue[next];
        const int index = int(world_index(level, cell));
        if (cell == to || (ends_beside && is_beside(cell, to)))
            return route_back(level, parents, index);
        for (const Cell step : STEPS) {
            if (!can_step(level, cell, step, highest)) continue;
            int& parent = parents[world_index(level, cell + step)];
            if (parent >= 0) continue;
            parent = index;
            queue.push_back(cell + step);
        }
    }
    return {};
}

}  // namespace

bool map_cell_is_walkable(const Level& level, Cell cell) {
    if (!world_cell_is_open(level, cell) || level.liquid[world_index(level, cell)]) return false;
    return std::ranges::none_of(
        level.doors, [&](const Door& door) { return door.locked && list_has(door.cells, cell); });
}

std::vector<RouteCell> map_route_find(const Level& level, Cell from, Cell to) {
    constexpr float JUMP_HEIGHT = 68;
    constexpr float ANY_HEIGHT = 1e6f;
    if (!map_cell_is_walkable(level, from)) return {};
    auto route = route_search(level, from, to, JUMP_HEIGHT);
    if (!route.empty()) return route;
    return route_search(level, from, to, ANY_HEIGHT);  // lifts and pads carry one higher
}
