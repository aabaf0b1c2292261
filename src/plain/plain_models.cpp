/*
 * Draws sprites, glows, models and rigs into the canvas. Solid things follow one path: a ball
 * around them is tested against the picture, light is gathered from the canvas, corners are
 * brought before the camera, and the faces go to the rasteriser, which tests and writes depth.
 * Glows skip that path and add straight to the pixels, reading depth without writing it. Models
 * and rigs share the canvas's scratch lists, whose contents last until the next such draw.
 */
#include "plain/plain_models.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "gfx/dead_looks.h"
#include "gfx/gfx.h"

namespace {

// By row and column; a glow's steps fade into each other by them.
constexpr float BAYER_4X4[4][4] = {
    {0,       0.5f,    0.125f,  0.625f },
    {0.75f,   0.25f,   0.875f,  0.375f },
    {0.1875f, 0.6875f, 0.0625f, 0.5625f},
    {0.9375f, 0.4375f, 0.8125f, 0.3125f}
};

// The model's +x turns toward +z.
struct Turn {
    float cos;
    float sin;

    explicit Turn(float yaw) : cos(cosine(yaw)), sin(sine(yaw)) {}
    Vec3 operator()(Vec3 v) const { return {v.x * cos - v.z * sin, v.y, v.x * sin + v.z * cos}; }
    // The inverse of the turn above: it brings a place in the world into the model's own
    // directions.
    Vec3 back(Vec3 v) const { return {v.x * cos + v.z * sin, v.y, v.z * cos - v.x * sin}; }
};

// What the dead show of the light that they get.
constexpr Vec3 DEAD_SHADE{0.36f, 0.42f, 0.56f};

// Where most of the light comes from, as far as it can be said.
Vec3 sprite_normal(const Canvas& canvas, const FrameCamera& camera, Vec3 foot) {
    // With no lights about, the sprite is lit as if it faced the viewer.
    if (canvas.lights.empty()) return {-camera.forward.x, 0, -camera.forward.z};
    // Distance plays no part: a big bright light far away wins over a small one close by.
    const auto strength = [](const CanvasLight& light) {
        return (light.colour.x + light.colour.y + light.colour.z) * light.radius;
    };
    const CanvasLight& strongest = *std::ranges::max_element(canvas.lights, {}, strength);
    const Vec2 way = ground(strongest.pos - foot);
    // The lower bound keeps a light straight overhead from dividing by zero; `toward` is then
    // about zero and the normal points up.
    const Vec2 toward = way * (1 / std::max(length(way), 0.001f));
    return unit_vector(at_height(toward, 0.35f));
}

}  // namespace

// The order of the sides is what light_cube_at counts on: plus before minus, x, y, z.
// lamp_light_held is applied to the sum of the lamps, while the ambient and the other lights are
// added as they are.
LightCube canvas_light_cube(const Canvas& canvas, Vec3 point) {
    constexpr std::array<Vec3, 6> SIDES{
        {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}
    };
    LightCube cube;
    for (size_t i = 0; i < cube.size(); ++i)
        cube[i] = canvas.ambient + lights_sum_at(canvas.lights, point, SIDES[i], 1) +
                  lamp_light_held(lights_sum_at(canvas.lamp_lights, point, SIDES[i], 1));
    return cube;
}

// For a unit normal the squares add up to 1, so this is a weighted mean of three sides: (0.6, 0.8,
// 0) takes 0.36 of the +x light and 0.64 of the +y light. A normal of another length would
// brighten or darken the result.
Vec3 light_cube_at(const LightCube& cube, Vec3 normal) {
    return cube[normal.x < 0 ? 1 : 0] * (normal.x * normal.x) +
           cube[normal.y < 0 ? 3 : 2] * (normal.y * normal.y) +
           cube[normal.z < 0 ? 5 : 4] * (normal.z * normal.z);
}

// The direction is fixed in the world and has a length of about 1, so a unit normal gives at most
// about 1. Normals must be turned by the yaw first, or the bright side would turn with the model.
float key_light(Vec3 normal) {
    return std::max(0.42f * normal.x + 0.78f * normal.y - 0.46f * normal.z, 0.0f);
}

