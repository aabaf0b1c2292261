/*
 * Feeds a mixer with what is heard in each tick and measures the sound that comes out. A tick is
 * 1/60 of a second and gives 800 frames at 48000 a second, so positions in a recording are worked
 * out from ticks or seconds. Three measures serve nearly all tests: loudness on one side, the
 * highest jump between neighbouring frames, which betrays a click, and the number of voices in
 * use. The expected values depend on the sounds of the small bank.
 */
#include "audio/mixer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "allocations.h"
#include "full_mix.h"
#include "small_bank.h"

namespace {

// The right ear points along x, so a sound at positive x belongs on the right.
constexpr Listener EARS{
    .valid = true, .right = {1, 0}
};  // look along z

using Recording = std::vector<SoundFrame>;

// Root mean square of one side as a share of full scale: a steady hum at full scale gives 1/√2,
// about 0.71. The sum is kept in double, as the squares of long recordings add up to large
// numbers. The span must not be empty, or this divides by zero.
float loudness_of(std::span<const SoundFrame> sound, int16_t SoundFrame::*side) {
    double sum = 0;
    for (const SoundFrame& frame : sound) sum += double(frame.*side) * (frame.*side);
    return float(std::sqrt(sum / double(sound.size())) / 32767);
}

// A hum of 300 Hz at full scale moves by 1290 from one frame to the next.
int highest_jump(std::span<const SoundFrame> sound) {
    // The differences are taken as int, so even one from -32768 to 32767 does not overflow. Fewer
    // than two frames give 0.
    int highest = 0;
    for (size_t i = 1; i < sound.size(); ++i)
        highest = std::max({highest, std::abs(sound[i].left - sound[i - 1].left),
                            std::abs(sound[i].right - sound[i - 1].right)});
    return highest;
}

// As many ticks, in the first of which these sounds begin.
std::vector<HeardNow> ticks_after(const std::vector<HeardSound>& one_shots, size_t count) {
    // The count must be at least 1, since the first tick is written to below.
    std::vector<HeardNow> ticks(count, {.listener = EARS});
    ticks[0].one_shots = one_shots;
    return ticks;
}

uint32_t voices_of(const std::vector<HeardSound>& one_shots) {
    Mixer mixer = small_mixer();
    // Three ticks are 50 ms, long enough for a sound with a delay of 0.04 s to begin.
    mixer_render_ticks(mixer, ticks_after(one_shots, 3));
    return mixer_voices(mixer);
}

// The sound and those that follow it in the listing.
std::vector<HeardSound> sounds_from(Sound first, size_t count, HeardSound how = {}) {
    // The copies share gain, place and the rest of what is passed in; its own sound is
    // overwritten.
    std::vector<HeardSound> sounds(count, how);
    for (size_t i = 0; i < count; ++i) sounds[i].sound = Sound(size_t(first) + i);
    return sounds;
}

}  // namespace

TEST(Mixer, MovesASoundThatWalksRoundTheListenerFromEarToEar) {
    Mixer mixer = small_mixer();
    std::vector<HeardNow> ticks(480, {.listener = EARS});  // two seconds for each quarter
    for (size_t i = 0; i < ticks.size(); ++i) {
        // The circle starts straight ahead, is at the right ear after 2 seconds, behind at 4 and
        // at the left ear at 6.
        const float angle = TAU * float(i) / 480;
        const Vec3 pos{700 * std::sin(angle), 0, 700 * std::cos(angle)};
        // The same emitter in each tick makes this one moving loop and not 480 new ones.
        ticks[i].loops = {
            {.placed = true, .pos = pos, .emitter = 7, .sound = Sound::src_fan}
        };
    }
    const Recording sound = mixer_render_ticks(mixer, ticks);
    const auto right_share = [&](size_t seconds) {  // in the tenth of a second around it
        // The part starts 2400 frames early, so this works for seconds 1 to 7; 0 would wrap below
        // zero.
        const auto part = std::span(sound).subspan(seconds * 48000 - 2400, 4800);
        const float left = loudness_of(part, &SoundFrame::left);
        const float right = loudness_of(part, &SoundFrame::right);
        return right / (left + right);
    };
    EXPECT_GT(right_share(2), 0.85f);
    EXPECT_NEAR(right_share(4), 0.5f, 0.03f);
    EXPECT_LT(right_share(6), 0.15f);
    EXPECT_LT(highest_jump(sound), 1000);
}

