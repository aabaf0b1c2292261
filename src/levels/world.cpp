/*
 * Answers questions about the space of a level: what stands at a point, whether a line, a ray or a
 * body gets through, and where a camera may go. Positions are turned into grid cells, and lines
 * and rays gather what they need of a cell in a Column, taking a new one when a sample leaves it.
 * Body tests walk the cells under a circle, then the props, and the camera builds on the ray
 * march. The level is taken as const and nothing is cached between calls. Returned pointers and
 * the spans in a Column refer into the level, so they must not outlive a change to its lists.
 */
#include "levels/world.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/lists.h"
#include "base/trig.h"

namespace {

// Measured up from the floor of the heap's cell. Columns and world_rubble_blocks both use it, so
// shots and single points agree on how high a heap is.
constexpr float RUBBLE_HEIGHT = 150;
// The widest gap between two samples of a line; line_passes shortens it so that the steps come out
// even.
constexpr float LINE_STEP = 14;
// Hits are found only at multiples of this distance, so a smaller step is more exact but costs
// more samples.
constexpr float RAY_STEP = 4;
constexpr float SIGHT_GAP = 2;  // between a line and the floor or ceiling

bool is_standing_rubble(const CellSet& set) {
    return set.kind == CellSetKind::rubble && set.state < 0;
}

bool has_standing_rubble(const Level& level, Cell cell) {
    if (const CellLinks* links = world_links_at(level, cell)) {
        // Links count from 1, with 0 for none, so a zero settles the matter without a search.
        if (links->rubble == 0) return false;
        if (is_standing_rubble(level.cell_sets[links->rubble - 1])) return true;
        // Blown away, but another heap may lie on the same cell.
    }
    // Reached when the level has no links for this cell, or when the linked heap is gone. It
    // searches every cell set, which is why the links are asked first.
    return std::ranges::any_of(level.cell_sets, [&](const CellSet& set) {
        return is_standing_rubble(set) && list_has(set.cells, cell);
    });
}

inline std::span<const uint32_t> obstacles_of(const Level& level, Cell cell) {
    if (!world_has_cell(level, cell)) return {};
    const size_t index = world_index(level, cell);
    // The table may be shorter than the grid, or empty; cells past its end simply have no
    // obstacles. The values in it are indices into level.obstacles.
    if (index >= level.obstacle_cells.size()) return {};
    return level.obstacle_cells[index];
}

float squared(float value) {
    return value * value;
}

float ground_distance_squared(float x0, float z0, float x1, float z1) {
    return squared(x0 - x1) + squared(z0 - z1);
}

bool door_blocks_point(const Door& door, Vec2 at) {
    if (door.openness >= DOOR_GONE) return false;
    // A secret door has no parting leaves: it fills its whole cell until it is open enough, then
    // blocks nothing.
    if (door.secret) return door.openness < DOOR_OPEN;
    const DoorSpan span = door_span(door);
    const float across = door.axis ? at.x : at.z;
    const float along = door.axis ? at.z : at.x;
    if (std::abs(across - span.centre) > 8) return false;  // beside the leaves
    const float half = (span.end - span.start) * 0.5f;
    // The leaves part from the middle. With a span from 0 to 64 and openness 0.25, half is 32 and
    // the gap reaches 8 to either side, so points between 24 and 40 pass. At openness 0 even the
    // exact middle blocks, because of the >=.
    return std::abs(along - (span.start + half)) >= door.openness * half;
}

// Open floor with no lift, door or rubble, as nearly all cells are: the grids alone tell all of it.
inline bool is_plain_floor(const Level& level, Cell cell) {
    if (!world_has_cell(level, cell)) return false;
    const size_t index = world_index(level, cell);
    // A level without a links table never counts as plain, since lifts and doors could not be
    // ruled out. Its cells then take the slower lookups, with the same answers.
    if (index >= level.links.size() || level.kind[index] != CellKind::open) return false;
    const CellLinks& links = level.links[index];
    return links.lift == 0 && links.door == 0 && links.rubble == 0;
}

// The space over one cell. Lines take many samples in each, so what they need is looked up once.
struct Column {
    // The defaults describe a cell beyond the map: solid, with no door and no obstacles. The
    // infinities let the height comparisons come out right without a special case for open sky or
    // for cells without rubble.
    Cell cell{};
    std::pair<Vec2, Vec2> sides{};
    bool inside = false;
    bool solid = true;
    const Door* door = nullptr;
    float floor = 0;
    float ceiling = 0;
    float top = INFINITY;  // outdoors there is nothing but air over its rock or its roof
    float rubble_top = -INFINITY;
    std::span<const uint32_t> obstacles{};
};

Column column_of(const Level& level, Cell cell) {
    const Vec2 corner{float(cell.x) * CELL_SIZE, float(cell.z) * CELL_SIZE};
    Column column{
        .cell = cell,
        .sides = {corner, corner + Vec2{CELL_SIZE, CELL_SIZE}},
        .inside = world_has_cell(level, cell)
    };
    const bool is_plain = is_plain_floor(level, cell);
    // With no lift on the cell, the floor grid can be read directly.
    column.floor = is_plain ? level.floor[world_index(level, cell)] : world_floor_at(level, cell);
    const bool under_sky = level.outdoor && world_cell_is_under_sky(level, cell);
    column.ceiling = under_sky ? INFINITY : world_ceiling_at(level, cell);
    // Only roofed cells and rock get a finite top. Samples at or over it are in the air, so a line
    // can pass above a building outdoors.
    if (level.outdoor && !under_sky) column.top = world_cell_ceiling_top(level, cell);
    // Beyond the map the grids must not be indexed. The column leaves here still solid, but with
    // its top set outdoors, so one can look over the edge.
    if (!column.inside) return column;
    column.obstacles = obstacles_of(level, cell);
    column.solid = !is_plain;
    if (is_plain) return column;
    const CellKind kind = level.kind[world_index(level, cell)];
    column.solid = !cell_kind_is_open(kind);
    // This may stay null if no door claims the cell; the cell then counts as a passage without
    // leaves.
    if (kind == CellKind::door) column.door = world_door_at(level, cell);
    if (has_standing_rubble(level, cell)) column.rubble_top = column.floor + RUBBLE_HEIGHT;
    return column;
}

bool column_holds(const Column& column, Vec2 at) {
    const auto [low, high] = column.sides;
    // The low sides belong to the cell and the high sides do not, so a point on a shared border is
    // held by one column only.
    return at.x >= low.x && at.x < high.x && at.z >= low.z && at.z < high.z;
}

// Walls, shut doors and rubble.
bool column_blocks_point(const Column& column, Vec3 point) {
    return column.solid || point.y < column.rubble_top ||
           (column.door && door_blocks_point(*column.door, ground(point)));
}

bool column_is_too_narrow(const Column& column, float y) {
    // With a floor at 0 and a ceiling at 100, heights from 2 to 98 pass. A cell whose floor and
    // ceiling are less than 4 apart lets no line through.
    return column.floor + SIGHT_GAP > y || y > column.ceiling - SIGHT_GAP;
}

bool obstacle_holds(const KitObstacle& obstacle, Vec3 point) {
    // The bottom and top count as part of the obstacle but the rim does not, so a radius of zero
    // holds no point.
    return obstacle.bottom <= point.y && point.y <= obstacle.top &&
           squared(obstacle.radius) >
               ground_distance_squared(point.x, point.z, obstacle.pos.x, obstacle.pos.z);
}

// One sees and shoots through rails.
bool machinery_stops_shot(const Level& level, std::span<const uint32_t> obstacles, Vec3 point) {
    return std::ranges::any_of(obstacles, [&](uint32_t i) {
        const KitObstacle& obstacle = level.obstacles[i];
        return !obstacle.rail && obstacle_holds(obstacle, point);
    });
}

// Both ends of the line are left out, so a line of up to 14 units always passes.
template <class Blocks>
bool line_passes(const Level& level, Vec3 a, Vec3 b, Blocks blocks) {
    const Vec3 way = b - a;
    const float distance = length(way);
    if (distance < 1) return true;
    // Rounding up keeps each step at 14 or less. A line of 30 units gets 3 steps of 10 and is
    // sampled at 10 and 20.
    const int steps = ceil_to<int>(distance / LINE_STEP);
    Column column = column_of(level, world_cell_at(ground(a)));
    for (int i = 1; i < steps; ++i) {
        const Vec3 point = a + way * (float(i) / float(steps));
        if (!column_holds(column, ground(point)))
            column = column_of(level, world_cell_at(ground(point)));
        // Over the column's top there is only air, so the test passed in by the caller is not
        // asked there.
        if (point.y < column.top && blocks(column, point)) return false;
    }
    return true;
}

// Away from the leaves; for a ray that starts between them, back along the door.
Vec3 door_normal(const Door& door, Vec3 before, Vec3 point) {
    // Unlike a plain sign, copysign gives 1 or -1 for zero as well, so the normal never collapses
    // to nothing.
    const auto side = [](float difference) { return std::copysign(1.0f, difference); };
    const float offset = (door.axis ? before.x : before.z) - door_span(door).centre;
    if (std::abs(offset) > 8)
        return door.axis ? Vec3{side(offset), 0, 0} : Vec3{0, 0, side(offset)};
    return door.axis ? Vec3{0, 0, side(before.z - point.z)} : Vec3{side(before.x - point.x), 0, 0};
}

Vec3 wall_normal(const Column& column, Cell cell_before, Vec3 before, Vec3 point, Vec3 direction) {
    if (column.door) return door_normal(*column.door, before, point);
    const bool x_changed = column.cell.x != cell_before.x;
    const bool z_changed = column.cell.z != cell_before.z;
    // If just one cell coordinate changed, the ray crossed that border and the wall faces that
    // way. If both or neither did, as on a diagonal step or a hit within the same cell, the
    // stronger part of the direction decides.
    const bool along_x =
        x_changed != z_changed ? x_changed : std::abs(direction.x) > std::abs(direction.z);
    // The normal points back against the ray, to the side it came from.
    if (along_x) return {direction.x > 0 ? -1.0f : 1.0f, 0, 0};
    return {0, 0, direction.z > 0 ? -1.0f : 1.0f};
}

bool circle_reaches_cell(Vec2 at, float radius, Cell cell) {
    const float x0 = float(cell.x) * CELL_SIZE;
    const float z0 = float(cell.z) * CELL_SIZE;
    // Clamping the centre to the cell gives the cell's nearest point, which is the centre itself
    // when it lies inside. A circle that merely touches the edge does not reach, because the
    // comparison is strict.
    const float nearest_x = clamp(at.x, x0, x0 + CELL_SIZE);
    const float nearest_z = clamp(at.z, z0, z0 + CELL_SIZE);
    return ground_distance_squared(at.x, at.z, nearest_x, nearest_z) < squared(radius);
}

bool cell_stops_bodies(const Level& level, Cell cell, bool through_doors) {
    if (!world_cell_is_open(level, cell)) return true;
    if (level.kind[world_index(level, cell)] == CellKind::door) {
        const Door* door = world_door_at(level, cell);
        // With through_doors an ordinary door is passed however far it is shut, but a secret one
        // must still be open. Rubble on the cell stops the body in either case.
        const bool passes = !door || door->openness > DOOR_OPEN || (through_doors && !door->secret);
        if (!passes) return true;
    }
    return has_standing_rubble(level, cell);
}

bool prop_stops_body(const Level& level, const Prop& prop, Vec2 at, float radius, float y) {
    // First what rules out nearly all of them.
    if (squared(prop.radius + radius) <=
        ground_distance_squared(at.x, at.z, prop.pos.x, prop.pos.z))
        return false;
    // A prop that has fallen, or that has no width, is no hindrance.
    if (!prop.standing || prop.radius <= 0) return false;
    const float floor = level_floor_at(level, prop.pos);
    // The prop must start no higher than a step above the feet and rise more than a step and a
    // half unit above them. Lower ones are stepped over.
    return floor <= y + STEP_HEIGHT && floor + prop.height > y + (STEP_HEIGHT + 0.5f);
}

bool obstacle_stops_body(const KitObstacle& obstacle, Vec2 at, float radius, float y) {
    // The body passes under what begins at its head or higher, and steps over what ends within a
    // step of its feet. Rails count here, though shots ignore them.
    if (obstacle.bottom >= y + BODY_HEIGHT || obstacle.top <= y + STEP_HEIGHT) return false;
    return squared(obstacle.radius + radius) >
           ground_distance_squared(at.x, at.z, obstacle.pos.x, obstacle.pos.z);
}

}  // namespace

