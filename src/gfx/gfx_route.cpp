#include "gfx/gfx_route.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "base/lists.h"
#include "levels/world.h"

namespace {

constexpr std::array<Cell, 8> STEPS{
    {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}}
};

bool is_beside(Cell a, Cell b) {
    return std::abs(a.x - b.x) <= 1 && std::abs(a.z - b.z) <= 1;
}

// From worst to best. At a crossing a bridge or slab does not lie yet; one wrong step on a brink is
// the last one.
enum class Footing : uint8_t { none, liquid, crossing, brink, dry };

// How a way may lead: over what, and how far up from one cell to the next.
struct Ways {
    float highest = 0;
    Footing worst = Footing::brink;
};
constexpr float ANY_HEIGHT = 1e6f;  // lifts and pads carry higher than marines jump
constexpr Ways ON_FOOT{JUMP_HEIGHT};
constexpr Ways BY_LIFTS{ANY_HEIGHT};
constexpr Ways BY_CROSSINGS{ANY_HEIGHT, Footing::crossing};
constexpr Ways ALL_WAYS{ANY_HEIGHT, Footing::liquid};

bool is_dry(Footing footing) {
    return footing >= Footing::brink;
}

Footing footing_at(const Level& level, Cell cell) {
    if (!world_cell_is_open(level, cell)) return Footing::none;
    if (world_ceiling_at(level, cell) - world_floor_at(level, cell) < BODY_HEIGHT)
        return Footing::none;
    return level.liquid[world_index(level, cell)] ? Footing::liquid : Footing::dry;
}

void brinks_mark(const Level& level, std::vector<Footing>& footing) {
    for (size_t i = 0; i < footing.size(); ++i) {
        if (footing[i] != Footing::liquid) continue;
        const Cell cell{int(i % level.width), int(i / level.width)};
        for (const Cell step : STEPS) {
            if (!world_has_cell(level, cell + step)) continue;
            Footing& beside = footing[world_index(level, cell + step)];
            if (beside == Footing::dry) beside = Footing::brink;
        }
    }
}

// Of all cells, worked out once for a search. Shut doors are walls.
std::vector<Footing> footing_of(const Level& level) {
    std::vector<Footing> footing;
    footing.reserve(level.kind.size());
    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x) footing.push_back(footing_at(level, {x, z}));
    for (const CellSet& set : level.cell_sets)
        for (const Cell cell : set.cells)
            if (world_cell_is_wet(level, cell))
                footing[world_index(level, cell)] = Footing::crossing;
    for (const Door& door : level.doors)
        for (const Cell cell : door.cells)
            if (door.locked && world_has_cell(level, cell))
                footing[world_index(level, cell)] = Footing::none;
    brinks_mark(level, footing);
    return footing;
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

struct Search {
    const Level& level;
    const std::vector<Footing>& footing;
    Ways ways{};
    std::vector<int> parents{};  // of each cell that a way leads to; the first is its own
};

bool can_stand(const Search& search, Cell cell) {
    return search.footing[world_index(search.level, cell)] >= search.ways.worst;
}

// Nobody squeezes through between two corners.
bool can_step(const Search& search, Cell from, Cell step) {
    const Level& level = search.level;
    if (!can_stand(search, from + step)) return false;
    if (world_floor_at(level, from + step) - world_floor_at(level, from) > search.ways.highest)
        return false;
    if (is_barred(level, from, from + step)) return false;
    if (step.x == 0 || step.z == 0) return true;
    return can_stand(search, {from.x + step.x, from.z}) &&
           can_stand(search, {from.x, from.z + step.z});
}

// Goes from cell to cell, the nearest first, until one is the end: the index of that one. A cell on
// a brink counts as two, so that a way keeps away from it where there is room.
std::optional<int> search_run(Search& search, Cell from, auto is_end) {
    struct Reached {
        Cell cell{};
        bool waits = false;  // a round longer
    };
    const Level& level = search.level;
    std::vector<int>& parents = search.parents;
    parents.assign(level.kind.size(), -1);
    parents[world_index(level, from)] = int(world_index(level, from));
    std::vector<Reached> queue{{from}};
    for (size_t next = 0; next < queue.size(); ++next) {
        const auto [cell, waits] = queue[next];
        if (waits) {
            queue.push_back({cell, false});
            continue;
        }
        const int index = int(world_index(level, cell));
        if (is_end(cell)) return index;
        for (const Cell step : STEPS) {
            if (!world_has_cell(level, cell + step)) continue;
            const size_t there = world_index(level, cell + step);
            int& parent = parents[there];
            if (parent >= 0 || !can_step(search, cell, step)) continue;
            parent = index;
            const bool is_late =
                search.ways.worst > Footing::liquid && search.footing[there] == Footing::brink;
            queue.push_back({cell + step, is_late});
        }
    }
    return {};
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

}  // namespace

bool map_cell_is_walkable(const Level& level, Cell cell) {
    return footing_at(level, cell) == Footing::dry &&
           std::ranges::none_of(level.doors, [&](const Door& door) {
               return door.locked && list_has(door.cells, cell);
           });
}

std::vector<RouteCell> map_route_find(const Level& level, Cell from, Cell to) {
    const std::vector<Footing> footing = footing_of(level);
    const auto is_dry_at = [&](Cell cell) {
        return world_has_cell(level, cell) && is_dry(footing[world_index(level, cell)]);
    };
    const auto is_end = [&, ends_beside = !is_dry_at(to)](Cell cell) {
        return cell == to || (ends_beside && is_beside(cell, to));
    };
    if (!is_dry_at(from)) return {};
    for (const Ways ways : {ON_FOOT, BY_LIFTS, BY_CROSSINGS, ALL_WAYS}) {
        Search search{level, footing, ways};
        const std::optional<int> end = search_run(search, from, is_end);
        if (!end) continue;
        const std::vector<RouteCell> route = route_back(level, search.parents, *end);
        // As far as the brink: there something will fall, rise or drain.
        const auto wet = std::ranges::find_if_not(route, [&](const RouteCell& at) {
            return is_dry_at({at.x, at.z});
        });
        if (wet == route.end()) return route;
        return map_route_find(level, from, {wet[-1].x, wet[-1].z});
    }
    return {};
}

std::vector<bool> map_goals_in_reach(const Level& level, Cell from, std::span<const Cell> goals) {
    const std::vector<Footing> footing = footing_of(level);
    Search search{level, footing, ALL_WAYS};
    if (!world_has_cell(level, from)) return std::vector<bool>(goals.size());
    search_run(search, from, [](Cell) { return false; });
    const auto is_reached = [&](Cell cell) {
        return world_has_cell(level, cell) && search.parents[world_index(level, cell)] >= 0;
    };
    const auto is_reached_beside = [&](Cell goal) {
        return std::ranges::any_of(STEPS, [&](Cell step) { return is_reached(goal + step); });
    };
    std::vector<bool> reached;
    for (const Cell goal : goals)
        reached.push_back(is_reached(goal) ||
                          (!map_cell_is_walkable(level, goal) && is_reached_beside(goal)));
    return reached;
}
