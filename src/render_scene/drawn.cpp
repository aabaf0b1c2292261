/*
 * Builds quads of six vertices each. Glows go straight to their own list, while flat drawings
 * gather in `drawn`, each with its range and depth in `drawings`. Joining sorts those ranges and
 * copies them into `flats`, as far as the shared vertex limit allows. Clearing comes first in a
 * frame, because pushes read the view it stores; joining comes last, because it counts what the
 * other lists hold.
 */
#include "render_scene/drawn.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "levels/world.h"

namespace {

constexpr float SMALLEST_LENGTH = 1e-6f;
constexpr uint32_t SEEDS = 997;

uint32_t seed_of(float seed) {
    return truncate_to<uint32_t>(std::abs(seed)) % SEEDS;
}

// Whole pixels in the upper 16 bits of a detail. The lower 16 stay free for the seed, at most 996,
// and the wall bit.
uint32_t raster_of(float pixels) {
    return truncate_to<uint32_t>(pixels) << 16;
}

void drawing_begin(SpriteBuilder& out, float depth) {
    out.drawings.push_back({.depth = depth, .first = out.drawn.size()});
}

// Closes the newest drawing, so drawings cannot nest: one ends before the next begins.
void drawing_end(SpriteBuilder& out) {
    FlatDrawing& drawing = out.drawings.back();
    drawing.count = out.drawn.size() - drawing.first;
}

// Farther first, and at equal depth the one pushed earlier. The strong order ranks even NaN, so
// the sort gets a consistent rule.
bool is_behind(const FlatDrawing& a, const FlatDrawing& b) {
    const auto order = std::strong_order(b.depth, a.depth);
    return order == 0 ? a.first < b.first : order < 0;
}

// Height of a corner of a floor drawing: above every step that it touches, but not up on a ledge.
float corner_height(const Level& level, Vec3 corner, float step) {
    constexpr float LEDGE = 30;
    constexpr Vec2 AROUND[] = {
        {0,  0 },
        {1,  0 },
        {-1, 0 },
        {0,  1 },
        {0,  -1}
    };
    float height = corner.y;
    for (const Vec2 way : AROUND) {
        // With `corner.y` at 0, floors of 16 and 40 nearby give 16, since 40 is beyond the ledge
        // limit.
        const float floor =
            level_floor_at(level, {corner.x + way.x * step, corner.z + way.z * step});
        if (std::abs(floor - corner.y) <= LEDGE) height = std::max(height, floor);
    }
    return height;
}

}  // namespace

void sprites_clear(SpriteBuilder& out, const SceneView& view) {
    for (auto* list : {&out.icons, &out.smoke, &out.flats, &out.glows, &out.drawn}) list->clear();
    out.drawings.clear();
    out.beams.clear();
    out.view = view;
}

void sprites_join_drawings(SpriteBuilder& out) {
    std::ranges::sort(out.drawings, is_behind);
    const size_t others = out.icons.size() + out.smoke.size() + out.glows.size();
    const size_t room = SPRITE_VERTEX_LIMIT - std::min(others, SPRITE_VERTEX_LIMIT);
    // The bounds keep the unsigned subtractions from wrapping. With room for 600 vertices and 610
    // drawn, the surplus is 10: the farthest two drawings of 6 fall out whole, and the rest are
    // copied.
    size_t surplus = std::max(out.drawn.size(), room) - room;
    for (const FlatDrawing& drawing : out.drawings) {
        const auto start = out.drawn.begin() + ptrdiff_t(drawing.first);
        if (surplus == 0)
            out.flats.insert(out.flats.end(), start, start + ptrdiff_t(drawing.count));
        surplus -= std::min(surplus, drawing.count);
    }
}

Vec3 unit(Vec3 a) {
    return a * (1 / std::max(length(a), SMALLEST_LENGTH));
}

float view_depth(const SceneView& view, Vec3 point) {
    return dot(point - view.eye, view.forward);
}

float near_fade(const SceneView& view, Vec3 point, float size) {
    // Size 50 gives 0 up to 30 units from the eye and 1 from 90 on.
    return clamp((length(point - view.eye) - 0.6f * size) / 60, 0, 1);
}

void sprite_quad_push(std::vector<SpriteVert>& out, Vec3 centre, Vec3 across, Vec3 up, Vec4 light,
                      SpriteKind kind) {
    const SpriteVert top_left{centre - across + up, 0, 0, light, kind};
    const SpriteVert top_right{centre + across + up, 1, 0, light, kind};
    const SpriteVert low_right{centre + across - up, 1, 1, light, kind};
    const SpriteVert low_left{centre - across - up, 0, 1, light, kind};
    out.insert(out.end(), {top_left, top_right, low_right, top_left, low_right, low_left});
}

