#pragma once

#include <atomic>
#include <cstddef>
#include <span>

#include "platform/sound.h"

// The other marines' voices, over everything else that is heard. The game writes them from its own
// thread; neither side ever waits for the other.

constexpr size_t VOICE_SEATS = 4;

// Speech of 16,000 samples a second, full scale at 1. It begins once enough has come to go on
// without a gap.
void voice_chat_write(size_t seat, std::span<const float> samples);

// Adds what has come to the finished chunk, and makes the game quieter meanwhile.
void voice_chat_mix(std::span<SoundFrame, SOUND_CHUNK> chunk);

// How loud the game is left under the voices, 0.5 to 1. The music goes down further.
inline std::atomic<float> VOICE_DUCK = 1;
