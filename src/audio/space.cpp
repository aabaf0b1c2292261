/*
 * Keeps the listener at the local marine and finds the way that a sound takes to it.
 * `sound_path_find` tries the straight line first; if that is blocked, it looks up the source in a
 * field of walking costs spread from the listener's cell. The route through the field leads to a
 * portal, a cell in sight of the listener, from where the sound seems to come. If the detour is
 * too long or quieter than the wall, the sound goes through the wall instead. The field belongs to
 * the caller and is kept between calls, so many sources share one search.
 */
#include "audio/space.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <utility>

#include "audio/ears.h"
#include "audio/place.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

// Also the limit on cells: with at most 65535 of them, no index can equal this mark.
constexpr uint16_t NO_PARENT = 0xFFFF;
constexpr float UNREACHED = std::numeric_limits<float>::max();
// In units of way, so that the search prefers an open detour up to this much longer.
// `path_through_portal` takes it out again.
constexpr float SHUT_DOOR_COST = 260;
constexpr uint32_t FIELD_LIFE = 20;  // ticks; doors open and close meanwhile

constexpr SoundPath THROUGH_WALLS{.gain = 0.36f, .cutoff = 700};

struct Neighbour {
    Cell offset{};
    float way = 0;
};
constexpr float DIAGONAL = 90.496f;
constexpr auto NEIGHBOURS = std::to_array<Neighbour>({
    {{1, 0},   CELL_SIZE},
    {{-1, 0},  CELL_SIZE},
    {{0, 1},   CELL_SIZE},
    {{0, -1},  CELL_SIZE},
    {{1, 1},   DIAGONAL },
    {{1, -1},  DIAGONAL },
    {{-1, 1},  DIAGONAL },
    {{-1, -1}, DIAGONAL },
});

// Sound takes no short cut past the corner of a wall.
bool is_way_open(const Level& level, Cell from, Cell offset) {
    if (!world_cell_is_open(level, from + offset)) return false;
    if (offset.x == 0 || offset.z == 0) return true;
    return world_cell_is_open(level, from + Cell{offset.x, 0}) &&
           world_cell_is_open(level, from + Cell{0, offset.z});
}

bool is_shut_door(const Level& level, Cell cell) {
    if (level.kind[world_index(level, cell)] != CellKind::door) return false;
    const Door* door = world_door_at(level, cell);
    // A door cell without a door in it counts as open.
    return door && door->openness <= DOOR_OPEN;
}

void spread_from(PropagationField& field, const Level& level, uint16_t index) {
    const Cell cell{int(index % level.width), int(index / level.width)};
    for (const auto& [offset, way] : NEIGHBOURS) {
        if (!is_way_open(level, cell, offset)) continue;
        const size_t next = world_index(level, cell + offset);
        float cost = field.costs[index] + way;
        // The price of a door can only raise the cost, so this saves looking for one where the way
        // is too long already. The margin of 1 keeps tiny gains and rounding from queueing cells
        // again and again.
        if (field.costs[next] <= cost + 1) continue;
        const bool shut = is_shut_door(level, cell + offset);
        if (shut) cost += SHUT_DOOR_COST;
        if (field.costs[next] <= cost + 1) continue;
        field.costs[next] = cost;
        // Parents lead back towards the listener, where the spreading began.
        field.parents[next] = index;
        field.closed_doors[next] = uint8_t(field.closed_doors[index] + shut);
        // A cell may be queued again when a cheaper way turns up, because the queue is not sorted
        // by cost.
        field.queue.push_back(uint16_t(next));
    }
}

void field_build(PropagationField& field, const Level& level, Cell cell, uint32_t tick) {
    const size_t cells = level.width * level.height;
    field.parents.assign(cells, NO_PARENT);
    field.costs.assign(cells, UNREACHED);
    field.closed_doors.assign(cells, 0);
    field.queue.clear();
    // Set before the early return, so that a field without any reached cell is kept like the
    // others and not built anew for each sound.
    field.cell = cell;
    field.tick = tick;
    // Cells have numbers of 16 bits. No sector is larger; in one that was, walls would muffle all.
    if (!world_has_cell(level, cell) || cells > NO_PARENT) return;
    const size_t start = world_index(level, cell);
    field.costs[start] = 0;
    field.queue.push_back(uint16_t(start));
    // Goes by index because `spread_from` appends to the queue meanwhile, which can move its
    // memory.
    for (size_t i = 0; i < field.queue.size(); ++i) spread_from(field, level, field.queue[i]);
}

// Where the listener's ear would be if it stood in that cell.
Vec3 cell_listen_point(const Level& level, size_t index, const Listener& listener) {
    const Cell cell{int(index % level.width), int(index / level.width)};
    // On a floor at 0 the ear is at 46. A listener at 120 lifts it to 90, so that one on a ledge
    // still sees into the cell, but it stays 6 below the ceiling.
    const float ear = std::max(world_floor_at(level, cell) + 46, listener.pos.y - 30);
    return at_height(cell_centre(cell), std::min(ear, world_ceiling_at(level, cell) - 6));
}

