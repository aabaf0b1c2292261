/*
 * Measures recordings by their samples, for loudness after taking out the lows, with running sums
 * that make the energy of any stretch a single subtraction.
 */
#include "audio/loudness.h"

#include <algorithm>
#include <vector>

#include "base/numbers.h"

namespace {

constexpr float LOWS_END = 100;  // Hz

// Energy of the samples so far, at each of them and before the first.
std::vector<double> energy_sums(std::span<const float> samples, float rate) {
    const float share = 1 - std::exp(-TAU * LOWS_END / rate);
    std::vector<double> sums = {0};
    sums.reserve(samples.size() + 1);
    float lows = 0;
    for (const float sample : samples) {
        // What is left after the low-pass, taken before its state moves on to this sample.
        const float rest = sample - lows;
        lows += rest * share;
        sums.push_back(sums.back() + double(rest) * rest);
    }
    return sums;
}

}  // namespace

float peak_of(std::span<const float> samples) {
    float peak = 0;
    for (const float sample : samples) peak = std::max(peak, std::abs(sample));
    return peak;
}

float loudness_of(std::span<const float> samples, float rate) {
    return float(std::sqrt(energy_sums(samples, rate).back() / double(samples.size())));
}

float loudest_of(std::span<const float> samples, float rate) {
    const std::vector<double> sums = energy_sums(samples, rate);
    const size_t window = size_t(rate / 10);
    // A recording shorter than the window is still divided by the whole window: at 48000 Hz, 2400
    // steady samples against 4800 read 3 dB lower.
    double most = sums[std::min(window, samples.size())];
    for (size_t i = window; i < sums.size(); ++i) most = std::max(most, sums[i] - sums[i - window]);
    return float(std::sqrt(most / double(window)));
}
