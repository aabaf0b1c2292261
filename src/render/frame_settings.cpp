/*
 * Passes settings from the look's values to the records that sound, voice and screen code read.
 * Sound and voice are compared with the values handed on last time, and their mutexes are taken
 * only on a difference; the screen record is written at every call.
 */
#include "render/frame_settings.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "game/settings.h"

namespace {

bool changed(const LookValues& a, const LookValues& b, LookIndex first, LookIndex last) {
    // Both ends count, so the settings a record reads must lie between `first` and `last`, or a
    // change in one of them alone goes unnoticed.
    return !std::equal(&a[first], &a[last] + 1, &b[first]);
}

// Percent as a share up to the highest; 1 for what is no number.
float share(float percent, float highest) {
    // With 150 percent, a highest of 2 gives 1.5 and a highest of 1 gives 1.
    return std::isfinite(percent) ? clamp(percent / 100, 0, highest) : 1;
}

uint32_t whole(float value, uint32_t lowest, uint32_t highest) {
    return clamp(round_to<uint32_t>(value), lowest, highest);
}

void sound_hand_on(const LookValues& v) {
    const std::lock_guard lock(AUDIO_SETTINGS.mutex);
    AUDIO_SETTINGS.volume = share(v[LOOK_VOLUME], 1);
    AUDIO_SETTINGS.music = share(v[LOOK_MUSIC], 2);
    AUDIO_SETTINGS.effects = share(v[LOOK_EFFECTS], 2);
    AUDIO_SETTINGS.room = share(v[LOOK_ROOM], 2);
    AUDIO_SETTINGS.drive = share(v[LOOK_DRIVE], 1);
    AUDIO_SETTINGS.width = share(v[LOOK_WIDTH], 1);
}

void voice_hand_on(const LookValues& v) {
    const std::lock_guard lock(VOICE_SETTINGS.mutex);
    VOICE_SETTINGS.on = v[LOOK_VOICE] > 0.5f;
    VOICE_SETTINGS.volume = v[LOOK_VOICE_VOLUME] / 100;
    VOICE_SETTINGS.microphone = round_to<uint32_t>(v[LOOK_VOICE_MIC]);
    for (size_t seat = 0; seat < VOICE_SETTINGS.mutes.size(); ++seat) {
        // The mute settings must follow each other in seat order for this sum to find them.
        VOICE_SETTINGS.mutes[seat] = v[LOOK_VOICE_MUTE_0 + seat] > 0.5f;
    }
}

}  // namespace

void frame_settings_hand_on(const LookValues& v, LookValues& handed_on) {
    if (changed(v, handed_on, LOOK_VOLUME, LOOK_WIDTH)) sound_hand_on(v);
    if (changed(v, handed_on, LOOK_VOICE, LOOK_VOICE_MUTE_3)) voice_hand_on(v);
    SCREEN_SETTINGS = {.fov = whole(v[LOOK_FOV], 60, 110),
                       .view_bob = whole(v[LOOK_VIEW_BOB], 0, 100),
                       .shake = whole(v[LOOK_SHAKE], 0, 100),
                       .crosshair = whole(v[LOOK_CROSSHAIR], 0, 3),
                       .show_fps = v[LOOK_SHOW_FPS] > 0.5f};
    // Comes last, because both comparisons above need the old values.
    handed_on = v;
}
