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

// How a way may lead: over what, and how far up from one cell to the next.
struct Ways {
    float highest = 0;
    bool over_liquid = false;
};

bool cell_has_room(const Level& level, Cell cell) {
    if (!world_cell_is_open(level, cell)) return false;
    if (world_ceiling_at(level, cell) - world_floor_at(level, cell) < BODY_HEIGHT) return false;
    return std::ranges::none_of(
        level.doors, [&](const Door& door) { return door.locked && list_has(door.cells, cell); });
}

bool can_stand(const Level& level, Cell cell, const Ways& ways) {
    return ways.over_liquid ? cell_has_room(level, cell) : map_cell_is_walkable(level, cell);
}

bool has_posts(const Level& level, Cell cell) {
    return !level.obstacle_cells.empty() && !level.obstacle_cells[world_index(level, cell)].empty();
}

// A rail, or a machine of the station, stands between the two: one gets past neither in the middle
// nor on either side.
bool is_barred(const Level& level, Cell from, Cell to) {
    if (!has_posts(level, from) && !has_posts(level, to)) return false;
    const Vec2 way = cell_centre(to) - cell_centre(from);
    const Vec2 aside = Vec2{-way.z, way.x} * 0.25f;
    const float height =
        std::max(world_floor_at(level, from), world_floor_at(level, to)) + STEP_HEIGHT + 1;
    return std::ranges::all_of(std::array{-1, 0, 1}, [&](int lane) {
        const Vec2 start = cell_centre(from) + aside * float(lane);
        for (float t = 0; t <= 1; t += 0.125f)
            if (world_round_obstacle_at(level, at_height(start + way * t, height))) return true;
        return false;
    });
}

// Nobody squeezes through between two corners.
bool can_step(const Level& level, Cell from, Cell step, const Ways& ways) {
    if (!can_stand(level, from + step, ways)) return false;
    if (world_floor_at(level, from + step) - world_floor_at(level, from) > ways.highest)
        return false;
    if (is_barred(level, from, from + step)) return false;
    if (step.x == 0 || step.z == 0) return true;
    return can_stand(level, {from.x + step.x, from.z}, ways) &&
           can_stand(level, {from.x, from.z + step.z}, ways);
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

std::vector<RouteCell> route_search(const Level& level, Cell from, Cell to, const Ways& ways) {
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
            if (!world_has_cell(level, cell + step)) continue;
            int& parent = parents[world_index(level, cell + step)];
            if (parent >= 0 || !can_step(level, cell, step, ways)) continue;
            parent = index;
            queue.push_back(cell + step);
        }
    }
    return {};
}

}  // namespace

bool map_cell_is_walkable(const Level& level, Cell cell) {
    return cell_has_room(level, cell) && !level.liquid[world_index(level, cell)];
}

std::vector<RouteCell> map_route_find(const Level& level, Cell from, Cell to) {
    constexpr float ANY_HEIGHT = 1e6f;
    if (!map_cell_is_walkable(level, from)) return {};
    auto route = route_search(level, from, to, {.highest = JUMP_HEIGHT});
    if (!route.empty()) return route;
    route = route_search(level, from, to, {.highest = ANY_HEIGHT});  // lifts and pads carry higher
    if (!route.empty()) return route;

    // As far as the brink: there something will fall, rise or drain.
    route = route_search(level, from, to, {.highest = ANY_HEIGHT, .over_liquid = true});
    const auto brink = std::ranges::find_if_not(route, [&](const RouteCell& at) {
        return map_cell_is_walkable(level, {at.x, at.z});
    });
    route.erase(brink, route.end());
    return route;
}
