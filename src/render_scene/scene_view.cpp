/*
 * Turns a camera's angles into three axes and builds from them the matrix from world to clip space
 * and its inverse. Both are written out term by term instead of being inverted numerically, so a
 * change to one needs the matching change to the other.
 */
#include "render_scene/scene_view.h"

#include <cmath>

namespace {

constexpr float NEAR_PLANE = 0.6f;

struct Projection {
    Mat4 matrix{};
    Mat4 inverse{};
};

// Reversed and without an end: 1 at the near plane, 0 infinitely far.
Projection projection_of(float across, float up) {
    // The inner braces are columns. A point d ahead has z = -d and gets the depth 0.6 / d: 1 at
    // 0.6, 0.1 at 6.
    return {.matrix = {{{{across, 0, 0, 0}, {0, up, 0, 0}, {0, 0, 0, -1}, {0, 0, NEAR_PLANE, 0}}}},
            .inverse = {{{{1 / across, 0, 0, 0},
                          {0, 1 / up, 0, 0},
                          {0, 0, 0, 1 / NEAR_PLANE},
                          {0, 0, -1, 0}}}}};
}

Vec4 direction4(Vec3 v) {
    return {v.x, v.y, v.z, 0};
}

}  // namespace

SceneView scene_view_of(const View& from) {
    const FrameCamera& camera = from.camera;
    // Dividing by the focal length turns the kick from a distance in the picture into a small
    // angle.
    const float pitch = camera.pitch + camera.kick / camera.focal;
    const float cy = std::cos(camera.yaw), sy = std::sin(camera.yaw);
    const float cp = std::cos(pitch), sp = std::sin(pitch);
    SceneView view{
        .eye = camera.eye,
        .right = {-sy,      0,  cy      },
        .up = {-cy * sp, cp, -sy * sp},
        .forward = {cy * cp,  sp, sy * cp },
        .own_eyes = !from.camera_override,
        .tick_blend = from.tick_blend,
        .visibility = from.visibility,
        .aim_rays = from.aim_rays,
    };
    const Vec3 r = view.right, u = view.up, f = view.forward, e = view.eye;
    const Mat4 look{{{{r.x, u.x, -f.x, 0},
                      {r.y, u.y, -f.y, 0},
                      {r.z, u.z, -f.z, 0},
                      {-dot(r, e), -dot(u, e), dot(f, e), 1}}}};
    const Mat4 back{{{direction4(r), direction4(u), direction4(-f), {e.x, e.y, e.z, 1}}}};
    // The focal length in half heights of the canvas: 540 on a height of 1080 gives 1, a vertical
    // view of 90 degrees.
    const float zoom = camera.focal / (float(from.canvas.height) / 2);
    const Projection projection = projection_of(zoom / from.aspect, zoom);
    view.view_proj = projection.matrix * look;
    // The inverse of a product takes its factors in reverse order.
    view.inv_view_proj = back * projection.inverse;
    return view;
}