// The first cell on the way from the source that the listener sees.
size_t portal_find(const PropagationField& field, const Level& level, const Listener& listener,
                   size_t source) {
    std::array<uint16_t, 128> way;
    size_t last = 0;
    way[0] = uint16_t(source);
    while (last + 1 < way.size() && field.parents[way[last]] != NO_PARENT) {
        way[last + 1] = field.parents[way[last]];
        ++last;
    }
    if (last < 2) return way[last];
    size_t hidden = 0, seen = last;
    // Halves the stretch between a hidden and a seen cell, which takes a few sight lines instead
    // of one for each cell. The two ends are assumed, not tested. With `last` at 8 it tests 4, and
    // if that is seen, 2 and perhaps 3.
    while (seen > hidden + 1) {
        const size_t middle = (hidden + seen) / 2;
        const Vec3 point = cell_listen_point(level, way[middle], listener);
        (world_line_of_sight(level, listener.pos, point) ? seen : hidden) = middle;
    }
    return way[seen];
}

SoundPath path_through_portal(const PropagationField& field, const Level& level,
                              const Listener& listener, size_t source) {
    const size_t portal = portal_find(field, level, listener, source);
    const int doors = std::min<int>(field.closed_doors[source], 3);
    // Doors count over the whole route, also those between listener and portal, so this can fall
    // below zero. Costs of 900 and 200 with one shut door leave 440 as `extra`, a gain of 0.336
    // and a cutoff of about 657.
    const float beyond = field.costs[source] - field.costs[portal] - SHUT_DOOR_COST * float(doors);
    const float extra = std::max(beyond, 0.0f);
    return {
        .portal = true,
        .point = cell_listen_point(level, portal, listener),
        .extra = extra,
        .gain = 0.8f * std::pow(0.42f, float(doors)),
        .cutoff = 4200 * std::pow(0.3f, float(doors)) / (extra / 480 + 1),
    };
}

// Whoever enters a sector hears it; nobody hears the first one of a run.
void sector_follow(EarsState& ears, const Game& game) {
    // Read before the reset below, which gets `ears` to write to.
    const bool is_first = ears.sector == 0;
    if (!sector_is_new(ears.sector, game)) return;
    // Stores the new map and compares the one before it: the same map again means a new life, not
    // a journey.
    const bool is_restart = std::exchange(ears.map, game.visit.map) == game.visit.map;
    ears_reset_for_sector(ears, game);
    if (!is_first) ears_emit_own(ears, is_restart ? Sound::respawn : Sound::portal_enter);
}

float path_loudness(const SoundPath& path, const Listener& listener, Vec3 source) {
    // Below 60 units nearness no longer counts, which also keeps the division from zero.
    return path.gain / std::max(path_virtual_source(path, listener, source).distance, 60.0f);
}

}  // namespace

void listener_step(EarsState& ears, const Game& game) {
    // Without a local marine the listener stays invalid, and `room_step` then does nothing.
    ears.listener.valid = false;
    if (const Player* marine = local_marine(game)) {
        // The right is the heading turned by a quarter: ahead (1, 0) gives right (0, 1).
        const Vec2 ahead = heading_direction(marine->yaw);
        ears.listener = {
            .valid = true, .right = {-ahead.z, ahead.x},
                 .pos = marine->pos
        };
    }
    sector_follow(ears, game);
}

SoundPath sound_path_find(PropagationField& field, const Game& game, const Listener& listener,
                          Vec3 source, uint32_t tick) {
    const Level& level = game.level;
    const float distance = length(source - listener.pos);
    if (distance < 40) return {};

    const Cell cell = world_cell_at(ground(source));
    // A source in or close to the floor would be hidden by the floor itself.
    source.y = std::max(source.y, world_floor_at(level, cell) + 14);
    if (world_line_clear(level, listener.pos, source)) return {};
    // A second try from higher up: what is hidden only by something low is still heard straight.
    if (world_line_clear(level, listener.pos, raised(source, 44))) return {};

    const Cell ear_cell = world_cell_at(ground(listener.pos));
    // The unsigned difference stays right when the tick counter wraps round.
    if (field.costs.empty() || field.cell != ear_cell || tick - field.tick > FIELD_LIFE)
        field_build(field, level, ear_cell, tick);
    if (!world_has_cell(level, cell)) return THROUGH_WALLS;
    const size_t index = world_index(level, cell);
    // At a distance of 100 a route may cost up to 460. Cells that were never reached have the
    // largest float and end here too, so the code below always has a route to follow.
    if (field.costs[index] > 2.6f * distance + 200) return THROUGH_WALLS;

    const SoundPath round = path_through_portal(field, level, listener, index);
    const bool walls_are_louder =
        path_loudness(round, listener, source) < path_loudness(THROUGH_WALLS, listener, source);
    return walls_are_louder ? THROUGH_WALLS : round;
}

VirtualSource path_virtual_source(const SoundPath& path, const Listener& listener, Vec3 source) {
    if (!path.portal) return {source, length(source - listener.pos)};
    const Vec3 way = path.point - listener.pos;
    const float to_portal = std::max(length(way), 1.0f);
    const float distance = path.extra + to_portal;
    // Lies in the direction of the portal but as far away as the whole route. With a portal at 300
    // and 440 beyond it, the source seems to be 740 away.
    return {listener.pos + way * (distance / to_portal), distance};
}
