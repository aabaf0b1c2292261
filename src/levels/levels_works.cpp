/*
 * Reads the lines of a sector's text that describe lifts, closets, bridges, slabs, rubble, drains,
 * loads, storms and meteors, and adds them to the level. Each reader takes its words from the
 * `EntityLine` in the order in which they are written and refuses the line where they do not fit.
 * Drains and loads look up floors and liquid while they are read, so the cells of the level must
 * be in place before.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "base/trig.h"
#include "levels/levels_lines.h"
#include "levels/levels_rooms.h"
#include "levels/world.h"

namespace {

constexpr float ACID_DEPTH = 104;
constexpr float DRAIN_SECONDS = 7;
constexpr size_t MOST_POOLS = 255;  // a cell names its own in a byte
// --- Cell sets

// N HEIGHT STYLE X Z X Z ...
void read_cell_set(Level& level, EntityLine& line, CellSetKind kind) {
    const uint8_t number = line_group(line);
    CellSet set{.kind = kind};
    set.height = line_number(line);
    set.style = line_byte(line);
    do {
        // A word that is no whole number refuses the line, and the 0 that takes its place is not
        // kept, because a refused line returns before the level changes.
        const auto x = text_number<int>(line_word(line));
        const auto z = text_number<int>(line_word(line));
        if (!x || !z) line_refuse(line);
        set.cells.push_back({x.value_or(0), z.value_or(0)});
    } while (line_has_more(line));
    if (line.refused) return;
    // Sets may come in any order. If number 3 comes first, 1 and 2 are made as empty sets with
    // state 0 and filled later; a number that comes twice replaces its set.
    if (level.cell_sets.size() < number) level.cell_sets.resize(number, {.state = 0});
    level.cell_sets[number - 1u] = std::move(set);
}

// --- Pools

bool is_acid(const Level& level, Cell cell) {
    if (!world_has_cell(level, cell)) return false;
    const size_t i = world_index(level, cell);
    // Of the liquid styles the abyss is left out, so it neither takes a drain nor joins a pool.
    return level.liquid[i] && level.style[i] >= FIRST_LIQUID_STYLE && level.style[i] != ABYSS_STYLE;
}

// All acid that hangs together with the first cell, in the order in which it is reached.
std::vector<Cell> pool_cells(Level& level, Cell hole, uint8_t number) {
    std::vector<Cell> cells{hole};
    level.pool_of[world_index(level, hole)] = number;
    // A cell is numbered when it is put on the list, not when its turn comes, so two neighbours
    // cannot both add it. Cells that carry a pool's number already are left to that pool.
    for (size_t at = 0; at < cells.size(); ++at) {
        for (const Cell step : CELL_SIDES) {
            const Cell next{cells[at].x + step.x, cells[at].z + step.z};
            if (!is_acid(level, next) || level.pool_of[world_index(level, next)]) continue;
            level.pool_of[world_index(level, next)] = number;
            cells.push_back(next);
        }
    }
    return cells;
}

// A dry, open cell fills if its ceiling is no higher than the surface and its floor is below it.
// With the surface at 90 a tunnel from 0 to 80 floods, while a room with its ceiling at 100 stays
// dry.
bool is_flooded(const Level& level, Cell cell, float top) {
    if (!world_has_cell(level, cell)) return false;
    const size_t i = world_index(level, cell);
    return level.kind[i] == CellKind::open && !level.liquid[i] && !level.pool_of[i] &&
           !level.flood_of[i] && level.ceil[i] <= top && level.floor[i] < top;
}

// Tunnels below the surface are full of acid as long as the pool is.
void pool_flood(Level& level, const Pool& pool, uint8_t number) {
    // Starts from a copy of the pool's cells, which are not marked as flooded themselves. The last
    // one in is taken first; the order does not matter, since a marked cell is not taken again.
    std::vector<Cell> open = pool.cells;
    while (!open.empty()) {
        const Cell cell = open.back();
        open.pop_back();
        for (const Cell step : CELL_SIDES) {
            const Cell next{cell.x + step.x, cell.z + step.z};
            if (!is_flooded(level, next, pool.top)) continue;
            level.flood_of[world_index(level, next)] = number;
            open.push_back(next);
        }
    }
}

// The valve is a prop of its own and is added with the pool. Says what is wrong with the place.
std::string level_drain_pool(Level& level, Pool pool, Vec2 valve, float angle) {
    const Cell hole = world_cell_at(pool.pos);
    if (!is_acid(level, hole))
        return fmt::format("drain {}: no liquid under its hole at {},{}", pool.number, hole.x,
                           hole.z);

    if (level.pools.size() == MOST_POOLS) return fmt::format("more than {} pools", MOST_POOLS);
    // Numbers run from 1 to 255, as 0 in `pool_of` means no pool. Pool N becomes entry N - 1 in
    // the level's list.
    const auto number = uint8_t(level.pools.size() + 1);
    pool.cells = pool_cells(level, hole, number);
    // The surface is level across the pool and set by the floor under the hole. With that floor at
    // -104 it lies at 0, and other cells may rise to -8 but no higher.
    pool.top = world_floor_at(level, hole) + ACID_DEPTH;
    pool.bottom = pool.top;
    for (const Cell cell : pool.cells) {
        const float floor = world_floor_at(level, cell);
        pool.bottom = std::min(pool.bottom, floor);
        if (floor > pool.top - 8)
            return fmt::format("drain {}: the cell {},{} stands out of its acid", pool.number,
                               cell.x, cell.z);
    }
    // The pool's cells must carry their number by now, since `is_flooded` uses it to pass over
    // them.
    pool_flood(level, pool, number);
    pool.valve = level_add_prop(level, PropKind::valve, angle, 1);
    level.props[pool.valve].pos = valve;
    level.pools.push_back(std::move(pool));
    return {};
}

// --- Loads

struct LoadStrength {
    LoadKind kind;
    int hits;  // that each support takes
    uint8_t supports;
};

// It lies across two cells, along the axis that its yaw is nearer to.
void load_lay(DropLoad& load, Vec2 at) {
    // At exactly 45 degrees neither side is greater, and the load lies along z.
    const bool along_x = std::abs(sine(load.yaw)) > std::abs(cosine(load.yaw));
    // The middle snaps to the border between two cells, the other axis to the middle of its row.
    // Along x, a load at 12.4,7.8 covers the cells 11,7 and 12,7 and hangs at 12,7.5.
    const float middle = std::round(along_x ? at.x : at.z);
    const float side = std::floor(along_x ? at.z : at.x);
    const int first = truncate_to<int>(middle - 1), second = truncate_to<int>(middle);
    const int row = truncate_to<int>(side);
    load.cell0 = along_x ? Cell{first, row} : Cell{row, first};
    load.cell1 = along_x ? Cell{second, row} : Cell{row, second};
    load.dir.x = along_x;
    load.dir.z = !along_x;
    load.pos.x = (along_x ? middle : side + 0.5f) * CELL_SIZE;
    load.pos.z = (along_x ? side + 0.5f : middle) * CELL_SIZE;
}

// Both cells must exist before their kind is looked up, and their floors may differ from the
// load's by one unit at most.
bool load_blocked(const Level& level, const DropLoad& load) {
    return std::ranges::any_of(std::array{load.cell0, load.cell1}, [&](Cell cell) {
        return !world_has_cell(level, cell) ||
               level.kind[world_index(level, cell)] != CellKind::open ||
               std::abs(world_floor_at(level, cell) - load.floor) > 1;
    });
}

// X Z Y YAW, and what is left of the line has been read into the rest already.
DropLoad read_load(const Level& level, EntityLine& line, const LoadStrength& strength) {
    DropLoad load{.supports = strength.supports, .kind = strength.kind};
    // Each slot gets its hits whatever the number of supports, so `read_hoist` can set that number
    // afterwards.
    load.support_hits.fill(strength.hits);
    const float x = line_number(line), z = line_number(line);
    load.pos.y = line_number(line);
    load.yaw = line_degrees(line);
    // The floor is taken at the point as written, before it snaps; `load_blocked` then holds both
    // cells against it.
    load.floor = level_floor_at(level, {x * CELL_SIZE, z * CELL_SIZE});
    load_lay(load, {x, z});
    if (load_blocked(level, load))
        line_refuse_whole(line, "a load lies across two open cells of the same height");
    return load;
}

DangerPoint read_danger(EntityLine& line) {
    const Vec2 at = line_point(line);
    return {at.x, at.z, line_cells(line)};
}

}  // namespace

void read_lift(Level& level, EntityLine& line) {
    const int x = line_cell(line), z = line_cell(line);
    // Read in a statement of its own, because the order in which a call's arguments are evaluated
    // is not fixed.
    const float from = line_number(line);
    level_add_lift(level, {x, z}, from, line_number(line));
}

void read_closet(Level& level, EntityLine& line) {
    Closet closet{.number = line_group(line)};
    // This word decides what follows: a point for a pickup, a point and a radius in cells for a
    // step, one number for the others.
    const std::string_view kind = line_word(line);
    if (kind == "pickup" || kind == "step") {
        closet.kind = kind == "step" ? ClosetKind::step : ClosetKind::pickup;
        closet.pos = line_point(line);
        if (kind == "step") closet.radius = line_cells(line);
    } else if (kind == "fuses") {
        closet.kind = ClosetKind::fuses;
        closet.count = truncate_to<uint32_t>(line_number(line));
    } else if (kind == "relay") {
        closet.kind = ClosetKind::relay;
        closet.relay = truncate_to<uint64_t>(line_number(line));
    } else if (kind == "drain") {
        closet.kind = ClosetKind::drain;
        closet.drain = truncate_to<uint8_t>(line_number(line));
    } else {
        line_refuse(line, "pickup, step, fuses, relay, drain");
    }
    level.closets.push_back(closet);
}

void read_bridge(Level& level, EntityLine& line) {
    read_cell_set(level, line, CellSetKind::bridge);
}

void read_slab(Level& level, EntityLine& line) {
    read_cell_set(level, line, CellSetKind::slab);
}

void read_rubble(Level& level, EntityLine& line) {
    read_cell_set(level, line, CellSetKind::rubble);
}

// N hole X Z valve X Z ANGLE [secs S]
void read_drain(Level& level, EntityLine& line) {
    Pool pool{.seconds = DRAIN_SECONDS, .number = line_group(line)};
    if (line_word(line) != "hole") line_refuse(line);
    pool.pos = line_point(line);
    if (line_word(line) != "valve") line_refuse(line);
    const Vec2 valve = line_point(line);
    const float angle = line_degrees(line);
    if (line_has_more(line)) {
        if (line_word(line) == "secs")
            pool.seconds = line_number(line);
        else
            line_pass_over(line, "secs");
    }
    // Leaves before the level is touched, so a bad line adds neither a pool nor a valve.
    if (line.refused) return;
    const std::string error = level_drain_pool(level, std::move(pool), valve, angle);
    if (!error.empty()) line_refuse_whole(line, error);
}

void read_crane(Level& level, EntityLine& line) {
    level.loads.push_back(read_load(level, line, {LoadKind::hoist, 4, 0}));
}

void read_hoist(Level& level, EntityLine& line) {
    DropLoad load = read_load(level, line, {LoadKind::hoist, 4, 0});
    // The number of supports is the last word of the line, after what `read_load` takes, and must
    // be 2 or 3.
    load.supports = line_byte(line);
    if (load.supports != 2 && load.supports != 3) line_refuse(line);
    level.loads.push_back(load);
}

void read_propped(Level& level, EntityLine& line) {
    level.loads.push_back(read_load(level, line, {LoadKind::propped, 7, 2}));
}

void read_chained(Level& level, EntityLine& line) {
    DropLoad load = read_load(level, line, {LoadKind::chained, 10, 1});
    // The anchor is written as a point on the ground and gets its height from the floor there.
    const Vec2 anchor = line_point(line);
    load.anchor = at_height(anchor, level_floor_at(level, anchor));
    level.loads.push_back(load);
}

void read_storm(Level& level, EntityLine& line) {
    // The first storm line also sets up the storm: its centre is the middle of the level, its
    // reach 0.36 of the diagonal. A level of 300 by 400 units has a diagonal of 500 and a reach of
    // 180. Later lines just add points.
    if (!level.storm) {
        const Vec2 size{float(level.width) * CELL_SIZE, float(level.height) * CELL_SIZE};
        level.storm = {.centre = Vec2(size.x / 2, size.z / 2), .reach = 0.36f * length(size)};
    }
    level.storm->points.push_back(read_danger(line));
}

void read_meteor(Level& level, EntityLine& line) {
    // The first line brings the meteors into being, which is what `check_weather` asks for.
    if (!level.meteors) level.meteors.emplace();
    level.meteors->points.push_back(read_danger(line));
}
