#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <limits>
#include <type_traits>
#include <utility>

constexpr float PI = 3.14159265f;
constexpr float TAU = 6.28318531f;  // a full turn

// From floating point to integers. A value beyond the target's range becomes its nearest limit,
// NaN becomes 0: a bare cast would be undefined there.
template <std::integral Integer>
constexpr Integer truncate_to(std::floating_point auto value) {
    using Limits = std::numeric_limits<Integer>;
    // The highest value itself may not be exact in floating point, the one above it always is.
    constexpr auto beyond = decltype(value)(Limits::max() / 2 + 1) * 2;
    if (value >= beyond) return Limits::max();
    if (value <= decltype(value)(Limits::min())) return Limits::min();
    return value == value ? Integer(value) : Integer(0);
}

// Without std::floor and its like, which are slow calls on plain x86-64 processors.
template <std::integral Integer>
constexpr Integer floor_to(std::floating_point auto value) {
    const auto whole = truncate_to<Integer>(value);
    const bool above = decltype(value)(whole) > value;
    return above && whole != std::numeric_limits<Integer>::min() ? Integer(whole - 1) : whole;
}

template <std::integral Integer>
constexpr Integer ceil_to(std::floating_point auto value) {
    const auto whole = truncate_to<Integer>(value);
    const bool below = decltype(value)(whole) < value;
    return below && whole != std::numeric_limits<Integer>::max() ? Integer(whole + 1) : whole;
}

// Halves go away from zero.
template <std::integral Integer>
constexpr Integer round_to(float value) {
    return truncate_to<Integer>(double(value) + (value < 0 ? -0.5 : 0.5));  // exact in double
}
template <std::integral Integer>
Integer round_to(double value) {
    return truncate_to<Integer>(std::round(value));
}

// From a wider integer to a narrower one, held to its range.
template <std::integral Integer>
constexpr Integer narrow_to(std::integral auto value) {
    using Limits = std::numeric_limits<Integer>;
    if (std::cmp_greater(value, Limits::max())) return Limits::max();
    if (std::cmp_less(value, Limits::min())) return Limits::min();
    return Integer(value);
}

// Unlike std::clamp it allows a highest value below the lowest; the lowest then holds.
template <class T>
constexpr T clamp(T value, std::type_identity_t<T> lowest, std::type_identity_t<T> highest) {
    return std::max(std::min(value, highest), lowest);
}

// From a to b for t from 0 to 1, and beyond them as far as t goes. Numbers and vectors.
template <class T>
constexpr T mix(T a, std::type_identity_t<T> b, float t) {
    return a + (b - a) * t;
}

// 0 to 1 with a soft start and end.
constexpr float smooth(float t) {
    return t * t * (3 - 2 * t);
}

// From `value` towards `goal`, at most `step` far.
constexpr float approach(float value, float goal, float step) {
    return value < goal ? std::min(value + step, goal) : std::max(value - step, goal);
}

// The remainder that is never negative: remainder_of(-1, 8) is 7.
constexpr int remainder_of(int value, int divisor) {
    const int rest = value % divisor;
    return rest < 0 ? rest + divisor : rest;
}
inline float remainder_of(float value, float divisor) {
    const float rest = std::fmod(value, divisor);
    return rest < 0 ? rest + divisor : rest;
}

// What follows the point; of -0.25 it is 0.75.
inline float fraction(float value) {
    return value - std::floor(value);
}

// From 1 here to 0 at `reach` and beyond.
constexpr float nearness(float distance, float reach) {
    return std::max(1 - distance / reach, 0.0f);
}

// The same angle within -PI .. PI, PI itself excluded. Differences of headings need it.
inline float angle_wrap(float angle) {
    const float turned = angle + 3 * PI;
    // Nearly all are in range before. Taking off one turn is exact, so the bits are the same.
    if (turned >= TAU && turned < 2 * TAU) return turned - TAU - PI;
    return remainder_of(turned, TAU) - PI;
}
