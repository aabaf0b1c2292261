/*
 * Lists the sounds and music tracks with length, level, spectrum and broken rules, or saves a
 * single one as a WAV or a picture of its spectrum. Effects are looked up in the sound table and
 * their samples read from the effect bank; tracks come from the music bank. Both kinds end in the
 * same row_print for the list and the same recording_save for a file.
 */
#include <fmt/format.h>

#include <algorithm>

#include "audio/bank.h"
#include "audio/loudness.h"
#include "show.h"
#include "sound_file.h"
#include "sound_rules.h"
#include "sound_spectrum.h"

namespace {

// Five edges make four bands, each from one edge to the next. The header printed by sounds_show
// names the same limits and has to change with them.
constexpr float EDGES[] = {0, 150, 600, 2500, 20000};  // Hz

std::string shares_text(std::span<const float> samples, float rate) {
    const Spectrum spectrum = spectrum_of(samples, rate);
    std::string text;
    for (size_t i = 0; i + 1 < std::size(EDGES); ++i)
        text += fmt::format(" {:5.0f}", spectrum_share(spectrum, EDGES[i], EDGES[i + 1]));
    return text;
}

void row_print(std::string_view name, size_t variants, std::span<const float> samples, float rate,
               float level, const std::vector<std::string>& faults) {
    // The length follows from the count of samples: 22050 at a rate of 44100 are 0.50 s.
    fmt::print("{:<20} {:2} x {:5.2f} s {:6.1f} dB {}\n", name, variants,
               float(samples.size()) / rate, level, shares_text(samples, rate));
    for (const std::string& fault : faults) fmt::print("    {}\n", fault);
}

int sounds_show(Words) {
    fmt::print("{:<20} variants, length, level; shares in dB below 150, 600, 2500 Hz and above\n",
               "name");
    const EffectBank bank = effect_bank_read();
    for (const SoundSpec& spec : SOUND_TABLE) {
        // The bank is indexed by the sound's own value, not by the row of the table.
        const BankSound& sound = bank[size_t(spec.sound)];
        // Only variant 0 is measured for length and shares, while the count tells how many there
        // are.
        row_print(spec.name, sound.count, variant_samples(sound, 0), sound.rate, sound.level,
                  effect_faults(spec, sound));
    }
    for (const MusicTrack& track : music_bank_tracks()) {
        const std::vector<float> samples = track_samples(track);
        // The level of an effect is stored in the bank; that of a track is worked out here from
        // its samples.
        const float level = decibels_of(loudness_of(samples, MUSIC_RATE));
        row_print(track.name, 1, samples, MUSIC_RATE, level, track_faults(track));
    }
    return 0;
}

int recording_save(const std::string& path, std::span<const float> samples, float rate) {
    // The ending alone decides, in small letters: any other path gets a WAV.
    if (path.ends_with(".png"))
        spectrum_picture(path, samples, rate);
    else
        wav_write(path, samples, int(rate));
    fmt::print("{}\n", path);
    return 0;
}

// All variants, one after another.
int sound_show(Words words) {
    if (words.empty()) return 1;
    const auto spec = std::ranges::find(SOUND_TABLE, words[0], &SoundSpec::name);
    if (spec == SOUND_TABLE.end()) return 1;
    const EffectBank bank = effect_bank_read();
    const BankSound& sound = bank[size_t(spec->sound)];
    std::vector<float> samples;
    for (size_t variant = 0; variant < sound.count; ++variant) {
        const std::vector<float> piece = variant_samples(sound, variant);
        samples.insert(samples.end(), piece.begin(), piece.end());
    }
    // Without a second word the file is named after the sound and lands in the current directory.
    return recording_save(words.size() > 1 ? words[1] : words[0] + ".wav", samples, sound.rate);
}

int music_show(Words words) {
    if (words.empty()) return 1;
    const auto& tracks = music_bank_tracks();
    const auto track = std::ranges::find(tracks, words[0], &MusicTrack::name);
    if (track == tracks.end()) return 1;
    return recording_save(words.size() > 1 ? words[1] : words[0] + ".wav", track_samples(*track),
                          MUSIC_RATE);
}

// The chain goes on only while show_add gives true, which it always does, so all three are added.
// "sound music" is found before "sound" because it matches two words, and music_show then gets
// only what follows both.
const bool added =
    show_add({"sounds", "", "all sounds and tracks, and the rules they break", sounds_show}) &&
    show_add(
        {"sound", "NAME [WAV | PNG]", "a sound in all its variants, or its picture", sound_show}) &&
    show_add({"sound music", "NAME [WAV | PNG]", "a track, or its picture", music_show});

}  // namespace