bool world_cell_is_free(const Level& level, Cell cell) {
    if (!world_cell_is_open(level, cell)) return false;
    if (level.kind[world_index(level, cell)] == CellKind::open) return true;
    const Door* door = world_door_at(level, cell);
    // A door has to be open beyond DOOR_OPEN; a door cell that no door claims is free.
    return !door || door->openness > DOOR_OPEN;
}

bool world_cell_is_under_sky(const Level& level, Cell cell) {
    // The order matters: the cell must be known to be open before its index is used on the ceiling
    // grid.
    return level.outdoor && world_cell_is_open(level, cell) &&
           level.ceil[world_index(level, cell)] >= OPEN_SKY;
}

const MovingFloor* world_lift_search(const Level& level, Cell cell) {
    const auto lift = std::ranges::find_if(level.lifts, [&](const MovingFloor& floor) {
        // Each lift covers a single cell, so comparing one position is enough.
        return Cell{floor.cx, floor.cz} == cell;
    });
    return lift == level.lifts.end() ? nullptr : &*lift;
}

bool is_beside_lift(const Level& level, Cell cell) {
    return std::ranges::any_of(level.lifts, [&](const MovingFloor& lift) {
        // The lift's own cell and the diagonals count too: for a lift at 5, 5 the cell 6, 6 is
        // beside it, but 7, 5 is not.
        return std::abs(lift.cx - cell.x) <= 1 && std::abs(lift.cz - cell.z) <= 1;
    });
}

