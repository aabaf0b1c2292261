#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// Recordings are packed to four bits a sample, in blocks that can be unpacked on their own. Each
// sample is told as its difference to the one before, in steps that grow and shrink with it.
//
//   0  i16  value to start from, itself no sample
//   2  u8   size of the first step, 0 to 88
//   3       one code of four bits for each sample, the low half of a byte first

constexpr size_t BLOCK_SAMPLES = 504;
constexpr size_t BLOCK_HEADER = 3;
constexpr size_t BLOCK_BYTES = BLOCK_HEADER + BLOCK_SAMPLES / 2;

// Bytes that so many samples take up. The last block is as short as it can be.
constexpr size_t blocks_length(size_t samples) {
    const size_t rest = samples % BLOCK_SAMPLES;
    const size_t last = rest == 0 ? 0 : BLOCK_HEADER + (rest + 1) / 2;
    return samples / BLOCK_SAMPLES * BLOCK_BYTES + last;
}

constexpr size_t BLOCK_STEPS = 89;

// What a code does. The state is the size of the step times 16, so that `state | code` finds it.
struct BlockMove {
    int32_t difference = 0;
    uint32_t next = 0;  // state
};
extern const std::array<BlockMove, BLOCK_STEPS * 16> BLOCK_MOVES;

// A sample after the one with the value `before`.
constexpr int32_t block_value(int32_t before, int32_t difference) {
    const int32_t value = before + difference;
    return value < -32768 ? -32768 : value > 32767 ? 32767 : value;
}

// One recording on its way to the ear.
struct BlockDecoder {
    std::span<const uint8_t> data{};
    uint32_t total = 0;     // samples
    uint32_t position = 0;  // of the next sample
    int32_t predictor = 0;  // value of the last one
    uint32_t state = 0;
    bool loop = false;
};

// Fills `out` with the next samples, -1 to 1. After the end a loop begins again, anything else is
// silent.
void block_decode(BlockDecoder& decoder, std::span<float> out);
