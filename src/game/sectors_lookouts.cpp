#include <utility>
#include <vector>

#include "base/trig.h"
#include "game/sectors.h"
#include "levels/world.h"

// Machines wait for marines with their eyes on the way from the start of the sector.

namespace {

constexpr int UNREACHED = -1;

// Who comes from the first cell has to find another way, or come later.
bool is_hindered(const Level& level, Cell from, Cell to) {
    if (world_floor_at(level, to) - world_floor_at(level, from) > JUMP_HEIGHT) return true;
    const Door* door = world_door_at(level, to);
    return door && door->locked;
}

// Per cell: the next one on the shortest way back to the start, which is its own. A way through
// locked doors or up high ledges counts only where there is no other: a warden does not expect
// marines through the door that it holds.
std::vector<int> ways_back(const Level& level) {
    std::vector<int> back(level.kind.size(), UNREACHED);
    const Cell start = world_cell_at(level.start);
    if (!world_has_cell(level, start)) return back;
    struct Step {
        Cell from;
        Cell to;
    };
    std::vector<Step> now{
        {start, start}
    };
    std::vector<Step> later;
    while (!now.empty()) {
        for (size_t next = 0; next < now.size(); ++next) {
            const auto [from, cell] = now[next];
            int& way = back[world_index(level, cell)];
            if (way != UNREACHED) continue;
            way = int(world_index(level, from));
            for (const Cell side : CELL_SIDES) {
                const Cell to = cell + side;
                if (!world_cell_is_open(level, to) || world_cell_is_wet(level, to)) continue;
                (is_hindered(level, cell, to) ? later : now).push_back({cell, to});
            }
        }
        now = std::exchange(later, {});
    }
    return back;
}

// The first place on the way back that the machine does not see: there marines will turn up.
Vec2 lookout_of(const Level& level, const std::vector<int>& back, const Machine& machine) {
    const Vec3 eye = raised(machine.pos, EYE_HEIGHT);
    const auto is_seen = [&](Cell cell) {
        const float height = world_floor_at(level, cell) + EYE_HEIGHT;
        return world_line_clear(level, eye, at_height(cell_centre(cell), height));
    };
    const Cell start = world_cell_at(level.start);
    Cell cell = world_cell_at(ground(machine.pos));
    do {
        const int next = world_has_cell(level, cell) ? back[world_index(level, cell)] : UNREACHED;
        if (next == UNREACHED) return level.start;
        cell = {next % int(level.width), next / int(level.width)};
    } while (cell != start && is_seen(cell));
    return cell_centre(cell);
}

}  // namespace

void machines_look_out(Game& game) {
    const std::vector<int> back = ways_back(game.level);
    for (Machine& machine : game.machines) {
        if (machine.body) continue;  // lies curled up
        const Vec2 way = lookout_of(game.level, back, machine) - ground(machine.pos);
        machine.yaw = machine.move_yaw = heading_of(way);
    }
}
