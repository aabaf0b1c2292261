/*
 * Lists the faces that an open cell shows, in a list of fixed size returned by value. The floor
 * comes first, then the ceiling if the level has one, then for each side either a full wall or the
 * steps towards an open neighbour. A slot depends only on the kind and side of a face and not on
 * its place in the list, so it means the same face in any cell.
 */
#include "gfx/cell_faces.h"

#include <array>

#include "levels/world.h"

namespace {

struct Side {
    Cell step{};  // to the cell behind it
    Cell from{};  // its lower corners, in cells
    Cell to{};
    float share = 1;
};
constexpr std::array<Side, 4> SIDES{
    {{{1, 0}, {1, 0}, {1, 1}, 1.0f},
     {{-1, 0}, {0, 1}, {0, 0}, 0.82f},
     {{0, 1}, {1, 1}, {0, 1}, 0.9f},
     {{0, -1}, {0, 0}, {1, 0}, 0.74f}}
};

struct Faces {
    Cell cell{};
    Few<CellFace, CELL_FACES> list{};

    // A cell adds at most 10 faces, two level ones and two for each side, so the 14 entries
    // suffice.
    void add(const CellFace& face) { list.entries[list.count++] = face; }
};

Vec3 corner_at(Cell cell, float height) {
    return {float(cell.x) * CELL_SIZE, height, float(cell.z) * CELL_SIZE};
}

void level_face_add(Faces& faces, FaceKind kind, float height, float share) {
    const bool is_floor = kind == FaceKind::floor;
    faces.add({
        .kind = kind,
        .slot = is_floor ? 0u : 1u,
        .corner = corner_at(faces.cell, height),
        .across = {CELL_SIZE, 0,                       0        },
        .up = {0,         0,                       CELL_SIZE},
        .normal = {0,         is_floor ? 1.0f : -1.0f, 0        },
        .share = share,
        .behind = faces.cell
    });
}

// The slot counts from the kind wall, so wall, riser and lintel have to stay neighbours in
// FaceKind, in that order. The lintel of side 2 gets 2 + 6 + 2 = 10.
void side_face_add(Faces& faces, size_t side, FaceKind kind, float bottom, float top, float share) {
    const Side& row = SIDES[side];
    const Vec3 corner = corner_at(faces.cell + row.from, bottom);
    faces.add({
        .kind = kind,
        .slot = 2 + 3 * side + size_t(kind) - size_t(FaceKind::wall),
        .corner = corner,
        .across = corner_at(faces.cell + row.to, bottom) - corner,
        .up = {0,                  top - bottom, 0                 },
        .normal = {float(-row.step.x), 0,            float(-row.step.z)},
        .share = row.share * share,
        .behind = faces.cell + row.step
    });
}

}  // namespace

Few<CellFace, CELL_FACES> cell_faces(const Level& level, Cell cell) {
    Faces faces{.cell = cell};
    if (!world_cell_is_open(level, cell)) return {};
    const float floor = world_floor_at(level, cell);
    const float ceiling = world_ceiling_at(level, cell);
    level_face_add(faces, FaceKind::floor, floor, 0.95f);
    if (!level.outdoor) level_face_add(faces, FaceKind::ceiling, ceiling, 0.7f);
    for (size_t side = 0; side < SIDES.size(); ++side) {
        const Cell behind = cell + SIDES[side].step;
        if (!world_cell_is_open(level, behind)) {
            if (ceiling - floor > 1) side_face_add(faces, side, FaceKind::wall, floor, ceiling, 1);
            continue;
        }
        const float floor_behind = world_floor_at(level, behind);
        const float ceiling_behind = world_ceiling_at(level, behind);
        // Only the lower cell shows a riser, and only the one with the higher ceiling a lintel, so
        // no step is listed twice. Differences of up to 0.5 count as level.
        if (floor_behind - floor > 0.5f)
            side_face_add(faces, side, FaceKind::riser, floor, floor_behind, 0.94f);
        if (!level.outdoor && ceiling - ceiling_behind > 0.5f)
            side_face_add(faces, side, FaceKind::lintel, ceiling_behind, ceiling, 0.62f);
    }
    return faces.list;
}