const Door* world_door_at(const Level& level, Cell cell) {
    if (const CellLinks* links = world_links_at(level, cell))
        return links->door ? &level.doors[links->door - 1] : nullptr;
    const auto door = std::ranges::find_if(
        level.doors, [&](const Door& each) { return list_has(each.cells, cell); });
    return door == level.doors.end() ? nullptr : &*door;
}

float level_floor_at(const Level& level, Vec2 at) {
    return world_floor_at(level, world_cell_at(at));
}

float world_cell_ceiling_top(const Level& level, Cell cell) {
    // An open cell has a roof 32 thick over its ceiling, while rock ends at its ceiling height.
    return world_ceiling_at(level, cell) + (world_cell_is_open(level, cell) ? 32.0f : 0.0f);
}

uint8_t level_wall_style(const Level& level, Cell cell) {
    if (!world_has_cell(level, cell)) return 0;
    const uint8_t own = level.style[world_index(level, cell)];
    // Liquid styles belong to floors and would look wrong on a wall, so only an ordinary style is
    // taken from the cell itself.
    if (own < FIRST_LIQUID_STYLE) return own;
    // Looks outwards along the four straight directions, one distance at a time, so the nearest
    // dry, open cell lends its style. At equal distance the order of the list decides. Walls in
    // between do not end the search, and 0 is the answer if 7 cells are not enough.
    for (int far = 1; far <= 7; ++far) {
        for (const Cell side : {
                 Cell{far,  0   },
                 Cell{-far, 0   },
                 Cell{0,    far },
                 Cell{0,    -far}
        }) {
            const Cell other{cell.x + side.x, cell.z + side.z};
            if (!world_cell_is_open(level, other)) continue;
            const size_t index = world_index(level, other);
            if (!level.liquid[index] && level.style[index] < FIRST_LIQUID_STYLE)
                return level.style[index];
        }
    }
    return 0;
}

