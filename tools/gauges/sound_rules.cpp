/*
 * Checks decoded recordings for clicks, wrong levels and missing or crowded ranges of frequency.
 * effect_faults goes through the variants of one sound and track_faults takes one piece of music;
 * both collect their lines in a Faults. What loops is tested at its join and for evenness, what
 * plays once at its beginning and end, and the spectrum then shows whether enough energy lies
 * where it is needed.
 */
#include "sound_rules.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "audio/loudness.h"
#include "sound_spectrum.h"

namespace {

constexpr float ANY_HIGH = std::numeric_limits<float>::max();

std::vector<float> decoded(BlockDecoder decoder) {
    // Gets its full size first, because the decoder writes into the span that it is given.
    std::vector<float> samples(decoder.total);
    block_decode(decoder, samples);
    return samples;
}

// Root of the mean square of each stretch, the last part of one left out.
std::vector<float> stretch_levels(std::span<const float> samples, size_t length) {
    std::vector<float> levels;
    // 1000 samples in stretches of 300 give three levels, and the last 100 samples are dropped.
    // The length has to be above 0, or the loop would not advance.
    for (size_t start = 0; start + length <= samples.size(); start += length) {
        float sum = 0;
        for (const float sample : samples.subspan(start, length)) sum += sample * sample;
        levels.push_back(std::sqrt(sum / float(length)));
    }
    return levels;
}

float largest_step(std::span<const float> samples) {
    float largest = 0;
    for (size_t i = 1; i < samples.size(); ++i)
        largest = std::max(largest, std::abs(samples[i] - samples[i - 1]));
    return largest;
}

// They are played through the bus that bends loud waves, and need weight there.
constexpr Sound HEAVY[] = {
    Sound::shotgun_fire,   Sound::rocket_fire,     Sound::rail_fire,      Sound::imploder_fire,
    Sound::explosion_near, Sound::explosion_small, Sound::imploder_blast, Sound::break_barrel,
    Sound::boss_slam,      Sound::death_boss,      Sound::erupt,          Sound::land_heavy,
};

bool is_warning(std::string_view name) {
    constexpr std::string_view WARNINGS[] = {"windup_",     "mine_",        "aim_rise",
                                             "rail_charge", "swarm_locked", "shell_whistle"};
    return std::ranges::any_of(WARNINGS, [&](auto start) { return name.starts_with(start); });
}

// The prefix goes in front of each line added after it was set; effect_faults renews it for each
// variant, and music leaves it empty.
struct Faults {
    std::vector<std::string> lines{};
    std::string prefix{};

    void unless(bool holds, std::string line) {
        if (!holds) lines.push_back(prefix + std::move(line));
    }
};

void loop_check(Faults& faults, std::span<const float> samples, float rate) {
    // A join is heard as a click when it stands out, so it may be no larger than the largest step
    // within the recording.
    const float join = std::abs(samples.front() - samples.back());
    const float inside = largest_step(samples);
    faults.unless(join <= inside, fmt::format("joins with a step of {:.3f}", join));
    // Needs at least a quarter of a second of samples, as the loudest and quietest of no stretches
    // are undefined.
    const auto levels = stretch_levels(samples, size_t(rate / 4));
    const float range = decibels_of(std::ranges::max(levels) / std::ranges::min(levels));
    faults.unless(range <= 12, fmt::format("is uneven by {:.1f} dB", range));
}

void one_shot_check(Faults& faults, std::span<const float> samples, float rate, bool may_swell) {
    // Stretches of 5 ms, of which the first 12 cover 60 ms. The loudest of these may lie at most
    // 20 dB, a factor of 10, below the loudest of all.
    const auto levels = stretch_levels(samples, size_t(rate / 200));
    const std::span first(levels.data(), std::min<size_t>(12, levels.size()));
    const float delay = decibels_of(std::ranges::max(levels) / std::ranges::max(first));
    // The line gives just the excess: a delay of 26 dB reads as 6.0 dB too low.
    faults.unless(may_swell || delay <= 20, fmt::format("begins {:.1f} dB too low", delay - 20));
    // The last millisecond has to be close to silence, since a wave cut off higher up clicks.
    const float end = peak_of(samples.last(size_t(rate / 1000)));
    faults.unless(end < 0.02f, fmt::format("ends at {:.3f}", end));
}

void balance_check(Faults& faults, const SoundSpec& spec, const Spectrum& spectrum) {
    // Shares are of energy, so -10 dB asks for a tenth of the whole and -12 dB for about a
    // sixteenth.
    const auto need = [&](float from, float to, float least) {
        const float share = spectrum_share(spectrum, from, to);
        faults.unless(share >= least,
                      fmt::format("only {:.1f} dB of it from {} Hz on", share, from));
    };
    if (std::ranges::find(HEAVY, spec.sound) != std::end(HEAVY)) need(0, 150, -9);
    if (is_warning(spec.name)) need(1000, 4000, -10);
    need(400, ANY_HIGH, -12);  // small loudspeakers play nothing else
}

}  // namespace

