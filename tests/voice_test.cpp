/*
 * Follows speech along its way: packed into packets and unpacked, cleaned frame by frame, and
 * mixed into the game's sound. Pure tones stand in for voices, so loudness and error can be worked
 * out beforehand. The cleaner and the mixer keep state between calls, so the order and number of
 * calls matter in their tests.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "audio/voice_chat.h"
#include "base/numbers.h"
#include "net/voice_clean.h"
#include "net/voice_codec.h"

namespace {

std::vector<int16_t> tone(size_t samples, float loudness) {
    std::vector<int16_t> wave;
    for (size_t i = 0; i < samples; ++i)
        wave.push_back(int16_t(32767 * loudness * std::sin(TAU * 440 * float(i) / 16000)));
    return wave;
}

// As a share of full scale: a sine of loudness 0.05 gives about 0.035. The list must not be empty,
// as its size is the divisor.
float root_mean_square(std::span<const int16_t> samples) {
    double sum = 0;
    for (const int16_t sample : samples) sum += double(sample) * sample;
    return float(std::sqrt(sum / double(samples.size()))) / 32768;
}

}  // namespace

TEST(Voice, ArrivesAsItWasSpokenEvenAfterALostPacket) {
    const std::vector<int16_t> spoken = tone(3 * VOICE_FRAME, 0.3f);
    VoiceCoder coder;
    std::vector<VoicePacket> packets;
    for (uint16_t i = 0; i < 3; ++i)
        packets.push_back(
            voice_encode(coder, i, std::span(spoken).subspan(i * VOICE_FRAME, VOICE_FRAME)));
    EXPECT_EQ(packets[0].size(), LONGEST_VOICE_PACKET);
    // The second one never comes.
    const auto third = voice_decode(packets[2]);
    ASSERT_TRUE(third);
    EXPECT_EQ(third->sequence, 2);
    double error = 0;
    for (size_t i = 0; i < VOICE_FRAME; ++i)
        error += std::pow(third->samples[i] - spoken[2 * VOICE_FRAME + i], 2.0);
    // The root mean square error in sample units, against a tone that peaks at about 9830.
    EXPECT_LT(std::sqrt(error / VOICE_FRAME), 300);
}

TEST(Voice, OtherBytesAreNoSpeech) {
    VoiceCoder coder;
    const VoicePacket good = voice_encode(coder, 0, tone(2, 0.1f));
    EXPECT_TRUE(voice_decode(good));
    VoicePacket other_format = good;
    other_format[0] = 1;
    EXPECT_FALSE(voice_decode(other_format));
    EXPECT_FALSE(voice_decode(std::span(good).first(VOICE_HEADER)));
    EXPECT_FALSE(voice_decode(std::vector<uint8_t>(LONGEST_VOICE_PACKET + 1, 2)));
}

TEST(Voice, QuietSpeakersAreRaisedAndRoomsStaySilent) {
    VoiceClean clean;
    // A peak of 16 in 32767, about 0.00035 as a root mean square, has to fall below 0.0001.
    std::vector<int16_t> hum = tone(16000, 0.0005f);
    voice_process_frame(clean, hum);
    EXPECT_LT(root_mean_square(hum), 1e-4f);
    std::vector<int16_t> speech;
    for (int second = 0; second < 5; ++second) {
        speech = tone(16000, 0.05f);
        voice_process_frame(clean, speech);
    }
    EXPECT_GT(root_mean_square(speech), 0.06f);
}

TEST(Voice, IsHeardOverTheGameOnceEnoughHasCome) {
    std::array<SoundFrame, SOUND_CHUNK> chunk;
    const auto play = [&] {
        chunk.fill({1000, 1000});
        voice_chat_mix(chunk);
        return chunk.back().left;
    };
    EXPECT_EQ(play(), 1000);
    const std::vector<float> speech(VOICE_FRAME, 0.1f);
    voice_chat_write(0, speech);
    EXPECT_EQ(play(), 1000) << "too little to go on without a gap";
    voice_chat_write(0, speech);
    voice_chat_write(0, speech);
    // Not checked: the levels may still be on their way. The next chunk must hold 0.1 * 32767,
    // about 3277, plus half of the game's 1000.
    play();
    EXPECT_NEAR(play(), 3277 + 500, 60) << "the voice, and half of the game";
    for (int i = 0; i < 100; ++i) play();
    EXPECT_EQ(play(), 1000) << "as loud as before";
}
