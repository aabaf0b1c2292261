/*
 * Builds small sound and music banks byte by byte in memory and checks what the bank readers and
 * the block decoder make of them. BLOCK, seven bytes that decode to BLOCK_VALUES, is the payload
 * for the decoder, effect and music tests alike. entry() and track() write one record in the
 * layout the readers expect, and a test puts a four-letter mark and a count in front of the
 * records. Cut, lengthened or miscounted banks then show how much of a bank survives damage.
 */
#include "audio/bank.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace {

// push_back keeps zero bytes, at which a string made from a plain char pointer would end.
std::string bytes(std::initializer_list<int> values) {
    std::string text;
    for (const int value : values) text.push_back(char(value));
    return text;
}

// Value 0x03e8 = 1000, step 0x44 = 68, then four bytes of codes. A byte holds two codes, low half
// first, so seven bytes make eight samples. The 1000 is only where the first code starts from and
// is no sample itself.
const std::string BLOCK = bytes({0xe8, 0x03, 0x44, 0x47, 0x0f, 0xb1, 0x85});
constexpr int BLOCK_VALUES[] = {10131, 21879, -1810, 1575, 10807, -8779, 19201, 15477};

std::string little_endian(uint32_t value) {
    return bytes(
        {int(value & 255), int(value >> 8 & 255), int(value >> 16 & 255), int(value >> 24)});
}

// One-shots at 32,000 Hz and -12 dB. All variants have the same length and the same blocks.
std::string entry(std::string name, int variants, uint32_t samples, uint32_t offset) {
    // After the name: no loop, the number of variants, the rate 0x7d00 = 32,000 and the level as
    // the float 0xc1400000 = -12, low bytes first.
    std::string text = bytes({int(name.size())}) + name + bytes({0, variants, 0, 0x7d}) +
                       bytes({0, 0, 0x40, 0xc1});
    for (int i = 0; i < variants; ++i) text += little_endian(samples) + little_endian(offset);
    return text;
}

const BankSound& sound_of(const EffectBank& bank, Sound sound) {
    return bank[size_t(sound)];
}

std::string track(std::string name, int flags) {
    return bytes({int(name.size())}) + name + bytes({flags}) + little_endian(8) +
           little_endian(uint32_t(BLOCK.size())) + BLOCK;
}

}  // namespace

TEST(SoundBank, BlocksBecomeSamples) {
    BlockDecoder decoder{
        .data = {reinterpret_cast<const uint8_t*>(BLOCK.data()), BLOCK.size()},
        .total = 8,
        .loop = true
    };
    std::array<float, 20> samples{};  // the loop begins again twice
    block_decode(decoder, std::span(samples).first(3));
    // The second call goes on in the middle of the block, so the decoder has to keep its value and
    // step between calls.
    block_decode(decoder, std::span(samples).subspan(3));
    for (size_t i = 0; i < samples.size(); ++i)
        EXPECT_EQ(samples[i] * 32768, float(BLOCK_VALUES[i % 8])) << i;

    // The 20 samples ended at place 20 % 8 = 4, so four are left before the silence, and
    // samples[3] is the last value of the block.
    decoder.loop = false;
    block_decode(decoder, samples);
    EXPECT_EQ(samples[3] * 32768, 15477);
    EXPECT_TRUE(std::all_of(samples.begin() + 4, samples.end(), [](float s) { return s == 0; }));
}

TEST(SoundBank, BlocksAreCutAndHeldToTheirRange) {
    // Value, step, codes; what the first two samples are.
    const std::tuple<std::string, float, float> cases[] = {
        {bytes({100, 0, 0, 0x00}), 100,    100   },
        {bytes({0, 0, 88, 0xf7}),  32767,  -28669},
        {bytes({0, 0, 200, 0x0f}), -32768, -28673},
        {bytes({0x10, 0x27, 0}),   10000,  10000 }, // the codes are missing
        {bytes({0x10, 0x27}),      0,      0     }, // half a header is none
    };
    // In the second case the low half, 7, pushes the value against 32767, then the high half, f,
    // takes 61436 away: -28669. In the third, step 200 is held to 88.
    for (const auto& [block, first, second] : cases) {
        BlockDecoder decoder{
            .data = {reinterpret_cast<const uint8_t*>(block.data()), block.size()},
              .total = 2
        };
        std::array<float, 2> samples{};
        block_decode(decoder, samples);
        EXPECT_EQ(samples[0] * 32768, first);
        EXPECT_EQ(samples[1] * 32768, second);
    }
}

TEST(SoundBank, EffectsAreFoundByName) {
    // An unknown name has to be stepped over with its variants, or the entries behind it would be
    // misread. The same goes for the variants of spark beyond MOST_VARIANTS.
    const std::string entries = entry("no_such_sound", 2, 8, 0) + entry("spark", 14, 8, 0) +
                                entry("lock_click", 1, 8, 7) + entry("hurt", 1, 505, 0);
    const std::string text = "SFX2" + bytes({4, 0}) + entries + BLOCK + BLOCK;

    const EffectBank bank = effect_bank_read(text, 4);
    const BankSound& click = sound_of(bank, Sound::lock_click);
    EXPECT_EQ(click.count, 1);
    EXPECT_EQ(click.rate, 32000);
    EXPECT_EQ(click.level, -12);
    EXPECT_FALSE(click.loop);
    EXPECT_TRUE(std::ranges::equal(click.variants[0].data, BLOCK,
                                   [](uint8_t a, char b) { return a == uint8_t(b); }));
    EXPECT_EQ(sound_of(bank, Sound::spark).count, MOST_VARIANTS);
    EXPECT_EQ(sound_of(bank, Sound::spark).variants[11].data.size(), BLOCK.size());
    // Its 505 samples would end outside: silence.
    EXPECT_EQ(sound_of(bank, Sound::hurt).variants[0].samples, 505);
    EXPECT_TRUE(sound_of(bank, Sound::hurt).variants[0].data.empty());

    // The number passed in has to match the count in the bank.
    EXPECT_EQ(sound_of(effect_bank_read(text, 5), Sound::spark).count, 0);
    EXPECT_EQ(sound_of(effect_bank_read("x" + text, 4), Sound::spark).count, 0);
    // Cut within the third entry: the second one is known, but has no blocks.
    const EffectBank cut = effect_bank_read(text.substr(0, text.find("lock_click")), 4);
    EXPECT_EQ(sound_of(cut, Sound::spark).count, MOST_VARIANTS);
    EXPECT_TRUE(sound_of(cut, Sound::spark).variants[0].data.empty());
    EXPECT_EQ(sound_of(cut, Sound::lock_click).count, 0);
}

TEST(SoundBank, MusicIsWholeOrMissing) {
    const std::string text = "MUS2" + little_endian(2) + track("drone0", 1) + track("ending", 0);
    const std::vector<MusicTrack> tracks = music_bank_read(text);
    ASSERT_EQ(tracks.size(), 2);
    EXPECT_EQ(tracks[0].name, "drone0");
    EXPECT_TRUE(tracks[0].loop);
    EXPECT_FALSE(tracks[1].loop);
    EXPECT_EQ(tracks[1].samples, 8);
    EXPECT_EQ(tracks[1].data.size(), BLOCK.size());

    // One byte too few or too many drops the whole bank. The last bank has the right length, but
    // the name of its track is not UTF-8.
    EXPECT_TRUE(music_bank_read(text.substr(0, text.size() - 1)).empty());
    EXPECT_TRUE(music_bank_read(text + "x").empty());
    EXPECT_TRUE(music_bank_read("MUS2" + little_endian(1) + track("\xff", 0)).empty());
}