DoorSpan door_span(const Door& door) {
    if (door.cells.empty()) return {0, 64, 32};
    // Only the lowest and highest cells matter. For cells 3, 5 and 4, 5 with axis unset, the span
    // runs from 3 to 5 cell sizes along x, and the centre lies at 5.5 along z. The centre comes
    // from the lowest cell, so a door is taken to be one cell thick.
    const auto [x0, x1] = std::ranges::minmax(door.cells, {}, &Cell::x);
    const auto [z0, z1] = std::ranges::minmax(door.cells, {}, &Cell::z);
    const auto at = [](float cells) { return cells * CELL_SIZE; };
    if (door.axis) return {at(float(z0.z)), at(float(z1.z + 1)), at(float(x0.x) + 0.5f)};
    return {at(float(x0.x)), at(float(x1.x + 1)), at(float(z0.z) + 0.5f)};
}

Vec2 door_centre(const Door& door) {
    // Without cells the mean below would divide by zero.
    if (door.cells.empty()) return {};
    Vec2 sum{};
    for (const Cell cell : door.cells) sum += {float(cell.x) + 0.5f, float(cell.z) + 0.5f};
    const float count = float(door.cells.size());
    return {sum.x / count * CELL_SIZE, sum.z / count * CELL_SIZE};
}

