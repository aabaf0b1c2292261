/*
 * Packs 16-bit samples into four-bit codes, each a signed change whose size depends on a step that
 * grows after big changes and shrinks after small ones. coder_after is the one rule for what a
 * code does, and encoder and decoder both walk through it, so they stay in line sample by sample.
 * The encoder keeps its state between packets, while the decoder starts each packet from the level
 * and step in its header.
 */
#include "net/voice_codec.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace {

constexpr uint8_t FORMAT = 2;
constexpr int LAST_STEP = 88;

constexpr std::array<int, LAST_STEP + 1> STEPS{
    7,     8,     9,     10,    11,    12,    13,    14,    16,    17,    19,   21,    23,
    25,    28,    31,    34,    37,    41,    45,    50,    55,    60,    66,   73,    80,
    88,    97,    107,   118,   130,   143,   157,   173,   190,   209,   230,  253,   279,
    307,   337,   371,   408,   449,   494,   544,   598,   658,   724,   796,  876,   963,
    1060,  1166,  1282,  1411,  1552,  1707,  1878,  2066,  2272,  2499,  2749, 3024,  3327,
    3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845,  8630,  9493, 10442, 11487,
    12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
constexpr std::array<int, 8> STEP_CHANGES{-1, -1, -1, -1, 2, 4, 6, 8};

constexpr uint8_t NEGATIVE = 8;  // bit of a code, over its size from 0 to 7

// Where a code leads.
VoiceCoder coder_after(VoiceCoder coder, uint8_t code) {
    const int size = code & 7;
    // A code means its size plus a half, in quarters of the step. At a step of 7, size 5 gives (7
    // * 11 + 4) >> 3 = 10, and the step index climbs by 4.
    const int change = (STEPS[coder.step] * (2 * size + 1) + 4) >> 3;
    return {narrow_to<int16_t>(coder.level + (code & NEGATIVE ? -change : change)),
            uint8_t(std::clamp(coder.step + STEP_CHANGES[size], 0, LAST_STEP))};
}

uint8_t nearest_code(VoiceCoder coder, int sample) {
    const int way = sample - coder.level;
    const int size = std::min(std::abs(way) * 4 / STEPS[coder.step], 7);
    return uint8_t(size | (way < 0 ? NEGATIVE : 0));
}

int64_t error_of(VoiceCoder coder, int sample) {
    // In 64 bits, because a way of up to 65535, squared, does not fit into 32 signed ones.
    const int64_t way = sample - coder.level;
    return way * way;
}

// The code that serves this sample and the next one best.
uint8_t best_code(VoiceCoder coder, int sample, int next) {
    uint8_t best = 0;
    int64_t least = INT64_MAX;
    // Goes through the sizes from 0 up, plus before minus; on a tie the first stays, so the
    // smaller change wins.
    for (int i = 0; i < 16; ++i) {
        const auto code = uint8_t(i / 2 | (i % 2 ? NEGATIVE : 0));
        const VoiceCoder after = coder_after(coder, code);
        const int64_t error =
            error_of(after, sample) + error_of(coder_after(after, nearest_code(after, next)), next);
        if (error >= least) continue;
        least = error;
        best = code;
    }
    return best;
}

}  // namespace

VoicePacket voice_encode(VoiceCoder& coder, uint16_t sequence, std::span<const int16_t> samples) {
    // Level and step go into the header as they are before the first sample, which is where the
    // decoder begins.
    const auto level = uint16_t(coder.level);
    VoicePacket packet{FORMAT,         uint8_t(sequence),   uint8_t(sequence >> 8),
                       uint8_t(level), uint8_t(level >> 8), coder.step};
    for (size_t i = 0; i < samples.size(); ++i) {
        const bool is_last = i + 1 == samples.size();
        const uint8_t code = is_last ? nearest_code(coder, samples[i])
                                     : best_code(coder, samples[i], samples[i + 1]);
        coder = coder_after(coder, code);
        if (i % 2 == 0)
            packet.push_back(code);
        else
            packet.back() |= uint8_t(code << 4);
    }
    return packet;
}

std::optional<VoiceFrame> voice_decode(std::span<const uint8_t> packet) {
    if (packet.size() <= VOICE_HEADER || packet.size() > LONGEST_VOICE_PACKET ||
        packet[0] != FORMAT)
        return {};
    VoiceFrame frame{.sequence = uint16_t(packet[1] | packet[2] << 8)};
    // A step past 88 would read beyond STEPS, so it is capped.
    VoiceCoder coder{int16_t(packet[3] | packet[4] << 8),
                     uint8_t(std::min<int>(packet[5], LAST_STEP))};
    for (const uint8_t byte : packet.subspan(VOICE_HEADER))
        for (const int code : {byte & 15, byte >> 4}) {
            coder = coder_after(coder, uint8_t(code));
            frame.samples.push_back(coder.level);
        }
    return frame;
}
