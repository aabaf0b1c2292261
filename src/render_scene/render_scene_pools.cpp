/*
 * Builds the liquid surface of each pool that is not fully drained as upward quads, cell by cell.
 * The flow, valve and drained share of a pool become one Funnel, and the height and the picture
 * coordinates of a vertex depend only on that funnel and the vertex's own place. Nothing is kept
 * between calls.
 */
#include "render_scene/render_scene_pools.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/drains.h"
#include "levels/world.h"

namespace {

constexpr uint8_t ACID_STYLE = FIRST_LIQUID_STYLE;  // the next one is melt

struct Funnel {
    Vec2 hole{};
    float surface = 0;
    float strength = 0;  // 0 to 1
    float radius = 60;
    float turn = 0;  // radians in its middle
};

Funnel funnel_of(const Pool& pool) {
    Funnel funnel{.hole = pool.pos, .surface = pool_surface(pool)};
    funnel.strength = pool_flow(pool);
    funnel.radius += 110 * funnel.strength;
    // The valve adds no turn up to 0.35 open; fully open it gives 2.6 * 0.65 = 1.69. The second
    // term grows with time, so a draining pool keeps whirling.
    const float swirl =
        2.6f * std::max(pool.valve_open - 0.35f, 0.0f) + pool.drained * pool.seconds;
    funnel.turn = 1.6f * swirl + 3 * funnel.strength;
    return funnel;
}

// 1 over the hole, 0 from `reach` on.
Vec3 surface_point(const Funnel& funnel, Vec2 at) {
    const float near = nearness(length(at - funnel.hole), funnel.radius);
    return at_height(at, funnel.surface - 46 * funnel.strength * near * near);
}

// The picture on the liquid turns with it.
Vec2 surface_uv(const Funnel& funnel, Vec2 at) {
    const Vec2 to = at - funnel.hole;
    const float near = nearness(length(to), 1.4f * funnel.radius);
    const float angle = near * near * funnel.turn;
    const float c = cosine(angle), s = sine(angle);
    return funnel.hole + Vec2{to.x * c - to.z * s, to.x * s + to.z * c};
}

// Squares along a side of a cell: more where the surface bends.
int squares_of(const Funnel& funnel, Vec2 centre) {
    // With a radius of 60 a cell gets 8 squares a side below a distance of 74, 4 below 129.3, else
    // 1. The twist ends at 1.4 radii, so cells farther out are flat and need one quad.
    const float distance = length(centre - funnel.hole);
    if (distance < 0.7f * funnel.radius + 32) return 8;
    return distance < 1.4f * funnel.radius + 45.3f ? 4 : 1;
}

void cell_push(const Funnel& funnel, Cell cell, uint32_t bits, std::vector<WorldVertex>& out) {
    const Vec2 centre = cell_centre(cell);
    const Vec2 start = centre - Vec2{CELL_SIZE / 2, CELL_SIZE / 2};
    const int squares = squares_of(funnel, centre);
    const float side = CELL_SIZE / float(squares);
    for (int i = 0; i < squares * squares; ++i) {
        const Vec2 a = start + side * Vec2{float(i % squares), float(i / squares)};
        const std::array<Vec2, 4> places{
            a, a + Vec2{side, 0   },
               a + Vec2{side, side},
               a + Vec2{0,    side}
        };
        std::array<Vec3, 4> corners;
        std::array<Vec2, 4> uvs;
        for (size_t k = 0; k < 4; ++k) {
            corners[k] = surface_point(funnel, places[k]);
            uvs[k] = surface_uv(funnel, places[k]);
        }
        world_quad_push(out, corners, uvs, {funnel.hole.x, funnel.hole.z}, bits);
    }
}

}  // namespace

void scene_build_pool_surfaces(const Level& level, const WallLayers& layers,
                               std::vector<WorldVertex>& out) {
    for (const Pool& pool : level.pools) {
        // The check for no cells also guards the read of cells[0] below.
        if (pool.drained >= 1 || pool.cells.empty()) continue;
        const Funnel funnel = funnel_of(pool);
        const bool is_melt = level.style[world_index(level, pool.cells[0])] > ACID_STYLE;
        // The top byte carries the strength, so 0.5 becomes 127. It must stay within 0 to 1 to fit
        // there.
        const uint32_t bits = face_bits(layers.door2 + 1 + is_melt, FaceSide::UP) | DRAIN_BIT |
                              truncate_to<uint32_t>(255 * funnel.strength) << 24;
        for (const Cell cell : pool.cells) {
            // As the surface sinks, cells whose floor it has reached drop out. The dip of the
            // funnel does not count here.
            if (world_floor_at(level, cell) < funnel.surface) cell_push(funnel, cell, bits, out);
        }
    }
}