// Works on the plan alone: heights, rubble and obstacles play no part, only the cell and the
// leaves of its door.
bool world_point_blocked(const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    if (!world_cell_is_open(level, cell)) return true;
    if (level.kind[world_index(level, cell)] == CellKind::open) return false;
    const Door* door = world_door_at(level, cell);
    return door && door_blocks_point(*door, at);
}

bool world_round_obstacle_at(const Level& level, Vec3 point) {
    // Rails are included, unlike in the test for shots.
    return std::ranges::any_of(obstacles_of(level, world_cell_at(ground(point))), [&](uint32_t i) {
        return obstacle_holds(level.obstacles[i], point);
    });
}

bool world_rubble_blocks(const Level& level, Vec3 point) {
    if (level.cell_sets.empty()) return false;
    const Cell cell = world_cell_at(ground(point));
    return has_standing_rubble(level, cell) &&
           point.y < world_floor_at(level, cell) + RUBBLE_HEIGHT;
}

bool world_stops_shot(const Level& level, Vec3 point) {
    const Column column = column_of(level, world_cell_at(ground(point)));
    // The ceiling is added here because column_blocks_point knows only walls, doors and rubble.
    // Both count only below the column's top, whereas machinery is tested at any height.
    const bool is_blocked = column_blocks_point(column, point) || point.y >= column.ceiling;
    return (point.y < column.top && is_blocked) ||
           machinery_stops_shot(level, column.obstacles, point);
}

bool world_is_open_air(const Level& level, Vec3 point) {
    const Cell cell = world_cell_at(ground(point));
    return level.outdoor &&
           (world_cell_is_under_sky(level, cell) || point.y >= world_cell_ceiling_top(level, cell));
}

bool world_line_of_sight(const Level& level, Vec3 a, Vec3 b) {
    return line_passes(level, a, b, [](const Column& column, Vec3 point) {
        // Other doors do not hide anything, even when shut, and neither does rubble. Use
        // world_line_clear where those must block.
        const bool hidden = column.door && column.door->secret && column.door->locked;
        return column.solid || hidden || column_is_too_narrow(column, point.y);
    });
}

bool world_line_clear(const Level& level, Vec3 a, Vec3 b) {
    return line_passes(level, a, b, [](const Column& column, Vec3 point) {
        return column_blocks_point(column, point) || column_is_too_narrow(column, point.y);
    });
}

bool world_line_clear_of_props(const Level& level, Vec3 a, Vec3 b) {
    const Vec2 way = ground(b) - ground(a);
    // The lower bound keeps the division sound when the line is vertical or has no length on the
    // ground.
    const float way_squared = std::max(dot(way, way), 1.0f);
    for (const Prop& prop : level.props) {
        if (!prop.standing || prop.radius <= 0) continue;
        const Vec2 centre = prop.pos;
        // How far along the line the prop's centre is passed, as a fraction. For a line from x 0
        // to 100 and a prop at 25 it is 2500 / 10000 = 0.25. If the line climbs from 40 to 80, it
        // is at 50 there, so a prop whose top is at 60 blocks it.
        const float s = dot(centre - ground(a), way) / way_squared;
        // Props behind the start or past the end are skipped; written this way round, the test
        // also skips a value that is no number.
        if (!(s >= 0 && s <= 1)) continue;
        const Vec2 miss = ground(a) + way * s - centre;
        // Only the inner 85 percent of a prop blocks, so a line may graze its edge: with radius 20
        // it must come within 17 of the centre.
        if (squared(0.85f * prop.radius) <= dot(miss, miss)) continue;
        if (level_floor_at(level, prop.pos) + prop.height > a.y + s * (b.y - a.y)) return false;
    }
    return world_line_clear(level, a, b);
}

