#pragma once

#include <array>
#include <span>

#include "plain/plain_raster.h"
#include "rigs/mesh.h"
#include "rigs/rig.h"

// Everything on the software picture that is no face of the sector.

// The light that comes to a point from +x, -x, +y, -y, +z and -z.
using LightCube = std::array<Vec3, 6>;
LightCube canvas_light_cube(const Canvas& canvas, Vec3 point);

// That which a surface there gets.
Vec3 light_cube_at(const LightCube& cube, Vec3 normal);

// How bright a face looks by its direction alone, 0 to 1.
float key_light(Vec3 normal);

// A box from -1 to 1 along each axis. The bits 4, 2 and 1 of a corner's number stand for x, y and
// z.
struct BoxFace {
    Vec3 normal;
    std::array<uint8_t, 4> corners;
};
constexpr std::array<BoxFace, 6> BOX_FACES{
    {{{-1, 0, 0}, {0, 1, 3, 2}},
     {{1, 0, 0}, {4, 6, 7, 5}},
     {{0, -1, 0}, {0, 4, 5, 1}},
     {{0, 1, 0}, {2, 3, 7, 6}},
     {{0, 0, -1}, {0, 2, 6, 4}},
     {{0, 0, 1}, {1, 5, 7, 3}}}
};
constexpr Vec3 box_corner(size_t number) {
    return {number & 4 ? 1.0f : -1.0f, number & 2 ? 1.0f : -1.0f, number & 1 ? 1.0f : -1.0f};
}

// A picture that stands upright on the place and faces the camera.
void canvas_draw_sprite(Canvas& canvas, const FrameCamera& camera, Vec3 foot, float size,
                        const Texture& texture, float light);

// A disc of light of that many units across, added to the picture.
void canvas_draw_glow(Canvas& canvas, const FrameCamera& camera, Vec3 point, float size,
                      Vec3 colour);

// A row of such discs.
void canvas_draw_light_line(Canvas& canvas, const FrameCamera& camera, Vec3 start, Vec3 end,
                            float size, Vec3 colour);

struct ModelPlace {
    Vec3 pos{};
    float yaw = 0;
    float scale = 1;
    float light = 1;
    float darkness = 0;  // of the dead
};
void canvas_draw_model(Canvas& canvas, const FrameCamera& camera, const Model& model,
                       const ModelPlace& place);

void canvas_draw_skinned_rig(Canvas& canvas, const FrameCamera& camera, const Rig& rig,
                             const RigSkin& skin, const ModelPlace& place);

// Its faces, from places before the camera and a light for each corner.
struct RigLook {
    std::span<const ViewVertex> vertices{};
    std::span<const Vec3> lights{};
    float nearer = 1;
    bool is_dead = false;
};
void canvas_draw_rig_faces(Canvas& canvas, const FrameCamera& camera, const Rig& rig,
                           const RigLook& look);
