#pragma once

#include <vector>

#include "levels/levels.h"
#include "rigs/rig.h"

// Machinery stands in the way: posts as high as what the rig has over each square of ground.

// Over 10 units of ground, in rig space.
struct KitColumn {
    Vec2 pos{};
    float low = 0;
    float high = 0;
};
std::vector<KitColumn> kit_columns(const Rig& rig);

// Fills the obstacles of the kits, and for each cell those that reach into it.
void level_derive_lists(Level& level);