void canvas_draw_sprite(Canvas& canvas, const FrameCamera& camera, Vec3 foot, float size,
                        const Texture& texture, float light) {
    // Half the diagonal of the square, the smallest ball around its middle that holds all four
    // corners.
    if (!ball_in_picture(canvas, camera, raised(foot, size / 2), size * 0.70710677f)) return;
    const Vec2 half = camera.right * (size / 2);
    const Vec3 left = foot - at_height(half, 0);
    const Vec3 right = foot + at_height(half, 0);
    // Also used as the height, so the texture is taken to be square.
    const float width = float(texture.width);
    std::array<ViewVertex, 4> corners{
        {{.u = 0, .v = 0, .c = raised(left, size)},
         {.u = width, .v = 0, .c = raised(right, size)},
         {.u = width, .v = width, .c = right},
         {.u = 0, .v = width, .c = left}}
    };
    // `c` keeps the place in the world: canvas_draw_quad lights the corner there and then puts the
    // light in its stead.
    for (ViewVertex& corner : corners) vertex_to_view(camera, corner.c, corner);
    // The quad takes its normal from the canvas, so the sprite lends its own and puts the former
    // one back afterwards.
    const Vec3 normal = std::exchange(canvas.normal, sprite_normal(canvas, camera, foot));
    canvas_draw_quad(canvas, camera, corners, {.texture = texture, .light = light});
    canvas.normal = normal;
}

void canvas_draw_glow(Canvas& canvas, const FrameCamera& camera, Vec3 point, float size,
                      Vec3 colour) {
    ViewVertex centre;
    vertex_to_view(camera, point, centre);
    // Too near, the division by the depth would blow the disc up; this also drops what is behind
    // the eye.
    if (centre.vz < 2 * NEAR_PLANE) return;
    const auto [x, y] = view_project(camera, centre);
    // At most 90 pixels of radius on a picture 320 wide, so 180 on one of 640. The lower bound of
    // one pixel keeps far glows in sight.
    const float largest = float(canvas.width) / 320 * 90;
    const float radius = clamp(camera.focal * size * 0.5f / centre.vz, 1, largest);
    // Seen a little nearer than it is, so that it does not sink into what it lights.
    const float nearest = centre.vz > 10 ? 1 / (centre.vz - 10) : INFINITY;

    const int reach = int(std::ceil(radius));
    // Cut to the canvas here, so the loops can index pixels and depth without further checks.
    const int x0 = std::max(truncate_to<int>(x) - reach, 0);
    const int x1 = std::min(truncate_to<int>(x) + reach, int(canvas.width) - 1);
    const int y0 = std::max(truncate_to<int>(y) - reach, 0);
    const int y1 = std::min(truncate_to<int>(y) + reach, int(canvas.height) - 1);
    const Float4 added = Float4{colour.z, colour.y, colour.x, 0} * 255.0f;
    for (int row = y0; row <= y1; ++row)
        for (int column = x0; column <= x1; ++column) {
            const float ex = (float(column) + 0.5f - x) / radius;
            const float ey = (float(row) + 0.5f - y) / radius;
            const float squared = ex * ex + ey * ey;
            const size_t at = size_t(row) * canvas.width + size_t(column);
            // Both are 1 / distance, so the greater one is nearer. Within ten units `nearest` is
            // infinite and nothing hides the glow.
            if (squared >= 1 || canvas.depth[at] > nearest) continue;
            const float inward = 1 - std::sqrt(squared);
            // Halfway out, 0.5 * 0.5 * 5 is 1.25: the four pixels in sixteen with a threshold of
            // 0.75 or more get step 2, the others step 1, which is 1.25 on average.
            const int step = int(inward * inward * 5 + BAYER_4X4[row & 3][column & 3]);
            if (step > 0)
                canvas.pixels[at] = colour_add(canvas.pixels[at], added * (0.2f * float(step)));
        }
}

void canvas_draw_light_line(Canvas& canvas, const FrameCamera& camera, Vec3 start, Vec3 end,
                            float size, Vec3 colour) {
    const Vec3 way = end - start;
    // A disc about every 7 units, and one at both ends: 70 units make 10 steps and 11 discs.
    // Beyond 1120 units the limit of 160 holds and the gaps grow.
    const int steps = int(clamp(length(way) / 7, 1, 160));
    for (int i = 0; i <= steps; ++i)
        canvas_draw_glow(canvas, camera, start + way * (float(i) / float(steps)), size, colour);
}

