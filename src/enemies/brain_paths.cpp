/*
 * Gives a machine the ground direction in which to walk toward a point, leading it around what
 * blocks the straight line. machine_path_dir is the way in: close to the point it answers
 * directly, otherwise it steers by a plan kept in machine.walk and renewed once replan_time has
 * run out. A new plan marks the cells that props and obstacles deny to a machine of that radius,
 * searches breadth first from its cell to the goal's, and keeps just the first step as a waypoint.
 * An empty result means that no way was found.
 */
#include <algorithm>
#include <vector>

#include "base/numbers.h"
#include "enemies/brain.h"
#include "levels/world.h"

// Ways around corners: a search over the cells, the nearest ones first.

namespace {

// Both marks are negative, so neither can be taken for a cell index, which starts at 0.
constexpr int UNVISITED = -2;
constexpr int START = -1;

// Kept between searches, so that none has to allocate.
struct PathSearch {
    std::vector<int> parent{};  // the cell from which each was reached
    std::vector<int> queue{};
    std::vector<uint8_t> blocked{};
};

// Calls `each` for the cells whose middle a round thing covers.
template <class Each>
void for_cells_under(const Level& level, Vec2 centre, float radius, Each each) {
    // The bounds are generous and the distance test in the loop decides. With a centre at 3.5
    // cells and a radius of 1 cell they give 2 to 5; clamping keeps them inside the level.
    const auto first = [&](float at) {
        return std::max(floor_to<int>((at - radius) / CELL_SIZE - 0.5f), 0);
    };
    const auto last = [&](float at, size_t count) {
        return std::min(ceil_to<int>((at + radius) / CELL_SIZE), int(count) - 1);
    };
    for (int z = first(centre.z); z <= last(centre.z, level.height); ++z)
        for (int x = first(centre.x); x <= last(centre.x, level.width); ++x)
            if (length(cell_centre({x, z}) - centre) < radius) each(Cell{x, z});
}

void mark_props(const Level& level, float radius, std::vector<uint8_t>& blocked) {
    for (const Prop& prop : level.props) {
        if (!prop.standing || prop.radius <= 0) continue;
        const float foot = level_floor_at(level, prop.pos);
        // Adding the machine's radius to the prop's lets the search treat the machine as a point
        // at a cell's middle.
        for_cells_under(level, prop.pos, prop.radius + radius, [&](Cell cell) {
            const float floor = world_floor_at(level, cell);
            const bool reaches = foot - STEP_HEIGHT <= floor && floor <= foot + prop.height;
            if (reaches) blocked[world_index(level, cell)] = 1;
        });
    }
}

void mark_obstacles(const Level& level, float radius, std::vector<uint8_t>& blocked) {
    for (const KitObstacle& obstacle : level.obstacles) {
        for_cells_under(level, obstacle.pos, obstacle.radius + radius, [&](Cell cell) {
            const float floor = world_floor_at(level, cell);
            // Something low enough to step over, or high enough to walk beneath, leaves the cell
            // free.
            const bool reaches =
                obstacle.bottom < floor + BODY_HEIGHT && obstacle.top > floor + STEP_HEIGHT;
            if (reaches) blocked[world_index(level, cell)] = 1;
        });
    }
}

// Doors that nobody has locked open for whoever comes.
bool is_locked_shut(const Level& level, Cell cell) {
    const Door* door = world_door_at(level, cell);
    return door && door->locked && door->openness <= DOOR_OPEN;
}

// Only the climb is limited: a drop of any depth passes, so a way found in one direction may not
// exist in the other.
bool can_step(const Level& level, Cell from, Cell to) {
    return world_cell_is_open(level, to) && !world_cell_is_wet(level, to) &&
           world_floor_at(level, to) <= world_floor_at(level, from) + STEP_HEIGHT &&
           !is_locked_shut(level, to);
}

bool search_cells(const Level& level, Cell start, Cell goal, PathSearch& search) {
    const int goal_index = int(world_index(level, goal));
    search.queue.assign(1, int(world_index(level, start)));
    search.parent[size_t(search.queue[0])] = START;
    // The queue grows inside this loop, so it is walked by position; an iterator could be left
    // dangling by push_back.
    for (size_t next = 0; next < search.queue.size(); ++next) {
        const int index = search.queue[next];
        if (index == goal_index) return true;
        const Cell cell{index % int(level.width), index / int(level.width)};
        for (const Cell side : CELL_SIDES) {
            const Cell to = cell + side;
            if (!world_has_cell(level, to)) continue;
            const size_t to_index = world_index(level, to);
            if (search.parent[to_index] != UNVISITED) continue;
            const bool free = !search.blocked[to_index] && can_step(level, cell, to);
            // The goal is let in even when blocked or out of step, so a point beside a prop can
            // still be approached.
            if (!free && to != goal) continue;
            // Setting the parent on queueing, not on visiting, keeps a cell from entering the
            // queue twice.
            search.parent[to_index] = index;
            search.queue.push_back(int(to_index));
        }
    }
    return false;
}

// The first cell of the way that the search has found.
Cell first_step(const Level& level, Cell start, Cell goal, const PathSearch& search) {
    // Walks back from the goal, so it needs a successful search and a start other than the goal.
    // Otherwise the walk would meet a negative mark and use it as an index.
    const int start_index = int(world_index(level, start));
    int index = int(world_index(level, goal));
    while (search.parent[size_t(index)] != start_index) index = search.parent[size_t(index)];
    return {index % int(level.width), index / int(level.width)};
}

PathMode find_way(const Level& level, const Machine& machine, Vec2 point, Vec2& waypoint) {
    const Cell start = world_cell_at(ground(machine.pos));
    const Cell goal = world_cell_at(point);
    if (!world_has_cell(level, start) || !world_has_cell(level, goal)) return PathMode::none;
    if (start == goal) return PathMode::straight;
    thread_local PathSearch scratch;
    PathSearch& search = scratch;
    // Both lists are refilled for this level's size, as they still hold the previous search,
    // perhaps for a machine of another radius.
    search.parent.assign(level.kind.size(), UNVISITED);
    search.blocked.assign(level.kind.size(), 0);
    mark_props(level, machine_radius(machine), search.blocked);
    mark_obstacles(level, machine_radius(machine), search.blocked);
    if (!search_cells(level, start, goal, search)) return PathMode::none;
    const Cell first = first_step(level, start, goal, search);
    if (first == goal) return PathMode::straight;
    waypoint = cell_centre(first);
    return PathMode::waypoint;
}

}  // namespace