void sprite_push(std::vector<SpriteVert>& out, const SceneView& view, Vec3 centre, float size,
                 Vec4 light, SpriteKind kind) {
    sprite_quad_push(out, centre, view.right * size, view.up * size, light, kind);
}

void glow_push(SpriteBuilder& out, Vec3 centre, float size, Vec3 colour, float strength,
               uint8_t mark) {
    const float seen = strength * near_fade(out.view, centre, size);
    if (seen <= 0) return;
    sprite_push(out.glows, out.view, centre, size, lit(colour, seen),
                sprite_kind(SpriteShape::halo, mark));
}

void flat_drawing_push(SpriteBuilder& out, SpriteShape shape, Vec3 point, float size, Vec3 colour,
                       float age, float seed) {
    // At least 1, so that the division below holds for points at or behind the eye. At depth 100 a
    // size of 40 gives a scale of 0.8; close up the scale stops at 0.65.
    const float depth = std::max(view_depth(out.view, point), 1.0f);
    // Moved and shrunk alike, it covers the same part of the picture.
    const float scale = 1 - std::min(size / 2, 0.35f * depth) / depth;
    const Vec3 centre = out.view.eye + (point - out.view.eye) * scale;
    const bool is_soft = shape == SpriteShape::smoke || shape == SpriteShape::orb;
    const float smallest_raster = shape == SpriteShape::smoke ? 20 : 34;
    const float raster = std::min(std::max(smallest_raster, 2 * size), 110.0f);
    drawing_begin(out, view_depth(out.view, centre));
    sprite_push(
        out.drawn, out.view, centre, size * scale, lit(colour, age),
        sprite_kind(shape, is_soft ? MARK_SOFT : MARK_DRAWN, raster_of(raster) | seed_of(seed)));
    drawing_end(out);
}

void flat_mark_push(SpriteBuilder& out, SpriteShape shape, const FxParticle& particle, float size,
                    float age, float seed) {
    const Vec3 n = particle.normal;
    const bool on_wall = std::abs(n.y) <= 0.7f;
    // On floors and ceilings the level part of the normal may vanish and gives no direction, so
    // fixed axes serve there.
    const Vec3 across = on_wall ? unit({-n.z, 0, n.x}) : Vec3{1, 0, 0};
    const Vec3 up = on_wall ? unit(cross(across, n)) : Vec3{0, 0, 1};
    const float depth = view_depth(out.view, particle.pos);
    const bool is_soot = shape == SpriteShape::scorch || shape == SpriteShape::hole;
    // Bit 0 tells a wall, the seed starts at bit 1 and the raster at bit 16.
    const uint32_t detail = raster_of(clamp(4 * size, 6, 120)) | seed_of(seed) << 1 | on_wall;
    // Counted as `size` farther off, so a mark goes under other drawings at its own depth.
    drawing_begin(out, depth + size);
    sprite_quad_push(out.drawn, particle.pos + n * (0.3f + 0.002f * depth), across * size,
                     up * size, lit(particle.colour, age),
                     sprite_kind(shape, is_soot ? MARK_SOFT : MARK_DRAWN, detail));
    drawing_end(out);
}

void floor_drawing_push(SpriteBuilder& out, const Level& level, Vec3 centre, float radius,
                        float lift, Vec4 light, SpriteKind kind, float depth) {
    // A radius of 60 gives 5 by 5 squares of side 24, with `step` half a side. Beyond 144 the
    // squares grow instead of becoming more.
    const int n = clamp(ceil_to<int>(radius / 12), 1, 12);
    const float step = radius / float(n);
    const auto corner = [&](int i, int j) {
        const float u = float(i) / float(n), v = float(j) / float(n);
        Vec3 p{centre.x + (2 * u - 1) * radius, centre.y - lift, centre.z - (2 * v - 1) * radius};
        // The lift was taken off above so that bare floors are compared, and returns here. The
        // height depends on i and j alone, so neighbouring squares meet without gaps.
        p.y = corner_height(level, p, step) + lift;
        return SpriteVert{p, u, v, light, kind};
    };
    drawing_begin(out, depth);
    for (int j = 0; j < n; ++j) {
        for (int i = 0; i < n; ++i) {
            const SpriteVert a = corner(i, j), b = corner(i + 1, j);
            const SpriteVert c = corner(i + 1, j + 1), d = corner(i, j + 1);
            out.drawn.insert(out.drawn.end(), {a, b, c, a, c, d});
        }
    }
    drawing_end(out);
}