void canvas_draw_model(Canvas& canvas, const FrameCamera& camera, const Model& model,
                       const ModelPlace& place) {
    if (!ball_in_picture(canvas, camera, place.pos, model.radius * place.scale)) return;
    // One cube, taken at half the height, serves the whole model; faces then differ by their
    // direction alone.
    const LightCube cube =
        canvas_light_cube(canvas, raised(place.pos, model.height * place.scale * 0.5f));
    const Turn turn(place.yaw);
    std::vector<ViewVertex>& vertices = canvas.scratch_vertices;
    vertices.resize(model.vertices.size());
    for (size_t i = 0; i < vertices.size(); ++i)
        vertex_to_view(camera, place.pos + turn(model.vertices[i]) * place.scale, vertices[i]);

    // The eye is brought to the model instead of the model to the eye, so the test below can use
    // the stored corners and normals as they are. The scale must not be 0.
    const Vec3 eye = turn.back(camera.eye - place.pos) * (1 / place.scale);
    for (const ModelFace& face : model.faces) {
        // Any corner would do, as all three lie in the plane of the face. A negative result means
        // that the eye is behind it.
        if (dot(eye - model.vertices[face.vertex[0]], face.normal) < 0) continue;
        const Vec3 normal = turn(face.normal);
        // A face turned away from the key direction keeps half of its light.
        const float key = (0.5f + 0.5f * key_light(normal)) * place.light;
        std::array<ViewVertex, 3> corners;
        for (size_t i = 0; i < 3; ++i) {
            corners[i] = vertices[face.vertex[i]];
            corners[i].c = light_cube_at(cube, normal) * key;
        }
        canvas_draw_flat_triangle(canvas, camera, corners, face.colour);
    }
}

// Corners and normals have lists of their own, and a face points into each. Every entry is worked
// out once here, however many faces share it. The scale in `place` plays no part for rigs.
void canvas_draw_skinned_rig(Canvas& canvas, const FrameCamera& camera, const Rig& rig,
                             const RigSkin& skin, const ModelPlace& place) {
    if (!ball_in_picture(canvas, camera, place.pos, rig.radius * 1.6f)) return;
    const LightCube cube = canvas_light_cube(canvas, raised(place.pos, rig.height * 0.5f));
    const Turn turn(place.yaw);
    std::vector<ViewVertex>& vertices = canvas.scratch_vertices;
    vertices.resize(skin.positions.size());
    for (size_t i = 0; i < vertices.size(); ++i)
        vertex_to_view(camera, place.pos + turn(skin.positions[i]), vertices[i]);
    std::vector<Vec3>& lights = canvas.scratch_colours;
    lights.resize(skin.normals.size());
    // Without darkness this is plain white times the light; at a darkness of 1 it is DEAD_SHADE,
    // which takes more from red than from blue.
    const Vec3 shade = mix(Vec3{1, 1, 1}, DEAD_SHADE, place.darkness) * place.light;
    for (size_t i = 0; i < lights.size(); ++i) {
        const Vec3 light = light_cube_at(cube, turn(skin.normals[i]));
        lights[i] = {light.x * shade.x, light.y * shade.y, light.z * shade.z};
    }
    canvas_draw_rig_faces(canvas, camera, rig,
                          {vertices, lights, 1, lights_are_out(place.darkness)});
}

void canvas_draw_rig_faces(Canvas& canvas, const FrameCamera& camera, const Rig& rig,
                           const RigLook& look) {
    const auto place = [](const ViewVertex& vertex) {
        return Vec3{vertex.vx, vertex.vy, vertex.vz};
    };
    for (const RigFace& face : rig.faces) {
        std::array<ViewVertex, 3> corners;
        for (size_t i = 0; i < 3; ++i) {
            corners[i] = look.vertices[face.vertex[i]];
            corners[i].u = face.uv[i].u;
            corners[i].v = face.uv[i].v;
            corners[i].c = look.lights[face.corner[i]];
        }
        // The eye is at the origin here, so the sign of this product tells which side of the face
        // it sees. It needs no projection and therefore holds for corners behind the eye too.
        // Faces seen edge-on drop out as well.
        if (dot(place(corners[0]), cross(place(corners[1]), place(corners[2]))) <= 0) continue;
        // A filled face becomes a skin of a single texel, on which any u and v land. The span
        // points into the rig's face, so nothing is copied.
        const Skin skin = face.fill ? Skin{std::span(&*face.fill, 1), 1, look.is_dead}
                                    : Skin{rig.texels, int(rig.tex_size), look.is_dead};
        canvas_draw_skin_triangle(canvas, camera, corners, skin, look.nearer);
    }
}
