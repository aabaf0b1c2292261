/*
 * Makes canvases and the view in their first state, and tells along which line a marine aims.
 */
#include "gfx/view.h"

#include <algorithm>

#include "base/trig.h"
#include "game/settings.h"
#include "gfx/gfx_camera.h"

Canvas canvas_new(size_t width, size_t height) {
    Canvas canvas;
    canvas.width = width;
    canvas.height = height;
    canvas.pixels.assign(width * height, 0);
    canvas.depth.assign(width * height, 0);
    canvas.shadow.assign(width * height, 0);
    return canvas;
}

// A multiple of 320 x 200.
View view_new() {
    View view;
    view.canvas = canvas_new(320 * PICTURE_SCALE, 200 * PICTURE_SCALE);
    // The focal length is worked out from the view, so its canvas must be there already.
    view.camera.focal = camera_focal(view);
    view.camera.centre_x = float(view.canvas.width) / 2;
    view.camera.centre_y = float(view.canvas.height) / 2;
    return view;
}

MarineAimRay marine_aim(std::span<const MarineAimRay> drawn, const Player& marine) {
    const auto ray = std::ranges::find(drawn, marine.id, &MarineAimRay::id);
    if (ray != drawn.end()) return *ray;
    const Vec3 way = view_direction(marine.yaw, marine.pitch);
    const Vec2 ahead = heading_direction(marine.yaw);
    // The sideways vector is the heading turned by a quarter: facing (1, 0) it is (0, 0, 6). The
    // origin then moves 26 units along the aim, pitch included, so it rises and sinks with the
    // barrel.
    const Vec3 hand = raised(marine.pos, -10) + Vec3{-ahead.z, 0, ahead.x} * 6;
    return {.origin = hand + way * 26, .id = marine.id, .direction = way};
}
