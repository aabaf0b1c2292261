/*
 * Shapes a signal in place with filters, ringing bodies, vowels, echo and reverb. Each effect
 * builds fresh state for its call, puts the work on one sample into a lambda and hands that to
 * pass_through, which decides which samples are fed and when. Filter must be tuned before it is
 * fed, and this happens at multiples of KNOT, so each pass has to begin at such a multiple. The
 * tables of materials and vowels serve both the checks on words and the effects that look those
 * words up.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "blocks.h"

namespace {

// Sends the signal through what remembers. What goes round has been round before: its end is heard
// first, for as long as anything of it still matters.
template <class Filter>
void pass_through(Signal& signal, const Stage& stage, float memory, Filter filter) {
    // The results of this round are thrown away; only the filter's state is kept. The signal must
    // still be untouched here, so this comes before the loop that overwrites it.
    if (stage.is_loop) {
        const size_t last = std::min(size_t(memory * stage.rate), signal.size());
        // Rounded down to a knot, so that the first sample tunes the filter: with 1000 samples and
        // a last of 100 it starts at 896, not 900.
        for (size_t i = (signal.size() - last) / KNOT * KNOT; i < signal.size(); ++i)
            filter(signal[i], i);
    }
    for (size_t i = 0; i < signal.size(); ++i) signal[i] = filter(signal[i], i);
}

constexpr float FILTER_MEMORY = 1;

// A state-variable filter, which stays sound while its frequency moves.
struct Filter {
    float band = 0;
    float low = 0;
    float high = 0;

    float damping = 1;
    float a = 0;
    float g = 0;
    float state_1 = 0;
    float state_2 = 0;

    void tune(float frequency, float q, float rate) {
        // The tangent grows without bound towards half the rate, so the frequency stops at 0.45 of
        // it, which is 21600 Hz at a rate of 48000.
        g = std::tan(PI * std::min(frequency / rate, 0.45f));
        damping = 1 / q;
        a = 1 / (1 + g * (g + damping));
    }
    // Solves for the band first, then derives low and high from it, so the order matters. The two
    // states carry over when tune changes the coefficients, which is why a moving frequency makes
    // no break.
    void feed(float x) {
        band = (state_1 + g * (x - state_2)) * a;
        low = state_2 + g * band;
        high = x - damping * band - low;
        state_1 = 2 * band - state_1;
        state_2 = 2 * low - state_2;
    }
};

template <class Output>
void filter_apply(Signal& signal, const Call& call, const Stage& stage, Output output) {
    Filter filter;
    pass_through(signal, stage, FILTER_MEMORY, [&](float x, size_t i) {
        // Tuning needs a tangent, so it is done once for 32 samples and not for each.
        if (i % KNOT == 0) filter.tune(call.values[0].at(i), call.values[1].at(i), stage.rate);
        filter.feed(x);
        return output(filter);
    });
}

struct OnePole {
    float share = 0;
    float value = 0;
    // The part of the distance to the input that is covered with each sample: at 4000 Hz and a
    // rate of 48000 about 0.41.
    OnePole(float frequency, float rate) : share(1 - std::exp(-TAU * frequency / rate)) {}
    float feed(float x) { return value += (x - value) * share; }
};

// How a struck body rings: its tones as multiples of the lowest, and how much sooner the higher
// ones fade.
struct Material {
    std::string_view name;
    float fading;
    // At most MOST_TONES, as the index of a tone is also its slot in Resonators. The sheet fills
    // all 16.
    std::vector<float> tones;
};
// clang-format off
const auto MATERIALS = std::to_array<Material>({
    {"bar",   0.6f,  {1, 2.756, 5.404, 8.933, 13.34, 18.64}},
    {"plate", 0.55f, {1, 1.52, 2.06, 2.71, 3.36, 4.12, 5.27, 6.49, 8.11, 9.7, 11.9}},
    {"sheet", 0.45f, {1, 1.23, 1.61, 1.94, 2.37, 2.75, 3.19, 3.83,
                      4.4, 5.06, 5.9, 6.71, 7.77, 8.94, 10.3, 11.9}},
    {"bell",  0.7f,  {0.5, 1, 1.183, 1.506, 2, 2.514, 2.662, 3.011, 4.166, 5.433}},
    {"glass", 0.35f, {1, 2.32, 4.25, 6.63, 9.38, 12.22}},
    {"stone", 0.8f,  {1, 1.43, 1.94, 2.61, 3.3, 4.22, 5.1, 6.4}},
    {"skin",  0.9f,  {1, 1.594, 2.136, 2.296, 2.653, 2.918, 3.156, 3.5}},
});
// clang-format on

constexpr size_t MOST_TONES = 16;

// Resonators side by side. Those that are not needed stay silent, so that all run at once.
struct Resonators {
    std::array<float, MOST_TONES> input{};
    std::array<float, MOST_TONES> last{};
    std::array<float, MOST_TONES> second{};
    std::array<float, MOST_TONES> y1{};
    std::array<float, MOST_TONES> y2{};

    // The decay is in samples, and after that many the tone has fallen to a thousandth: a decay of
    // 1000 gives a shrink of about 0.993. The sine in the input makes all tones answer a click
    // about equally loud, whatever their frequency.
    void add(size_t i, float turn, float decay, float gain) {
        const float shrink = std::pow(10.0f, -3 / decay);
        input[i] = gain * std::sin(turn);
        last[i] = 2 * shrink * std::cos(turn);
        second[i] = -shrink * shrink;
    }
    float feed(float x) {
        float sum = 0;
        for (size_t i = 0; i < MOST_TONES; ++i) {
            const float y = input[i] * x + last[i] * y1[i] + second[i] * y2[i];
            y2[i] = y1[i];
            y1[i] = y;
            sum += y;
        }
        return sum;
    }
};

struct Vowel {
    char letter;
    std::array<float, 3> formants;  // Hz
};
constexpr Vowel VOWELS[] = {
    {'a', {730, 1090, 2440}},
    {'e', {530, 1840, 2480}},
    {'i', {270, 2290, 3010}},
    {'o', {570, 840, 2410} },
    {'u', {300, 870, 2240} },
};
constexpr std::array<float, 3> FORMANT_Q = {5, 8, 9};
constexpr std::array<float, 3> FORMANT_GAINS = {1, 0.6f, 0.35f};

// Gives the end of VOWELS, not null, for a letter that is not there.
const Vowel* vowel_of(char letter) {
    return std::ranges::find(VOWELS, letter, &Vowel::letter);
}

// A formant on its way from letter to letter, `place` from 0 to 1.
float formant_at(std::string_view letters, size_t formant, float place) {
    // With "aei" and a place of 0.75 the way is 1.5, so it stands halfway from e to i, and the
    // first formant is about 378 Hz. All letters must be in VOWELS.
    const float way = place * float(letters.size() - 1);
    const size_t from = std::min(size_t(way), letters.size() - 1);
    const size_t to = std::min(from + 1, letters.size() - 1);
    const float a = vowel_of(letters[from])->formants[formant];
    const float b = vowel_of(letters[to])->formants[formant];
    // Moves by equal ratios, so the glide sounds even in pitch.
    return a * std::pow(b / a, way - float(from));
}

// The last samples, for whoever asks for one between two of them.
struct DelayLine {
    std::vector<float> samples;
    size_t next = 0;

    // Reading between samples also touches the one after the whole delay: for 100.5 these are 100
    // and 101, out of 102 kept.
    explicit DelayLine(float longest) : samples(size_t(longest) + 2) {}
    void push(float x) {
        samples[next] = x;
        next = next + 1 == samples.size() ? 0 : next + 1;
    }
    // The slot at next is the oldest, so before a push a delay of 1 gives the newest sample.
    float back(size_t delay) const {
        return samples[next >= delay ? next - delay : next + samples.size() - delay];
    }
    float back(float delay) const {
        const size_t whole = size_t(delay);
        return mix(back(whole), back(whole + 1), delay - float(whole));
    }
};

// Eight lines that feed each other.
struct RoomLine {
    DelayLine line;
    size_t delay;
    OnePole damping;
    float loss;
    // Held until the sum of all lines is known, which each push needs.
    float out = 0;
};
constexpr float ROOM_DELAYS[] = {0.0297f, 0.0371f, 0.0411f, 0.0473f,
                                 0.0539f, 0.0617f, 0.0713f, 0.0833f};

}  // namespace

bool is_material(std::string_view word) {
    return std::ranges::find(MATERIALS, word, &Material::name) != MATERIALS.end();
}

bool is_vowels(std::string_view word) {
    return std::ranges::all_of(word, [](char c) { return vowel_of(c) != std::end(VOWELS); });
}

void low_pass(Signal& signal, const Call& call, const Stage& stage) {
    filter_apply(signal, call, stage, [](const Filter& filter) { return filter.low; });
}

void high_pass(Signal& signal, const Call& call, const Stage& stage) {
    filter_apply(signal, call, stage, [](const Filter& filter) { return filter.high; });
}

// The band alone peaks at q times the input; the damping, 1 / q, brings that back to 1.
void band_pass(Signal& signal, const Call& call, const Stage& stage) {
    filter_apply(signal, call, stage,
                 [](const Filter& filter) { return filter.damping * filter.band; });
}

void resonate(Signal& signal, const Call& call, const Stage& stage) {
    // The word must have passed is_material, as the result of the search is used unchecked.
    const Material& material = *std::ranges::find(MATERIALS, call.word, &Material::name);
    const float decay = call.values[1].start();
    Resonators resonators;
    for (size_t i = 0; i < material.tones.size(); ++i) {
        // Both draws come before a tone can be skipped, so the pitch does not change how many are
        // made. A spread of 0.1 detunes by up to a fortieth of an octave.
        const float detune = std::exp2(stage.spread * draw_signed(stage) / 4);
        const float gain = std::exp2(8 * stage.spread * draw_signed(stage)) / (1 + float(i) / 4);
        const float turns = call.values[0].start() * material.tones[i] * detune / stage.rate;
        if (turns > 0.42f) continue;
        // For the bar's second tone 2.756 to the power of -0.6 is about 0.54, so it rings about
        // half as long as the first.
        const float fading = std::pow(material.tones[i], -material.fading);
        resonators.add(i, TAU * turns, decay * fading * stage.rate, gain);
    }
    pass_through(signal, stage, 1.5f * decay, [&](float x, size_t) { return resonators.feed(x); });
}

void speak(Signal& signal, const Call& call, const Stage& stage) {
    std::array<Filter, 3> formants;
    const auto tune = [&](size_t i) {
        // In the round before a loop the index is near the end, so the formants stand where the
        // word ends.
        const float place = float(i) / float(signal.size());
        for (size_t k = 0; k < 3; ++k) {
            const float frequency = formant_at(call.word, k, place) * call.values[0].at(i);
            formants[k].tune(frequency, FORMANT_Q[k], stage.rate);
        }
    };
    pass_through(signal, stage, FILTER_MEMORY, [&](float x, size_t i) {
        if (i % KNOT == 0) tune(i);
        float sum = 0;
        for (size_t k = 0; k < 3; ++k) {
            formants[k].feed(x);
            sum += FORMANT_GAINS[k] * formants[k].damping * formants[k].band;
        }
        return sum;
    });
}

void echo_apply(Signal& signal, const Call& call, const Stage& stage) {
    const Moves& delay = call.values[0];
    const float gain = call.values[1].start();
    // Values between knots never exceed the largest knot, so this length is enough for a moving
    // delay.
    DelayLine line(std::ranges::max(delay.knots) * stage.rate + 1);
    OnePole damping(call.values[2].start(), stage.rate);
    pass_through(signal, stage, FILTER_MEMORY, [&](float x, size_t i) {
        // The line is read before the new sample is pushed, so the shortest delay is one sample.
        const float late = line.back(std::max(delay.between(i) * stage.rate, 1.0f));
        // The damped echo goes back into the line, so each repeat is duller and weaker: a gain of
        // 0.5 gives at most 0.5, then 0.25.
        const float y = x + gain * damping.feed(late);
        line.push(y);
        return y;
    });
}

void room_apply(Signal& signal, const Call& call, const Stage& stage) {
    const float decay = call.values[0].start();
    const float wet = call.values[1].start();
    std::vector<RoomLine> lines;
    for (const float delay : ROOM_DELAYS) {
        // Decays under a second shorten the lines too, down to a quarter of their length.
        const float seconds = delay * clamp(decay, 0.25f, 1);
        const size_t samples = size_t(seconds * stage.rate);
        // The loss is for one trip: 0.0297 s at a decay of 2 s keeps about 0.90, and trips that
        // add up to 2 s leave a thousandth.
        lines.push_back({DelayLine(float(samples)), samples, OnePole(4000, stage.rate),
                         std::pow(10.0f, -3 * seconds / decay)});
    }
    pass_through(signal, stage, decay, [&](float x, size_t) {
        float sum = 0;
        float reverb = 0;
        for (size_t j = 0; j < lines.size(); ++j) {
            RoomLine& line = lines[j];
            line.out = line.damping.feed(line.line.back(line.delay)) * line.loss;
            sum += line.out;
            reverb += j % 2 == 0 ? line.out : -line.out;
        }
        // Taking off a quarter of the sum mixes the eight lines without changing their total
        // energy, so only loss and damping make the room fade. Eight outputs of 1 sum to 8, and
        // each line gets -1 back.
        for (RoomLine& line : lines) line.line.push(x + line.out - sum / 4);
        return (1 - wet) * x + wet * reverb;
    });
}
