#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "scene/scene.h"

// What can be seen of a sector from one place: hills, walls and blocks hide what lies behind them.

// By cell, up to which height nothing can be seen through it.
std::vector<float> scene_sight_blocks(const Level& level);

struct SightFan {
    Vec3 eye{};
    float yaw = 0;
    float half_angle = 0;  // on the ground
};

// By cell, 1 where something of it may be in sight, or of a cell beside it.
std::vector<uint8_t> scene_cells_in_sight(std::span<const float> blocks,
                                          std::span<const CellHeights> heights, size_t grid_width,
                                          const SightFan& fan);
