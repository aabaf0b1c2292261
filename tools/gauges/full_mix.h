#pragma once

#include <array>

#include "audio/mixer.h"

Room echoing_hall();

// The most that the mixer can have to do: all of its voices sound, each from another side, in a
// room that echoes, while the listener turns. The benchmark times it, a test judges it.
struct FullMix {
    Mixer mixer{};
    HeardNow heard{};
    std::array<SoundFrame, SOUND_CHUNK> chunk{};
};

FullMix full_mix_new(const EffectBank& bank);

// 10 ms.
void full_mix_step(FullMix& mix);