RayHit world_ray_march(const Level& level, Vec3 origin, Vec3 direction, float max_distance) {
    // A miss reports the full distance, with a normal that points back along the ground, so
    // callers need no separate flag to use the distance.
    const RayHit miss{
        max_distance, {-direction.x, 0, -direction.z}
    };
    if (max_distance <= RAY_STEP) return miss;
    Vec3 before = origin;
    Cell cell_before = world_cell_at(ground(origin));
    Column column = column_of(level, cell_before);
    for (float t = RAY_STEP; t < max_distance; t += RAY_STEP) {
        const Vec3 point = origin + direction * t;
        if (!column_holds(column, ground(point)))
            column = column_of(level, world_cell_at(ground(point)));

        const bool in_air = point.y >= column.top;
        // The ray was over the rock or the roof and has now dropped into it, so it landed on top,
        // not against a side.
        const bool onto_top = !in_air && before.y >= column.top;
        // The side of a higher floor, or the wall over a lower ceiling.
        const bool entered = column.cell != cell_before;
        const bool below = !in_air && column.floor >= point.y;
        const bool above = !in_air && point.y >= column.ceiling;
        // The last sample was already lower than this floor, so the ray ran into the side of the
        // step. Entering a floor at 24 from height 10 is a riser; coming down from 26 to 23 is a
        // landing, reported as floor.
        const bool riser = entered && below && column.floor - 0.5f > before.y;
        const bool lintel = entered && !riser && above && before.y > column.ceiling + 0.5f;
        if (!riser && !lintel) {
            if (below || onto_top)
                return {
                    t, {0, 1, 0}
                };
            if (above)
                return {
                    t, {0, -1, 0}
                };
        }
        // Everything upright is reported one step back, at the last sample before it: a wall found
        // at 12 gives a distance of 8. Floors and ceilings above return the sample's own distance.
        if (riser || lintel || (!in_air && column_blocks_point(column, point)) ||
            machinery_stops_shot(level, column.obstacles, point))
            return {std::max(t - RAY_STEP, 0.0f),
                    wall_normal(column, cell_before, before, point, direction)};
        // Both must be kept up on each step, since the riser, lintel and normal tests compare
        // neighbouring samples.
        before = point;
        cell_before = column.cell;
    }
    return miss;
}

bool world_circle_fits(const Level& level, Vec2 at, float radius, float y, bool through_doors) {
    // Nobody stands beyond the map, nor in a place that is no number.
    const float width = float(level.width) * CELL_SIZE, height = float(level.height) * CELL_SIZE;
    if (!(at.x >= 0 && at.x < width && at.z >= 0 && at.z < height)) return false;
    // The square of cells around the circle; its corner cells may lie outside the circle itself.
    const Cell first = world_cell_at({at.x - radius, at.z - radius});
    const Cell last = world_cell_at({at.x + radius, at.z + radius});
    for (int cz = first.z; cz <= last.z; ++cz) {
        for (int cx = first.x; cx <= last.x; ++cx) {
            const Cell cell{cx, cz};
            for (const uint32_t i : obstacles_of(level, cell))
                if (obstacle_stops_body(level.obstacles[i], at, radius, y)) return false;
            const bool is_plain = is_plain_floor(level, cell);
            if (!is_plain && cell_stops_bodies(level, cell, through_doors)) {
                // A closed cell matters only if the circle truly reaches it. Otherwise it is
                // skipped whole, because the floor and ceiling of a wall say nothing about the
                // body's room.
                if (circle_reaches_cell(at, radius, cell)) return false;
                continue;
            }
            // Steps and headroom count in the whole cell, also where the body does not reach.
            const float floor =
                is_plain ? level.floor[world_index(level, cell)] : world_floor_at(level, cell);
            if (floor > y + STEP_HEIGHT) return false;
            // Headroom is counted from the feet or the floor, whichever is higher, so stepping up
            // onto a floor needs the room above that floor.
            if (world_ceiling_at(level, cell) < std::max(floor, y) + BODY_HEIGHT) return false;
        }
    }
    return std::ranges::none_of(
        level.props, [&](const Prop& prop) { return prop_stops_body(level, prop, at, radius, y); });
}

