#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/numbers.h"
#include "base/vectors.h"
#include "levels/levels.h"

// What rays, bodies and cameras meet in a sector. All of it only reads the Level, so any number of
// threads may ask at once. Heights are world units; a body's height is that of its feet.

// --- Cells

inline Cell world_cell_at(Vec2 at) {
    return {floor_to<int>(at.x / CELL_SIZE), floor_to<int>(at.z / CELL_SIZE)};
}

// In the grid.
inline bool world_has_cell(const Level& level, Cell cell) {
    return size_t(cell.x) < level.width && size_t(cell.z) < level.height;
}

// The cell's entry in the grids, for a cell that the level has.
inline size_t world_index(const Level& level, Cell cell) {
    return size_t(cell.z) * level.width + size_t(cell.x);
}

constexpr Vec2 cell_centre(Cell cell) {
    return {(float(cell.x) + 0.5f) * CELL_SIZE, (float(cell.z) + 0.5f) * CELL_SIZE};
}

constexpr bool cell_kind_is_open(CellKind kind) {
    return kind == CellKind::open || kind == CellKind::door;
}

// The level has the cell and it is no wall. Doors count as open, shut or not. Like the other
// queries of a single cell it is inline: a tick asks a hundred thousand times.
inline bool world_cell_is_open(const Level& level, Cell cell) {
    return world_has_cell(level, cell) && cell_kind_is_open(level.kind[world_index(level, cell)]);
}

// The same, but shut doors count as walls.
bool world_cell_is_free(const Level& level, Cell cell);

// No roof over it: an outdoor level has the sky there.
bool world_cell_is_under_sky(const Level& level, Cell cell);

// What stands in the cell; nothing when it lies outside or the level has no links.
inline const CellLinks* world_links_at(const Level& level, Cell cell) {
    if (!world_has_cell(level, cell)) return nullptr;
    const size_t index = world_index(level, cell);
    return index < level.links.size() ? &level.links[index] : nullptr;
}

const MovingFloor* world_lift_search(const Level& level, Cell cell);  // without links
inline const MovingFloor* world_lift_at(const Level& level, Cell cell) {
    if (const CellLinks* links = world_links_at(level, cell))
        return links->lift ? &level.lifts[links->lift - 1] : nullptr;
    return world_lift_search(level, cell);
}
const Door* world_door_at(const Level& level, Cell cell);

// Height of the floor, lifts included; 0 outside of the grid.
inline float world_floor_at(const Level& level, Cell cell) {
    if (const MovingFloor* lift = world_lift_at(level, cell))
        return mix(lift->from, lift->to, lift->t);
    return world_has_cell(level, cell) ? level.floor[world_index(level, cell)] : 0;
}
float level_floor_at(const Level& level, Vec2 at);

// 160 outside of the grid.
inline float world_ceiling_at(const Level& level, Cell cell) {
    return world_has_cell(level, cell) ? level.ceil[world_index(level, cell)] : 160;
}

// The ceiling as seen from outside, with the thickness of the roof.
float world_cell_ceiling_top(const Level& level, Cell cell);

// The style that walls and trims of the cell take: a pool takes that of the dry ground beside it.
uint8_t level_wall_style(const Level& level, Cell cell);

// --- Doors

// Where a door stands: its run from start to end, and the line across which it shuts.
struct DoorSpan {
    float start = 0;
    float end = 0;
    float centre = 0;
};
DoorSpan door_span(const Door& door);
Vec2 door_centre(const Door& door);

// Opens when the third fuse is in: locked, and held by nothing else.
bool is_blast_door(const Door& door);

// Whether a shut gate still waits for the relay to be shot.
bool relay_holds_gate(const Level& level, const PropLink& relay);

// --- Rays over the grid

// A ray over the ground on its way from cell to cell. Distances are those along the ray, for a
// direction of length 1.
struct GridWalk {
    Cell cell{};
    Cell step{};
    Vec2 border{};   // distance to the next border along either axis
    Vec2 spacing{};  // from there to the one behind

    float to_border() const { return std::min(border.x, border.z); }
};
GridWalk grid_walk_new(Vec2 from, Vec2 direction);

// Into the next cell. Through a corner it goes along z first.
inline void grid_walk_on(GridWalk& walk) {
    const bool crosses_x = walk.border.x < walk.border.z;
    (crosses_x ? walk.cell.x : walk.cell.z) += crosses_x ? walk.step.x : walk.step.z;
    (crosses_x ? walk.border.x : walk.border.z) += crosses_x ? walk.spacing.x : walk.spacing.z;
}

// --- Points and lines

// Walls, and doors as far as they are shut.
bool world_point_blocked(const Level& level, Vec2 at);

// The round bodies of machinery.
bool world_round_obstacle_at(const Level& level, Vec3 point);

// Rubble blocks up to 150 above the floor, until it is blown away.
bool world_rubble_blocks(const Level& level, Vec3 point);

// Does a shot end there, over the floor? At all of the above but rails, and in ceilings.
bool world_stops_shot(const Level& level, Vec3 point);

// Outdoors there is no ceiling under the open sky, and nothing over rocks and roofs.
bool world_is_open_air(const Level& level, Vec3 point);

