#pragma once

#include <algorithm>
#include <cmath>

#include "base/vectors.h"

// A turn in space as a unit quaternion.
struct Quat {
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 1;

    bool operator==(const Quat&) const = default;
};

// `b` first, then `a`.
constexpr Quat operator*(Quat a, Quat b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w,
            a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
constexpr Vec3 operator*(Quat q, Vec3 v) {
    const Vec3 axis{q.x, q.y, q.z};
    const Vec3 t = 2 * cross(axis, v);
    return v + q.w * t + cross(axis, t);
}

// The same turn, told the other way round.
constexpr Quat operator-(Quat q) {
    return {-q.x, -q.y, -q.z, -q.w};
}
constexpr Quat inverse(Quat q) {
    return {-q.x, -q.y, -q.z, q.w};
}

constexpr float dot(Quat a, Quat b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

inline Quat normalized(Quat q) {
    const float size = std::max(std::sqrt(dot(q, q)), 1e-9f);
    return {q.x / size, q.y / size, q.z / size, q.w / size};
}

// The short way round, and evenly enough for turns that lie close together.
inline Quat blended(Quat from, Quat to, float share) {
    const float a = 1 - share, b = dot(from, to) < 0 ? -share : share;
    return normalized({a * from.x + b * to.x, a * from.y + b * to.y, a * from.z + b * to.z,
                       a * from.w + b * to.w});
}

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

// With a real part of 0 or more.
Quat quat_of(const Mat3& turn);
