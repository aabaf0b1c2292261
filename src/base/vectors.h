#pragma once

#include <cmath>
#include <cstdint>

// Distances are world units (a cell of the grid is 64), y points up.

// A vector on the ground.
struct Vec2 {
    float x = 0;
    float z = 0;

    bool operator==(const Vec2&) const = default;
};

struct Vec3 {
    float x = 0;
    float y = 0;
    float z = 0;

    bool operator==(const Vec3&) const = default;
};

struct Vec4 {
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 0;

    bool operator==(const Vec4&) const = default;
};

constexpr Vec2 operator+(Vec2 a, Vec2 b) {
    return {a.x + b.x, a.z + b.z};
}
constexpr Vec2 operator-(Vec2 a, Vec2 b) {
    return {a.x - b.x, a.z - b.z};
}
constexpr Vec2 operator-(Vec2 a) {
    return {-a.x, -a.z};
}
constexpr Vec2 operator*(Vec2 a, float s) {
    return {a.x * s, a.z * s};
}
constexpr Vec2 operator*(float s, Vec2 a) {
    return a * s;
}
constexpr Vec2& operator+=(Vec2& a, Vec2 b) {
    return a = a + b;
}
constexpr Vec2& operator-=(Vec2& a, Vec2 b) {
    return a = a - b;
}
constexpr Vec2& operator*=(Vec2& a, float s) {
    return a = a * s;
}
constexpr float dot(Vec2 a, Vec2 b) {
    return a.x * b.x + a.z * b.z;
}
inline float length(Vec2 a) {
    return std::sqrt(dot(a, a));
}

// The way from one point to another: a unit vector, or a shorter one when they are less than a unit
// apart.
inline Vec2 way_to(Vec2 from, Vec2 to) {
    const Vec2 way = to - from;
    const float distance = length(way);
    return distance > 1 ? way * (1 / distance) : way;
}

constexpr Vec3 operator+(Vec3 a, Vec3 b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vec3 operator-(Vec3 a, Vec3 b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vec3 operator-(Vec3 a) {
    return {-a.x, -a.y, -a.z};
}
constexpr Vec3 operator*(Vec3 a, float s) {
    return {a.x * s, a.y * s, a.z * s};
}
constexpr Vec3 operator*(float s, Vec3 a) {
    return a * s;
}
constexpr Vec3& operator+=(Vec3& a, Vec3 b) {
    return a = a + b;
}
constexpr Vec3& operator-=(Vec3& a, Vec3 b) {
    return a = a - b;
}
constexpr Vec3& operator*=(Vec3& a, float s) {
    return a = a * s;
}
constexpr float dot(Vec3 a, Vec3 b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr Vec3 cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(Vec3 a) {
    return std::sqrt(dot(a, a));
}
inline Vec3 way_to(Vec3 from, Vec3 to) {
    const Vec3 way = to - from;
    const float distance = length(way);
    return distance > 1 ? way * (1 / distance) : way;
}
// Length 1, or less for next to nothing.
inline Vec3 unit_vector(Vec3 a) {
    const float size = length(a);
    return a * (1 / (size < 1e-6f ? 1e-6f : size));
}
constexpr Vec2 ground(Vec3 a) {
    return {a.x, a.z};
}

// That place at a height, and one that much higher.
constexpr Vec3 at_height(Vec2 a, float y) {
    return {a.x, y, a.z};
}
constexpr Vec3 at_height(Vec3 a, float y) {
    return {a.x, y, a.z};
}
constexpr Vec3 raised(Vec3 a, float by) {
    return {a.x, a.y + by, a.z};
}

// A colour in tinted light.
constexpr Vec3 tinted(Vec3 colour, Vec3 light) {
    return {colour.x * light.x, colour.y * light.y, colour.z * light.z};
}

// How bright a colour looks.
constexpr float luminance_of(Vec3 colour) {
    return 0.3f * colour.x + 0.59f * colour.y + 0.11f * colour.z;
}

inline bool is_finite(Vec3 a) {
    return std::isfinite(a.x) && std::isfinite(a.y) && std::isfinite(a.z);
}

// Red, green and blue, 0 to 1, of a colour word 0x00RRGGBB.
constexpr Vec3 colour_of(uint32_t rgb) {
    return Vec3{float(rgb >> 16 & 255), float(rgb >> 8 & 255), float(rgb & 255)} * (1.0f / 255);
}
