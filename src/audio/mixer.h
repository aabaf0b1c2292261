#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "audio/bank.h"
#include "audio/decks.h"
#include "audio/hearing.h"
#include "audio/room.h"
#include "audio/voice.h"
#include "game/settings.h"
#include "platform/sound.h"

// Turns sounds at their places into what the ears hear. Knows no device: the audio thread sends
// the result to the loudspeakers, others may keep it.

// What there is to hear, from one tick or chunk on.
struct HeardNow {
    std::vector<HeardSound> one_shots{};  // that begin
    std::vector<HeardSound> loops{};      // that go on
    Listener listener{};
    Room room{};
    float deafen = 0;  // 0..1, by a blast nearby
    MusicRequest music{};
    std::optional<size_t> sting{};  // track that cuts in once
};

// Which recording of a sound comes next: each once before any comes again.
struct ShuffleBag {
    std::array<uint8_t, MOST_VARIANTS> order = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11};
    size_t position = MOST_VARIANTS;
    std::optional<uint8_t> last{};
};

// When each sound began last, by the mixer's clock.
using LastStarts = std::array<std::optional<int64_t>, SOUND_TABLE.size()>;

struct Mixer {
    EffectBank bank{};
    std::span<const MusicTrack> tracks{};
    AudioSettings settings{};
    uint32_t rng = 1;   // not 0
    int64_t clock = 0;  // frames
    std::array<Voice, 64> one_shots{};
    std::array<Voice, MOST_LOOPS> loops{};
    std::array<ShuffleBag, SOUND_TABLE.size()> bags{};
    LastStarts own_starts{};  // what others do does not silence the marine's own
    LastStarts placed_starts{};
    VoiceSpace space{};
    RoomSound room{};
    Decks decks{};
    float duck = 1;     // of other sounds under a loud shot
    float limiter = 1;  // gain
    float deafness = 0;
    float deaf_gain = 1;
    float deaf_left = 0;  // states of its low-pass filter
    float deaf_right = 0;
};

// The next 10 ms.
void mixer_render_chunk(Mixer& mixer, const HeardNow& heard,
                        std::span<SoundFrame, SOUND_CHUNK> out);

// What began with this piece of time does not begin again with the next.
void heard_begun(HeardNow& heard);

// All of a row of ticks, each 1/60 s.
std::vector<SoundFrame> mixer_render_ticks(Mixer& mixer, std::span<const HeardNow> ticks);

// Which recording of the sound comes next.
size_t mixer_next_variant(Mixer& mixer, Sound sound);

// Voices that sound.
uint32_t mixer_voices(const Mixer& mixer);
