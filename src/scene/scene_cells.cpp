/*
 * Turns one cell of the sector into triangles. What the faces need to know about the cell is
 * gathered into a CellPlace, then floor, ceiling, top and four walls are added in turn to one
 * vertex list that the caller owns. A wall belongs to the cell it looks into, so a cell reads its
 * neighbours but does not draw their faces. Floors, tops and walls step back where the trim tables
 * have an edge, so those tables must be built before any cell is meshed.
 */
#include <algorithm>

#include "base/numbers.h"
#include "levels/world.h"
#include "scene/scene.h"
#include "scene/scene_walls.h"

namespace {

// Counted from the cell's floor. The surface thus lies 4 above the 100 that level_drawn_floor adds
// for such cells.
constexpr float LIQUID_DEPTH = 104;

using enum FaceSide;

// What the faces of a cell are made from, and the list that gets them.
struct Mesher {
    // All four members are references, so a Mesher must not outlive the call that made it; faces
    // can still be added through a const one.
    const Level& level;
    const WallLayers& layers;
    const TrimEdges& trims;
    std::vector<WorldVertex>& out;
};

// --- The cell ---

struct CellPlace {
    Cell cell{};
    bool open = false;
    bool under_sky = false;
    bool liquid = false;
    bool abyss = false;  // nothing is seen of its floor
    // For an abyss this is the drawn floor, not the one that the world reports, and the walls
    // start from there.
    float floor = 0;
    float ceiling = 0;
    uint8_t wall_style = 0;
    uint8_t style = 0;
    // Points into the level's own list, so it holds only as long as that list is not changed. It
    // is set on a shore as well.
    const Pool* pool = nullptr;
    bool in_pool = false;  // not only on its shore
};

// The map holds the pool's number plus one: 0 means none, 3 means pools[2]. A map that is empty or
// too short, or a number past the last pool, also gives null.
const Pool* pool_at(const Level& level, const std::vector<uint8_t>& pools, Cell cell) {
    const size_t index = world_index(level, cell);
    const size_t number = index < pools.size() ? pools[index] : 0;
    return number > 0 && number <= level.pools.size() ? &level.pools[number - 1] : nullptr;
}

// Every face of the cell is made from what this returns. A cell outside the sector keeps its world
// values and the defaults for the rest.
CellPlace cell_place(const Level& level, Cell cell) {
    CellPlace place{.cell = cell,
                    .open = world_cell_is_open(level, cell),
                    .under_sky = world_cell_is_under_sky(level, cell),
                    .floor = world_floor_at(level, cell),
                    .ceiling = world_ceiling_at(level, cell),
                    .wall_style = level_wall_style(level, cell)};
    // The lookups below index the level's arrays directly and need a cell that lies inside.
    if (!world_has_cell(level, cell)) return place;
    const size_t index = world_index(level, cell);
    place.style = level.style[index];
    // Both the flag and a style in the range of liquids are needed; one of them alone leaves an
    // ordinary floor.
    place.liquid = level.liquid[index] && place.style >= FIRST_LIQUID_STYLE;
    place.abyss = place.liquid && place.style == ABYSS_STYLE;
    if (place.abyss) place.floor = level_drawn_floor(level, cell);
    if (!place.open) return place;
    place.pool = pool_at(level, level.pool_of, cell);
    // Taken before the flood map is asked, so that a cell found only there gets a pool without
    // counting as in it.
    place.in_pool = place.pool;
    if (!place.pool) place.pool = pool_at(level, level.flood_of, cell);
    return place;
}

// Ceilings and walls over a pool tell how high it stood, in steps of 2 above the floor.
uint32_t drain_bits(const CellPlace& place) {
    if (!place.pool) return 0;
    // A pool that stood 50 above this floor gives 25; eight bits reach 255 steps, or 510 units.
    // The value fills bits 24 to 31, where floors keep their brink bits, so a floor must not use
    // this function.
    const auto level = truncate_to<uint8_t>((place.pool->top - place.floor) * 0.5f);
    return DRAIN_BIT | uint32_t(level) << 24;
}

// Corners go round the cell from its lowest x and z: 0, then 1 at the higher x, 2 at both higher,
// 3 at the higher z. Side i runs from corner i to the next one, which the trims count on.
std::array<Vec3, 4> cell_corners(Cell cell, float height) {
    std::array<Vec3, 4> corners;
    for (size_t i = 0; i < 4; ++i) {
        const Cell corner = corner_of(cell, i);
        corners[i] = {float(corner.x) * CELL_SIZE, height, float(corner.z) * CELL_SIZE};
    }
    return corners;
}

// World x and z serve as texture coordinates, so a pattern runs on from one cell to the next.
std::array<Vec2, 4> ground_uvs(const std::array<Vec3, 4>& corners) {
    return {ground(corners[0]), ground(corners[1]), ground(corners[2]), ground(corners[3])};
}

// --- Room for trims ---

Vec2 inward(size_t side, float distance) {
    // side_step points out of the cell, hence the signs: side 1 looks to growing x, and a distance
    // of 9.4 gives -9.4 along x.
    const Cell step = side_step(side);
    return {-float(step.x) * distance, -float(step.z) * distance};
}

// How far an edge moves back under its trim.
float edge_depth(const EdgeTrim& trim, float width) {
    // A width of 1 gives 9.4, one of 0.3 gives 2.4. Without a trim the face reaches the border of
    // its cell.
    return trim.present ? width * 10 - 0.6f : 0;
}

// Two sides meet at a corner: the one that starts there, with its end 0, and the one before it,
// with its end 1; corner + 3 is that one, counted round. They move along different axes, so their
// offsets add up. With full trims on sides 0 and 3, corner 0 moves by 9.4 in both x and z.
Vec2 trim_corner_offset(const TrimEdges& trims, const EdgeTable& table, Cell cell, size_t corner) {
    const EdgeTrim next = edge_trim_at(trims, table, cell, corner);
    const EdgeTrim last = edge_trim_at(trims, table, cell, corner + 3);
    return inward(corner, edge_depth(next, next.end_widths[0])) +
           inward(corner + 3, edge_depth(last, last.end_widths[1]));
}

// Halfway along a side the trim is as wide as the mean of its ends: 1 and 0.5 give 0.75, and a
// depth of 6.9.
Vec2 trim_middle_offset(const TrimEdges& trims, const EdgeTable& table, Cell cell, size_t side) {
    const EdgeTrim trim = edge_trim_at(trims, table, cell, side);
    return inward(side, edge_depth(trim, mix(trim.end_widths[0], trim.end_widths[1], 0.5f)));
}

// For the wall below an edge, in the order of growing x or z.
std::array<WallEnd, 2> trim_face_ends(const TrimEdges& trims, const EdgeTable& table, Cell cell,
                                      size_t side) {
    // The cell here is the higher one, whose edge hangs over the wall. A full width takes 15.4
    // from the wall at that end, and each end also learns whether a column stands at its corner
    // and between which heights.
    const EdgeTrim trim = edge_trim_at(trims, table, cell, side);
    std::array<WallEnd, 2> ends;
    for (size_t i = 0; i < 2; ++i) {
        const CornerColumn column = corner_column_at(trims, cell, side + i);
        ends[i] = {trim.present ? trim.end_widths[i] * 16 - 0.6f : 0, column.present, column.bottom,
                   column.top};
    }
    // Sides go round the cell, so 2 and 3 run towards falling x and z; their ends change places to
    // keep the promised order.
    if (side >= 2) std::swap(ends[0], ends[1]);
    return ends;
}

// --- Floor, ceiling, top ---

// The sides where whoever steps over them is dead, in the order of CELL_SIDES. They are painted on
// built floors.
uint32_t brink_bits(const Level& level, const CellPlace& place) {
    // Only a built floor that is itself dry gets the paint, so these return before any neighbour
    // is looked up.
    if (place.liquid || place.in_pool || style_is_rock(place.wall_style)) return 0;
    uint32_t bits = 0;
    for (size_t i = 0; i < 4; ++i) {
        const CellPlace beside = cell_place(level, place.cell + CELL_SIDES[i]);
        // The sides take bits 24 to 27: a pool beyond the third of CELL_SIDES sets bit 26.
        if (beside.open && (beside.liquid || beside.in_pool)) bits |= 1u << (24 + i);
    }
    return bits;
}

// The sides where a wall or a step darkens a floor's edge, or a lower ceiling a ceiling's.
template <class Darkens>
uint32_t near_bits(const Level& level, Cell cell, Darkens darkens) {
    // Uses bits 11 to 14, just below TRIM_BIT. The rule is asked only about open cells, as a solid
    // one darkens in any case.
    uint32_t bits = 0;
    for (size_t i = 0; i < 4; ++i) {
        const Cell beside = cell + CELL_SIDES[i];
        if (!world_cell_is_open(level, beside) || darkens(beside)) bits |= 1u << (11 + i);
    }
    return bits;
}

void liquid_push(const Mesher& mesh, const CellPlace& place) {
    // Takes the place of the floor. The sheet reaches the borders of the cell without room for
    // trims, and its layer is counted from door2: style 9 takes door2 + 1.
    const float surface = place.floor + LIQUID_DEPTH;
    const auto corners = cell_corners(place.cell, surface);
    world_quad_push(mesh.out, corners, ground_uvs(corners), {surface - 99, place.ceiling},
                    face_bits(mesh.layers.door2 + place.style - 8, UP));
}

void floor_push(const Mesher& mesh, const CellPlace& place) {
    // A liquid cell that belongs to a pool goes on and gets its floor.
    if (place.liquid && !place.in_pool) return liquid_push(mesh, place);
    auto corners = cell_corners(place.cell, place.floor);
    // The corners move before texture coordinates are taken from them, so the pattern is cut off
    // at the trim and not squeezed.
    for (size_t i = 0; i < 4; ++i) {
        const Vec2 offset = trim_corner_offset(mesh.trims, mesh.trims.lips, place.cell, i);
        corners[i] += at_height(offset, 0);
    }
    // A neighbour must stand more than 8 higher to count: a step of 8 leaves the edge bright, one
    // of 9 darkens it.
    const uint32_t near = near_bits(mesh.level, place.cell, [&](Cell beside) {
        return world_floor_at(mesh.level, beside) > place.floor + 8;
    });
    const uint32_t bits =
        face_bits(mesh.layers.floor + place.wall_style, UP) | near | brink_bits(mesh.level, place);
    // The span carries the place of the hole here, and DRAIN_BIT tells that it does not hold
    // heights. Only that bit is added, since the height from drain_bits would overwrite the brink
    // bits.
    if (place.pool)
        world_quad_push(mesh.out, corners, ground_uvs(corners),
                        {place.pool->pos.x, place.pool->pos.z}, bits | DRAIN_BIT);
    else
        world_quad_push(mesh.out, corners, ground_uvs(corners), {place.floor, place.ceiling}, bits);
}

// The corners come in the floor's order, so seen from below the triangles turn the other way
// round. Trims take no room from a ceiling.
void ceiling_push(const Mesher& mesh, const CellPlace& place) {
    const auto corners = cell_corners(place.cell, place.ceiling);
    const uint32_t near = near_bits(mesh.level, place.cell, [&](Cell beside) {
        return world_ceiling_at(mesh.level, beside) < place.ceiling - 8;
    });
    const uint32_t bits = face_bits(mesh.layers.ceiling + place.wall_style, DOWN);
    world_quad_push(mesh.out, corners, ground_uvs(corners), {place.floor, place.ceiling},
                    bits | near | drain_bits(place));
}

// Where a point of the top's grid of 3 x 3 lies. The edges make room for trims.
Vec2 top_offset(const TrimEdges& trims, Cell cell, Cell at) {
    // Numbers below 4 are corners and 4 to 7 the middles of sides, both counted as the sides are;
    // the centre stays put. Rows of the table go by z, columns by x.
    constexpr size_t MIDDLE = 4;  // + side; below it corners
    constexpr size_t CENTRE = 8;
    constexpr size_t PLACES[3][3] = {
        {0,          MIDDLE + 0, 1         },
        {MIDDLE + 3, CENTRE,     MIDDLE + 1},
        {3,          MIDDLE + 2, 2         }
    };
    const size_t place = PLACES[at.z][at.x];
    if (place == CENTRE) return {};
    return place < MIDDLE ? trim_corner_offset(trims, trims.roofs, cell, place)
                          : trim_middle_offset(trims, trims.roofs, cell, place - MIDDLE);
}

// Roofs and blocks of rock as seen from above, in four quads.
void top_push(const Mesher& mesh, const CellPlace& place) {
    const float top = world_cell_ceiling_top(mesh.level, place.cell);
    // Leaves out the whole top, from a height that depends on the kind of sky.
    if (top >= (mesh.level.sky == 1 ? 470 : 260)) return;  // nobody gets so high
    // Solid rock shows its wall texture on top; roofs of rooms and built blocks show that of a
    // floor.
    const bool rock = !place.open && style_is_rock(place.wall_style);
    const int base = rock ? mesh.layers.wall : mesh.layers.floor;
    for (int quad = 0; quad < 4; ++quad) {
        std::array<Vec3, 4> corners;
        std::array<Vec2, 4> uvs;
        for (size_t i = 0; i < 4; ++i) {
            const Cell at = corner_of({quad % 2, quad / 2}, i);
            const Vec2 offset = top_offset(mesh.trims, place.cell, at);
            // Half a cell is 32 wide: in cell 5 the middle of the grid lies at 11 * 32 = 352.
            const Vec3 point{float(2 * place.cell.x + at.x) * 32, top,
                             float(2 * place.cell.z + at.z) * 32};
            uvs[i] = ground(point) + offset;
            // The displacement is looked up at the point of the grid, before room is made for
            // trims, so that cells which share a point move it alike. The texture follows the trim
            // offset but not the displacement.
            corners[i] = rock ? point + world_rough_offset_at(mesh.level, point) : point;
            corners[i] += at_height(offset, 0);
        }
        world_quad_push(mesh.out, corners, uvs, {top - 99, top + 999},
                        face_bits(base + place.wall_style, UP));
    }
}

// --- Walls ---

// A wall stands between its cell and the one beside it, and looks into its cell.
struct WallPlace {
    Cell beside{};
    bool open = false;    // the cell beside
    bool roofed = false;  // solid, or under a roof
    int layer = 0;
    WallSide side{};
    // Both are read from the cell beside, on the side that faces this one: it is the edge over
    // there that hangs over this wall.
    std::array<WallEnd, 2> under_lips{};
    std::array<WallEnd, 2> under_roofs{};
};

struct SideRow {
    Cell step;
    FaceSide normal;
    size_t facing;  // side of the cell beside
};
// A wall looks back against the step that leads to it: the step to growing x has a face to
// MINUS_X, and is side 3 of the cell beside.
constexpr SideRow SIDE_ROWS[] = {
    {{1, 0},  MINUS_X, 3},
    {{-1, 0}, PLUS_X,  1},
    {{0, 1},  MINUS_Z, 0},
    {{0, -1}, PLUS_Z,  2}
};

int wall_layer(const Mesher& mesh, const CellPlace& place, Cell beside) {
    const bool inside = world_has_cell(mesh.level, beside);
    // The 0 for a cell outside is never used as an index, as each lookup below first asks whether
    // the cell lies inside.
    const size_t index = inside ? world_index(mesh.level, beside) : 0;
    if (inside && mesh.level.kind[index] == CellKind::wall_2) return mesh.layers.special + 1;
    const bool in_a_room = !mesh.level.outdoor || (place.open && !place.under_sky);
    // In a room the walls follow the room's own style. Seen from outside, a block or a house shows
    // its own, brought into the range 0 to 8: style 11 counts as 2.
    const bool own = in_a_room || !inside;
    return mesh.layers.wall + (own ? place.wall_style : mesh.level.style[index] % 9);
}

WallPlace wall_place(const Mesher& mesh, const CellPlace& place, const SideRow& row) {
    const Cell beside = place.cell + row.step;
    // The end with the lower x and z, for either direction. From cell 3 the wall to growing x
    // starts at 4 cells, the opposite one at 3, and both run on towards growing z.
    const Vec2 start{float(place.cell.x + std::max(row.step.x, 0)) * CELL_SIZE,
                     float(place.cell.z + std::max(row.step.z, 0)) * CELL_SIZE};
    return {
        .beside = beside,
        .open = world_cell_is_open(mesh.level, beside),
        .roofed =
            world_has_cell(mesh.level, beside) && !world_cell_is_under_sky(mesh.level, beside),
        .layer = wall_layer(mesh, place, beside),
        .side = {start, row.step.x != 0,
                 uint32_t(row.normal) | drain_bits(place) | (place.abyss ? ABYSS_BIT : 0)},
        .under_lips = trim_face_ends(mesh.trims, mesh.trims.lips, beside, row.facing),
        .under_roofs = trim_face_ends(mesh.trims, mesh.trims.roofs, beside, row.facing),
    };
}

// Corners darken a wall's ends.
uint32_t wall_near_bits(const Level& level, Cell cell, bool along_z) {
    // Bit 11 stands for the end at growing x or z, bit 12 for the other. The cells asked are
    // neighbours of the room along the wall, not of the block behind it.
    const Cell along = along_z ? Cell{0, 1} : Cell{1, 0};
    const bool far = !world_cell_is_open(level, cell + along);
    const bool near = !world_cell_is_open(level, {cell.x - along.x, cell.z - along.z});
    return uint32_t(far) << 11 | uint32_t(near) << 12;
}

// From one roof or block up to a higher one. Broken rock begins below the surface: where that makes
// room for trims, both are displaced a little differently.
void roof_step_push(const Mesher& mesh, const CellPlace& place, const WallPlace& wall) {
    const float top = world_cell_ceiling_top(mesh.level, place.cell);
    const float bottom = layer_is_rock(mesh.layers, wall.layer) ? top - 16 : top;
    // Only the lower of two cells adds the step, so it is not made twice; equal tops have none.
    if (world_cell_ceiling_top(mesh.level, wall.beside) <= top) return;
    const Wall step{
        .bottom = bottom,
        .top = world_cell_ceiling_top(mesh.level, wall.beside),
        .layer = wall.layer,
        .span = {top - 99, 9999},
        .ends = wall.under_roofs
    };
    scene_wall_strips(mesh.level, mesh.layers, wall.side, step, mesh.out);
}

// The outside of what stands under the sky: all of a block, of a roofed cell what is over its
// ceiling.
void outer_wall_push(const Mesher& mesh, const CellPlace& place, const WallPlace& wall) {
    const float ceiling = world_ceiling_at(mesh.level, wall.beside);
    // For a room with a ceiling at 128 and a top at 160, seen from ground at 0, this covers 128 to
    // 160 and leaves the opening below free. The own floor is the lowest start when the ceiling
    // lies beneath it.
    const Wall outer{
        .bottom = wall.open ? std::max(ceiling, place.floor) : place.floor,
        .top = world_cell_ceiling_top(mesh.level, wall.beside),
        .layer = wall.layer,
        .span = {place.floor, 9999},
        .ends = wall.under_roofs
    };
    scene_wall_strips(mesh.level, mesh.layers, wall.side, outer, mesh.out);
}

// Its ceiling closes it: what lies on the roof takes no room from it.
void inner_wall_push(const Mesher& mesh, const CellPlace& place, const WallPlace& wall) {
    Wall inner{
        .bottom = place.floor,
        .top = place.ceiling,
        .layer = wall.layer,
        .span = {place.floor, place.ceiling},
        .ends = wall.under_roofs
    };
    // Only the room for the roof's edge goes; what the ends know of columns at the corners stays.
    for (WallEnd& end : inner.ends) end.inset = 0;
    scene_wall_strips(mesh.level, mesh.layers, wall.side, inner, mesh.out);
}

// Up to a higher floor, whose lip takes room from it, or to the own ceiling.
void riser_push(const Mesher& mesh, const CellPlace& place, const WallPlace& wall) {
    // Needs an open cell beside. That cell may also lie as low or lower, and then top is not above
    // bottom when the wall is handed on.
    const uint8_t style = mesh.level.style[world_index(mesh.level, wall.beside)];
    const float floor = world_floor_at(mesh.level, wall.beside);
    Wall riser{
        .bottom = place.floor,
        .top = std::min(floor, place.ceiling),
        .layer = riser_layer(mesh.layers, style),
        .span = {place.floor, place.ceiling},
        .ends = wall.under_lips
    };
    // The wall stops at the ceiling here. With a floor at 200 and a ceiling at 128 the lip is out
    // of sight and must not shorten the wall.
    if (floor > place.ceiling)
        for (WallEnd& end : riser.ends) end.inset = 0;
    scene_wall_face_quads(mesh.layers, wall.side, riser, mesh.out);
}

// Up from a lower ceiling.
void lintel_push(const Mesher& mesh, const CellPlace& place, const WallPlace& wall) {
    const bool own = style_is_rock(place.wall_style);
    // The own floor is the lowest start, for a ceiling beside that lies under it. The ends keep
    // their defaults, as no lip or roof edge touches this piece.
    const Wall lintel{
        .bottom = std::max(world_ceiling_at(mesh.level, wall.beside), place.floor),
        .top = place.ceiling,
        .layer = own ? mesh.layers.wall + place.wall_style : mesh.layers.special + 2,
        .span = {place.floor, place.ceiling}
    };
    scene_wall_face_quads(mesh.layers, wall.side, lintel, mesh.out);
}

void walls_push(const Mesher& mesh, const CellPlace& place, const SideRow& row) {
    WallPlace wall = wall_place(mesh, place, row);
    // Comes before the corner bits are added, because those tell of corners in the room and not on
    // the roof. It is also the one wall a solid cell can have.
    if (mesh.level.outdoor && !place.under_sky && wall.roofed) roof_step_push(mesh, place, wall);
    if (!place.open) return;
    wall.side.bits |= wall_near_bits(mesh.level, place.cell, wall.side.along_z);
    // A solid neighbour is complete after either branch. An open one goes on to its riser, so a
    // house beside a yard can get both an outer wall and a step up to its floor.
    if (place.under_sky && wall.roofed)
        outer_wall_push(mesh, place, wall);
    else if (!wall.open)
        inner_wall_push(mesh, place, wall);
    if (!wall.open) return;
    riser_push(mesh, place, wall);
    // A lintel needs a ceiling on both sides. From under the sky, the outer wall has already
    // covered what is over the opening.
    const bool sky_between = place.under_sky || world_cell_is_under_sky(mesh.level, wall.beside);
    if (!sky_between) lintel_push(mesh, place, wall);
}

}  // namespace

