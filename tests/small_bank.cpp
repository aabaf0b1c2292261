/*
 * Synthesises half a second of a 300 Hz hum, packs it, and builds from it the effect bank and the
 * music of a test mixer. Both are made on the first call and used again by later ones.
 */
#include "small_bank.h"

#include <cmath>
#include <deque>
#include <string>
#include <vector>

#include "sounds/pack.h"

namespace {

constexpr float RATE = 24000;

// Half a second. Lives to the end of the program.
BankSound hum_record(bool loop) {
    // The sounds point into these strings, so they must neither move nor die; a vector would move
    // them when it grows.
    static std::deque<std::string> memory;  // does not move what it holds
    std::vector<float> samples(size_t(RATE / 2));
    for (size_t i = 0; i < samples.size(); ++i) {
        const float time = float(i) / RATE;
        // The swell is half a sine: 0 at the start, full at a quarter second, back near 0 at the
        // end. The loop holds 150 whole waves, so its end meets its start.
        const float swell = loop ? 1 : std::sin(TAU * time);
        samples[i] = 0.5f * swell * std::sin(TAU * 300 * time);
    }
    BankSound sound{.rate = RATE, .loop = loop};
    const std::string& blocks = memory.emplace_back(samples_pack(samples));
    const auto* data = reinterpret_cast<const uint8_t*>(blocks.data());
    sound.variants.fill({
        .data = {data, blocks.size()},
          .samples = uint32_t(samples.size())
    });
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
