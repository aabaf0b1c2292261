#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "audio/bus.h"
#include "audio/hearing.h"
#include "audio/reverb.h"

// What the walls around the listener make of the sounds: first a few single echoes, then a long
// dense one.

struct Echo {
    size_t delay = 1;  // frames
    float left = 0;    // gains
    float right = 0;
};

// Echoes that are equally dull.
struct EchoGroup {
    std::array<Echo, 4> echoes{};
    float share = 1;  // of their low-pass filter
    float left = 0;   // its states
    float right = 0;
};
using EchoSet = std::array<EchoGroup, 2>;

constexpr size_t ECHO_MEMORY = 1 << 15;  // frames, 0.7 s

struct RoomSound {
    std::vector<float> memory = std::vector<float>(ECHO_MEMORY);
    size_t position = 0;
    size_t silence = ECHO_MEMORY;  // frames
    float rumble = 0;              // state of the filter that takes it away
    EchoSet echoes{};
    EchoSet old_echoes{};
    float echoes_fade = 1;  // 0..1 from the old ones to the others
    std::array<Reverb, 2> reverbs{};
    size_t reverb = 0;  // the one that belongs to this room, the other fades
};

// Takes another room over, a little at a time. Once a chunk.
void room_follow(RoomSound& room, const Room& wanted);

// Adds the echoes of what was sent to the room, `strength` times as loud as made.
void room_render(RoomSound& room, MonoBus& send, float strength, StereoBus& mix);
