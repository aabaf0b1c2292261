/*
 * Checks the sounds built into the program against the listing in the assets folder and against
 * the rules in sound_rules.h. Bank, SOUND_TABLE and listing are matched by index, so they have to
 * keep the same order. The last test needs no bank: it packs a tone, decodes it again and measures
 * what was lost on the way.
 */
#include "sound_rules.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/embedded.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "listing.h"
#include "platform/files.h"
#include "sounds/pack.h"

namespace {

const SoundListing& listing() {
    // Read once, at the first call. The listing is looked for two levels above the program's
    // folder: from x/build/tests it would be x/assets/sounds.
    static const SoundListing LISTING =
        sound_listing_read(program_folder()->parent_path().parent_path() / "assets" / "sounds");
    return LISTING;
}

// The place behind the last block of the last variant, if they lie one behind the other.
const uint8_t* blocks_end(const EffectBank& bank) {
    // Each variant has to begin where the one before it ended, so a gap or an overlap fails here.
    // Entries of variants beyond sound.count are not in use and are left out.
    const uint8_t* end = bank[0].variants[0].data.data();
    for (const BankSound& sound : bank) {
        for (const BankVariant& variant : std::span(sound.variants).first(sound.count)) {
            EXPECT_EQ(variant.data.data(), end);
            end = variant.data.data() + variant.data.size();
        }
    }
    return end;
}

}  // namespace

TEST(Sounds, AreThoseOfTheListing) {
    const EffectBank bank = effect_bank_read();
    // The loop below indexes the listing by the bank's size, so different sizes have to end the
    // test.
    ASSERT_EQ(listing().sounds.size(), bank.size());
    for (size_t i = 0; i < bank.size(); ++i) {
        const ListedSound& listed = listing().sounds[i];
        const BankSound& sound = bank[i];
        EXPECT_EQ(sound.count, listed.variants) << listed.name;
        EXPECT_EQ(sound.rate, listed.rate) << listed.name;
        EXPECT_EQ(sound.loop, listed.is_loop) << listed.name;
        const float seconds = float(sound.variants[0].samples) / sound.rate;
        EXPECT_NEAR(seconds, listed.seconds, 0.02f) << listed.name;
    }
    const std::string_view file = embedded_file("sounds", "effects.bin");
    // With the blocks lying end to end, this shows that no stray bytes follow the last one.
    EXPECT_EQ(blocks_end(bank), reinterpret_cast<const uint8_t*>(file.data() + file.size()));

    const std::vector<MusicTrack>& tracks = music_bank_tracks();
    ASSERT_EQ(tracks.size(), listing().tracks.size());
    for (size_t i = 0; i < tracks.size(); ++i) {
        EXPECT_EQ(tracks[i].name, listing().tracks[i].name);
        EXPECT_EQ(tracks[i].samples, listing().tracks[i].samples);
        EXPECT_EQ(tracks[i].loop, listing().tracks[i].is_loop);
    }
}

// `show sounds` says the same.
TEST(Sounds, KeepTheirRules) {
    const EffectBank bank = effect_bank_read();
    const std::vector<MusicTrack>& tracks = music_bank_tracks();
    std::vector<std::vector<std::string>> faults(tracks.size() + bank.size());
    parallel_for(faults.size(), [&](size_t i) {
        // Wraps round to a huge number while i is a track, and is used only once i has passed the
        // tracks: with 3 tracks, i = 3 is sound 0. Each task writes its own place in faults, so no
        // lock is needed, and the failures are reported afterwards in a fixed order.
        const size_t sound = i - tracks.size();
        faults[i] = i < tracks.size() ? track_faults(tracks[i])
                                      : effect_faults(SOUND_TABLE[sound], bank[sound]);
    });
    for (size_t i = 0; i < faults.size(); ++i) {
        const std::string_view name =
            i < tracks.size() ? tracks[i].name : SOUND_TABLE[i - tracks.size()].name;
        for (const std::string& fault : faults[i]) ADD_FAILURE() << name << ": " << fault;
    }
}

// Too many important sounds, and none is.
TEST(Sounds, ShareThePriorities) {
    std::array<int, 4> counts{};
    // A priority is an index into counts and must be 0 to 3. The four counts add up to the size of
    // the table, so a new sound changes one of them.
    for (const SoundSpec& spec : SOUND_TABLE) ++counts[spec.priority];
    EXPECT_EQ(counts, (std::array{26, 66, 70, 81}));
}

TEST(Sounds, LoseLittleInTheirBlocks) {
    std::vector<float> tone(22050);
    for (size_t i = 0; i < tone.size(); ++i)
        tone[i] = std::sin(TAU * 440 * float(i) / float(tone.size())) / 2;
    const std::string blocks = samples_pack(tone);
    ASSERT_EQ(blocks.size(), blocks_length(tone.size()));
    BlockDecoder decoder{
        .data = std::span(reinterpret_cast<const uint8_t*>(blocks.data()), blocks.size()),
        .total = uint32_t(tone.size())};
    std::vector<float> heard(tone.size());
    block_decode(decoder, heard);
    float signal = 0;
    float error = 0;
    for (size_t i = 0; i < tone.size(); ++i) {
        signal += tone[i] * tone[i];
        error += (heard[i] - tone[i]) * (heard[i] - tone[i]);
    }
    // 35 dB is a ratio of about 3162. The tone has half the full height, so its squares add up to
    // 22050 / 8 = 2756, and the squared errors must stay below about 0.87 in sum.
    EXPECT_GT(10 * std::log10(signal / error), 35);
}
