/*
 * Cleans speech in place: each sample passes two filters, then a gate and a gain, then the
 * limiter. Every 160 samples piece_end measures the loudness, from which the noise floor, the gate
 * and the wanted gain follow. All state lives in VoiceClean, so a piece may span two calls, and
 * each voice needs its own.
 */
#include "net/voice_clean.h"

#include <cmath>

#include "base/numbers.h"

namespace {

constexpr uint32_t PIECE = 160;  // samples: 10 ms
constexpr float PIECE_TIME = 0.01f;

// Sinks to a quieter level at once but climbs only 0.04 dB a piece, 4 dB a second, so speech
// hardly lifts it.
void noise_follow(VoiceClean& clean, float level) {
    if (!clean.started)
        clean.noise = clamp(level, -75, -38);
    else if (level < clean.noise)
        clean.noise = std::max(level, -75.0f);
    else
        clean.noise = std::min(clean.noise + 0.04f, -38.0f);
    clean.started = true;
}

// Opens above the noise, and shuts only a while after the last word.
void gate_follow(VoiceClean& clean, float level) {
    // With noise at -60 the gate opens at -50 and, once open, holds down to -54, so it does not
    // flutter.
    const float opens = std::max(clean.noise + 10, -58.0f);
    const float shuts = std::max(clean.noise + 6, -62.0f);
    if (level >= opens || (clean.speaks && level >= shuts)) {
        clean.speaks = true;
        clean.hold = 0.25f;
    } else if (clean.hold > 0) {
        clean.hold -= PIECE_TIME;
    } else {
        clean.speaks = false;
    }
    if (!clean.speaks || level < shuts) return;
    const float wanted = clamp(-20 - level, -6, 15.6f);
    const float step = clean.gain_db < wanted ? 0.03f : 0.12f;
    clean.gain_db = approach(clean.gain_db, wanted, step);
}

void piece_end(VoiceClean& clean) {
    const float level = 10 * std::log10(std::max(clean.energy / PIECE, 1e-12f));
    noise_follow(clean, level);
    gate_follow(clean, level);
    clean.energy = 0;
    clean.heard = 0;
}

// Loud words are rounded rather than cut.
float limited(float x) {
    const float size = std::abs(x);
    if (size <= 0.7f) return x;
    // Joins the straight part at 0.7 without a kink and stays within 0.98.
    return std::copysign(0.7f + 0.28f * std::tanh((size - 0.7f) / 0.28f), x);
}

}  // namespace

float Biquad::operator()(float x) {
    float y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    if (std::abs(y) < 1e-20f) y = 0;
    x2 = x1;
    x1 = x;
    y2 = y1;
    return y1 = y;
}

void voice_process_frame(VoiceClean& clean, std::span<int16_t> samples) {
    for (int16_t& sample : samples) {
        const float y = clean.low_pass(clean.high_pass(float(sample) / 32768));
        clean.energy += y * y;
        if (++clean.heard == PIECE) piece_end(clean);
        const float open = clean.speaks ? 1 : 0;
        clean.gate += (open > clean.gate ? 0.012422204f : 0.000416576862f) * (open - clean.gate);
        clean.gain += 0.002f * (std::pow(10.0f, clean.gain_db / 20) - clean.gain);
        sample = truncate_to<int16_t>(limited(y * clean.gate * clean.gain) * 32767);
    }
}