// Names the centre of a round thing in the way, so that a body can be steered around it. It gives
// the first one found, obstacles before props, which need not be the nearest. Walls are not
// reported, so an empty answer does not mean that the body fits.
std::optional<Vec2> world_round_body_at(const Level& level, Vec2 at, float radius, float y) {
    const Cell first = world_cell_at({at.x - radius, at.z - radius});
    const Cell last = world_cell_at({at.x + radius, at.z + radius});
    for (int cz = first.z; cz <= last.z; ++cz)
        for (int cx = first.x; cx <= last.x; ++cx)
            for (const uint32_t i : obstacles_of(level, {cx, cz}))
                if (obstacle_stops_body(level.obstacles[i], at, radius, y))
                    return level.obstacles[i].pos;
    for (const Prop& prop : level.props)
        if (prop_stops_body(level, prop, at, radius, y)) return prop.pos;
    return {};
}

float pool_surface(const Pool& pool) {
    // A drained pool ends 10 below its bottom, so that no liquid is left showing on the floor.
    return mix(pool.top, pool.bottom - 10, smooth(clamp(pool.drained, 0, 1)));
}

bool world_cell_is_wet(const Level& level, Cell cell) {
    return world_has_cell(level, cell) && level.liquid[world_index(level, cell)] == 1;
}

Liquid world_liquid_at(const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    if (!world_has_cell(level, cell)) return {};
    const size_t index = world_index(level, cell);
    if (level.liquid[index] != 1) return {};
    const float floor = world_floor_at(level, cell);
    // Pools count from 1, and 0 means none. A cell without a valid pool gets a surface 104 over
    // its floor instead.
    const size_t pool = index < level.pool_of.size() ? level.pool_of[index] : 0;
    const bool in_pool = pool > 0 && pool <= level.pools.size();
    const float surface = in_pool ? pool_surface(level.pools[pool - 1]) : floor + 104;
    switch (level.style[index]) {
        case 9:
            return {LiquidKind::acid, surface};
        case 10:
            return {LiquidKind::melt, surface};
        case 11:
            // This case and the default go by the floor alone, so draining a pool does not change
            // them.
            return {LiquidKind::abyss, floor + 640};
        default:
            return {LiquidKind::chasm, floor};
    }
}

float world_foot_floor_offset(const Level& level, float y, float x, float z) {
    const Cell cell = world_cell_at({x, z});
    if (!world_cell_is_free(level, cell)) return 0;
    const size_t index = world_index(level, cell);
    if (level.liquid[index]) return 0;
    const float offset = world_floor_at(level, cell) - y;
    // Differences over 34 are taken for a ledge or a drop, and the foot stays level with the body.
    // With y at 100, a floor at 116 gives 16, but one at 140 gives 0.
    return std::abs(offset) > 34 ? 0 : offset;
}

Vec3 world_follow_camera(const Level& level, Vec3 body, Vec3 wanted) {
    const float ceiling = std::min(world_ceiling_at(level, world_cell_at(ground(wanted))),
                                   world_ceiling_at(level, world_cell_at(ground(body))));
    // The camera keeps 10 below the lower of the two ceilings, but is not pushed under 30 above
    // the body. A ceiling 96 over the body allows 86; one 36 over it still allows 30.
    const float highest = std::max(ceiling - 10, body.y + 30);
    wanted.y = std::min(wanted.y, highest);
    return world_camera_clip(level, raised(body, 40), wanted);
}

