/*
 * Gives the mixer a full load: each one-shot voice and each loop plays the same recording from its
 * own direction. full_mix_new fills them once, and each full_mix_step turns the listener a little
 * and renders one chunk into the mix.
 */
#include "full_mix.h"

#include <cmath>

namespace {

constexpr float FAR = 700;

// It never ends.
HeardSound hum_from(float angle) {
    return {
        .placed = true,
        .pos = Vec3{FAR * std::sin(angle), 0, FAR * std::cos(angle)},
        .cutoff = 6000,
        .reverb = 0.5f,
        .sound = Sound::src_fan
    };
}

}  // namespace

Room echoing_hall() {
    Room room{.valid = true, .late_size = 0.05f, .decay = 1.5f, .damping = 5000, .late_gain = 0.3f};
    // The echoes follow each other at 0.02, 0.04, 0.06 and so on.
    for (size_t i = 0; i < room.taps.size(); ++i)
        room.taps[i] = {.delay = 0.02f * float(i + 1), .gain = 0.2f, .cutoff = 4000};
    return room;
}

FullMix full_mix_new(const EffectBank& bank) {
    FullMix mix{
        .mixer = {.bank = bank           },
        .heard = { .listener = {.valid = true, .right = {1, 0}}, .room = echoing_hall()}
    };
    const BankSound& recording = bank[size_t(Sound::src_fan)];
    float angle = 0;
    for (Voice& voice : mix.mixer.one_shots) {
        angle += 0.1f;
        // The pitch sways between 0.9 and 1.1 from voice to voice, so they don't run through the
        // recording in step.
        voice = voice_start(recording, hum_from(angle), {.pitch = 1 + 0.1f * std::sin(angle)},
                            {.listener = mix.heard.listener});
    }
    for (uint32_t emitter = 1; emitter <= MOST_LOOPS; ++emitter) {
        mix.heard.loops.push_back(hum_from(0.2f * float(emitter)));
        mix.heard.loops.back().emitter = emitter;
    }
    return mix;
}

void full_mix_step(FullMix& mix) {
    // Taken from the mixer's clock, 0.01 radian a chunk, so a full turn takes about 628 chunks.
    const float angle = 0.01f * float(mix.mixer.clock / int64_t(SOUND_CHUNK));
    mix.heard.listener.right = {std::cos(angle), std::sin(angle)};
    mixer_render_chunk(mix.mixer, mix.heard, mix.chunk);
}
