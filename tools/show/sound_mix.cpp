/*
 * Composes a fixed scene of twelve seconds by hand, without a game, and has the mixer render it to
 * a stereo WAV. Each tick holds the listener, the room and the loops that sound in it, while
 * one-shots are put only into the tick where they begin. As no game runs, a change in the output
 * comes from the mixer, the sounds or the scene itself.
 */
#include <fmt/format.h>

#include <cmath>
#include <vector>

#include "audio/mixer.h"
#include "full_mix.h"
#include "show.h"
#include "sound_file.h"

namespace {

constexpr size_t TICKS = 60;  // a second

// A sound with a place in the world; its reverb follows the gain, so 0.8 gives 0.32.
HeardSound at(Sound sound, Vec3 pos, float gain, float cutoff = 16000) {
    return {.placed = true,
            .pos = pos,
            .gain = gain,
            .cutoff = cutoff,
            .reverb = 0.4f * gain,
            .sound = sound};
}

// A sound without a place, for what the listener does itself. Its gain is left at the default.
HeardSound own(Sound sound, float delay = 0) {
    return {.reverb = 0.2f, .delay = delay, .sound = sound};
}

// The listener stands in a hall and looks along z.
std::vector<HeardNow> scene_ticks() {
    std::vector<HeardNow> ticks(12 * TICKS);
    for (size_t i = 0; i < ticks.size(); ++i) {
        ticks[i].listener = {
            .valid = true, .right = {1, 0}
        };
        ticks[i].room = echoing_hall();
        // The last two seconds have a listener and a room but no loops, which leaves time for the
        // end to ring out.
        if (i >= 10 * TICKS) continue;  // it all fades
        // One round takes 300 ticks, so there are two in ten seconds. It begins ahead at (0, 0,
        // 650), and at tick 75 the wraith is at (650, 0, 0), to the right.
        const float angle = TAU * float(i) / float(5 * TICKS);
        const Vec3 pos{650 * std::sin(angle), 0, 650 * std::cos(angle)};
        HeardSound engine = at(Sound::hover_wraith, pos, 0.8f);
        engine.emitter = 1;
        ticks[i].loops = {
            engine, {.emitter = 2, .sound = Sound::amb_dock}
        };
    }
    // Seconds become an index, 3.5 giving tick 210, so they have to stay below 12.
    const auto begin = [&](float seconds, const HeardSound& heard) {
        ticks[size_t(seconds * TICKS)].one_shots.push_back(heard);
    };
    const Vec3 brute{-600, 0, 300};
    const Vec3 blast{200, 0, 700};
    begin(1.0f, own(Sound::shotgun_fire));
    // Put into the same tick as the shot; its own delay makes it come later.
    begin(1.0f, own(Sound::shotgun_pump, 0.45f));
    begin(2.2f, at(Sound::alert_brute, brute, 0.8f));
    begin(3.5f, at(Sound::alert_brute, brute, 0.3f, 900));  // behind a door
    begin(5.0f, own(Sound::rocket_fire));
    begin(5.7f, at(Sound::explosion_near, blast, 1));
    begin(5.8f, at(Sound::debris, blast, 0.7f));
    // The same product as in begin, so this falls into the tick of the explosion.
    ticks[size_t(5.7f * TICKS)].deafen = 0.7f;
    return ticks;
}

int sound_mix_show(Words words) {
    if (words.empty()) return 1;
    Mixer mixer{.bank = effect_bank_read(), .tracks = music_bank_tracks()};
    std::vector<float> samples;
    for (const SoundFrame& frame : mixer_render_ticks(mixer, scene_ticks())) {
        samples.push_back(float(frame.left) / 32768);
        samples.push_back(float(frame.right) / 32768);
    }
    wav_write(words[0], samples, SOUND_RATE, 2);
    fmt::print("{}\n", words[0]);
    return 0;
}

const bool added = show_add({"sound mix", "WAV",
                             "a wraith circles the listener, a shot, a brute before and behind a "
                             "door, a blast: as the mixer makes it",
                             sound_mix_show});

}  // namespace
