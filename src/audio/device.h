#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

#include "audio/mixer.h"

// The thread that mixes what is heard and feeds the sound card.

inline std::atomic<bool> AUDIO_LIVE = false;     // somebody hears the game
inline std::atomic<bool> AUDIO_STOP = false;     // the thread shall end
inline std::atomic<uint32_t> AUDIO_BUFFERS = 0;  // of 10 ms each, ahead of what is heard
inline std::atomic<uint32_t> AUDIO_CHUNKS = 0;   // mixed since the start
inline std::atomic<uint32_t> AUDIO_VOICES = 0;   // that sound now

// What the game hands to the audio thread. The mutex is held for copies alone.
struct AudioShared {
    std::mutex mutex;
    HeardNow heard{};
};
inline AudioShared AUDIO_SHARED;

// Takes what is there for the next chunk. Never waits: while the game copies, the new sounds come
// with the chunk after it.
void shared_take(HeardNow& heard);

// False when there is no device; the game then runs silent.
bool audio_start();

// Returns once the thread has ended, at once when there is none.
void audio_stop();
