#pragma once

#include "base/rotations.h"
#include "kit.h"

// Degrees about an axis, by the right hand.
Mat3 turn_about(Vec axis, float degrees);

// A share of a turn, the short way round.
Mat3 turn_share(const Mat3& turn, float share);

// Where a pose puts a part: it carries places of the rest pose into the room.
struct Placement {
    Mat3 turn{};
    Vec move{};
};
constexpr Vec operator*(const Placement& placement, Vec p) {
    return placement.turn * p + placement.move;
}
