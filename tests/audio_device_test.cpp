#include "audio/device.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <array>
#include <chrono>
#include <filesystem>
#include <functional>
#include <thread>

#include "platform/sound.h"
#include "temporary_folder.h"

namespace {

// False when it takes longer than ten seconds.
bool comes_true(const std::function<bool()>& condition) {
    for (int i = 0; i < 2000 && !condition(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return condition();
}

bool goes_on() {
    return comes_true([before = AUDIO_CHUNKS.load()] { return AUDIO_CHUNKS > before + 30; });
}

}  // namespace

// A file takes the place of the sound card.
TEST(AudioDevice, PlaysOnWhateverTheGameAndTheCardDo) {
    const TemporaryFolder folder;
    const std::filesystem::path card = folder.path / "card";
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", card.c_str(), 1);
    std::filesystem::create_symlink("/dev/full", card);  // it goes away with the first sound
    ASSERT_TRUE(audio_start());
    EXPECT_TRUE(goes_on());
    std::filesystem::remove(card);
    const auto is_back = [&] { return exists(card) && file_size(card) > 0; };
    EXPECT_TRUE(comes_true(is_back)) << "no other card is looked for";

    const auto is_taken = [] {
        const std::lock_guard lock(AUDIO_SHARED.mutex);
        return AUDIO_SHARED.heard.one_shots.empty();
    };
    {
        const std::lock_guard busy(AUDIO_SHARED.mutex);
        AUDIO_SHARED.heard.one_shots = {{.sound = Sound::jump}};
        EXPECT_TRUE(goes_on()) << "waits for the game";
    }
    EXPECT_TRUE(comes_true(is_taken));
    audio_stop();
    audio_stop();
    EXPECT_FALSE(AUDIO_LIVE);
}

// What sound servers need to play without gaps, and no rest that would fall short the next time.
TEST(AudioDevice, TakesTwoWholeChunksAtOnce) {
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", "/dev/null", 1);
    const SoundHandle output = sound_open();
    ASSERT_TRUE(output);
    const std::array<SoundFrame, SOUND_CHUNK> chunk{};
    for (int i = 0; i < 20; ++i) ASSERT_TRUE(sound_write(*output, chunk));
    size_t before = sound_waiting(*output);
    EXPECT_TRUE(comes_true([&] {
        const size_t waiting = sound_waiting(*output);
        EXPECT_EQ((before - waiting) % (2 * SOUND_CHUNK), 0u);
        before = waiting;
        return waiting == 0;
    }));
}