std::optional<Vec2> machine_path_dir(Game& game, Machine& machine, Vec2 point, bool straight) {
    MachineWalk& walk = machine.walk;
    const auto toward = [&](Vec2 goal) {
        const Vec2 way = goal - ground(machine.pos);
        // The lower bound avoids dividing by zero; exactly on the goal the result is a zero
        // vector.
        return way * (1 / std::max(length(way), 0.001f));
    };
    if (straight || length(point - ground(machine.pos)) < 70) return toward(point);
    if (walk.replan_time <= 0) {
        walk.replan_time = 0.3f;
        walk.path_mode = find_way(game.level, machine, point, walk.path_waypoint);
        // From time to time it tries the other side of what stands in its way.
        walk.side_sign = truncate_to<int>(0.7f * machine.pos.x + machine.pos.z) % 2 == 0 ? 1 : -1;
    }
    switch (walk.path_mode) {
        case PathMode::none:
            return {};
        case PathMode::straight:
            return toward(point);
        case PathMode::waypoint:
            break;
    }
    // Between plans the waypoint may already be reached; heading for the point then keeps the
    // machine from circling on the spot until the next search.
    const bool arrived = length(walk.path_waypoint - ground(machine.pos)) <= 6;
    return toward(arrived ? point : walk.path_waypoint);
}
