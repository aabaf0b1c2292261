#pragma once

#include <atomic>
#include <cstdint>

// The thread that feeds the sound card.

inline std::atomic<bool> AUDIO_LIVE = false;     // somebody hears the game
inline std::atomic<uint32_t> AUDIO_BUFFERS = 0;  // of 10 ms each, ahead of what is heard
inline std::atomic<uint32_t> AUDIO_CHUNKS = 0;   // mixed since the start
inline std::atomic<uint32_t> AUDIO_VOICES = 0;   // that sound now

// False when there is no device; the game then runs silent.
bool audio_start();

// Returns once the thread has ended, at once when there is none.
void audio_stop();