// Can somebody at `a` see `b`? Doors let sight through, but for a secret one that nobody has found.
bool world_line_of_sight(const Level& level, Vec3 a, Vec3 b);

// Can a shot pass? Shut doors and rubble stop it; machinery does not.
bool world_line_clear(const Level& level, Vec3 a, Vec3 b);
bool world_line_clear_of_props(const Level& level, Vec3 a, Vec3 b);

struct RayHit {
    float distance = 0;
    Vec3 normal{};
};

// What a ray meets first, in steps of 4 units. `direction` has length 1. Without a hit the distance
// is `max_distance`.
RayHit world_ray_march(const Level& level, Vec3 origin, Vec3 direction, float max_distance);

// --- Bodies

constexpr float STEP_HEIGHT = 24;    // what a body climbs without a jump
constexpr float JUMP_HEIGHT = 68;    // with one
constexpr float BODY_HEIGHT = 50;    // the room that it needs
constexpr float DOOR_OPEN = 0.85f;   // a door opened further lets bodies through
constexpr float DOOR_GONE = 0.995f;  // and from here on nothing of it is left to see or to hit

// Does a round body stand free at (x, z), its feet at `y`? `through_doors` is for marines who walk
// through shut doors.
bool world_circle_fits(const Level& level, Vec2 at, float radius, float y, bool through_doors);

// The middle of a prop or of machinery that keeps a round body from standing there.
std::optional<Vec2> world_round_body_at(const Level& level, Vec2 at, float radius, float y);

struct Liquid {
    LiquidKind kind = LiquidKind::none;
    float surface = 0;
};
Liquid world_liquid_at(const Level& level, Vec2 at);

// Machines and titans do not go in there.
bool world_cell_is_wet(const Level& level, Cell cell);

// Height of the acid in a pool, as far as it has drained.
float pool_surface(const Pool& pool);

// How far a foot at height `y` moves up or down to stand on the floor; 0 where it must not follow.
float world_foot_floor_offset(const Level& level, float y, float x, float z);

// In the cell of a lift or in one of the eight around it.
bool is_beside_lift(const Level& level, Cell cell);

// --- Cameras

// The point nearest to the wanted one from which a camera can follow the body.
Vec3 world_follow_camera(const Level& level, Vec3 body, Vec3 wanted);

// Draws the wanted point toward the eye until nothing stands between them.
Vec3 world_camera_clip(const Level& level, Vec3 eye, Vec3 wanted);

// --- Sandstorm

// The front, as a distance from the storm's centre along its heading.
constexpr float storm_front_line(const Storm& storm) {
    return 230 * storm.front - 2530 - storm.reach;
}

struct StormExposure {
    float exposure = 0;  // 0 sheltered .. 1
    float band = 0;      // 0..1, fades out far behind the front
};
StormExposure storm_exposure_at(const Storm& storm, Vec2 at);

// Nothing under a roof or without a storm.
StormExposure world_storm_exposure_at(const Level& level, Vec2 at);

// --- Loads that hang, slabs that lean. `time` is the game's clock: loads sway.

// Height of the load's underside: it falls until that lies on the floor.
float drop_load_underside(const DropLoad& load);

// A place on the ground as the load lies: along it and across it from its middle.
struct LoadOffset {
    float along = 0;
    float across = 0;
};
LoadOffset drop_load_offset(const DropLoad& load, Vec2 at);
Vec2 drop_load_point(const DropLoad& load, LoadOffset offset);

// The cable of one support.
struct HoistCable {
    Vec3 top{};
    Vec3 end{};  // on the load
};
HoistCable crane_hoist_pose(const DropLoad& load, size_t support, float time);

// The prop under one support.
struct LoadStrut {
    Vec3 foot{};
    Vec3 middle{};
    Vec3 top{};
};
LoadStrut load_strut_points(const DropLoad& load, size_t support, float time);

// What a shot breaks so that something falls: a support of a load, or the prop that holds up a
// slab. One number names either.
struct Support {
    uint64_t owner = 0;   // load, or that prop
    uint64_t number = 0;  // among the supports of the load
    bool is_strut = false;
};
constexpr uint64_t STRUT_BIT = 1u << 30;
constexpr uint64_t support_id(const Support& support) {
    return support.is_strut ? STRUT_BIT | support.owner : support.owner * 4 + support.number;
}
constexpr Support support_named(uint64_t id) {
    if (id & STRUT_BIT) return {.owner = id & ~STRUT_BIT, .is_strut = true};
    return {.owner = id / 4, .number = id % 4};
}

// Where a shot breaks a support of a load.
struct SupportPoint {
    uint64_t support = 0;
    Vec3 point{};
};
std::vector<SupportPoint> drop_load_support_points(const DropLoad& load, float time);

// How a slab stands or lies now: where it turns, the way to its free end, to one side, and out of
// its upper face.
struct SlabPose {
    Vec3 hinge{};
    Vec3 ahead{};
    Vec3 aside{};
    Vec3 up{};
};
// None for a slab of one cell: it has no way to fall.
std::optional<SlabPose> slab_pose(const CellSet& slab);

// The prop that holds up a slab, and the slab's free end.
struct SpanStrut {
    uint64_t prop = 0;
    Vec3 strut{};
    Vec3 free_end{};
};
std::vector<SpanStrut> level_span_points(const Level& level);
