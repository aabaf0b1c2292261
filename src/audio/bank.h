#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "audio/blocks.h"
#include "audio/sound_table.h"

// The recordings of all sounds and the music, made by the build and linked into the program. They
// stay packed there: whoever plays one has a BlockDecoder.

constexpr size_t MOST_VARIANTS = 12;

struct BankVariant {
    std::span<const uint8_t> data{};  // blocks; none of them: so many samples of silence
    uint32_t samples = 0;
};

struct BankSound {
    std::array<BankVariant, MOST_VARIANTS> variants{};
    size_t count = 0;  // 0: the sound is mute
    float rate = 22050;
    float level = 0;  // loudness of the recordings in dB, see `SoundSpec::gain`
    bool loop = false;
};

// By Sound.
using EffectBank = std::array<BankSound, SOUND_TABLE.size()>;

// A bank of another kind or with another count of entries is empty. What lies behind a fault is
// silent, what is no sound of the game is left out.
EffectBank effect_bank_read(std::string_view bank, size_t entries);

// The program's own.
EffectBank effect_bank_read();

constexpr float MUSIC_RATE = 22050;

struct MusicTrack {
    std::string name{};
    std::span<const uint8_t> data{};
    uint32_t samples = 0;
    bool loop = false;
};

// All tracks or, after any fault, none.
std::vector<MusicTrack> music_bank_read(std::string_view bank);

// The program's own, read when they are first asked for.
const std::vector<MusicTrack>& music_bank_tracks();

BlockDecoder variant_decoder(const BankSound& sound, size_t variant);
BlockDecoder track_decoder(const MusicTrack& track);
