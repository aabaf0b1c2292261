#include "gfx/view.h"

#include "base/trig.h"
#include "game/settings.h"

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
    const auto width = float(320 * PICTURE_SCALE), height = float(200 * PICTURE_SCALE);
    const float half_view = float(SCREEN_SETTINGS.fov) * 0.5f * 0.017453292f;
    View view;
    view.canvas = canvas_new(320 * PICTURE_SCALE, 200 * PICTURE_SCALE);
    view.camera.focal = width * 0.66f * 0.753554f / (sine(half_view) / cosine(half_view));
    view.camera.centre_x = width / 2;
    view.camera.centre_y = height / 2;
    return view;
}
