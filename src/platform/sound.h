#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

// The loudspeakers. Any thread, one at a time.

constexpr int SOUND_RATE = 48000;    // frames a second
constexpr size_t SOUND_CHUNK = 480;  // frames that are handed over at once: 10 ms

struct SoundFrame {
    int16_t left = 0;
    int16_t right = 0;
};

// Readies the system's sound, for loudspeakers and microphones. False when there is none.
bool sound_system_start();

struct SoundOutput;
struct SoundClose {
    void operator()(SoundOutput* output) const;  // at once silent
};
using SoundHandle = std::unique_ptr<SoundOutput, SoundClose>;

// The loudspeakers that the system prefers. Empty when it has none.
SoundHandle sound_open();

// Frames handed over that the device has not taken yet.
size_t sound_waiting(const SoundOutput& output);

// Queues one chunk; never waits. False when the system refuses it now. When the device goes away,
// the sound goes on in time, unheard, until there is another one.
[[nodiscard]] bool sound_write(SoundOutput& output, std::span<const SoundFrame, SOUND_CHUNK> chunk);