TEST(Mixer, LimitsWhatSoundsAtOnce) {
    const HeardSound others{
        .placed = true, .pos = {0, 0, 300}
    };
    const auto jumps = [](float apart) {
        auto sounds = sounds_from(Sound::jump, 1);
        sounds.push_back({.delay = apart, .sound = Sound::jump});
        return sounds;
    };
    // Ten different sounds that start together: eight of one's own get a voice, but six of those
    // placed in the world. Ten copies of one sound count as a repeat and get a single voice.
    EXPECT_EQ(voices_of(sounds_from(Sound::rocket_fire, 10)), 8u);
    EXPECT_EQ(voices_of(sounds_from(Sound::rocket_fire, 10, others)), 6u);
    EXPECT_EQ(voices_of(std::vector(10, HeardSound{.sound = Sound::rocket_fire})), 1u);
    EXPECT_EQ(voices_of({
                  {.sound = Sound::rocket_fire },
                  { .placed = true, .sound = Sound::rocket_fire}
    }),
              2u)
        << "a mate's shot does not silence one's own";
    // The same sound may start again once a gap between 30 and 40 ms has passed.
    EXPECT_EQ(voices_of(jumps(0.03f)), 1u);
    EXPECT_EQ(voices_of(jumps(0.04f)), 2u);
    // Too faint to be given a voice at all.
    EXPECT_EQ(voices_of(sounds_from(Sound::jump, 1, {.gain = 0.0009f})), 0u);
    EXPECT_EQ(voices_of(sounds_from(Sound::amb_dock, 6)), 0u) << "only as loops";
}

TEST(Mixer, GivesTheWeakestVoiceToAStrongerSound) {
    // The five that play have a gain of 0.3, so 0.1 is turned away and 1.0 takes a place. The
    // count stays at 5 either way, which is why the test also looks for the new sound by name.
    for (const auto& [gain, gets_in] : {std::pair(0.1f, false), std::pair(1.0f, true)}) {
        Mixer mixer = small_mixer();
        auto ticks = ticks_after(sounds_from(Sound::alert_grey, 5, {.gain = 0.3f}), 12);
        // A tenth of a second in, when the five are well under way.
        ticks[6].one_shots = {
            {.gain = gain, .sound = Sound::alert_loader}
        };
        const Recording sound = mixer_render_ticks(mixer, ticks);
        EXPECT_EQ(mixer_voices(mixer), 5u);
        const auto is_new = [](const Voice& voice) {
            return voice.active && voice.sound == Sound::alert_loader;
        };
        EXPECT_EQ(std::ranges::any_of(mixer.one_shots, is_new), gets_in);
        // The voice that gives way has to fade; cut off in the middle of its wave it would jump
        // further than this.
        EXPECT_LT(highest_jump(sound), 1300);
    }
}

TEST(Mixer, LoopsFadeWhenTheyAreGoneAndComeBackWithoutABreak) {
    Mixer mixer = small_mixer();
    std::vector<HeardNow> ticks(60, {.listener = EARS});
    const std::vector<HeardSound> fan = {
        {.emitter = 7, .sound = Sound::src_fan}
    };
    for (size_t i = 0; i < 30; ++i)
        if (i < 18 || i >= 24) ticks[i].loops = fan;  // away for 100 ms of its 150
    const Recording sound = mixer_render_ticks(mixer, ticks);
    // 480 frames hold three whole periods of a 300 Hz hum, so the result does not depend on where
    // in the wave the part begins.
    const auto loudness_at = [&](size_t frame) {
        return loudness_of(std::span(sound).subspan(frame, 480), &SoundFrame::left);
    };
    // The loop is away from frame 14400 to 19200. By 18700 about two thirds of its fade are over,
    // which leaves a third of 0.25. It is back at full strength before it goes for good at 24000,
    // and 150 ms later, at 31200, it is silent.
    EXPECT_NEAR(loudness_at(13900), 0.25f, 0.02f);
    EXPECT_NEAR(loudness_at(18700), 0.25f / 3, 0.03f);
    EXPECT_NEAR(loudness_at(23500), 0.25f, 0.02f);
    EXPECT_EQ(loudness_at(33000), 0);
    EXPECT_EQ(mixer_voices(mixer), 0u);
    EXPECT_LT(highest_jump(sound), 1000);
}

TEST(Mixer, PlaysEachRecordingBeforeAnyComesAgain) {
    Mixer mixer = small_mixer();
    // No draw gives this index, so the first round has nothing to collide with.
    size_t last = MOST_VARIANTS;
    for (int round = 0; round < 50; ++round) {
        std::vector<size_t> drawn(8);  // nailgun_fire has as many
        for (size_t& variant : drawn) variant = mixer_next_variant(mixer, Sound::nailgun_fire);
        EXPECT_NE(drawn.front(), last);
        // Has to be taken before the sort, which puts the highest index at the back.
        last = drawn.back();
        std::ranges::sort(drawn);
        // Sorted, a full round reads 0 to 7, with no gap and nothing twice.
        for (size_t i = 0; i < drawn.size(); ++i) EXPECT_EQ(drawn[i], i);
    }
}

