/*
 * Turns a recipe into packed samples whose loudness is known. Both entry functions render through
 * variant_record, which works at twice the rate and halves it again, then scale the signal and
 * pass it to samples_pack. The variants of a sound share one last factor and report the loudness
 * it leaves them with, while a track is brought to a fixed loudness first and has its peaks bent
 * afterwards.
 */
#include "recording.h"

#include <algorithm>
#include <cmath>

#include "audio/blocks.h"
#include "audio/loudness.h"
#include "base/numbers.h"
#include "pack.h"
#include "render.h"

namespace {

constexpr float HIGHEST_PEAK = 0.89f;
constexpr float END_FADE = 0.04f;  // seconds
constexpr int MACHINE_VOICES = 6;  // category

constexpr float TRACK_RATE = 22050;
constexpr float TRACK_LEVEL = -17;  // dB
constexpr float SOFT_FROM = 0.7f;   // peaks beyond are bent
constexpr float SOFT_ROOM = 0.2f;

constexpr int HALF_TAPS = 31;

// A low-pass at half of all frequencies: sinc under a Hann window.
std::vector<float> half_band_taps() {
    std::vector<float> taps;
    float sum = 0;
    for (int i = -HALF_TAPS; i <= HALF_TAPS; ++i) {
        const float x = PI * float(i) / 2;
        // Dividing by HALF_TAPS + 1 puts the zeros of the window one step beyond the outermost
        // taps, so that these still count a little.
        const float window = (1 + std::cos(PI * float(i) / (HALF_TAPS + 1))) / 2;
        taps.push_back((i == 0 ? 1 : std::sin(x) / x) * window);
        sum += taps.back();
    }
    // With a sum of 1 a constant signal keeps its level.
    for (float& tap : taps) tap /= sum;
    return taps;
}

// Every second sample of what is left without the upper half of the frequencies.
Signal rate_halve(const Signal& signal, bool is_loop) {
    const std::vector<float> taps = half_band_taps();
    Signal padded(signal.size() + 2 * HALF_TAPS);
    std::ranges::copy(signal, padded.begin() + HALF_TAPS);
    if (is_loop) {
        // A loop is filtered across its seam: its end goes before its beginning and its beginning
        // after its end. This needs at least HALF_TAPS samples.
        std::copy(signal.end() - HALF_TAPS, signal.end(), padded.begin());
        std::copy(signal.begin(), signal.begin() + HALF_TAPS, padded.end() - HALF_TAPS);
    }
    Signal half(signal.size() / 2);
    // The middle tap meets signal[2 * i], so the filter delays nothing.
    for (size_t i = 0; i < half.size(); ++i)
        for (size_t tap = 0; tap < taps.size(); ++tap) half[i] += taps[tap] * padded[2 * i + tap];
    return half;
}

void end_fade(Signal& signal, float rate) {
    // Short sounds fade over a sixth of their length: 3000 samples at 22050 Hz give 500 and not
    // 882.
    const size_t length = std::min(size_t(END_FADE * rate), signal.size() / 6);
    for (size_t i = 0; i < length; ++i)
        signal[signal.size() - 1 - i] *= smooth(float(i) / float(length));
}

void scale(Signal& signal, float factor) {
    for (float& sample : signal) sample *= factor;
}

// Rendered at twice the rate, so that what is too high for the recording does not fold back.
Signal variant_record(const Recipe& recipe, Rendering how) {
    const float rate = how.rate;
    how.rate *= 2;
    how.samples *= 2;
    Signal signal = rate_halve(recipe_render(recipe, how), how.is_loop);
    // Fades after the filter, which would smear the end again, and with the rate of the result,
    // kept from before the doubling.
    if (!how.is_loop) end_fade(signal, rate);
    return signal;
}

float spread_of(const ListedSound& sound) {
    if (sound.variants == 1) return 0;
    return sound.category == MACHINE_VOICES ? 0.14f : 0.08f;
}

}  // namespace

size_t sound_samples(const ListedSound& sound) {
    // Whole milliseconds, for 0.65 s are a little less as a float.
    const int milliseconds = round_to<int>(sound.seconds * 1000);
    const int samples = (milliseconds * sound.rate + 500) / 1000;
    if (!sound.is_loop) return size_t(samples);
    // A loop has to fill whole blocks, so its length moves to the nearest multiple.
    return round_to<size_t>(float(samples) / BLOCK_SAMPLES) * BLOCK_SAMPLES;
}

Recording sound_record(const ListedSound& sound, const Recipe& recipe) {
    const float rate = float(sound.rate);
    std::vector<Signal> variants;
    float peak = 0;
    for (int variant = 0; variant < sound.variants; ++variant) {
        Signal signal = variant_record(recipe, {.name = sound.name,
                                                .variant = size_t(variant),
                                                .rate = rate,
                                                .samples = sound_samples(sound),
                                                .is_loop = sound.is_loop,
                                                .spread = spread_of(sound)});
        scale(signal, 1 / loudest_of(signal, rate));
        // The highest peak of all variants decides the common factor, which is why packing waits
        // for a second pass. A peak of 3.56 gives 0.89 / 3.56 = 0.25 for each of them, and they
        // stay equally loud.
        peak = std::max(peak, peak_of(signal));
        variants.push_back(std::move(signal));
    }
    // All of them had a loudness of 1.
    Recording recording{.level = decibels_of(HIGHEST_PEAK / peak)};
    for (Signal& signal : variants) {
        scale(signal, HIGHEST_PEAK / peak);
        recording.blocks += samples_pack(signal);
    }
    return recording;
}

Recording track_record(const ListedTrack& track, const Recipe& recipe) {
    Signal signal = variant_record(recipe, {.name = track.name,
                                            .rate = TRACK_RATE,
                                            .samples = track.samples,
                                            .is_loop = track.is_loop});
    scale(signal, factor_of_decibels(TRACK_LEVEL) / loudness_of(signal, TRACK_RATE));
    for (float& sample : signal) {
        const float beyond = std::abs(sample) - SOFT_FROM;
        if (beyond <= 0) continue;
        // The curve leaves SOFT_FROM with a slope of 1 and stays within 0.9: a sample of 1.1 is
        // 0.4 beyond and becomes 0.7 + 0.2 * tanh(2), about 0.89.
        sample = std::copysign(SOFT_FROM + SOFT_ROOM * std::tanh(beyond / SOFT_ROOM), sample);
    }
    return {.level = TRACK_LEVEL, .blocks = samples_pack(signal)};
}
