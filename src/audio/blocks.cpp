/*
 * Unpacks four-bit recordings into floats. What each code does at each step size is worked out at
 * compile time, so a sample costs one lookup and one clamped addition. `block_decode` calls
 * `samples_decode` until the output is full, and each call stays within one block. Position, last
 * value and state live in the decoder, so a request may end in the middle of a block.
 */
#include "audio/blocks.h"

#include <algorithm>

namespace {

constexpr std::array<int32_t, BLOCK_STEPS> STEPS = {
    7,     8,     9,     10,    11,    12,    13,    14,    16,    17,    19,    21,    23,
    25,    28,    31,    34,    37,    41,    45,    50,    55,    60,    66,    73,    80,
    88,    97,    107,   118,   130,   143,   157,   173,   190,   209,   230,   253,   279,
    307,   337,   371,   408,   449,   494,   544,   598,   658,   724,   796,   876,   963,
    1060,  1166,  1282,  1411,  1552,  1707,  1878,  2066,  2272,  2499,  2749,  3024,  3327,
    3660,  4026,  4428,  4871,  5356,  5892,  6477,  7132,  7847,  8633,  9495,  10443, 11487,
    12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767,
};

// Small differences make the next step smaller, large ones make it larger.
constexpr std::array<int, 8> STEP_CHANGES = {-1, -1, -1, -1, 2, 4, 6, 8};

// The low three bits add a quarter, a half and a whole step to a fixed eighth, and the highest
// sets the sign. At index 0, where the step is 7, code 7 gives 0 + 7 + 3 + 1 = 11 and index 8,
// kept as state 128; code 15 gives -11.
constexpr BlockMove move_of(int index, int code) {
    const int32_t step = STEPS[size_t(index)];
    const int32_t size =
        step / 8 + (code & 4 ? step : 0) + (code & 2 ? step / 2 : 0) + (code & 1 ? step / 4 : 0);
    const int next = std::clamp(index + STEP_CHANGES[size_t(code & 7)], 0, int(BLOCK_STEPS) - 1);
    return {code & 8 ? -size : size, uint32_t(next) * 16};
}

constexpr auto moves_of_all_steps() {
    std::array<BlockMove, BLOCK_STEPS * 16> moves;
    for (size_t i = 0; i < moves.size(); ++i) moves[i] = move_of(int(i / 16), int(i % 16));
    return moves;
}

void header_read(BlockDecoder& decoder, std::span<const uint8_t> block) {
    if (block.size() < BLOCK_HEADER) return;
    decoder.predictor = int16_t(block[0] | block[1] << 8);
    // The limit keeps `state | code` inside the table, whatever the byte says.
    decoder.state = std::min<uint32_t>(block[2], BLOCK_STEPS - 1) * 16;
}

// At most to the end of the block. Works on locals, for it runs for every voice all the time.
size_t samples_decode(BlockDecoder& decoder, std::span<float> out) {
    // Position 1000 lies in the second block: its bytes start at 255, `first` is 496 and 8 samples
    // are left in it.
    const size_t start = decoder.position / BLOCK_SAMPLES * BLOCK_BYTES;
    const auto block = decoder.data.subspan(std::min(start, decoder.data.size()));
    const size_t first = decoder.position % BLOCK_SAMPLES;
    if (first == 0) header_read(decoder, block);

    // Needs a position below the total, or the subtraction would wrap around; `block_decode` sees
    // to that.
    const size_t left = std::min<size_t>(BLOCK_SAMPLES - first, decoder.total - decoder.position);
    const size_t count = std::min(left, out.size());
    int32_t value = decoder.predictor;
    uint32_t state = decoder.state;
    for (size_t i = 0; i < count; ++i) {
        const size_t place = BLOCK_HEADER + (first + i) / 2;
        // A missing byte reads as code 0. In a fresh decoder without data that adds 7 / 8 = 0 each
        // time, which is silence.
        const uint32_t pair = place < block.size() ? block.data()[place] : 0;
        const uint32_t code = ((first + i) % 2 == 0 ? pair : pair >> 4) & 15;
        const BlockMove move = BLOCK_MOVES[state | code];
        value = block_value(value, move.difference);
        state = move.next;
        out.data()[i] = float(value) / 32768;
    }
    decoder.predictor = value;
    decoder.state = state;
    decoder.position += uint32_t(count);
    return count;
}

}  // namespace

constexpr std::array<BlockMove, BLOCK_STEPS* 16> BLOCK_MOVES = moves_of_all_steps();

void block_decode(BlockDecoder& decoder, std::span<float> out) {
    while (!out.empty()) {
        if (decoder.position >= decoder.total) {
            // A loop without samples would never move on, so it has to end here as well.
            if (!decoder.loop || decoder.total == 0) {
                std::ranges::fill(out, 0.0f);
                return;
            }
            // At position 0 the next call reads the header again, which resets value and state for
            // the new round.
            decoder.position = 0;
        }
        out = out.subspan(samples_decode(decoder, out));
    }
}