Vec3 world_camera_clip(const Level& level, Vec3 eye, Vec3 wanted) {
    constexpr float GAP = 14;  // between the camera and what stands behind it
    const Vec3 way = wanted - eye;
    const float distance = std::max(length(way), 0.001f);
    const Vec3 direction{way.x / distance, way.y / distance, way.z / distance};
    // The march goes GAP further than wanted, so a wall just behind the camera also pushes it in.
    // On a miss, taking GAP off again leaves exactly the wanted distance.
    float free =
        std::min(world_ray_march(level, eye, direction, distance + GAP).distance, distance + GAP);
    for (const Prop& prop : level.props) {
        if (!prop.standing || prop.radius <= 0) continue;
        const float top = level_floor_at(level, prop.pos) + prop.height + 8;
        // Shortening free also ends this loop, and later props are then tested only up to the
        // nearest hit so far.
        for (float t = 8; t < free; t += 4) {
            const Vec3 point = eye + direction * t;
            const Vec2 off{point.x - prop.pos.x, point.z - prop.pos.z};
            if (length(off) < prop.radius + 8 && point.y < top) free = t;
        }
    }
    // A hit at 60 on a way of 100 puts the camera at 46. A hit at 20 would leave 6, so it is held
    // at 24, or at the wanted distance if that is shorter.
    return eye + direction * clamp(free - GAP, std::min(distance, 24.0f), distance);
}

StormExposure storm_exposure_at(const Storm& storm, Vec2 at) {
    if (storm.front < 0) return {};
    const auto ramp = [](float value) { return smooth(clamp(value, 0, 1)); };
    const float along =
        dot(heading_direction(storm.heading), {at.x - storm.centre.x, at.z - storm.centre.z});
    const float ahead = along - storm_front_line(storm);
    // The storm begins 40 ahead of its front line and is fully there 240 behind it.
    const float arrived = ramp((40 - ahead) / 280);
    // The tail is at full strength up to 1500 behind the line and has faded out at 2100.
    const float band = ramp((ahead + 2100) / 600);
    float strength = 0.6f;
    for (const DangerPoint& point : storm.points) {
        const float distance = length(at - point.pos);
        // Strength climbs from 0.6 at 200 outside a point's radius to 1 at 200 inside it.
        // Overlapping points do not add up; the strongest counts.
        strength = std::max(strength, 0.6f + 0.4f * ramp((point.radius + 200 - distance) / 400));
    }
    return {arrived * band * strength, band};
}

StormExposure world_storm_exposure_at(const Level& level, Vec2 at) {
    // Any roof gives full shelter, and the same empty answer serves levels without a storm.
    if (!level.storm || !world_cell_is_under_sky(level, world_cell_at(at))) return {};
    return storm_exposure_at(*level.storm, at);
}

bool is_blast_door(const Door& door) {
    return door.locked && !door.gate && door.wardens.empty() && !door.seal && !door.secret &&
           !door.closet;
}

bool relay_holds_gate(const Level& level, const PropLink& relay) {
    // The index is checked before it is used. The relay holds nothing once its prop has fallen or
    // no locked door bears its number.
    return relay.prop < level.props.size() && level.props[relay.prop].standing &&
           std::ranges::any_of(level.doors, [&](const Door& door) {
               return door.locked && door.gate == relay.number;
           });
}

GridWalk grid_walk_new(Vec2 from, Vec2 direction) {
    const Cell cell = world_cell_at(from);
    // How far to go along the direction from one border to the next on this axis. The lower bound
    // keeps the division finite when the direction has no part on the axis.
    const auto spacing = [](float slope) { return CELL_SIZE / std::max(std::abs(slope), 1e-6f); };
    // The part of a cell that still lies before the border.
    const auto left = [](float at, int number, float slope) {
        const float place = at / CELL_SIZE - float(number);
        return slope > 0 ? 1 - place : place;
    };
    GridWalk walk{
        .cell = cell,
        .step = {direction.x > 0 ? 1 : -1, direction.z > 0 ? 1 : -1},
        .spacing = {spacing(direction.x),     spacing(direction.z)    }
    };
    // The way to the first border on each axis. A quarter into a cell with slope 0.5, three
    // quarters are left at a spacing of 2 cell sizes, which makes 1.5; with slope -0.5 one quarter
    // is left, which makes 0.5.
    walk.border = {left(from.x, cell.x, direction.x) * walk.spacing.x,
                   left(from.z, cell.z, direction.z) * walk.spacing.z};
    return walk;
}
