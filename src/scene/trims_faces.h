#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <utility>
#include <vector>

#include "base/hashes.h"
#include "base/numbers.h"
#include "scene/trims.h"

// What the laying of trims shares: chance that belongs to a place, and faces.

constexpr Vec2 way_of(Cell step) {
    return {float(step.x), float(step.z)};
}

constexpr Vec2 corner_point(Cell cell, size_t corner) {
    return way_of(corner_of(cell, corner)) * CELL_SIZE;
}

// The same wherever a place is asked about.
constexpr uint32_t place_hash(Cell place) {
    return grid_hash(grid_hash(FNV_START_32, uint32_t(place.x)), uint32_t(place.z));
}

constexpr uint32_t height_hash(uint32_t hash, float height) {
    return grid_hash(hash, uint32_t(truncate_to<int32_t>(height)));
}

// 0 to 1.
constexpr float chance(uint32_t hash, uint32_t draw) {
    return grid_hash_unit(grid_hash_finish(grid_hash(hash, draw)));
}

constexpr bool bit_of(uint32_t hash, int bit) {
    return hash >> bit & 1;
}

// How the faces of a trim are lit and what they show.
struct TrimFaces {
    int up_layer = 0;
    int side_layer = 0;
    std::array<float, 2> wall{};    // over which the wall's texture is laid out
    Cell up_open{};                 // where light comes from for faces that look up
    Vec2 edge{};                    // a point on it
    std::array<Cell, 2> outward{};  // where the trim looks to: two ways at a corner
    float tone = 1;                 // above 1 lighter than the surface
    bool inner = false;             // such a corner: both walls stand before a point, not one
    float notches_above = std::numeric_limits<float>::max();  // get light from nowhere
    std::function<float(Vec3 point, bool up, float out)> shade{};
};

// As the edges of rooms darken.
float edge_shade(float distance);

void trim_triangle_push(const WallLayers& layers, const TrimFaces& faces, const TrimTri& triangle,
                        std::vector<WorldVertex>& out);

// `bend` takes a point of the piece to its place in the sector.
template <class Bend>
void trim_piece_push(const WallLayers& layers, const TrimFaces& faces, const TrimPiece& piece,
                     bool mirrored, Bend bend, std::vector<WorldVertex>& out) {
    for (TrimTri triangle : piece.triangles) {
        for (Vec3& corner : triangle.corners) corner = bend(corner);
        if (mirrored) {
            std::swap(triangle.corners[1], triangle.corners[2]);
            std::swap(triangle.tones[1], triangle.tones[2]);
        }
        trim_triangle_push(layers, faces, triangle, out);
    }
}