std::vector<float> variant_samples(const BankSound& sound, size_t variant) {
    return decoded(variant_decoder(sound, variant));
}

std::vector<float> track_samples(const MusicTrack& track) {
    return decoded(track_decoder(track));
}

std::vector<std::string> effect_faults(const SoundSpec& spec, const BankSound& sound) {
    Faults faults;
    faults.unless(sound.count == spec.variants, fmt::format("has {} variants", sound.count));
    // Gain beyond the recorded level also lifts the noise in it, so 6 dB is the most allowed.
    faults.unless(spec.gain - sound.level <= 6, "has to be played much louder than recorded");
    for (size_t variant = 0; variant < sound.count; ++variant) {
        faults.prefix = fmt::format("variant {}: ", variant);
        const std::vector<float> samples = variant_samples(sound, variant);
        const float level = decibels_of(loudest_of(samples, sound.rate));
        // The stored level has to agree with what the samples really measure, to within 0.5 dB.
        faults.unless(std::abs(level - sound.level) <= 0.5f,
                      fmt::format("is at {:.1f} dB instead of {:.1f}", level, sound.level));
        float sum = 0;
        for (const float sample : samples) sum += sample;
        // A wave that does not swing around 0 jumps where it starts and stops.
        const float mean = std::abs(sum) / float(samples.size());
        faults.unless(mean <= 0.01f, fmt::format("has a mean of {:.3f}", mean));
        if (sound.loop) {
            // The length has to be a whole number of blocks, so that the loop can begin again at
            // the edge of one.
            faults.unless(samples.size() % BLOCK_SAMPLES == 0, "ends within a block");
            if (spec.sound != Sound::low_health) loop_check(faults, samples, sound.rate);
        } else {
            // Distant sounds may swell, so their slow beginning is not held against them.
            const bool is_distant = spec.category == SoundCategory::distant;
            one_shot_check(faults, samples, sound.rate, is_distant);
        }
        balance_check(faults, spec, spectrum_of(samples, sound.rate));
    }
    return faults.lines;
}

std::vector<std::string> track_faults(const MusicTrack& track) {
    Faults faults;
    const std::vector<float> samples = track_samples(track);
    const float level = decibels_of(loudness_of(samples, MUSIC_RATE));
    // Admits -17.5 to -16.5 dB.
    faults.unless(std::abs(level + 17) <= 0.5f, fmt::format("is at {:.1f} dB", level));
    // The same range in which balance_check wants warnings to be strong; music may put at most -8
    // dB, about 16 % of its energy, there.
    const float voices = spectrum_share(spectrum_of(samples, MUSIC_RATE), 1000, 4000);
    faults.unless(voices <= -8, fmt::format("covers voices and warnings: {:.1f} dB", voices));
    if (track.loop) {
        loop_check(faults, samples, MUSIC_RATE);
    } else {
        const size_t edge = size_t(MUSIC_RATE / 1000);
        const float start = peak_of(std::span(samples).first(edge));
        const float end = peak_of(std::span(samples).last(edge));
        faults.unless(start < 0.02f && end < 0.02f, "does not begin and end in silence");
    }
    return faults.lines;
}
