#include "turns.h"

#include <algorithm>

Mat3 turn_about(Vec axis, float degrees) {
    const Vec n = unit(axis);
    const float angle = degrees * 0.01745329f;
    const float c = cosine(angle), s = sine(angle), t = 1 - c;
    return {
        {t * n.x * n.x + c,       t * n.x * n.y - s * n.z, t * n.x * n.z + s * n.y},
        {t * n.x * n.y + s * n.z, t * n.y * n.y + c,       t * n.y * n.z - s * n.x},
        {t * n.x * n.z - s * n.y, t * n.y * n.z + s * n.x, t * n.z * n.z + c      }
    };
}

Mat3 turn_share(const Mat3& turn, float share) {
    const Quat q = quat_of(turn);
    const Vec axis{q.x, q.y, q.z};
    const float far = length(axis);
    if (far < 1e-5f) return {};
    return turn_about(axis, 2 * arc_tangent(far, q.w) * 57.29578f * share);
}

// Starts from the largest of the four parts: a small divisor would blow up rounding.
Quat quat_of(const Mat3& turn) {
    const auto& [a, b, c] = turn;
    const float trace = a.x + b.y + c.z;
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
    return q.w < 0 ? Quat{-q.x, -q.y, -q.z, -q.w} : q;
}
