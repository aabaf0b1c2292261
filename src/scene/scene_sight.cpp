/*
 * Tells which cells of a sector can be seen from an eye, and whether a model there is worth
 * drawing. A sector is first turned into blocks that hide things and boxes that bound what is
 * drawn in each cell. For an eye, a fan of rays walks over this grid and marks the cells that
 * stand out above the blocks before them; the marks then serve to test the balls around models.
 * Doubtful cases count as seen. The marks are indexed like the sector's cells, so both must belong
 * together.
 */
#include "scene/scene_sight.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "levels/world.h"

namespace {

constexpr float ENDLESS = 1e9f;
constexpr float RAY_STEP = 0.008f;  // radians: half a cell between two rays, 60 cells away

// The steepest way up to that height within a cell.
float slope_to(float height, float near, float far) {
    // Upwards the near end is steepest, downwards the far end: a height of 50 between 100 and 150
    // gives 0.5, a height of -50 gives -0.33. `near` is 0 in the eye's own cell, hence the least
    // value of 1.
    return height / (height > 0 ? std::max(near, 1.0f) : far);
}

struct WayPart {
    float near = 0;
    float far = ENDLESS;
};

// The part of a way that runs through the block; nothing when `near` is not before `far`.
WayPart way_through(const SightBlock& block, Vec2 eye, Vec2 way) {
    WayPart part;
    const auto clip = [&part](float low, float high, float step) {
        // A way along an axis would divide by 0. With a tiny step the limits become huge instead:
        // they leave the part alone if the eye is between the sides, and empty it if not.
        if (std::abs(step) < 1e-6f) step = 1e-6f;
        const float a = low / step, b = high / step;
        part.near = std::max(part.near, std::min(a, b));
        part.far = std::min(part.far, std::max(a, b));
    };
    clip(block.low.x - eye.x, block.high.x - eye.x, way.x);
    clip(block.low.z - eye.z, block.high.z - eye.z, way.z);
    return part;
}

// Over the ground from block to block: each hides what lies flatter behind it.
void ray_walk(const SectorSight& sector, float highest, Vec3 eye, Vec2 way,
              std::vector<uint8_t>& seen) {
    const int width = int(sector.width), depth = int(sector.blocks.size()) / width;
    GridWalk walk = grid_walk_new(ground(eye), way);
    // `flattest` is the slope that a cell has to reach to be seen, and it only grows along the
    // ray.
    float flattest = -ENDLESS, near = 0;
    while (walk.cell.x >= 0 && walk.cell.z >= 0 && walk.cell.x < width && walk.cell.z < depth) {
        const size_t cell = size_t(walk.cell.z * width + walk.cell.x);
        const float far = walk.to_border();
        // Tested before the cell's own block counts, so that a wall doesn't hide itself.
        if (slope_to(sector.boxes[cell].high.y - eye.y, near, far) >= flattest) seen[cell] = 1;
        const SightBlock& block = sector.blocks[cell];
        const WayPart part = way_through(block, ground(eye), way);
        // `near` stays 0 while the eye is within the block's outline, and such a block hides
        // nothing. A ray that slips past an inset block finds an empty part.
        if (part.near > 0 && part.near < part.far)
            flattest = std::max(flattest, slope_to(block.top - eye.y, part.near, part.far));
        // Ends the ray once not even the highest thing could stand out further on. From an eye at
        // 50, a wall up to 250 at distance 100 sets the slope 2; something 300 high beyond 160
        // reaches only 1.56.
        if (slope_to(highest - eye.y, far, ENDLESS) < flattest) return;
        grid_walk_on(walk);
        near = far;
    }
}

// What stands out of a cell, and what lies between two rays.
std::vector<uint8_t> spread(const std::vector<uint8_t>& seen, int width, int depth) {
    // Marks go into a second grid; written into `seen` they would spread on from cell to cell.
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

// Up to where nobody sees through the cell. Edges give way to trims, and rock is uneven.
float block_top(const Level& level, Cell cell) {
    constexpr float UNEVEN = 24;
    const size_t index = world_index(level, cell);
    // Indoors a solid cell reaches up without end. Outdoors it ends at its roof, and one may look
    // over it.
    if (!world_cell_is_open(level, cell))
        return (level.outdoor ? level.ceil[index] : ENDLESS) - UNEVEN;
    float floor = level.floor[index];
    // A lift counts at the lowest place it gets to, or it would hide things that come into view
    // when it goes down.
    for (const MovingFloor& lift : level.lifts)
        if (Cell{lift.cx, lift.cz} == cell) floor = std::min({floor, lift.from, lift.to});
    return floor - UNEVEN;
}

std::vector<SightBlock> sight_blocks(const Level& level) {
    constexpr float POST_ROOM = 8;  // that walls leave at their corners
    const float inset = std::max(world_rough_reach(level), POST_ROOM);
    std::vector<SightBlock> blocks;
    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x) {
            const Cell cell{x, z};
            const float top = block_top(level, cell);
            // Only beside something lower is there an edge.
            const auto room = [&](Cell step) {
                const Cell beside = cell + step;
                // Between blocks of equal height, and at the border of the grid, nothing is taken
                // off: a gap there would let rays through a closed wall.
                return world_has_cell(level, beside) && block_top(level, beside) < top ? inset : 0;
            };
            const Vec2 corner = Vec2{float(x), float(z)} * CELL_SIZE;
            blocks.push_back({
                .low = corner + Vec2{room({-1, 0}),            room({0, -1})           },
                .high = corner + Vec2{CELL_SIZE - room({1, 0}), CELL_SIZE - room({0, 1})},
                .top = top
            });
        }
    return blocks;
}

// A lift takes the surfaces beside it along.
void lifts_reach(std::vector<CellBox>& boxes, const Level& level) {
    for (const MovingFloor& lift : level.lifts)
        for (const Cell step : {
                 Cell{0,  0 },
                 Cell{1,  0 },
                 Cell{-1, 0 },
                 Cell{0,  1 },
                 Cell{0,  -1}
        }) {
            const Cell cell = Cell{lift.cx, lift.cz} + step;
            if (!world_has_cell(level, cell)) continue;
            CellBox& box = boxes[world_index(level, cell)];
            // Stretched over both ends of the lift's way, so the boxes hold wherever it stands and
            // needn't be updated as it moves.
            box.low.y = std::min({box.low.y, lift.from, lift.to});
            box.high.y = std::max({box.high.y, lift.from, lift.to});
        }
}

bool ball_is_hidden(const SectorSight& sector, std::span<const uint8_t> in_sight, Vec3 centre,
                    float radius) {
    const int width = int(sector.width), depth = int(in_sight.size()) / width;
    const auto first = [radius](float at) { return floor_to<int>((at - radius) / CELL_SIZE); };
    const auto last = [radius](float at) { return floor_to<int>((at + radius) / CELL_SIZE); };
    for (int z = first(centre.z); z <= last(centre.z); ++z)
        for (int x = first(centre.x); x <= last(centre.x); ++x) {
            // Beyond the grid nothing is known to hide the ball, so it counts as seen.
            if (x < 0 || z < 0 || x >= width || z >= depth) return false;
            const size_t cell = size_t(z * width + x);
            const CellBox& box = sector.boxes[cell];
            // A box with its low end above its high end has nothing drawn in it, so its height
            // can't be compared.
            const bool is_solid = box.low.y > box.high.y;
            // What flies above a hidden cell may be seen all the same.
            const bool rises = !is_solid && centre.y + radius >= box.high.y;
            if (in_sight[cell] || rises) return false;
        }
    return true;
}

}  // namespace

