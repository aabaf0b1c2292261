#include <algorithm>
#include <cmath>

#include "levels/world.h"
#include "scene/trims_faces.h"

// What runs up the corners of walls: posts where chance wants them, else a blunt edge.

namespace {

// One corner of a cell, from the bottom to the top of its column.
struct PostRun {
    const TrimPlace& place;
    CornerColumn column{};
    std::vector<float> heights{};  // where pieces meet
    TrimFaces faces{};
    uint32_t hash = 0;
};

constexpr float STEP = 32;

std::vector<float> post_heights(const CornerColumn& column) {
    std::vector<float> heights{column.bottom};
    for (float y = std::ceil(column.bottom / STEP) * STEP; y < column.top - 0.5f; y += STEP)
        if (y > column.bottom + 0.5f) heights.push_back(y);
    heights.push_back(column.top);
    return heights;
}

// How often posts stand: often near the ground, seldom above.
float post_share(const CornerColumn& column, float y) {
    const float up = y - column.bottom;
    switch (column.material) {
        case TrimMaterial::rock:
            return up < 128 ? 1 : 0.35f;
        case TrimMaterial::steel:
            return up < 64 ? 0.85f : 0;
        case TrimMaterial::stone:
        case TrimMaterial::torn:
            return up < 96 ? 0.6f : 0.2f;
    }
    return 0;
}

bool post_stands(const PostRun& run, float y, float share) {
    return share > chance(height_hash(run.hash, y), 2);
}

float post_width(const PostRun& run, float y) {
    const CornerColumn& column = run.column;
    if (y == column.bottom) return column.bottom_width;
    if (y == column.top) return column.top_width;
    const float draw = chance(height_hash(run.hash, y), 1);
    return column.material == TrimMaterial::rock ? 0.5f + 1.2f * draw : 0.4f + 0.5f * draw;
}

// How far the corner's broken walls are displaced. x and y are below 0 toward the cell.
Vec3 post_rough_offset(const PostRun& run, float x, float y, float height) {
    const auto& [first, second] = run.faces.outward;
    const auto offset = [&](Vec2 back) {
        const Vec2 point = run.faces.edge - back * STEP;
        return world_rough_offset_at(run.place.level, at_height(point, height));
    };
    const Vec3 corner = offset({});
    const Vec3 along_first = offset(way_of(first)) - corner;
    const Vec3 along_second = offset(way_of(second)) - corner;
    return corner + along_first * (clamp(-x, 0, STEP) / STEP) +
           along_second * (clamp(-y, 0, STEP) / STEP);
}

// A piece of the corner from `bottom` to `top`; z of the point is its share of the way up.
Vec3 post_point(const PostRun& run, float bottom, float top, Vec3 p) {
    const float height = mix(bottom, top, p.z);
    const float middle_width = post_width(run, (bottom + top) / 2);
    const float width = p.z < 0.5f ? mix(post_width(run, bottom), middle_width, p.z * 2)
                                   : mix(middle_width, post_width(run, top), p.z * 2 - 1);
    const auto widened = [width](float value) {
        return value * (1 + (width - 1) * clamp((std::min(value, 0.0f) + 8) / 6, 0, 1));
    };
    const float x = widened(p.x), y = widened(p.y);
    const auto& [first, second] = run.faces.outward;
    const Vec2 place = run.faces.edge + way_of(first) * x + way_of(second) * y;
    const Vec3 point = at_height(place, height);
    return run.column.rock ? point + post_rough_offset(run, x, y, height) : point;
}

void post_push(const PostRun& run, float size, float bottom, float top, uint32_t hash,
               std::vector<WorldVertex>& out) {
    const TrimPiece& piece =
        trims_pick(TrimKind::post, run.column.material, TrimShape::post, size, hash >> 4);
    const bool swapped = bit_of(hash, 2);
    const auto bend = [&](Vec3 p) {
        if (swapped) std::swap(p.x, p.y);
        return post_point(run, bottom, top, {p.x, p.y, p.z / size});
    };
    trim_piece_push(run.place.layers, run.faces, piece, swapped, bend, out);
}

void square_push(const PostRun& run, const std::array<Vec3, 4>& corners,
                 std::vector<WorldVertex>& out) {
    const auto& [a, b, c, d] = corners;
    TrimTri half{
        .corners = {a, b, c},
          .tones = {1, 1, 1}
    };
    trim_triangle_push(run.place.layers, run.faces, half, out);
    half.corners = {a, c, d};
    trim_triangle_push(run.place.layers, run.faces, half, out);
}

// Closes what lies behind the column at a height where one piece ends: the next one may stand out
// less, and the ceiling has a sharp corner.
void lid_push(const PostRun& run, float height, std::vector<WorldVertex>& out) {
    const auto at = [&](float x, float y) { return post_point(run, height, height, {x, y, 0}); };
    square_push(run, {at(0, 0), at(-8, 0), at(-8, -8), at(0, -8)}, out);
}

// The corner without a post is blunt.
void bevel_push(const PostRun& run, float bottom, float top, std::vector<WorldVertex>& out) {
    constexpr Vec2 PROFILE[] = {
        {-8,    0    },
        {-2,    0    },
        {-0.8f, -0.8f},
        {0,     -2   },
        {0,     -8   }
    };
    for (size_t i = 0; i + 1 < std::size(PROFILE); ++i) {
        const auto at = [&](Vec2 point, float z) {
            return post_point(run, bottom, top, {point.x, point.z, z});
        };
        square_push(
            run,
            {at(PROFILE[i], 0), at(PROFILE[i], 1), at(PROFILE[i + 1], 1), at(PROFILE[i + 1], 0)},
            out);
    }
}

// The segment after a bevel that starts at this one. Rock is broken at every segment.
size_t bevel_end(const PostRun& run, size_t segment, float share) {
    size_t next = segment + 1;
    if (run.column.rock) return next;
    const auto stands = [&](size_t i) {
        return run.heights[i + 1] - run.heights[i] > 14 && post_stands(run, run.heights[i], share);
    };
    while (next + 1 < run.heights.size() && !stands(next)) ++next;
    return next;
}

// Lays what begins at a segment and returns the next one.
size_t segment_push(const PostRun& run, size_t segment, std::vector<WorldVertex>& out) {
    const std::vector<float>& heights = run.heights;
    const float bottom = heights[segment], top = heights[segment + 1];
    const uint32_t hash = grid_hash_finish(height_hash(run.hash, bottom));
    const float share = post_share(run.column, bottom);
    const bool stands = post_stands(run, bottom, share);
    const bool two_whole =
        segment + 2 < heights.size() && top - bottom == STEP && heights[segment + 2] - top == STEP;
    if (stands && two_whole && !bit_of(hash, 0)) {
        post_push(run, 64, bottom, heights[segment + 2], hash, out);
        return segment + 2;
    }
    if (stands && top - bottom > 14) {
        post_push(run, 32, bottom, top, hash, out);
        return segment + 1;
    }
    const size_t next = bevel_end(run, segment, share);
    bevel_push(run, bottom, heights[next], out);
    return next;
}

TrimFaces post_faces(const TrimPlace& place, const CornerColumn& column) {
    return {
        .up_layer = column.layer,
        .side_layer = column.layer,
        .wall = column.span,
        .edge = corner_point(place.cell, place.side),
        .outward = {side_step(place.side),                                         side_step(place.side + 3)},
        .shade = [column](Vec3 point, bool, float) {
            return edge_shade(point.y - column.room_floor) *
                   edge_shade(column.room_ceiling - point.y);
                    }
    };
}

}  // namespace

void trim_place_posts(const TrimPlace& place, std::vector<WorldVertex>& out) {
    const CornerColumn column = corner_column_at(place.edges, place.cell, place.side);
    if (!column.present) return;
    const PostRun run{
        place, column, post_heights(column), post_faces(place, column),
        grid_hash(place_hash(corner_of(place.cell, place.side)), uint32_t(place.side))};
    for (size_t segment = 0; segment + 1 < run.heights.size();) {
        segment = segment_push(run, segment, out);
        lid_push(run, run.heights[segment], out);
    }
}
