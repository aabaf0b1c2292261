/*
 * Turns triangles of trim that already lie in the sector into vertices that blend with the
 * surfaces behind them. trim_triangle_push takes the normal of the bent corners, and from it the
 * side, the texture layer and the way to the light; each corner then gets its own shade, tone and
 * texture place. The other functions answer for one of these, mostly from the TrimFaces that the
 * run has filled in.
 */
#include "scene/trims_faces.h"

#include <algorithm>
#include <cmath>

#include "base/trig.h"
#include "scene/scene_walls.h"

namespace {

// One bit each for +x, -x, +z and -z. A diagonal sets two, and a zero step none.
uint32_t open_bits(Cell way) {
    return uint32_t(way.x > 0) | uint32_t(way.x < 0) << 1 | uint32_t(way.z > 0) << 2 |
           uint32_t(way.z < 0) << 3;
}

// Numbered as the sides that faces look to.
uint32_t face_side(Vec3 normal) {
    // Ties go to y first, then to z.
    const Vec3 size{std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)};
    if (size.y >= size.x && size.y >= size.z) return normal.y > 0 ? 2 : 3;
    if (size.x > size.z) return normal.x > 0 ? 0 : 1;
    return normal.z > 0 ? 4 : 5;
}

// Bare steel lies in the middle of its texture.
float texture_v(const WallLayers& layers, const TrimFaces& faces, int layer, bool bare, bool flat,
                Vec3 middle, Vec3 point) {
    constexpr float STEEL = 30;
    if (bare) return STEEL + (flat ? point.z - middle.z : middle.y - point.y);
    if (flat) return point.z;
    // The same rule as for the bands of rock walls, so the texture runs on from wall to trim.
    if (layer_is_rock(layers, layer)) return 2048 - point.y;
    const std::vector<WallBand> bands = scene_split_wall_span(faces.wall[0], faces.wall[1]);
    // Bands come from the top down, so the first that begins below the middle holds it. Going by
    // the middle keeps the three corners in one band; otherwise the texture would jump within the
    // triangle.
    const auto fits = [middle](const WallBand& band) { return band.bottom <= middle.y; };
    const auto found = std::ranges::find_if(bands, fits);
    const WallBand& band = found == bands.end() ? bands.back() : *found;
    return band.v + band.top - point.y;
}

// The surface that a point stands out from, and how far.
std::pair<Cell, float> nearest_surface(const TrimFaces& faces, Vec3 point) {
    const auto& [first, second] = faces.outward;
    const Vec2 from_edge = ground(point) - faces.edge;
    const float a = dot(from_edge, way_of(first)), b = dot(from_edge, way_of(second));
    // At an outer corner the larger distance counts: 2 out one way and -5 the other is 2 out from
    // the first. On a straight run both ways are equal.
    return (faces.inner ? a <= b : a >= b) ? std::pair{first, a} : std::pair{second, b};
}

// Where light comes from.
Cell open_way(const TrimFaces& faces, Vec3 middle, Vec3 normal) {
    const Cell way = nearest_surface(faces, middle).first;
    const float across = std::abs(dot(ground(normal), way_of(way)));
    const float along = std::abs(dot(ground(normal), way_of({way.z, way.x})));
    // A face that looks mostly along the edge is the flank of a notch.
    const bool notch = along > across && along > std::abs(normal.y);
    return notch && middle.y > faces.notches_above ? Cell{} : way;
}

uint32_t as_byte(float value, float one) {
    return truncate_to<uint8_t>(value * one);
}

}  // namespace

// 0.38 at the edge, about 0.77 at 9 units, and towards 1 beyond. Negative distances count as 0.
float edge_shade(float distance) {
    return 1 - 0.62f * exponential(-std::max(distance, 0.0f) / 9);
}

void trim_triangle_push(const WallLayers& layers, const TrimFaces& faces, const TrimTri& triangle,
                        std::vector<WorldVertex>& out) {
    const auto& [a, b, c] = triangle.corners;
    const Vec3 normal = cross(b - a, c - a);
    constexpr float NO_AREA = 0.0001f;
    // Bending can flatten a triangle, and then its normal tells no side.
    if (std::abs(normal.x) < NO_AREA && std::abs(normal.y) < NO_AREA &&
        std::abs(normal.z) < NO_AREA)
        return;
    const Vec3 middle = (a + b + c) * (1.0f / 3);
    const uint32_t side = face_side(normal);
    const bool up = side == 2, flat = side == 2 || side == 3;
    const int layer = triangle.bare ? layers.wall + 3 : up ? faces.up_layer : faces.side_layer;
    const uint32_t open = open_bits(up ? faces.up_open : open_way(faces, middle, normal));
    for (size_t i = 0; i < 3; ++i) {
        const Vec3 p = triangle.corners[i];
        const uint32_t shade = as_byte(faces.shade(p, up, nearest_surface(faces, p).second), 255);
        const uint32_t tone = as_byte(triangle.tones[i] * faces.tone, 128);
        // The layer has the 8 bits from 3 to 10, so it must stay below 256. A tone of 128 is one:
        // a worn edge of 1.6 becomes 204.
        out.push_back({.p = p,
                       .u = side < 2 ? p.z : p.x,
                       .v = texture_v(layers, faces, layer, triangle.bare, flat, middle, p),
                       .bits = side | uint32_t(layer) << 3 | open << 11 | TRIM_BIT | shade << 16 |
                               tone << 24});
    }
}
