/*
 * Builds up a level piece by piece: opens cells in text rows, sets heights, and appends lamps,
 * props, doors, lifts and things. The scatter functions tie the helpers together: they draw a free
 * cell with the caller's random state, append a piece there and mark the cell in the mask, so that
 * the next draw avoids it. Heights must be set before lamps are added, as a lamp takes its height
 * from the floor of that moment.
 */
#include "levels/levels_rooms.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "base/tables.h"
#include "levels/world.h"

namespace {

struct PropSize {
    PropKind kind;
    float radius;
    float height;
    float hit_points;
};
// Rows are looked up by the number of the kind, so each must stand at the place its PropKind value
// gives.
constexpr auto PROP_SIZES = [] {
    using enum PropKind;
    return std::to_array<PropSize>({
        {crate,   22, 43, 26       },
        {barrel,  18, 46, 18       },
        {console, 18, 54, 34       },
        {pipes,   21, 80, 44       },
        {reactor, 30, 76, 90       },
        {pod,     17, 56, 28       },
        {cocoon,  24, 55, 22       },
        {valve,   15, 64, 536870912},
        {crystal, 15, 58, 12       },
        {strut,   12, 42, 40       },
        {charge,  13, 40, 16       },
    });
}();
static_assert(table_is_complete(PROP_SIZES, &PropSize::kind));

// Bounds the search, so that a full rectangle ends with no cell instead of looping for ever. A
// free cell can be missed: a single one among 240 is missed about 37 times in 100.
constexpr int PICK_TRIES = 240;

bool has_level_neighbours(const Level& level, const LevelMask& mask, Cell cell, int need) {
    int free = 0;
    for (const Cell step : CELL_SIDES) {
        const Cell next{cell.x + step.x, cell.z + step.z};
        if (!world_has_cell(level, next)) continue;
        if (level.kind[world_index(level, next)] != CellKind::open) continue;
        // One open neighbour on another height rules the cell out, however many free ones it has.
        // Taken neighbours are compared too; walls and doors were skipped above.
        if (std::abs(world_floor_at(level, next) - world_floor_at(level, cell)) > 0.5f)
            return false;
        free += !mask_has(mask, next);
    }
    return free >= need;
}

// An open cell that nothing has taken, with at least `need` free level neighbours.
std::optional<Cell> level_pick_free_cell(const Level& level, uint32_t& rng, const LevelMask& mask,
                                         CellRect rect, int need) {
    const int x0 = std::max(rect.x0, 1), x1 = std::min(rect.x1, int(level.width) - 2);
    const int z0 = std::max(rect.z0, 1), z1 = std::min(rect.z1, int(level.height) - 2);
    // Must come before the draws: a rectangle outside the level would make the divisor below zero
    // or wrap it round.
    if (x1 < x0 || z1 < z0) return {};
    for (int tries = 0; tries < PICK_TRIES; ++tries) {
        // The order of the draws, x before z, decides which level a given random state yields.
        const int x = x0 + int(random_bits(rng) % uint32_t(x1 - x0 + 1));
        const int z = z0 + int(random_bits(rng) % uint32_t(z1 - z0 + 1));
        const Cell cell{x, z};
        if (level.kind[world_index(level, cell)] != CellKind::open || mask_has(mask, cell))
            continue;
        if (need == 0 || has_level_neighbours(level, mask, cell, need)) return cell;
    }
    return {};
}

}  // namespace

void rows_carve(std::span<std::string> rows, CellRect rect) {
    // The sizes become int before 2 is taken off, so an empty list gives -2 and the loop does not
    // run. Each row is clamped by its own length.
    for (int z = std::max(rect.z0, 1); z <= std::min(rect.z1, int(rows.size()) - 2); ++z) {
        std::string& row = rows[size_t(z)];
        for (int x = std::max(rect.x0, 1); x <= std::min(rect.x1, int(row.size()) - 2); ++x)
            row[size_t(x)] = '.';
    }
}

void mask_mark_square(LevelMask& mask, Cell centre, int reach) {
    // The height follows from the size of the mask. The divisor is at least 1, so an empty mask
    // gives height 0 and nothing is marked.
    const int height = int(mask.taken.size() / std::max<size_t>(mask.width, 1));
    for (int z = std::max(centre.z - reach, 0); z <= std::min(centre.z + reach, height - 1); ++z)
        for (int x = std::max(centre.x - reach, 0);
             x <= std::min(centre.x + reach, int(mask.width) - 1); ++x)
            mask.taken[size_t(z) * mask.width + size_t(x)] = 1;
}

