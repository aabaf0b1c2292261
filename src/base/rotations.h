#pragma once

#include "base/vectors.h"

// A turn in space as a unit quaternion.
struct Quat {
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 1;

    bool operator==(const Quat&) const = default;
};

// A rotation as three rows.
struct Mat3 {
    Vec3 r0{1, 0, 0};
    Vec3 r1{0, 1, 0};
    Vec3 r2{0, 0, 1};

    bool operator==(const Mat3&) const = default;
};

constexpr Vec3 operator*(const Mat3& m, Vec3 v) {
    return {dot(m.r0, v), dot(m.r1, v), dot(m.r2, v)};
}

// Also turns a rotation back.
constexpr Mat3 transposed(const Mat3& m) {
    return {
        {m.r0.x, m.r1.x, m.r2.x},
        {m.r0.y, m.r1.y, m.r2.y},
        {m.r0.z, m.r1.z, m.r2.z}
    };
}

// `b` first, then `a`.
constexpr Mat3 operator*(const Mat3& a, const Mat3& b) {
    const Mat3 columns = transposed(b);
    return {columns * a.r0, columns * a.r1, columns * a.r2};
}

constexpr Mat3 rotation_of(Quat q) {
    const float xx = q.x * q.x, yy = q.y * q.y, zz = q.z * q.z;
    const float xy = q.x * q.y, xz = q.x * q.z, yz = q.y * q.z;
    const float xw = q.x * q.w, yw = q.y * q.w, zw = q.z * q.w;
    return {
        {1 - 2 * (yy + zz), 2 * (xy - zw),     2 * (xz + yw)    },
        {2 * (xy + zw),     1 - 2 * (xx + zz), 2 * (yz - xw)    },
        {2 * (xz - yw),     2 * (yz + xw),     1 - 2 * (xx + yy)}
    };
}
