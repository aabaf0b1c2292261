#pragma once

#include <vector>

#include "levels/levels.h"
#include "rigs/rig.h"

// Machinery stands in the way: round posts, as thick and high as what the rig has over each square
// of ground.

// Over a square of 10 units, in rig space. Where one can shoot between two parts it ends, and
// another one begins above it.
struct KitColumn {
    Vec2 pos{};
    float radius = 0;
    float low = 0;
    float high = 0;
};
std::vector<KitColumn> kit_columns(const Rig& rig);

// Fills the obstacles of the kits, and for each cell those that reach into it.
void level_derive_lists(Level& level);
