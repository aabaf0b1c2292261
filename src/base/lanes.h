#pragma once

#include <bit>

#include "base/rotations.h"

// Three or four numbers that are worked on at once, in half the time, for the few places that turn
// vectors millions of times a second. Every processor with 64 bits can do it, and rounds each
// number as it would by itself: the results are those of Vec3 and Quat, to the last bit.

// x, y, z, w. Of a vector the last one says nothing. +, -, * and / go number by number.
using Lanes = float __attribute__((vector_size(16)));

inline Lanes lanes_of(Vec3 a) {
    return Lanes{a.x, a.y, a.z, 0};
}
inline Lanes lanes_of(Quat a) {
    return std::bit_cast<Lanes>(a);
}
inline Vec3 vec3_of(Lanes a) {
    return {a[0], a[1], a[2]};
}
inline Quat quat_of(Lanes a) {
    return std::bit_cast<Quat>(a);
}

inline float dot(Lanes a, Lanes b) {
    const Lanes products = a * b;
    return products[0] + products[1] + products[2];
}
inline float length(Lanes a) {
    return std::sqrt(dot(a, a));
}
inline Lanes cross(Lanes a, Lanes b) {
    return __builtin_shufflevector(a, a, 1, 2, 0, 3) * __builtin_shufflevector(b, b, 2, 0, 1, 3) -
           __builtin_shufflevector(a, a, 2, 0, 1, 3) * __builtin_shufflevector(b, b, 1, 2, 0, 3);
}

// A vector as the turn leaves it, and as it was before.
inline Lanes turned(Lanes turn, Lanes a) {
    const Lanes t = 2 * cross(turn, a);
    return a + turn[3] * t + cross(turn, t);
}
inline Lanes turn_reversed(Lanes turn) {
    return turn * Lanes{-1, -1, -1, 1};
}
inline Lanes turned_back(Lanes turn, Lanes a) {
    return turned(turn_reversed(turn), a);
}

// Of turns: `b` first, then `a`.
inline Lanes turns_joined(Lanes a, Lanes b) {
    return a[3] * b + a[0] * (__builtin_shufflevector(b, b, 3, 2, 1, 0) * Lanes{1, -1, 1, -1}) +
           a[1] * (__builtin_shufflevector(b, b, 2, 3, 0, 1) * Lanes{1, 1, -1, -1}) +
           a[2] * (__builtin_shufflevector(b, b, 1, 0, 3, 2) * Lanes{-1, 1, 1, -1});
}
inline Lanes turn_normalized(Lanes a) {
    const Lanes squares = a * a;
    const float square = squares[0] + squares[1] + squares[2] + squares[3];
    return a / std::max(std::sqrt(square), 1e-9f);
}
