/*
 * Once a tick, turns the state of the game into sounds and leaves them under a mutex for the audio
 * thread. A pass clears the last tick's lists, sets listener and room, lets each part of the game
 * add one-shots and loop candidates, then keeps the best loops. Listener and room come first
 * because sounds are reckoned from where the listener stands.
 */
#include "audio/ears.h"

#include <algorithm>
#include <functional>
#include <ranges>

#include "audio/device.h"
#include "audio/foes.h"
#include "audio/gaze.h"
#include "audio/hits.h"
#include "audio/place.h"
#include "audio/space.h"
#include "audio/weather.h"
#include "audio/works.h"

namespace {

void pass_begin(EarsState& ears) {
    ++ears.tick;
    ears.one_shots.clear();
    ears.candidates.clear();
    ears.ended_flights.clear();
    ears.deafen = 0;
    ears.ring_cooldown -= TICK;
}

constexpr uint32_t CACHED_PATH_LIFE = 30;  // ticks without its loop

// The loudest candidates become the loops of this tick.
void loops_choose(EarsState& ears) {
    // A path's tick is that of its last search, not of its last use. A loop offered in every tick
    // is searched for again every 8 ticks, so it keeps its entry.
    std::erase_if(ears.path_cache, [&](const CachedPath& path) {
        return ears.tick - path.tick >= CACHED_PATH_LIFE;
    });
    std::ranges::sort(ears.candidates, std::greater{}, &LoopCandidate::score);
    ears.loops.clear();
    for (const LoopCandidate& candidate : ears.candidates | std::views::take(MOST_LOOPS))
        ears.loops.push_back(candidate.sound);
}

void hand_over(const EarsState& ears) {
    if (!ears.listener.valid) return;
    const std::lock_guard lock(AUDIO_SHARED.mutex);
    HeardNow& heard = AUDIO_SHARED.heard;
    // The min keeps this from wrapping below zero. One-shots for which there is no room are
    // dropped, the latest first.
    const size_t room = MOST_QUEUED_SOUNDS - std::min(heard.one_shots.size(), MOST_QUEUED_SOUNDS);
    for (const HeardSound& sound : ears.one_shots | std::views::take(room))
        heard.one_shots.push_back(sound);
    // Loops, listener and room are replaced, while one-shots add up and the strongest deafening
    // stays.
    heard.loops = ears.loops;
    heard.listener = ears.listener;
    heard.room = ears.room;
    heard.deafen = std::max(heard.deafen, ears.deafen);
}

}  // namespace

void ears_step(EarsState& ears, const Game& game, const LocalInput& input) {
    if (!AUDIO_LIVE) return;
    ears.fire = input.fire;
    ears.use = input.use;
    ears_build(ears, game);
    hand_over(ears);
}

void ears_pause() {
    if (!AUDIO_LIVE) return;
    const std::lock_guard lock(AUDIO_SHARED.mutex);
    // Relies on the ambiences standing in one unbroken run of Sound.
    std::erase_if(AUDIO_SHARED.heard.loops, [](const HeardSound& loop) {
        return loop.sound < Sound::amb_dock || loop.sound > Sound::amb_citadel;
    });
}

// Where many sounds begin in one tick, this order decides who gets a voice.
void ears_build(EarsState& ears, const Game& game) {
    pass_begin(ears);
    listener_step(ears, game);
    room_step(ears, game);
    marines_heard(ears, game);
    flights_heard(ears, game);
    machines_heard(ears, game);
    alerts_heard(ears, game);
    beams_heard(ears, game);
    titans_heard(ears, game);
    hits_heard(ears, game);
    works_heard(ears, game);
    finds_heard(ears, game);
    ambience_heard(ears, game);
    gaze_heard(ears, game);
    weather_heard(ears, game);
    results_heard(ears, game);
    loops_choose(ears);
    // Last, since the empty click compares this tick's trigger with the one before.
    ears.prev_fire = ears.fire;
    ears.prev_use = ears.use;
}