TEST(Mixer, HoldsTheLoudestFightBelowFullScale) {
    Mixer mixer = small_mixer();
    std::vector<HeardNow> ticks(90, {.listener = EARS});
    // Twelve sounds start in each tick and the next tick begins three further on, so most of them
    // overlap with those of the ticks around them. The last half second adds nothing new.
    for (size_t i = 0; i < 60; ++i) ticks[i].one_shots = sounds_from(Sound(i * 3 + 20), 12);
    const Recording sound = mixer_render_ticks(mixer, ticks);
    const auto is_clipped = [](const SoundFrame& frame) { return std::abs(frame.left) > 32000; };
    // Keeps the mixer from passing by being merely quiet.
    EXPECT_GT(loudness_of(sound, &SoundFrame::left), 0.2f);
    // 48 frames are one millisecond out of a second and a half.
    EXPECT_LT(std::ranges::count_if(sound, is_clipped), 48);
}

TEST(Mixer, ARoomRingsOnAndFallsSilent) {
    const auto heard_after = [](float room) {  // the hum, in the quarter second from 0.75 s on
        Mixer mixer = small_mixer();
        mixer.settings.room = room;
        auto ticks = ticks_after(sounds_from(Sound::jump, 1, {.reverb = 1}), 600);
        for (HeardNow& tick : ticks) tick.room = echoing_hall();
        const Recording sound = mixer_render_ticks(mixer, ticks);
        EXPECT_LT(highest_jump(sound), 1300);
        // The tail has to end in exact silence by the last of the ten seconds, not just become
        // faint.
        EXPECT_EQ(loudness_of(std::span(sound).last(48000), &SoundFrame::left), 0);
        return loudness_of(std::span(sound).subspan(36000, 12000), &SoundFrame::left);
    };
    EXPECT_GT(heard_after(1), 0.002f);
    // With the room turned off nothing is left after 0.75 s, so what the line above hears is the
    // echo and not the sound itself.
    EXPECT_EQ(heard_after(0), 0);
}

TEST(Mixer, OthersStepBackUnderAShotAndAfterABlast) {
    // A fan, just after the shot has ended and when all is over.
    const auto fan_heard = [](const HeardNow& begins) {
        Mixer mixer = small_mixer();
        std::vector<HeardNow> ticks(180, {.listener = EARS});
        // This replaces the whole first tick, so the loops are set afterwards.
        ticks[0] = begins;
        for (HeardNow& tick : ticks)
            tick.loops = {
                {.emitter = 7, .sound = Sound::src_fan}
            };
        const Recording sound = mixer_render_ticks(mixer, ticks);
        // The first part starts just past half a second, the second takes the last two ticks of
        // three seconds.
        return std::pair(loudness_of(std::span(sound).subspan(24100, 1600), &SoundFrame::left),
                         loudness_of(std::span(sound).last(1600), &SoundFrame::left));
    };
    const float usual = 0.25f;
    const auto [after_shot, later] = fan_heard({.one_shots = {{.sound = Sound::rocket_fire}}});
    const auto [after_blast, much_later] = fan_heard({.deafen = 1});
    EXPECT_LT(after_shot, 0.9f * usual);
    EXPECT_LT(after_blast, 0.9f * usual);
    EXPECT_NEAR(later, usual, 0.01f);
    EXPECT_NEAR(much_later, usual, 0.01f);
}

TEST(Mixer, MusicFadesFromTrackToTrackOnceForEachRequest) {
    Mixer mixer = small_mixer();  // its first track hums, its second is silent
    std::vector<HeardNow> ticks(240, {.listener = EARS});
    // The same request is repeated in each tick. If that began the fade anew, the track would not
    // have reached its full level at 1.9 s.
    for (size_t i = 0; i < ticks.size(); ++i)
        ticks[i].music = {.track = i < 120 ? 0 : 1, .fade = 1, .gain = 1};
    const Recording sound = mixer_render_ticks(mixer, ticks);
    const auto loudness_at = [&](float seconds) {
        const auto part = std::span(sound).subspan(size_t(seconds * 48000), 480);
        return loudness_of(part, &SoundFrame::left);
    };
    // The division turns the height of the wave into its root mean square, about 0.148. The fade
    // is even over one second, so half of that is heard half a second after a change.
    const float full = 0.42f * 0.5f / std::sqrt(2.0f);
    EXPECT_NEAR(loudness_at(0.5f), full / 2, 0.01f);
    EXPECT_NEAR(loudness_at(1.9f), full, 0.01f);
    EXPECT_NEAR(loudness_at(2.5f), full / 2, 0.01f);
    EXPECT_EQ(loudness_at(3.1f), 0);
    EXPECT_LT(highest_jump(sound), 1000);
}

TEST(Mixer, AsksForNoMemoryWhileItPlays) {
    FullMix mix = full_mix_new(small_mixer().bank);
    // The first step is left out of the count; from then on the mixer has to manage with the
    // memory it has.
    full_mix_step(mix);
    const size_t before = allocations_counted();
    for (int i = 0; i < 20; ++i) full_mix_step(mix);
    EXPECT_EQ(allocations_counted(), before);
    // Shows that the steps counted above ran with many voices at once.
    EXPECT_EQ(mixer_voices(mix.mixer), 96u);
}