SectorSight sector_sight(const Level& level, const WorldMesh& mesh) {
    SectorSight out{
        .width = level.width,
        .blocks = sight_blocks(level),
        .boxes = scene_cell_boxes(mesh.vertices, mesh.cells),
    };
    // Needs the finished boxes, since it widens those that come from the mesh.
    lifts_reach(out.boxes, level);
    return out;
}

std::vector<uint8_t> scene_cells_in_sight(const SectorSight& sector, const SightFan& fan) {
    const size_t cells = sector.blocks.size();
    const int width = int(sector.width), depth = int(cells / sector.width);
    const Vec2 place = ground(fan.eye) * (1 / CELL_SIZE);
    const bool is_inside =
        place.x >= 0 && place.z >= 0 && place.x < float(width) && place.z < float(depth);
    // Walks from outside of the grid would end at once and mark nothing, so everything counts as
    // seen.
    if (!is_inside) return std::vector<uint8_t>(cells, 1);
    float highest = 0;
    for (const CellBox& box : sector.boxes) highest = std::max(highest, box.high.y);
    std::vector<uint8_t> seen(cells);
    // Rounded up, so the fan is never narrower than asked for: a half angle of 0.5 gives 63 steps
    // to each side, 127 rays in all.
    const int rays = ceil_to<int>(fan.half_angle / RAY_STEP);
    for (int i = -rays; i <= rays; ++i) {
        const float angle = fan.yaw + float(i) * RAY_STEP;
        ray_walk(sector, highest, fan.eye, {std::cos(angle), std::sin(angle)}, seen);
    }
    return spread(seen, width, depth);
}

bool scene_model_in_sight(const SectorSight& sector, std::span<const uint8_t> in_sight,
                          const Mat4& view_proj, Vec3 centre, float radius) {
    // Both tests take a larger ball than the model's, 40 for a radius of 20, so that a model at
    // the edge of sight is drawn rather than dropped.
    const float reach = 1.6f * radius + 8;
    return !scene_ball_is_outside(view_proj, centre, reach) &&
           !ball_is_hidden(sector, in_sight, centre, reach);
}