bool mask_has(const LevelMask& mask, Cell cell) {
    // No bounds are checked here, so the cell must lie in the mask, and the mask must be as large
    // as the level it belongs to.
    return mask.taken[size_t(cell.z) * mask.width + size_t(cell.x)] != 0;
}

void level_set_heights(Level& level, CellRect rect, float floor, float ceiling) {
    for (int z = std::max(rect.z0, 0); z <= std::min(rect.z1, int(level.height) - 1); ++z) {
        for (int x = std::max(rect.x0, 0); x <= std::min(rect.x1, int(level.width) - 1); ++x) {
            if (!world_cell_is_open(level, {x, z})) continue;
            const size_t i = world_index(level, {x, z});
            level.floor[i] = floor;
            level.ceil[i] = ceiling;
        }
    }
}

void level_add_lamp(Level& level, Cell cell, float height, Vec3 colour, float range, float size) {
    const Vec2 centre = cell_centre(cell);
    level.lamps.push_back({
        .pos = at_height(centre, world_floor_at(level, cell) + height),
        .colour = colour,
        .range = range,
        .size = size,
    });
}

size_t level_add_prop(Level& level, PropKind kind, float rotation, float scale) {
    // Size grows with the scale but hit points only with its root: a crate at scale 4 has radius
    // 88 and 52 hit points.
    const PropSize& size = PROP_SIZES[size_t(kind)];
    level.props.push_back({
        .pos = Vec2{32, 32},
        .radius = scale * size.radius,
        .height = scale * size.height,
        .rotation = rotation,
        .scale = scale,
        .hp = round_to<int>(std::sqrt(scale) * size.hit_points),
        .kind = kind,
    });
    return level.props.size() - 1;
}

size_t level_add_door(Level& level, std::vector<Cell> cells, bool along_z, bool locked) {
    // Cells (4,7) and (4,8) differ in z, so the door runs along z whatever the caller passed.
    if (cells.size() > 1) along_z = cells[0].z != cells[1].z;
    for (const Cell cell : cells) {
        if (!world_has_cell(level, cell)) continue;
        // Walls stay walls, but the door still lists them, as it does cells outside the level.
        CellKind& kind = level.kind[world_index(level, cell)];
        if (kind == CellKind::open) kind = CellKind::door;
    }
    level.doors.push_back({.cells = std::move(cells), .locked = locked, .axis = along_z});
    return level.doors.size() - 1;
}

void level_add_lift(Level& level, Cell cell, float from, float to) {
    level.lifts.push_back({.cx = cell.x, .cz = cell.z, .from = from, .to = to});
    if (!world_cell_is_open(level, cell)) return;
    const size_t i = world_index(level, cell);
    // With `to` at 90 the headroom is 148 and the ceiling becomes 160, even if it was higher. With
    // `to` at 120 it is 178, and a higher ceiling is kept.
    const float headroom = to + 58;
    level.floor[i] = from;
    level.ceil[i] = headroom > 160 ? std::max(level.ceil[i], headroom) : 160;
}

void level_scatter_things(Level& level, std::span<const SpawnKind> kinds, int count, uint32_t& rng,
                          LevelMask& mask, CellRect rect) {
    for (int i = 0; i < count; ++i) {
        const auto cell = level_pick_free_cell(level, rng, mask, rect, 0);
        // A failed search is skipped, so `count` is the most that can appear, not a promise.
        if (!cell) continue;
        const Vec2 centre = cell_centre(*cell);
        // `kinds` must not be empty, as its size is the divisor. A kind listed twice comes up
        // twice as often.
        level.things.push_back({centre.x, centre.z, kinds[random_bits(rng) % kinds.size()]});
        mask_mark_square(mask, *cell, 0);
    }
}

void level_scatter_props(Level& level, std::span<const PropKind> kinds, int count, uint32_t& rng,
                         LevelMask& mask, CellRect rect) {
    for (int i = 0; i < count; ++i) {
        // Two free level neighbours keep props out of dead ends and away from steps.
        const auto cell = level_pick_free_cell(level, rng, mask, rect, 2);
        if (!cell) continue;
        const PropKind kind = kinds[random_bits(rng) % kinds.size()];
        Prop& prop = level.props[level_add_prop(level, kind, random_unit(rng) * TAU, 1)];
        const Vec2 centre = cell_centre(*cell);
        prop.pos = centre;
        mask_mark_square(mask, *cell, 0);
    }
}
