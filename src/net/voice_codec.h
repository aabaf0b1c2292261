#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Speech as it travels: 16,000 samples a second, four bits each. Every packet says from where its
// samples go on, so that a lost one costs no more than its own time.

constexpr size_t VOICE_FRAME = 640;  // samples: 40 ms
constexpr size_t VOICE_HEADER = 6;   // bytes
constexpr size_t LONGEST_VOICE_PACKET = VOICE_HEADER + VOICE_FRAME / 2;

// Where coder and decoder stand.
struct VoiceCoder {
    int16_t level = 0;  // the last sample
    uint8_t step = 0;   // how far apart the next values lie, 0..88
};

using VoicePacket = std::vector<uint8_t>;
VoicePacket voice_encode(VoiceCoder& coder, uint16_t sequence, std::span<const int16_t> samples);

struct VoiceFrame {
    uint16_t sequence = 0;
    std::vector<int16_t> samples{};
};
// None for bytes that are no such packet.
std::optional<VoiceFrame> voice_decode(std::span<const uint8_t> packet);
