/*
 * Packs samples into blocks of four-bit codes, each of which moves a running value towards the
 * next sample. For each block a few starting steps are tried on its first samples, and the best
 * one is used to write it. Coder goes on from the value it reached and not from the true sample,
 * so later codes make up for earlier errors.
 */
#include "pack.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <vector>

#include "audio/blocks.h"
#include "base/numbers.h"

namespace {

constexpr size_t TRIAL = 32;  // samples

using Values = std::span<const int16_t>;

struct Coder {
    int32_t value = 0;
    uint32_t state = 0;

    // The code that comes nearest to the sample, and goes on from there.
    uint32_t code_for(int32_t sample) {
        // Bit 3 is the direction, which leaves eight codes to try. Of equally near ones the lowest
        // wins.
        const uint32_t sign = sample < value ? 8 : 0;
        uint32_t best = sign;
        int32_t least = std::numeric_limits<int32_t>::max();
        for (uint32_t code = sign; code < sign + 8; ++code) {
            const int32_t reached = block_value(value, BLOCK_MOVES[state | code].difference);
            const int32_t error = std::abs(sample - reached);
            if (error >= least) continue;
            least = error;
            best = code;
        }
        const BlockMove move = BLOCK_MOVES[state | best];
        value = block_value(value, move.difference);
        state = move.next;
        return best;
    }
};

double trial_error(Values block, int step) {
    // The state is the step times 16, which leaves the low four bits free for the code.
    Coder coder{.value = block[0], .state = uint32_t(step) * 16};
    double sum = 0;
    for (const int16_t sample : block.first(std::min(TRIAL, block.size()))) {
        coder.code_for(sample);
        const double error = sample - coder.value;
        sum += error * error;
    }
    return sum;
}

int best_step(Values block, const std::vector<int>& steps) {
    return *std::ranges::min_element(steps, {}, [&](int step) { return trial_error(block, step); });
}

std::vector<int> all_steps() {
    std::vector<int> steps;
    for (int step = 0; step < int(BLOCK_STEPS); ++step) steps.push_back(step);
    return steps;
}

std::vector<int> steps_near(int running) {
    std::vector<int> steps;
    // The running step comes first because best_step takes the first of equals. Clamping may
    // repeat a step, which does no harm: 2 gives 0 twice.
    for (const int distance : {0, -4, 4, -8, 8})
        steps.push_back(std::clamp(running + distance, 0, int(BLOCK_STEPS) - 1));
    return steps;
}

// Gives the step with which the next block would go on.
int block_pack(std::string& out, Values block, int step) {
    Coder coder{.value = block[0], .state = uint32_t(step) * 16};
    // Three bytes of head: the first sample, low byte first, and the step.
    out += {char(block[0]), char(block[0] >> 8), char(step)};
    for (size_t i = 0; i < block.size(); i += 2) {
        const uint32_t low = coder.code_for(block[i]);
        // An odd last sample leaves the high half of its byte 0.
        const uint32_t high = i + 1 < block.size() ? coder.code_for(block[i + 1]) : 0;
        out += char(low | high << 4);
    }
    return int(coder.state / 16);
}

}  // namespace

std::string samples_pack(std::span<const float> samples) {
    std::vector<int16_t> values;
    values.reserve(samples.size());
    for (const float sample : samples) values.push_back(round_to<int16_t>(sample * 32767));

    std::string out;
    out.reserve(blocks_length(values.size()));
    int running = 0;
    for (Values rest = values; !rest.empty();) {
        const Values block = rest.first(std::min(BLOCK_SAMPLES, rest.size()));
        // Only the first block has no step to stay near, so it tries them all.
        const int step = best_step(block, out.empty() ? all_steps() : steps_near(running));
        running = block_pack(out, block, step);
        rest = rest.subspan(block.size());
    }
    return out;
}
