#pragma once

#include "base/rotations.h"
#include "base/vectors.h"
#include "rigs/rig.h"

// The shortest turn from one direction to another, both of length 1.
Mat3 turn_between(Vec3 from, Vec3 to);

// Pistons point from one end to the other, and slide.
struct PistonPose {
    PartMatrix cylinder{};
    PartMatrix rod{};
};

// The cylinder is mounted on the carrier, the rod is held at `end`. Pivots are those at rest.
PistonPose piston_pose(const PartMatrix& carrier, Vec3 cylinder_pivot, Vec3 rod_pivot, Vec3 end);
