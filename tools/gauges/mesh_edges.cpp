/*
 * Finds the open borders of a mesh given as loose triangles. Points are first merged on a fine
 * grid and sorted into large boxes. Every side of a triangle is then cut at the points that lie on
 * it, so that a long side falls into the same pieces as the short ones it meets. The pieces are
 * counted by their ends, and those with an odd count are open.
 */
#include "mesh_edges.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <utility>

#include "base/numbers.h"

namespace {

constexpr float STEP = 1.0f / 64;  // points nearer than that are one
constexpr float BOX = 32;          // points are looked up by boxes of this size

using Key = std::array<int32_t, 3>;

// Rounds to the nearest multiple of the size, below zero too: for boxes of 32, 15 gives 0, 17
// gives 1 and -17 gives -1.
Key key_of(Vec3 point, float size) {
    return {floor_to<int32_t>(point.x / size + 0.5f), floor_to<int32_t>(point.y / size + 0.5f),
            floor_to<int32_t>(point.z / size + 0.5f)};
}

// The mesh's points by boxes, each once.
struct PointMap {
    std::map<Key, std::vector<Vec3>> boxes{};
};

PointMap points_of(std::span<const WorldVertex> vertices) {
    std::map<Key, Vec3> points;
    // `emplace` keeps the first point of each key and drops later ones.
    for (const WorldVertex& vertex : vertices) points.emplace(key_of(vertex.p, STEP), vertex.p);
    PointMap map;
    for (const auto& [key, point] : points) map.boxes[key_of(point, BOX)].push_back(point);
    return map;
}

// The shares of the way from a to b at which points lie on it, both ends included.
std::vector<float> stops_between(const PointMap& map, Vec3 a, Vec3 b) {
    std::vector<float> stops{0, 1};
    const Vec3 way = b - a;
    const Key low = key_of({std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)}, BOX);
    const Key high = key_of({std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}, BOX);
    for (int x = low[0]; x <= high[0]; ++x)
        for (int y = low[1]; y <= high[1]; ++y)
            for (int z = low[2]; z <= high[2]; ++z) {
                const auto box = map.boxes.find({x, y, z});
                if (box == map.boxes.end()) continue;
                for (const Vec3 point : box->second) {
                    // The share at which the point's foot falls on the way. The way must have a
                    // length, or this divides by zero; `has_area` has sorted out such triangles
                    // before.
                    const float t = dot(point - a, way) / dot(way, way);
                    // Points at the ends are left out, since 0 and 1 are in the list already and
                    // would give pieces without length.
                    const bool between = t * length(way) > STEP && (1 - t) * length(way) > STEP;
                    if (between && length(a + way * t - point) < STEP) stops.push_back(t);
                }
            }
    std::ranges::sort(stops);
    return stops;
}

bool has_area(Vec3 a, Vec3 b, Vec3 c) {
    return length(cross(b - a, c - a)) > STEP;
}

}  // namespace

std::vector<OpenEdge> mesh_open_edges(std::span<const WorldVertex> vertices) {
    const PointMap points = points_of(vertices);
    std::map<std::pair<Key, Key>, std::pair<int, OpenEdge>> edges;
    for (size_t i = 0; i + 2 < vertices.size(); i += 3) {
        const Vec3 corners[] = {vertices[i].p, vertices[i + 1].p, vertices[i + 2].p};
        if (!has_area(corners[0], corners[1], corners[2])) continue;
        for (size_t side = 0; side < 3; ++side) {
            const Vec3 a = corners[side], b = corners[(side + 1) % 3];
            const std::vector<float> stops = stops_between(points, a, b);
            // With points at 16 and 32 on a side of 64, the stops are 0, 0.25, 0.5 and 1, which
            // makes three pieces.
            for (size_t stop = 0; stop + 1 < stops.size(); ++stop) {
                const OpenEdge edge{mix(a, b, stops[stop]), mix(a, b, stops[stop + 1])};
                // The ends are put in order, because neighbouring triangles may run along the same
                // piece in opposite directions and must share one entry.
                const auto ends = std::minmax({key_of(edge.a, STEP), key_of(edge.b, STEP)});
                auto& [count, place] = edges[ends];
                ++count;
                place = edge;
            }
        }
    }
    std::vector<OpenEdge> open;
    for (const auto& [ends, edge] : edges)
        if (edge.first % 2 == 1) open.push_back(edge.second);
    return open;
}
