#include "small_bank.h"

#include <cmath>
#include <deque>
#include <vector>

namespace {

constexpr float RATE = 24000;

uint8_t best_code(int32_t value, uint32_t state, int32_t wanted) {
    uint8_t best = 0;
    const auto error = [&](uint8_t code) {
        return std::abs(block_value(value, BLOCK_MOVES[state | code].difference) - wanted);
    };
    for (uint8_t code = 1; code < 16; ++code)
        if (error(code) < error(best)) best = code;
    return best;
}

std::vector<uint8_t> blocks_pack(const std::vector<float>& samples) {
    std::vector<uint8_t> bytes;
    int32_t value = 0;
    uint32_t state = 50 * 16;  // steps that fit the hum from the start
    for (size_t i = 0; i < samples.size(); ++i) {
        if (i % BLOCK_SAMPLES == 0) {
            bytes.insert(bytes.end(), {uint8_t(value), uint8_t(value >> 8), uint8_t(state / 16)});
        }
        const uint8_t code = best_code(value, state, int32_t(samples[i] * 32767));
        const BlockMove move = BLOCK_MOVES[state | code];
        value = block_value(value, move.difference);
        state = move.next;
        if (i % BLOCK_SAMPLES % 2 == 0)
            bytes.push_back(code);
        else
            bytes.back() |= uint8_t(code << 4);
    }
    return bytes;
}

// Half a second. Lives to the end of the program.
BankSound hum_record(bool loop) {
    static std::deque<std::vector<uint8_t>> memory;  // does not move what it holds
    std::vector<float> samples(size_t(RATE / 2));
    for (size_t i = 0; i < samples.size(); ++i) {
        const float time = float(i) / RATE;
        const float swell = loop ? 1 : std::sin(TAU * time);
        samples[i] = 0.5f * swell * std::sin(TAU * 300 * time);
    }
    BankSound sound{.rate = RATE, .loop = loop};
    sound.variants.fill(
        {.data = memory.emplace_back(blocks_pack(samples)), .samples = uint32_t(samples.size())});
    return sound;
}

EffectBank bank_make() {
    const BankSound one_shot = hum_record(false);
    const BankSound loop = hum_record(true);
    EffectBank bank{};
    for (const SoundSpec& spec : SOUND_TABLE) {
        BankSound& sound = bank[size_t(spec.sound)];
        sound = spec.category == SoundCategory::continuous ? loop : one_shot;
        sound.count = spec.variants;
        sound.level = spec.gain;  // played as loud as it was recorded
    }
    return bank;
}

}  // namespace

Mixer small_mixer() {
    static const EffectBank bank = bank_make();
    static const std::vector<MusicTrack> tracks = [] {
        const BankVariant hum = hum_record(true).variants[0];
        return std::vector<MusicTrack>{
            {.name = "hum", .data = hum.data, .samples = hum.samples, .loop = true},
            {.name = "silence",             .samples = hum.samples,             .loop = true},
        };
    }();
    return {.bank = bank, .tracks = tracks};
}
