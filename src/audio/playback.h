#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "audio/blocks.h"
#include "audio/bus.h"

// A recording that plays at any speed.
struct Playback {
    BlockDecoder source{};
    std::array<float, 4> around{};  // samples; it plays between the second and the third
    uint32_t fraction = 0;          // how far between them, in 1/65536
};

// Speeds are samples for each frame, in 1/65536.
uint32_t playback_speed(float speed);

// At most BUS_FRAMES.
void playback_read(Playback& playback, uint32_t speed, std::span<float> out);

// Past the end, and nothing of it is left between the samples.
bool playback_ended(const Playback& playback);
