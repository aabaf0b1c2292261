/*
 * Blocks that reshape a signal in place, mostly by multiplying each sample with a gain. Settings
 * come from call.values by position: start() reads one value for the whole signal, while at() and
 * between() follow a value that moves. Those with a rhythm take their phase from cycles_of,
 * counted in cycles.
 */
#include <algorithm>
#include <cmath>

#include "audio/loudness.h"
#include "base/numbers.h"
#include "blocks.h"

void envelope_apply(Signal& signal, const Call& call, const Stage& stage) {
    const float attack = call.values[0].start() * stage.rate;
    const float decay = call.values[1].start() * stage.rate;
    // Rounded up, so that the fall begins at or after the attack and its gain does not exceed 1.
    // An attack of 0 skips the rise and its division.
    const size_t top = std::min(size_t(std::ceil(attack)), signal.size());
    for (size_t i = 0; i < top; ++i) {
        const float rise = std::sin(PI / 2 * float(i) / attack);
        signal[i] *= rise * rise;
    }
    // After `decay` samples the gain is down to 1/1000, which is 60 dB.
    const float fall = std::log(1000.0f) / decay;
    for (size_t i = top; i < signal.size(); ++i) signal[i] *= std::exp((attack - float(i)) * fall);
}

void volume_apply(Signal& signal, const Call& call, const Stage&) {
    for (size_t i = 0; i < signal.size(); ++i) signal[i] *= call.values[0].between(i);
}

void tremolo_apply(Signal& signal, const Call& call, const Stage& stage) {
    const Signal cycles = cycles_of(call.values[0], 0, signal.size(), stage);
    const Moves& depth = call.values[1];
    const float sharpness = call.values[2].start();
    for (size_t i = 0; i < signal.size(); ++i) {
        const float wave = (1 + std::cos(TAU * cycles[i])) / 2;
        // Sharpness narrows the loud part: a wave of 0.5 with sharpness 3 is 0.125, and with depth
        // 0.8 the gain is 0.2 + 0.1 = 0.3.
        signal[i] *= 1 - depth.at(i) + depth.at(i) * std::pow(wave, sharpness);
    }
}

void ring_modulate(Signal& signal, const Call& call, const Stage& stage) {
    const Signal cycles = cycles_of(call.values[0], draw_unit(stage), signal.size(), stage);
    for (size_t i = 0; i < signal.size(); ++i) signal[i] *= std::sin(TAU * cycles[i]);
}

void wobble_apply(Signal& signal, const Call& call, const Stage& stage) {
    const RandomCurve curve = random_curve(call.values[0].start(), 0, 1, signal.size(), stage);
    const float depth = call.values[1].start();
    for (size_t i = 0; i < signal.size(); ++i) signal[i] *= 1 - depth + depth * curve.at(i);
}

void drive_apply(Signal& signal, const Call& call, const Stage&) {
    const float peak = peak_of(signal);
    if (peak == 0) return;
    const float drive = call.values[0].start();
    const float most = std::tanh(drive);
    // Measured against the peak, so quiet signals bend as much as loud ones, and the new peak is
    // 1. The drive must not be 0.
    for (float& sample : signal) sample = std::tanh(drive / peak * sample) / most;
}

void crush_apply(Signal& signal, const Call& call, const Stage& stage) {
    const Signal cycles = cycles_of(call.values[0], 0, signal.size(), stage);
    for (size_t i = 1; i < signal.size(); ++i)
        if (cycles[i] > cycles[i - 1]) signal[i] = signal[i - 1];
}
