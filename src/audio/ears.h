#pragma once

#include "audio/hearing.h"
#include "game/game.h"

// Once a tick the game as it stands becomes sounds at their places, for the ears of the marine who
// is played on this machine.

// Does nothing while nobody listens.
void ears_step(EarsState& ears, const Game& game, const LocalInput& input);

// While the game stands still only the sector's ambience goes on, no beam and no engine.
void ears_pause();

// The pass itself: one-shots, loops, listener and room of this tick, left in the state.
void ears_build(EarsState& ears, const Game& game);

struct Playing {
    float gain = 1;
    float pitch = 1;
    float delay = 0;       // seconds
    float reverb = 0.62f;  // of own sounds; others get theirs from the way they take
};

// A sound in the world, with a distant rumble added to loud weapons far away.
void ears_emit(EarsState& ears, const Game& game, Sound sound, Vec3 source, Playing how = {});

// One that belongs to the listener: it comes from no place.
void ears_emit_own(EarsState& ears, Sound sound, Playing how = {});

// A sound that goes on for as long as it is offered in every tick, if louder ones leave it a voice.
// The emitter's number tells one from the other.
void ears_loop_candidate(EarsState& ears, const Game& game, uint32_t emitter, Sound sound,
                         Vec3 source, float gain = 1, float pitch = 1);

// The same for a sound that is ready as it is: one of the listener's own, which comes from no
// place.
void ears_loop_offer(EarsState& ears, const HeardSound& loop);

void ears_pickup_sound(EarsState& ears, const Game& game, PickupKind kind, Vec3 source);

// 0..1
float ears_random(EarsState& ears);

// Each of these hears one part of the game, in this order.
void marines_heard(EarsState& ears, const Game& game);
void results_heard(EarsState& ears, const Game& game);  // clicks of the score table
