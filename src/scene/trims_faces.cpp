#include "scene/trims_faces.h"

#include <algorithm>
#include <cmath>

#include "base/trig.h"
#include "scene/scene_walls.h"

namespace {

uint32_t open_bits(Cell way) {
    return uint32_t(way.x > 0) | uint32_t(way.x < 0) << 1 | uint32_t(way.z > 0) << 2 |
           uint32_t(way.z < 0) << 3;
}

// Numbered as the sides that faces look to.
uint32_t face_side(Vec3 normal) {
    const Vec3 size{std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)};
    if (size.y >= size.x && size.y >= size.z) return normal.y > 0 ? 2 : 3;
    if (size.x > size.z) return normal.x > 0 ? 0 : 1;
    return normal.z > 0 ? 4 : 5;
}

float wall_v(const WallLayers& layers, int layer, const std::array<float, 2>& wall, float middle,
             float y) {
    if (layer_is_rock(layers, layer)) return 2048 - y;
    const std::vector<WallBand> bands = scene_split_wall_span(wall[0], wall[1]);
    const auto fits = [middle](const WallBand& band) { return band.bottom <= middle; };
    const auto found = std::ranges::find_if(bands, fits);
    const WallBand& band = found == bands.end() ? bands.back() : *found;
    return band.v + band.top - y;
}

}  // namespace

float edge_shade(float distance) {
    return 1 - 0.62f * exponential(-std::max(distance, 0.0f) / 9);
}

void trim_triangle_push(const WallLayers& layers, const TrimFaces& faces, const TrimTri& triangle,
                        std::vector<WorldVertex>& out) {
    const auto& [a, b, c] = triangle.corners;
    const Vec3 normal = cross(b - a, c - a);
    constexpr float NO_AREA = 0.0001f;
    if (std::abs(normal.x) < NO_AREA && std::abs(normal.y) < NO_AREA &&
        std::abs(normal.z) < NO_AREA)
        return;
    const Vec3 middle = (a + b + c) * (1.0f / 3);
    const uint32_t side = face_side(normal);
    const bool up = side == 2;
    const int layer = triangle.bare ? layers.wall + 3 : up ? faces.up_layer : faces.side_layer;
    const std::array<float, 2> wall =
        triangle.bare ? std::array{middle.y - 10, middle.y + 30} : faces.wall;

    const auto out_of = [&](Vec3 point, Cell way) {
        return dot(ground(point) - faces.edge, way_of(way));
    };
    const auto& [first, second] = faces.outward;
    Cell open = faces.up_open;
    if (!up) {
        open = out_of(middle, first) >= out_of(middle, second) ? first : second;
        const float across = std::abs(dot(ground(normal), way_of(open)));
        const float along = std::abs(dot(ground(normal), Vec2{float(open.z), float(open.x)}));
        const bool notch = along > across && along > std::abs(normal.y);
        if (notch && middle.y > faces.notches_above) open = {};
    }
    for (size_t i = 0; i < 3; ++i) {
        const Vec3 p = triangle.corners[i];
        const float far_out = std::max(out_of(p, first), out_of(p, second));
        const auto shade = truncate_to<uint8_t>(faces.shade(p, up, far_out) * 255);
        const auto tone = truncate_to<uint8_t>(triangle.tones[i] * 128);
        const bool flat = side == 2 || side == 3;
        out.push_back({.p = p,
                       .u = side < 2 ? p.z : p.x,
                       .v = flat ? p.z : wall_v(layers, layer, wall, middle.y, p.y),
                       .bits = side | uint32_t(layer) << 3 | open_bits(open) << 11 | TRIM_BIT |
                               uint32_t(shade) << 16 | uint32_t(tone) << 24});
    }
}