void world_quad_push(std::vector<WorldVertex>& out, const std::array<Vec3, 4>& corners,
                     const std::array<Vec2, 4>& uvs, const std::array<float, 2>& span,
                     uint32_t bits) {
    // Six vertices, split along the diagonal from corner 0 to 2. Both triangles turn the same way
    // as the corners.
    for (const size_t i : {0, 1, 2, 0, 2, 3})
        out.push_back({corners[i], uvs[i].x, uvs[i].z, span[0], span[1], bits});
}

void scene_mesh_cell(const Level& level, const WallLayers& layers, const TrimEdges& trims, int x,
                     int z, std::vector<WorldVertex>& out) {
    const Mesher mesh{level, layers, trims, out};
    const CellPlace place = cell_place(level, {x, z});
    // Indoors a solid cell has nothing to show: its walls are made by the rooms round it. Outdoors
    // it still needs its top and roof steps.
    if (!place.open && !level.outdoor) return;
    // An abyss gets no floor at all, only walls that reach down to its drawn floor.
    if (place.open && !place.abyss) floor_push(mesh, place);
    if (place.open && !place.under_sky) ceiling_push(mesh, place);
    if (level.outdoor && !place.under_sky) top_push(mesh, place);
    for (const SideRow& row : SIDE_ROWS) walls_push(mesh, place, row);
}
