/*
 * Works out once for a sector how its lamps light its surfaces, so that this need not be done for
 * each frame. Open cells are split into faces, a face into a grid of points, and each point adds
 * up the lamps that it can see. bake collects the grids of the cells in parallel, then puts them
 * into the canvas one after the other, with an index by cell and slot. It reads the lamp list of
 * the canvas, so textures_rebuild_and_bake fills that first.
 */
#include "gfx/baked_light.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <utility>

#include "base/parallel.h"
#include "levels/world.h"
#include "textures/surfaces.h"

namespace {

constexpr int COLUMNS = 5;           // samples across a cell, those of its edges included
constexpr float ROW_HEIGHT = 16;     // of walls, at most
constexpr float OFF_SURFACE = 2.5f;  // where sight begins, or the surface itself would end it

// --- The faces of a cell ---

// In the order of the slots: floor, ceiling, then three for each side.
enum SideFace : size_t { WALL, RISER, UPPER_WALL };
// Side 0 has slots 2 to 4 and side 3 has 11 to 13, so the wall of a side 4 would be 14, which
// serves as the count. cell_faces in gfx/cell_faces.cpp numbers its slots in the same way, and the
// two have to agree.
constexpr size_t side_slot(size_t side, SideFace face) {
    return 2 + 3 * side + face;
}
constexpr size_t CELL_SLOTS = side_slot(4, WALL);
constexpr size_t CELL_QUADS = 74;  // whose corners are lit by themselves where no grid is

struct Side {
    Cell step{};  // to the cell behind it
    Cell from{};  // its lower corners, in cells
    Cell to{};
    float share = 1;  // of the light; the sides differ so that corners stand out
};
// The corners are ordered so that the cross product of across and up points into the cell, as the
// normal does. Swapping them would mirror each row of samples.
constexpr std::array<Side, 4> SIDES{
    {{{1, 0}, {1, 0}, {1, 1}, 1.0f},
     {{-1, 0}, {0, 1}, {0, 0}, 0.82f},
     {{0, 1}, {1, 1}, {0, 1}, 0.9f},
     {{0, -1}, {0, 0}, {1, 0}, 0.74f}}
};

struct Face {
    size_t slot = 0;
    Vec3 corner{};
    Vec3 across{};  // along a row of samples
    Vec3 up{};      // from the first row to the last
    int rows = COLUMNS;
    Vec3 normal{};
    float share = 1;
};

struct CellFaces {
    const Level& level;
    Cell cell{};
    float floor = 0;
    float ceiling = 0;
    std::vector<Face> list{};
};

Vec3 corner_at(Cell cell, float height) {
    return {float(cell.x) * CELL_SIZE, height, float(cell.z) * CELL_SIZE};
}

void push_level_face(CellFaces& out, size_t slot, float height, float way_up, float share) {
    out.list.push_back({
        .slot = slot,
        .corner = corner_at(out.cell, height),
        .across = {CELL_SIZE, 0,      0        },
        .up = {0,         0,      CELL_SIZE},
        .normal = {0,         way_up, 0        },
        .share = share
    });
}

// The callers pass a top above the bottom, so there are at least two rows and face_light can
// divide by rows - 1. A wall 40 high gets ceil(2.5) + 1 = 4 rows, about 13.3 apart.
void push_side_face(CellFaces& out, size_t side, SideFace face, float bottom, float top,
                    float share) {
    const Side& row = SIDES[side];
    const Vec3 corner = corner_at(out.cell + row.from, bottom);
    out.list.push_back({
        .slot = side_slot(side, face),
        .corner = corner,
        .across = corner_at(out.cell + row.to, bottom) - corner,
        .up = {0,                  top - bottom, 0                 },
        .rows = int(std::ceil((top - bottom) / ROW_HEIGHT)) + 1,
        .normal = {float(-row.step.x), 0,            float(-row.step.z)},
        .share = row.share * share
    });
}

// A step between open cells belongs to the cell that looks at it. With floors at 0 and 24 the
// lower cell gets a riser from 0 to 24 and the higher one gets none; with ceilings it is the
// higher one that gets the upper wall.
void push_side(CellFaces& out, size_t side) {
    const Cell behind = out.cell + SIDES[side].step;
    if (!world_cell_is_open(out.level, behind)) {
        if (out.ceiling - out.floor > 1) push_side_face(out, side, WALL, out.floor, out.ceiling, 1);
        return;
    }
    if (is_beside_lift(out.level, behind)) return;
    const float floor = world_floor_at(out.level, behind);
    const float ceiling = world_ceiling_at(out.level, behind);
    if (floor - out.floor > 0.5f) push_side_face(out, side, RISER, out.floor, floor, 0.94f);
    if (!out.level.outdoor && out.ceiling - ceiling > 0.5f)
        push_side_face(out, side, UPPER_WALL, ceiling, out.ceiling, 0.62f);
}

std::vector<Face> cell_faces(const Level& level, Cell cell) {
    // A cell without faces gets no grids, and its entries in the index stay at NO_LIGHT_GRID.
    if (!world_cell_is_open(level, cell) || is_beside_lift(level, cell)) return {};
    CellFaces out{level, cell, world_floor_at(level, cell), world_ceiling_at(level, cell)};
    push_level_face(out, 0, out.floor, 1, 0.95f);
    if (!level.outdoor) push_level_face(out, 1, out.ceiling, -1, 0.7f);
    for (size_t side = 0; side < SIDES.size(); ++side) push_side(out, side);
    // A plain return would copy the list, since a member of a local object is not moved by itself.
    return std::move(out.list);
}

// --- Their light ---

Vec3 lamp_light(const Level& level, const CanvasLight& lamp, Vec3 point, Vec3 normal) {
    const Vec3 place = lamp.pos;
    const Vec3 eye = point + normal * OFF_SURFACE;
    const Vec3 way = place - eye;
    // The cheap tests come before the line of sight. A lamp that passes them lies more than
    // OFF_SURFACE in front of the face, so the distance that slope is divided by cannot be 0.
    if (dot(way, way) >= lamp.radius * lamp.radius || dot(normal, way) <= 0) return {};
    const float distance = length(place - point);
    if (distance >= lamp.radius || !world_line_of_sight(level, eye, place)) return {};
    const float near = 1 - distance / lamp.radius;
    const float slope = dot(normal, place - point) / distance;
    // A lamp of radius 200 that hangs 100 straight ahead gives 0.5 * 0.5 = 0.25 of its colour. At
    // a grazing angle the constant 0.3 still leaves about 0.075.
    return lamp.colour * (near * near * (0.7f * slope + 0.3f));
}

LightGrid face_light(const Level& level, const std::vector<CanvasLight>& lamps, const Face& face) {
    LightGrid grid{.width = COLUMNS, .height = face.rows};
    for (int row = 0; row < face.rows; ++row) {
        for (int column = 0; column < COLUMNS; ++column) {
            const Vec3 point = face.corner + face.across * (float(column) / (COLUMNS - 1)) +
                               face.up * (float(row) / float(face.rows - 1));
            // Samples are appended row by row, so the one at a row and column sits at row *
            // COLUMNS + column.
            Vec3& sample = grid.samples.emplace_back();
            for (const CanvasLight& lamp : lamps)
                sample += lamp_light(level, lamp, point, face.normal) * face.share;
        }
    }
    return grid;
}

std::vector<CanvasLight> lamp_lights(const Level& level) {
    std::vector<CanvasLight> lights;
    for (const Lamp& lamp : level.lamps) {
        // Baked light is steady, so a flickering lamp goes in with 0.351 of its colour instead of
        // 0.78.
        const float strength = 0.78f * (lamp.flickers ? 0.45f : 1);
        lights.push_back({.pos = lamp.pos,
                          .colour = lamp.colour * strength,
                          .radius = lamp.range,
                          .shadow_scale = 1 / CELL_SIZE});
    }
    return lights;
}

void bake(const Level& level, Canvas& canvas) {
    const size_t cells = level.width * level.height;
    std::vector<std::vector<std::pair<size_t, LightGrid>>> lit(cells);
    // Each task writes only to its own lit[i], so the tasks need no lock.
    parallel_for(cells, [&](size_t i) {
        for (const Face& face : cell_faces(level, {int(i % level.width), int(i / level.width)}))
            lit[i].emplace_back(face.slot, face_light(level, canvas.lamp_lights, face));
    });
    canvas.light_grid_index.assign(cells * CELL_SLOTS, NO_LIGHT_GRID);
    // Filling the canvas in cell order on one thread makes the result independent of how the tasks
    // ran. In a level 10 wide, cell 23 is x 3 and z 2, and its slot 5 is entry 23 * 14 + 5 = 327.
    for (size_t i = 0; i < cells; ++i) {
        for (auto& [slot, grid] : lit[i]) {
            canvas.light_grid_index[i * CELL_SLOTS + slot] = uint32_t(canvas.light_grids.size());
            canvas.light_grids.push_back(std::move(grid));
        }
    }
}

}  // namespace

void textures_rebuild_and_bake(View& view, const Game& game) {
    if (!sector_is_new(view.baked_sector, game)) return;
    const Level& level = game.level;
    view.textures = textures_build_set(level.look.value_or(level.index));
    surfaces_add_mips(view.textures);
    Canvas& canvas = view.canvas;
    canvas.lamp_lights = lamp_lights(level);
    std::array<float, 12> unknown;
    // NaN marks a quad whose light is not known yet; a 0 would pass for darkness.
    unknown.fill(std::numeric_limits<float>::quiet_NaN());
    canvas.quad_light_cache.assign(level.width * level.height * CELL_QUADS, unknown);
    canvas.light_grids.clear();
    bake(level, canvas);
}
