/*
 * Bakes the light that arrives in each cell from six directions, as light bounced once off the
 * surfaces around it or as sky. Rays go out from a point in each open cell; where one hits, the
 * strongest lamps of the cell in front of the surface are added up and tinted with the surface's
 * colour. Solid cells have no rays of their own and average their open neighbours, so they come in
 * a second pass. The lists of lamps per cell must have been built before.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/trig.h"
#include "levels/world.h"
#include "scene/scene.h"
#include "scene/scene_lights.h"

namespace {

constexpr size_t RAYS = 40;
constexpr float FAR = 900;        // a ray that long meets nothing
constexpr float SURFACES = 2.6f;  // surfaces throw back more than their colour: light bounces on
constexpr size_t LAMPS = 4;       // the strongest of a cell

using Planes = std::array<Vec3, 6>;  // light at surfaces that look to +x -x +y -y +z -z

// What the rays need, passed along as one. It holds references and a span, so it must not outlive
// the arguments of the bake.
struct Bake {
    const Level& level;
    const CellLights& lights;
    Vec3 sky;
    std::span<const Vec3> layer_means;
    const WallLayers& layers;
};

// Evenly spread over the sphere.
Vec3 ray_direction(size_t ray) {
    // Equal steps in height cover equal areas of a sphere: `y` goes from 0.975 for ray 0 to -0.975
    // for ray 39. Turning by the golden angle each time keeps neighbouring rays apart.
    const float y = 1 - float(2 * ray + 1) / RAYS;
    const float across = std::sqrt(1 - y * y);
    const Vec2 way = heading_direction(2.399963f * float(ray));
    return {across * way.x, y, across * way.z};
}

// The cell over a point, or the nearest one.
size_t nearest_cell(const Level& level, Vec3 point) {
    const Cell cell = world_cell_at(ground(point));
    // Points can lie beyond the grid, and the index is used on tables unchecked, so it is clamped
    // to the border cells.
    return world_index(
        level, {clamp(cell.x, 0, int(level.width) - 1), clamp(cell.z, 0, int(level.height) - 1)});
}

Vec3 surface_colour(const Bake& bake, size_t cell, Vec3 normal) {
    const int base = normal.y > 0.5f    ? bake.layers.floor
                     : normal.y < -0.5f ? bake.layers.ceiling
                                        : bake.layers.wall;
    // The style is that of the cell in front of the surface, since the point was moved off it
    // before the cell was looked up.
    return bake.layer_means[size_t(base + bake.level.style[cell] % 9)] * SURFACES;
}

// `way` leads from the lamp to what it shines on.
float lamp_cone(const Lamp& lamp, Vec3 way) {
    if (lamp.beam == LampBeam::all_round) return 1;
    // A turning beam can't be baked for one direction, so its average over a turn stands in.
    if (lamp.mode == LampMode::beacon) return BEACON_SHARE;
    // With a cone of 0.8 the edge is 0.09 wide: light grows from a cosine of 0.8 up to 0.89. The
    // 0.02 added at the end leaves a faint glow outside of the cone.
    const float edge = (1 - lamp.cone) * 0.45f;
    const float inside = dot(lamp.aim, way) - lamp.cone;
    return smooth(clamp(inside / edge, 0, 1)) + 0.02f;
}

Vec3 lamp_light_at(const Level& level, const Lamp& lamp, Vec3 point, Vec3 normal) {
    const Vec3 source = lamp_source(level, lamp);
    const Vec3 way = source - point;
    // At least 1, since it divides below and the point may lie at the source itself.
    const float distance = std::max(length(way), 1.0f);
    const float slope = dot(normal, way) / distance;
    // Surfaces turned away are sorted out first, which spares them the walk through the grid.
    if (slope <= 0 || !world_line_of_sight(level, point, source)) return {};
    return lamp_colour(lamp) * (slope * lamp_falloff(distance, LAMP_REACH * lamp.range) *
                                LAMP_STRENGTH * lamp_cone(lamp, -way * (1 / distance)));
}

Vec3 bounced_light(const Bake& bake, Vec3 point, Vec3 normal) {
    const size_t cell = nearest_cell(bake.level, point);
    const std::vector<uint32_t>& lists = bake.lights.lists;
    const size_t first = lists[2 * cell];
    // The lists are sorted by strength, so the first four are the strongest. A cell without lamps
    // gives black.
    const size_t count = std::min<size_t>(lists[2 * cell + 1], LAMPS);
    Vec3 sum;
    for (size_t i = first; i < first + count; ++i)
        sum += lamp_light_at(bake.level, bake.level.lamps[lists[i]], point, normal);
    return tinted(sum, surface_colour(bake, cell, normal));
}

Vec3 ray_light(const Bake& bake, Vec3 from, Vec3 way) {
    const RayHit hit = world_ray_march(bake.level, from, way, FAR);
    const Vec3 end = from + way * hit.distance;
    // A ray that met nothing brings sky only if it rises and ends in open air, otherwise black.
    const bool far = hit.distance >= FAR - 1;
    if (far && way.y > 0 && world_is_open_air(bake.level, end)) return bake.sky;
    // Moved 3 off the surface, so that the point falls into the cell in front and its line to the
    // lamp doesn't start inside the wall.
    return far ? Vec3{} : bounced_light(bake, end + hit.normal * 3, hit.normal);
}

Planes cell_planes(const Bake& bake, Cell cell) {
    const float floor = lit_floor(bake.level, cell);
    const float middle = (floor + world_ceiling_at(bake.level, cell)) / 2;
    // Half way up, but no more than 44 above the floor, so that high rooms are sampled near the
    // ground.
    const Vec3 from = at_height(cell_centre(cell), std::min(middle, floor + 44));
    Planes sums;
    std::array<float, 6> weights{};
    for (size_t ray = 0; ray < RAYS; ++ray) {
        const Vec3 way = ray_direction(ray);
        const Vec3 light = ray_light(bake, from, way);
        const float parts[] = {way.x, way.y, way.z};
        for (size_t axis = 0; axis < 3; ++axis) {
            // Each ray counts towards one plane per axis, by how much it points that way: (0.6,
            // -0.8, 0) adds 0.6 to plane 0 (+x) and 0.8 to plane 3 (-y).
            const size_t plane = 2 * axis + (parts[axis] < 0);
            sums[plane] += light * std::abs(parts[axis]);
            weights[plane] += std::abs(parts[axis]);
        }
    }
    // Dividing by the weights makes each sum an average, whatever number of rays fell to the
    // plane.
    for (size_t plane = 0; plane < 6; ++plane) sums[plane] *= 1 / std::max(weights[plane], 0.001f);
    return sums;
}

// Walls take the light of the cells around them, since the card blends between neighbours.
Planes solid_planes(const Level& level, const std::vector<Planes>& cells, Cell cell) {
    constexpr Cell AROUND[] = {
        {1,  0 },
        {-1, 0 },
        {0,  1 },
        {0,  -1},
        {1,  1 },
        {-1, 1 },
        {1,  -1},
        {-1, -1}
    };
    Planes sums;
    float count = 0;
    for (const Cell step : AROUND) {
        if (!world_cell_is_open(level, cell + step)) continue;
        const Planes& beside = cells[world_index(level, cell + step)];
        for (size_t plane = 0; plane < 6; ++plane) sums[plane] += beside[plane];
        ++count;
    }
    // Deep inside rock no neighbour is open; the count is then taken as 1 and the planes stay
    // black.
    for (Vec3& sum : sums) sum *= 1 / std::max(count, 1.0f);
    return sums;
}

}  // namespace

std::vector<Vec4> scene_bake_probes(const Level& level, const CellLights& lights, Vec3 sky,
                                    std::span<const Vec3> layer_means, const WallLayers& layers) {
    const Bake bake{level, lights, sky, layer_means, layers};
    const size_t count = level.width * level.height;
    const auto cell_of = [&](size_t i) { return Cell{int(i % level.width), int(i / level.width)}; };
    std::vector<Planes> cells(count);
    parallel_for(count, [&](size_t i) {
        // Each task writes its own cell only. Solid cells are left for the loop below, which reads
        // their neighbours and so needs all of these done.
        if (world_cell_is_open(level, cell_of(i))) cells[i] = cell_planes(bake, cell_of(i));
    });
    std::vector<Vec4> out(6 * count);
    for (size_t i = 0; i < count; ++i) {
        const bool open = world_cell_is_open(level, cell_of(i));
        const Planes planes = open ? cells[i] : solid_planes(level, cells, cell_of(i));
        for (size_t plane = 0; plane < 6; ++plane) {
            const auto [r, g, b] = planes[plane];
            // Plane after plane, each a whole grid: with 100 cells, plane 2 of cell 7 is at 207.
            out[plane * count + i] = {r, g, b, 1};
        }
    }
    return out;
}
