#pragma once

#include <vector>

#include "poses.h"
#include "turns.h"

// Where a pose puts each part, with the joints of all limbs bent as they have to be.
std::vector<Placement> parts_place(const Rig& rig, const Pose& pose);

// The height of the lowest vertex.
float lowest_point(const Rig& rig, const std::vector<Placement>& placements);
