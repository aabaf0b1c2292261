/*
 * Plays the music into the mix, piece by piece. `decks_follow` puts tracks on decks, then
 * `decks_render` moves their fades and adds their sound. On a change the whole playing deck, with
 * its place in the track, moves to a leaving slot and rests once its fade is 0. A sting has its
 * own deck and lowers the others while it lasts.
 */
#include "audio/decks.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float LEVEL = 0.42f;
constexpr float LEVEL_DROP = 0.18f;  // under the loudest sounds
constexpr float STING_GAIN = 1.15f;

MusicDeck deck_start(std::span<const MusicTrack> tracks, size_t track) {
    return {.track = track, .playback = {.source = track_decoder(tracks[track])}};
}

// Falls fast, so that a shot is not covered, and comes back slowly.
void level_step(Decks& decks, float effects) {
    // Up to a loudness of 0.045 the level stays at 0.42; from 0.16 on it is 0.24, and halfway, at
    // 0.1025, it is 0.33.
    const float goal = LEVEL - LEVEL_DROP * clamp((effects - 0.045f) / 0.115f, 0, 1);
    const float rate = goal < decks.level ? 30.0f : 1.4f;
    decks.level = mix(decks.level, goal, std::min(rate * BUS_TIME, 1.0f));
}

void deck_glide(MusicDeck& deck, float duck) {
    // The lower bound prevents a division by zero and keeps even a sudden request from jumping. A
    // fade of 1 s moves 0.005 of the remaining way with each piece of 5 ms.
    const float share = std::min(BUS_TIME / std::max(deck.request.fade, 0.3f), 1.0f);
    deck.speed = mix(deck.speed, deck.request.speed, share);
    deck.muffle = mix(deck.muffle, deck.request.muffle, share);
    deck.gain = mix(deck.gain, deck.request.gain, share);
    deck.duck = mix(deck.duck, duck, 4 * BUS_TIME);
}

void deck_render(MusicDeck& deck, Ramp gain, StereoBus& mix) {
    MonoBus sound;
    const float speed = deck.speed * MUSIC_RATE / float(SOUND_RATE);
    playback_read(deck.playback, playback_speed(speed), sound);
    // No muffling gives a share of 1, which lets everything through; half gives about 0.14 and
    // full 0.02.
    const float share = std::pow(0.02f, clamp(deck.muffle, 0, 1));
    for (size_t i = 0; i < BUS_FRAMES; ++i) {
        const float value = lowpass(deck.lowpass, sound[i], share) * gain[i];
        mix.left[i] += value;
        mix.right[i] += value;
    }
}

// A deck that fades towards `fade`, 0 or 1.
void deck_play(MusicDeck& deck, float fade, float duck, Ramp volume, StereoBus& mix) {
    if (!deck.track) return;
    const float old_gain = deck.fade * deck.gain;
    deck.fade = approach(deck.fade, fade, BUS_TIME / std::max(deck.request.fade, 0.05f));
    deck_glide(deck, duck);
    const float gain = deck.fade * deck.gain;
    const float end = volume[BUS_FRAMES];
    deck_render(deck, Ramp(old_gain * volume.start * deck.duck, gain * end * deck.duck), mix);
    // The playing deck has just moved towards 1, so this ends leaving decks only.
    if (deck.fade == 0) deck.track.reset();
}

void sting_play(MusicDeck& deck, Ramp volume, StereoBus& mix) {
    if (!deck.track) return;
    const float end = volume[BUS_FRAMES];
    deck_render(deck, Ramp(volume.start * STING_GAIN, end * STING_GAIN), mix);
    const BlockDecoder& source = deck.playback.source;
    if (source.position >= source.total) deck.track.reset();
}

}  // namespace

void decks_follow(Decks& decks, std::span<const MusicTrack> tracks, const MusicRequest& request,
                  std::optional<size_t> sting) {
    if (request.track && *request.track < tracks.size()) {
        MusicDeck& deck = decks.playing;
        if (deck.track != request.track || deck.request.id != request.id) {
            // Resting decks have a fade of 0 and are taken first. If all three still sound, the
            // quietest is cut off.
            MusicDeck& leaving = *std::ranges::min_element(decks.leaving, {}, &MusicDeck::fade);
            leaving = std::exchange(deck, deck_start(tracks, *request.track));
            // The old track leaves at the pace the new request asks for, not its own.
            leaving.request.fade = request.fade;
        }
        // Set even when the track goes on, so speed, muffling and gain can change without a
        // restart. A new id restarts the same track.
        deck.request = request;
    }
    if (sting && *sting < tracks.size()) decks.sting = deck_start(tracks, *sting);
}

void decks_render(Decks& decks, float volume, float effects, StereoBus& mix) {
    const float old_level = decks.level;
    level_step(decks, effects);
    const Ramp ramp(old_level * volume, decks.level * volume);
    const float duck = decks.sting.track ? 0.45f : 1;
    deck_play(decks.playing, 1, duck, ramp, mix);
    for (MusicDeck& deck : decks.leaving) deck_play(deck, 0, duck, ramp, mix);
    sting_play(decks.sting, ramp, mix);
}
