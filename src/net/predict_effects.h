#pragma once

#include "game/game.h"
#include "game/snapshot.h"

// Shots, beams and events. The own marine's are shown as it fires; when the host tells of the same
// ones later, they are neither seen nor heard again. `is_ahead`: the own marine runs now.

void own_shots_step(Game& game);
void told_beams_step(Game& game);
void told_shots_step(Game& game);
void told_events_step(Game& game);

void shots_apply(Game& game, const Snapshot& snap, bool is_ahead);
void beams_apply(Game& game, const Snapshot& snap, bool is_ahead);
void events_apply(Game& game, const Snapshot& snap);
