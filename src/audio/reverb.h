#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "audio/bus.h"
#include "audio/hearing.h"

// The long, dense echo of a room: eight delays that feed each other, at half the usual rate.

constexpr size_t REVERB_LINES = 8;
constexpr size_t REVERB_MEMORY = 4096;  // samples, and of silence until it rests
using ReverbValues = std::array<float, REVERB_LINES>;

struct Reverb {
    std::vector<ReverbValues> memory = std::vector<ReverbValues>(REVERB_MEMORY);
    size_t position = 0;
    std::array<size_t, REVERB_LINES> lengths{};
    ReverbValues decays{};  // gains
    ReverbValues damped{};  // states of the low-pass filters
    float damping = 1;      // their share
    float gain = 0;
    float size = 0;   // of the room that it was built for
    float decay = 0;  // seconds until a thousandth is left
    float fade = 0;   // 0..1
    float loudness = 0;
    size_t silence = REVERB_MEMORY;
    float left = 0;  // its last sample
    float right = 0;
};

// The same delays will do, with another decay.
bool reverb_fits(const Reverb& reverb, const Room& room);
void reverb_tune(Reverb& reverb, const Room& room);

// Begins anew, silent.
void reverb_build(Reverb& reverb, const Room& room);

// Adds the next piece. It fades in or out towards `fade`.
void reverb_render(Reverb& reverb, const MonoBus& send, float fade, StereoBus& mix);
