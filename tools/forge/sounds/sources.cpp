/*
 * Blocks that write a sound into the signal instead of changing what is there. The tones first
 * turn a frequency, which may move and wander, into a phase between 0 and 1 for each sample, store
 * it in the signal and then replace it by the wave. Random phases and noise come from the
 * generators of the stage, so the same seed gives the same sound.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "blocks.h"

namespace {

// Lets a frequency wander by up to `reach` of itself.
Moves wandering(Moves frequency, float reach, size_t samples, const Stage& stage) {
    if (reach == 0) return frequency;
    const RandomCurve curve = random_curve(40, -1, 1, samples, stage);
    // A reach of 0.01 keeps 440 Hz between 435.6 and 444.4. The last knot may lie beyond the
    // signal, hence the limit.
    for (size_t knot = 0; knot < frequency.knots.size(); ++knot)
        frequency.knots[knot] *= 1 + reach * curve.at(std::min(knot * KNOT, samples));
    return frequency;
}

// A bare jump from 1 to -1 would sound of frequencies that no recording can hold: it is spread
// over the samples beside it.
float saw_value(float place, float step) {
    float value = 2 * place - 1;
    if (place < step) {
        const float t = place / step;
        // Both sides meet at 0 in the jump. With a step of 0.1, place 0.05 gives -0.65 instead of
        // -0.9, and place 0.95 gives 0.65.
        value -= t + t - t * t - 1;
    } else if (place > 1 - step) {
        const float t = (place - 1) / step;
        value -= t * t + t + t + 1;
    }
    return value;
}

}  // namespace

void click_make(Signal& signal, const Call& call, const Stage& stage) {
    const float step = call.values[0].start() / stage.rate;
    // One raised cosine, from 0 up to 1 and back: 1000 Hz at 44100 Hz take 45 samples. The rest of
    // the signal is left as it is.
    const size_t length = std::min(size_t(1 / step) + 1, signal.size());
    for (size_t i = 0; i < length; ++i) signal[i] = (1 - std::cos(TAU * float(i) * step)) / 2;
}

void noise_make(Signal& signal, const Call&, const Stage& stage) {
    // A reference, so that the next block of the layer goes on where this noise ended.
    uint64_t& generator = stage.generators[stage.layer];
    for (float& sample : signal)
        sample = 2 * unit_of_bits(uint32_t(splitmix_draw(generator) >> 32)) - 1;
}

void sine_make(Signal& signal, const Call& call, const Stage& stage) {
    const size_t samples = signal.size();
    signal = cycles_of(wandering(call.values[0], call.values[1].start(), samples, stage), 0,
                       samples, stage);
    for (float& sample : signal) sample = std::sin(TAU * sample);
}

void saw_make(Signal& signal, const Call& call, const Stage& stage) {
    const size_t samples = signal.size();
    // Kept, because the saw needs it twice: for the phase and for the width of the smoothed jump.
    const Moves frequency = wandering(call.values[0], call.values[1].start(), samples, stage);
    signal = cycles_of(frequency, draw_unit(stage), samples, stage);
    for (size_t i = 0; i < samples; ++i)
        signal[i] = saw_value(signal[i], frequency.at(i) / stage.rate);
}

// The difference of two saws, which also has a mean of 0.
void square_make(Signal& signal, const Call& call, const Stage& stage) {
    const size_t samples = signal.size();
    const Moves frequency = wandering(call.values[0], call.values[1].start(), samples, stage);
    const Moves& width = call.values[2];
    signal = cycles_of(frequency, draw_unit(stage), samples, stage);
    for (size_t i = 0; i < samples; ++i) {
        const float step = frequency.at(i) / stage.rate;
        // The second saw runs ahead by 1 - width. With a width of 0.25 the result is 1.5 for a
        // quarter of the cycle and -0.5 for the rest.
        const float other = signal[i] + 1 - width.at(i);
        signal[i] = saw_value(other < 1 ? other : other - 1, step) - saw_value(signal[i], step);
    }
}
