#pragma once

#include <cmath>
#include <span>

// How loud recordings are. The build brings them to their levels by it, and the checks look again.

inline float decibels_of(float factor) {
    return 20 * std::log10(factor);
}

inline float factor_of_decibels(float decibels) {
    return std::pow(10.0f, decibels / 20);
}

float peak_of(std::span<const float> samples);

// Root of the mean square, as a factor. Lows count less, for the ear hardly minds them.
float loudness_of(std::span<const float> samples, float rate);

// The same for the loudest tenth of a second.
float loudest_of(std::span<const float> samples, float rate);
