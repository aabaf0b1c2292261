/*
 * Works out once for each new sector how the lamps light the level's faces, and keeps the result
 * on the canvas as small grids of samples. textures_rebuild_and_bake renews the textures and the
 * lamps, then bake lights the cells in parallel and joins their grids into one list.
 * light_grid_index leads from a cell and a face slot to the grid; slots without a kept face hold
 * NO_LIGHT_GRID.
 */
#include "plain/baked_light.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/parallel.h"
#include "gfx/gfx.h"
#include "levels/world.h"
#include "plain/cell_faces.h"
#include "textures/surfaces.h"

namespace {

constexpr int COLUMNS = 5;           // samples across a cell, those of its edges included
constexpr float ROW_HEIGHT = 16;     // of walls, at most
constexpr float OFF_SURFACE = 2.5f;  // where sight begins, or the surface itself would end it

int face_rows(const CellFace& face) {
    if (face.kind == FaceKind::floor || face.kind == FaceKind::ceiling) return COLUMNS;
    // A wall 40 high gets ceil(2.5) + 1 = 4 rows, about 13.3 apart, with both edges sampled.
    return int(std::ceil(face.up.y / ROW_HEIGHT)) + 1;
}

// Faces that a lift moves or hides are lit anew in each picture, and so are roofs.
bool is_kept(const Level& level, Cell cell, const CellFace& face) {
    if (!face.slot || is_beside_lift(level, cell)) return false;
    return face.kind == FaceKind::wall || !is_beside_lift(level, face.behind);
}

Vec3 lamp_light(const Level& level, const CanvasLight& lamp, Vec3 point, Vec3 normal) {
    const Vec3 place = lamp.pos;
    const Vec3 eye = point + normal * OFF_SURFACE;
    const Vec3 way = place - eye;
    // The cheap tests come before the line of sight. A lamp level with the eye or behind it gives
    // nothing, which also keeps the distance below from being 0.
    if (dot(way, way) >= lamp.radius * lamp.radius || dot(normal, way) <= 0) return {};
    const float distance = length(place - point);
    if (distance >= lamp.radius || !world_line_of_sight(level, eye, place)) return {};
    const float near = 1 - distance / lamp.radius;
    const float slope = dot(normal, place - point) / distance;
    // The fall-off is squared, and 0.3 of the light does not depend on the angle. A lamp straight
    // ahead at half its radius gives 0.25 * 1 of its colour.
    return lamp.colour * (near * near * (0.7f * slope + 0.3f));
}

LightGrid face_light(const Level& level, const std::vector<CanvasLight>& lamps,
                     const CellFace& face) {
    LightGrid grid{.width = COLUMNS, .height = face_rows(face)};
    for (int row = 0; row < grid.height; ++row) {
        for (int column = 0; column < COLUMNS; ++column) {
            const Vec3 point = face.corner + face.across * (float(column) / (COLUMNS - 1)) +
                               face.up * (float(row) / float(grid.height - 1));
            Vec3 light{};
            for (const CanvasLight& lamp : lamps)
                light += lamp_light(level, lamp, point, face.normal);
            // Held once on the sum of the lamps, not for each; the face's share scales the result.
            light = lamp_light_held(light) * face.share;
            grid.samples.push_back({light.x, light.y, light.z, 0});
        }
    }
    return grid;
}

std::vector<CanvasLight> lamp_lights(const Level& level) {
    std::vector<CanvasLight> lights;
    for (const Lamp& lamp : level.lamps) {
        const float strength = 0.78f * (lamp.flickers ? 0.45f : 1);
        lights.push_back({.pos = lamp.pos, .colour = lamp.colour * strength, .radius = lamp.range});
    }
    return lights;
}

void bake(const Level& level, Canvas& canvas) {
    const size_t cells = level.width * level.height;
    // One list per cell, so that the parallel calls never write to the same one.
    std::vector<std::vector<std::pair<size_t, LightGrid>>> lit(cells);
    parallel_for(cells, [&](size_t i) {
        const Cell cell{int(i % level.width), int(i / level.width)};
        for (const CellFace& face : cell_faces(level, cell))
            if (is_kept(level, cell, face))
                lit[i].emplace_back(*face.slot, face_light(level, canvas.lamp_lights, face));
    });
    canvas.light_grid_index.assign(cells * CELL_LIGHT_SLOTS, NO_LIGHT_GRID);
    for (size_t i = 0; i < cells; ++i) {
        for (auto& [slot, grid] : lit[i]) {
            // The size before the push is the new grid's place. Joining in cell order keeps the
            // list the same however the threads ran.
            canvas.light_grid_index[i * CELL_LIGHT_SLOTS + slot] =
                uint32_t(canvas.light_grids.size());
            canvas.light_grids.push_back(std::move(grid));
        }
    }
}

}  // namespace

void textures_rebuild_and_bake(View& view, const Game& game) {
    if (!sector_is_new(view.baked_sector, game)) return;
    const Level& level = game.level;
    view.textures = textures_build_drawn(level.look.value_or(level.index));
    surfaces_add_mips(view.textures);
    Canvas& canvas = view.canvas;
    canvas.lamp_lights = lamp_lights(level);
    // bake only appends to the grids and reads lamp_lights, so both must be ready before it.
    canvas.light_grids.clear();
    bake(level, canvas);
}
