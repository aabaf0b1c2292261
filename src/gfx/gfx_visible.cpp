/*
 * Finds the cells that the camera can see by sending a fan of rays over the level's grid.
 * camera_half_fan sets the fan's width, ray_mark flags the cells on each ray, and
 * frame_mark_visible_cells turns the flags into a sorted list. near_visible_cell only reads the
 * flags, so marking has to come first in a frame.
 */
#include "gfx/gfx_visible.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

void ray_mark(const Level& level, std::vector<uint8_t>& visibility, Vec2 eye, Vec2 direction) {
    GridWalk walk = grid_walk_new(eye, direction);
    // Indoors the first cell that is not open ends the ray and stays unmarked itself.
    while (level.outdoor ? world_has_cell(level, walk.cell)
                         : world_cell_is_open(level, walk.cell)) {
        visibility[world_index(level, walk.cell)] = 1;
        // Negated so that a distance that is not a number ends the walk too.
        if (!(walk.to_border() < CELL_SIGHT)) return;
        grid_walk_on(walk);
    }
}

}  // namespace

float camera_half_fan(const View& view) {
    const FrameCamera& camera = view.camera;
    const float along = float(view.canvas.height) / 2 / camera.focal;
    const float across = along * view.aspect;
    // A bobbing head looks up and down by a little.
    const float kick = camera.kick / camera.focal;
    // The kick acts as a small extra pitch, added by the approximation for small angles and not by
    // a new sine and cosine.
    const float level = camera.cos_pitch - kick * camera.sin_pitch;
    const float steep = camera.sin_pitch + kick * camera.cos_pitch;
    // How far ahead the steeper edge of the picture still points. Near 0 that edge looks straight
    // up or down and every direction may be in sight. Looking level with along 0.5 and aspect 1.6,
    // ahead is 1 and the half fan atan(0.8) + 0.02, about 0.695.
    const float ahead = level - std::abs(steep) * along;
    return ahead <= 0.05f ? PI : arc_tangent(across / ahead) + 0.02f;
}

void frame_mark_visible_cells(View& view, const Level& level) {
    const FrameCamera& camera = view.camera;
    const Vec2 eye = ground(camera.eye);
    view.visibility.assign(level.width * level.height, 0);
    view.visible_cells.clear();

    // A ray for every 4 units at the end of sight.
    const float half = camera_half_fan(view);
    // A half fan of 0.695 makes 346 steps. The loop includes both ends, so it sends one ray more;
    // at least one step avoids a division by 0.
    const int rays = std::max(truncate_to<int>(CELL_SIGHT * 2 * half / 4), 1);
    for (int ray = 0; ray <= rays; ++ray) {
        const float angle = camera.yaw - half + float(ray) * 2 * half / float(rays);
        ray_mark(level, view.visibility, eye, heading_direction(angle));
    }

    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x) {
            if (!view.visibility[world_index(level, {x, z})]) continue;
            const Vec2 away = (cell_centre({x, z}) - eye) * (1 / CELL_SIZE);
            view.visible_cells.push_back({dot(away, away), x, z});
        }
    std::ranges::sort(view.visible_cells, {}, &VisibleCell::key);
}

bool near_visible_cell(std::span<const uint8_t> visibility, const Level& level, Vec2 at) {
    const Cell centre{truncate_to<int>(at.x / CELL_SIZE), truncate_to<int>(at.z / CELL_SIZE)};
    for (int dz = -1; dz <= 1; ++dz)
        for (int dx = -1; dx <= 1; ++dx) {
            const Cell cell{centre.x + dx, centre.z + dz};
            if (!world_has_cell(level, cell)) continue;
            // A view that has seen nothing of this sector yet brings an empty list.
            const size_t index = world_index(level, cell);
            // The neighbours count because something may stand in a hidden cell and still jut into
            // a seen one.
            if (index < visibility.size() && visibility[index]) return true;
        }
    return false;
}
