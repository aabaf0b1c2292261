/*
 * Turns the look's flat list of numbers into the three settings records for sound, voices and the
 * screen. The first two are built whole and handed over with `write`, the screen's is assigned
 * directly. Switches count as on above 0.5, and whole numbers are rounded and then held in their
 * range.
 */
#include "app/play_settings.h"

#include <cmath>

#include "base/numbers.h"
#include "game/settings.h"

namespace {

// Percent as a share up to the highest; 1 for what is no number.
float share(float percent, float highest) {
    // With a highest of 2, 150 gives 1.5 and 250 gives 2. The finite test comes first because
    // comparisons with NaN are false, so a clamp cannot be relied on to catch it.
    return std::isfinite(percent) ? clamp(percent / 100, 0, highest) : 1;
}

uint32_t whole(float value, uint32_t lowest, uint32_t highest) {
    return clamp(round_to<uint32_t>(value), lowest, highest);
}

AudioSettings audio_settings(const LookValues& v) {
    return {.volume = share(v[LOOK_VOLUME], 1),
            .music = share(v[LOOK_MUSIC], 2),
            .effects = share(v[LOOK_EFFECTS], 2),
            .room = share(v[LOOK_ROOM], 2),
            .drive = share(v[LOOK_DRIVE], 1),
            .width = share(v[LOOK_WIDTH], 1)};
}

VoiceSettings voice_settings(const LookValues& v) {
    VoiceSettings voice{.volume = v[LOOK_VOICE_VOLUME] / 100,
                        .microphone = round_to<uint32_t>(v[LOOK_VOICE_MIC]),
                        .on = v[LOOK_VOICE] > 0.5f};
    for (size_t seat = 0; seat < voice.mutes.size(); ++seat) {
        // The mute values must follow each other in seat order.
        voice.mutes[seat] = v[LOOK_VOICE_MUTE_0 + seat] > 0.5f;
    }
    return voice;
}

}  // namespace

void settings_hand_on(const LookValues& v) {
    AUDIO_SETTINGS.write(audio_settings(v));
    VOICE_SETTINGS.write(voice_settings(v));
    SCREEN_SETTINGS = {.fov = whole(v[LOOK_FOV], 60, 110),
                       .view_bob = whole(v[LOOK_VIEW_BOB], 0, 100),
                       .shake = whole(v[LOOK_SHAKE], 0, 100),
                       .crosshair = whole(v[LOOK_CROSSHAIR], 0, 3),
                       .show_fps = v[LOOK_SHOW_FPS] > 0.5f};
}
