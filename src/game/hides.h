#pragma once

#include "game/game.h"

// What opens and what travels: doors, the closets that hold surprises, lifts, gates.

void doors_step(Game& game);
void closets_step(Game& game);
void fuse_message_step(Game& game);

// First they travel, then those who stand on one call it.
void lifts_step(Game& game);
void lifts_call_step(Game& game);

// A new press of the use button: what stands before the marine answers.
void lifts_and_gates_step(Game& game, size_t marine);
