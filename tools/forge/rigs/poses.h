#pragma once

#include <vector>

#include "kit.h"

// How a part differs from rest. `nod` lifts what looks ahead, `yaw` turns to the right, `roll`
// leans the top to the right, `out` the same the other way round: a hanging limb swings away from
// the body. The moves x, y and z are along the axes of its parent. `ride` 1 lets feet go with the
// body, and a hand go from its frame. Pairs are named without their side and move as mirror
// pictures.
struct Channels {
    float nod = 0;
    float yaw = 0;
    float roll = 0;
    float x = 0;
    float y = 0;
    float z = 0;
    float ride = 0;
};
using Pose = std::vector<Channels>;  // one for each part

// A text may use the names of other poses; everything adds up.
Pose pose_of(const Rig& rig, const std::string& text);
