#include "audio/ears.h"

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
}

// The loudest candidates become the loops of this tick.
void loops_choose(EarsState&) {
    // not written yet
}

void hand_over(const EarsState&) {
    // not written yet
}

}  // namespace

void ears_step(EarsState& ears, const Game& game, const LocalInput& input) {
    if (!AUDIO_LIVE) return;
    ears.fire = input.fire;
    ears.use = input.use;
    ears_build(ears, game);
    hand_over(ears);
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
}

void ears_emit(EarsState&, const Game&, Sound, Vec3, Playing) {
    // not written yet
}

void ears_emit_own(EarsState&, Sound, Playing) {
    // not written yet
}

void ears_loop_candidate(EarsState&, const Game&, uint32_t, Sound, Vec3, float, float) {
    // not written yet
}

void ears_pickup_sound(EarsState&, const Game&, PickupKind, Vec3) {
    // not written yet
}

float ears_random(EarsState&) {
    // not written yet
    return 0;
}

void results_heard(EarsState&, const Game&) {
    // not written yet
}
