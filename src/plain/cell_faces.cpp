/*
 * Lists the flat faces of one cell, each with its share of the light and, roofs and steps aside, a
 * slot for baked light. An open cell gets what is seen from inside. Outdoors, a cell that is solid
 * or roofed also gets what is seen from above, so an open cell under a roof takes both paths. Both
 * go through the two helpers for level and upright faces into one list, which is returned by
 * value; nothing is kept between calls.
 */
#include "plain/cell_faces.h"

#include <algorithm>
#include <array>

#include "levels/world.h"

namespace {

struct Side {
    Cell step{};  // to the cell behind it
    Cell from{};  // its lower corners, in cells
    Cell to{};
    float share = 1;
};
// The row number goes into the light slot, so the order counts. `from` and `to` run so that across
// x up is the normal back into the cell: for +x, across is +z, and +z x +y gives -x.
constexpr std::array<Side, 4> SIDES{
    {{{1, 0}, {1, 0}, {1, 1}, 1.0f},
     {{-1, 0}, {0, 1}, {0, 0}, 0.82f},
     {{0, 1}, {1, 1}, {0, 1}, 0.9f},
     {{0, -1}, {0, 0}, {1, 0}, 0.74f}}
};

struct Faces {
    Cell cell{};
    CellFaces list{};

    // The 19 entries of CellFaces have room for floor, ceiling, three faces a side, a roof and
    // four steps: 2 + 12 + 1 + 4.
    void add(const CellFace& face) { list.entries[list.count++] = face; }
};

Vec3 corner_at(Cell cell, float height) {
    return {float(cell.x) * CELL_SIZE, height, float(cell.z) * CELL_SIZE};
}

void level_face_add(Faces& faces, FaceKind kind, float height, float share) {
    const bool is_ceiling = kind == FaceKind::ceiling;
    CellFace face{
        .kind = kind,
        .corner = corner_at(faces.cell, height),
        .across = {CELL_SIZE, 0,                         0        },
        .up = {0,         0,                         CELL_SIZE},
        .normal = {0,         is_ceiling ? -1.0f : 1.0f, 0        },
        .share = share,
        .behind = faces.cell
    };
    if (kind != FaceKind::roof) face.slot = is_ceiling ? 1 : 0;
    faces.add(face);
}

void side_face_add(Faces& faces, size_t side, FaceKind kind, float bottom, float top, float share) {
    // A lower floor behind gives a negative height and drops out here, so callers need not compare
    // first.
    if (top - bottom <= 0.5f) return;
    const Side& row = SIDES[side];
    const Vec3 corner = corner_at(faces.cell + row.from, bottom);
    CellFace face{
        .kind = kind,
        .corner = corner,
        .across = corner_at(faces.cell + row.to, bottom) - corner,
        .up = {0,                  top - bottom, 0                 },
        .normal = {float(-row.step.x), 0,            float(-row.step.z)},
        .share = row.share * share,
        .behind = faces.cell + row.step
    };
    // Counts on wall, riser and lintel following each other in FaceKind: a lintel on side 3 gets 2
    // + 9 + 2 = 13, the last of the 14 slots.
    if (kind != FaceKind::step) face.slot = 2 + 3 * side + size_t(kind) - size_t(FaceKind::wall);
    faces.add(face);
}

// Solid, or under a roof: from outside it is a block.
bool is_block(const Level& level, Cell cell) {
    return level.outdoor && world_has_cell(level, cell) && !world_cell_is_under_sky(level, cell);
}

void room_side_add(Faces& faces, const Level& level, size_t side) {
    const Cell behind = faces.cell + SIDES[side].step;
    const bool is_open = world_cell_is_open(level, behind);
    const float floor = world_floor_at(level, faces.cell);
    const float ceiling = world_ceiling_at(level, faces.cell);
    const float floor_behind = world_floor_at(level, behind);
    const float ceiling_behind = world_ceiling_at(level, behind);
    const bool is_outside = world_cell_is_under_sky(level, faces.cell);
    // Under the sky the wall reaches the top of the block. If the block is open inside, the wall
    // starts at the ceiling in there, which leaves the way in free.
    if (is_outside && is_block(level, behind))
        side_face_add(faces, side, FaceKind::wall,
                      is_open ? std::max(ceiling_behind, floor) : floor,
                      world_cell_ceiling_top(level, behind), 1);
    else if (!is_open)
        side_face_add(faces, side, FaceKind::wall, floor, ceiling, 1);
    if (!is_open) return;
    side_face_add(faces, side, FaceKind::riser, floor, floor_behind, 0.94f);
    if (!is_outside && !world_cell_is_under_sky(level, behind))
        side_face_add(faces, side, FaceKind::lintel, ceiling_behind, ceiling, 0.62f);
}

void room_add(Faces& faces, const Level& level) {
    level_face_add(faces, FaceKind::floor, world_floor_at(level, faces.cell), 0.95f);
    if (!world_cell_is_under_sky(level, faces.cell))
        level_face_add(faces, FaceKind::ceiling, world_ceiling_at(level, faces.cell), 0.7f);
    for (size_t side = 0; side < SIDES.size(); ++side) room_side_add(faces, level, side);
}

// A step belongs to the lower of two roofs, since from the higher one its height is negative.
// Beside a cell under the sky nothing is added: the wall of that cell covers the side.
void roof_add(Faces& faces, const Level& level) {
    const float top = world_cell_ceiling_top(level, faces.cell);
    level_face_add(faces, FaceKind::roof, top, 0.95f);
    for (size_t side = 0; side < SIDES.size(); ++side) {
        const Cell behind = faces.cell + SIDES[side].step;
        if (is_block(level, behind))
            side_face_add(faces, side, FaceKind::step, top, world_cell_ceiling_top(level, behind),
                          1);
    }
}

}  // namespace

CellFaces cell_faces(const Level& level, Cell cell) {
    Faces faces{.cell = cell};
    if (world_cell_is_open(level, cell)) room_add(faces, level);
    if (is_block(level, cell)) roof_add(faces, level);
    return faces.list;
}
