#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "audio/bank.h"
#include "audio/bus.h"
#include "audio/hearing.h"
#include "audio/playback.h"

// One sound that plays now, somewhere around the listener's head.

struct EarPlace {
    float gain = 0;
    float delay = 0;   // frames: the far ear hears it later
    float shadow = 1;  // share of a low-pass filter: the head is in between
};

struct VoicePlace {
    EarPlace left{};
    EarPlace right{};
    float gain = 0;
    float send = 0;     // to the room
    float lowpass = 1;  // share
};

constexpr size_t EAR_DELAY = 32;  // frames that are kept for the far ear

struct Voice {
    bool active = false;
    bool releasing = false;
    Sound sound{};
    SoundCategory category{};  // that it counts for
    HeardSound heard{};        // to place it again when the listener turns
    Playback playback{};
    float natural_speed = 1;  // samples for each frame at a pitch of 1
    uint32_t speed = 0;       // with the pitch, see playback_speed
    uint32_t delay = 0;       // frames until it begins
    uint32_t elapsed = 0;     // frames since then
    uint32_t length = 1;      // frames that the recording lasts
    float score = 0;          // how much it matters, in decibels
    float correction = 1;     // from the loudness of the recording to that of the sound
    float level = 1;          // 0..1, fades in and out
    float attack = 1;         // of the level, a frame
    float release = 0;
    VoicePlace place{};
    VoicePlace goal{};  // that the place glides to
    std::array<float, 2> lowpass{};
    float shadow_left = 0;
    float shadow_right = 0;
    std::array<float, EAR_DELAY> past{};  // what the ears have yet to hear
};

// The ears of the listener, and how far apart left and right shall sound: 0 to 1.
struct VoiceSpace {
    Listener listener{};
    float width = 1;
};

struct VoiceStart {
    size_t variant = 0;
    float pitch = 1;
    float from = 0;  // share of the recording that is left out
};
Voice voice_start(const BankSound& recording, const HeardSound& heard, VoiceStart how,
                  const VoiceSpace& space);

// Lets it glide to where it is heard now.
void voice_place(Voice& voice, const HeardSound& heard, const VoiceSpace& space);

void voice_set_pitch(Voice& voice, float pitch);

// Adds the next piece to what the ears hear and to what the room gets. Ends the voice after its
// last one.
void voice_render(Voice& voice, StereoBus& bus, MonoBus& send);
