#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "scene/scene.h"

// What can be seen of a sector from one place: hills, walls and blocks hide what lies behind them.
// Nothing else decides what a picture leaves out.

// The part of a cell that nobody sees through, whatever rock and trims make of its edges.
struct SightBlock {
    Vec2 low{};
    Vec2 high{};
    float top = 0;
};

// What hides, and what is hidden.
struct SectorSight {
    size_t width = 0;  // of the grid
    std::vector<SightBlock> blocks{};
    std::vector<CellBox> boxes{};  // wherever the cell's lift stands
};
SectorSight sector_sight(const Level& level, const WorldMesh& mesh);

struct SightFan {
    Vec3 eye{};
    float yaw = 0;
    float half_angle = 0;  // on the ground
};

// By cell, 1 where something of it may be in sight, or of a cell beside it.
std::vector<uint8_t> scene_cells_in_sight(const SectorSight& sector, const SightFan& fan);

// May anything be seen of a model whose body fills that ball? Spears and claws stretch beyond it.
bool scene_model_in_sight(const SectorSight& sector, std::span<const uint8_t> in_sight,
                          const Mat4& view_proj, Vec3 centre, float radius);
