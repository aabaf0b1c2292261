#pragma once

#include <array>
#include <span>

#include "gfx/gfx_raster.h"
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

// A picture that stands upright on the place and faces the camera.
void canvas_draw_sprite(Canvas& canvas, const FrameCamera& camera, Vec3 foot, float size,
                        const Texture& texture, float light);

// A disc of light of that many units across, added to the picture.
void canvas_draw_glow(Canvas& canvas, const FrameCamera& camera, Vec3 point, float size,
                      Vec3 colour);

struct ModelPlace {
    Vec3 pos{};
    float yaw = 0;
    float scale = 1;
    float light = 1;
};
void canvas_draw_model(Canvas& canvas, const FrameCamera& camera, const Model& model,
                       const ModelPlace& place);

void canvas_draw_skinned_rig(Canvas& canvas, const FrameCamera& camera, const Rig& rig,
                             const RigSkin& skin, const ModelPlace& place);

// Its faces, from places before the camera and a light for each corner.
void canvas_draw_rig_faces(Canvas& canvas, const FrameCamera& camera, const Rig& rig,
                           std::span<const ViewVertex> vertices, std::span<const Vec3> lights,
                           float nearer);
