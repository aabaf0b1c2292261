#pragma once

#include <array>
#include <cmath>
#include <cstddef>

#include "base/numbers.h"
#include "platform/sound.h"

// Sound on its way through the mixer: pieces of 5 ms, full scale at 1.

constexpr size_t BUS_FRAMES = SOUND_CHUNK / 2;
constexpr float BUS_TIME = float(BUS_FRAMES) / float(SOUND_RATE);

using MonoBus = std::array<float, BUS_FRAMES>;

struct StereoBus {
    MonoBus left{};
    MonoBus right{};
};

// How much of the way to its input a low-pass filter goes with each frame.
inline float lowpass_share(float frequency) {
    if (frequency >= 16000) return 1;
    const float openness = std::pow(frequency / 16000, 4.0f);
    return 1 - (1 - openness) * std::exp(-TAU * frequency / float(SOUND_RATE));
}

// One step of such a filter.
inline float lowpass(float& state, float input, float share) {
    return state += (input - state) * share;
}

// The root of the mean square: how loud it is.
inline float loudness(const StereoBus& bus) {
    float sum = 0;
    for (size_t i = 0; i < BUS_FRAMES; ++i)
        sum += bus.left[i] * bus.left[i] + bus.right[i] * bus.right[i];
    return std::sqrt(sum / float(2 * BUS_FRAMES));
}

// A value that moves evenly from one end of a piece of sound to the other.
struct Ramp {
    float start = 0;
    float step = 0;

    constexpr Ramp(float from, float to, size_t frames = BUS_FRAMES)
        : start(from), step((to - from) / float(frames)) {}
    constexpr float operator[](size_t frame) const { return start + step * float(frame); }
};
