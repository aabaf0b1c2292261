#pragma once

#include <array>

#include "base/vectors.h"

// Four columns, as the shader reads them. Carries world points to the picture.
struct Mat4 {
    std::array<Vec4, 4> columns{
        {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}
    };

    bool operator==(const Mat4&) const = default;
};

constexpr Vec4 operator*(const Mat4& m, Vec4 v) {
    const auto& [a, b, c, d] = m.columns;
    return {a.x * v.x + b.x * v.y + c.x * v.z + d.x * v.w,
            a.y * v.x + b.y * v.y + c.y * v.z + d.y * v.w,
            a.z * v.x + b.z * v.y + c.z * v.z + d.z * v.w,
            a.w * v.x + b.w * v.y + c.w * v.z + d.w * v.w};
}

// `b` first, then `a`.
constexpr Mat4 operator*(const Mat4& a, const Mat4& b) {
    return {
        {a * b.columns[0], a * b.columns[1], a * b.columns[2], a * b.columns[3]}
    };
}
