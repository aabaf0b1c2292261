/*
 * Finds one part of a quaternion by a root over the matrix's diagonal, then divides the others out
 * of pairs of entries.
 */
#include "base/rotations.h"

// Starts from the largest of the four parts: a small divisor would blow up rounding.
Quat quat_of(const Mat3& turn) {
    const auto& [a, b, c] = turn;
    const float trace = a.x + b.y + c.z;
    // Gives four times the part sought: without a turn the trace is 3, s is 4 and w is 1. The
    // lower bound keeps rounding from putting a negative number under the root.
    auto twice_root = [](float v) { return 2 * std::sqrt(std::max(v, 1e-9f)); };
    Quat q;
    if (trace > 0) {
        const float s = twice_root(trace + 1);
        q = {(c.y - b.z) / s, (a.z - c.x) / s, (b.x - a.y) / s, s / 4};
    } else if (a.x > b.y && a.x > c.z) {
        const float s = twice_root(1 + a.x - b.y - c.z);
        q = {s / 4, (a.y + b.x) / s, (a.z + c.x) / s, (c.y - b.z) / s};
    } else if (b.y > c.z) {
        const float s = twice_root(1 + b.y - a.x - c.z);
        q = {(a.y + b.x) / s, s / 4, (b.z + c.y) / s, (a.z - c.x) / s};
    } else {
        const float s = twice_root(1 + c.z - a.x - b.y);
        q = {(a.z + c.x) / s, (b.z + c.y) / s, s / 4, (b.x - a.y) / s};
    }
    return q.w < 0 ? -q : q;
}
