/*
 * Builds rotation matrices from an axis and an angle, and scales the angle of an existing one by
 * way of its quaternion.
 */
#include "turns.h"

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
    // A turn this small has no usable axis to normalise.
    if (far < 1e-5f) return {};
    return turn_about(axis, 2 * arc_tangent(far, q.w) * 57.29578f * share);
}
