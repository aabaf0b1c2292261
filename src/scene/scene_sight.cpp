#include "scene/scene_sight.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "levels/world.h"

namespace {

constexpr float ENDLESS = 1e9f;
constexpr float RAY_STEP = 0.008f;  // radians: half a cell between two rays, 60 cells away

struct SightGrid {
    std::span<const float> blocks;
    std::span<const CellHeights> heights;
    int width = 0;
    int depth = 0;
    float highest = 0;
};

// One axis of the way of a ray over the borders of the cells.
struct AxisWalk {
    int step = 0;
    float border = 0;  // distance to the next one
    float spacing = 0;
};

AxisWalk axis_walk(float eye, int cell, float way) {
    const float spacing = CELL_SIZE / std::max(std::abs(way), 1e-6f);
    const float place = eye / CELL_SIZE - float(cell);
    if (way > 0) return {1, (1 - place) * spacing, spacing};
    return {-1, place * spacing, spacing};
}

// The steepest way up to that height within a cell.
float slope_to(float height, float near, float far) {
    return height / (height > 0 ? std::max(near, 1.0f) : far);
}

// Over the ground from block to block: each hides what lies flatter behind it.
void ray_walk(const SightGrid& grid, Vec3 eye, Vec2 way, std::vector<uint8_t>& seen) {
    int cx = floor_to<int>(eye.x / CELL_SIZE), cz = floor_to<int>(eye.z / CELL_SIZE);
    AxisWalk x = axis_walk(eye.x, cx, way.x), z = axis_walk(eye.z, cz, way.z);
    float flattest = -ENDLESS, near = 0;
    while (cx >= 0 && cz >= 0 && cx < grid.width && cz < grid.depth) {
        const size_t cell = size_t(cz) * size_t(grid.width) + size_t(cx);
        AxisWalk& next = x.border < z.border ? x : z;
        const float far = next.border;
        if (slope_to(grid.heights[cell].high - eye.y, near, far) >= flattest) seen[cell] = 1;
        if (near > 0) flattest = std::max(flattest, slope_to(grid.blocks[cell] - eye.y, near, far));
        if (slope_to(grid.highest - eye.y, far, ENDLESS) < flattest) return;
        (&next == &x ? cx : cz) += next.step;
        next.border += next.spacing;
        near = far;
    }
}

// What stands out of a cell, and what lies between two rays.
std::vector<uint8_t> spread(const std::vector<uint8_t>& seen, int width, int depth) {
    std::vector<uint8_t> out(seen.size());
    for (int z = 0; z < depth; ++z) {
        for (int x = 0; x < width; ++x) {
            if (!seen[size_t(z * width + x)]) continue;
            for (int dz = std::max(z - 1, 0); dz <= std::min(z + 1, depth - 1); ++dz) {
                for (int dx = std::max(x - 1, 0); dx <= std::min(x + 1, width - 1); ++dx) {
                    out[size_t(dz * width + dx)] = 1;
                }
            }
        }
    }
    return out;
}

// Broken walls under the sky lean back by up to half a cell, so a block only hides what its
// neighbours hide as well.
std::vector<float> lowest_around(const std::vector<float>& blocks, int width, int depth) {
    std::vector<float> out = blocks;
    for (int z = 0; z < depth; ++z)
        for (int x = 0; x < width; ++x)
            for (int dz = std::max(z - 1, 0); dz <= std::min(z + 1, depth - 1); ++dz)
                for (int dx = std::max(x - 1, 0); dx <= std::min(x + 1, width - 1); ++dx) {
                    float& lowest = out[size_t(z * width + x)];
                    lowest = std::min(lowest, blocks[size_t(dz * width + dx)]);
                }
    return out;
}

}  // namespace

std::vector<float> scene_sight_blocks(const Level& level) {
    constexpr float ROUGHNESS = 24;  // broken rock lies that far from its place
    std::vector<float> blocks;
    for (int z = 0; z < int(level.height); ++z) {
        for (int x = 0; x < int(level.width); ++x) {
            const size_t cell = world_index(level, {x, z});
            const bool open = world_cell_is_open(level, {x, z});
            const float top = level.outdoor ? level.ceil[cell] : ENDLESS;
            blocks.push_back((open ? level.floor[cell] : top) - ROUGHNESS);
        }
    }
    if (level.outdoor) blocks = lowest_around(blocks, int(level.width), int(level.height));
    for (const MovingFloor& lift : level.lifts) {
        float& block = blocks[world_index(level, {lift.cx, lift.cz})];
        block = std::min({block, lift.from, lift.to});
    }
    return blocks;
}

std::vector<uint8_t> scene_cells_in_sight(std::span<const float> blocks,
                                          std::span<const CellHeights> heights, size_t grid_width,
                                          const SightFan& fan) {
    SightGrid grid{blocks, heights, int(grid_width), int(blocks.size() / grid_width)};
    const Vec2 place = ground(fan.eye) * (1 / CELL_SIZE);
    const bool is_inside =
        place.x >= 0 && place.z >= 0 && place.x < float(grid.width) && place.z < float(grid.depth);
    if (!is_inside) return std::vector<uint8_t>(blocks.size(), 1);
    for (const CellHeights& cell : heights) grid.highest = std::max(grid.highest, cell.high);
    std::vector<uint8_t> seen(blocks.size());
    const int rays = ceil_to<int>(fan.half_angle / RAY_STEP);
    for (int i = -rays; i <= rays; ++i) {
        const float angle = fan.yaw + float(i) * RAY_STEP;
        ray_walk(grid, fan.eye, {std::cos(angle), std::sin(angle)}, seen);
    }
    return spread(seen, grid.width, grid.depth);
}
