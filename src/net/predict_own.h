#pragma once

#include "game/game.h"
#include "game/snapshot.h"

// The own marine of a guest, and the doors and lifts that it moves, run ahead of the host. What
// each tick has left behind is kept until the host has played the same input. What came as foreseen
// stays; what came otherwise is corrected, and the later inputs are played once more.

// A correction is no jump in the picture: so much of it is left after each tick.
constexpr float OFFSET_KEPT = 0.5914894f;

// Whether the own marine is played here, or only seen.
bool own_marine_runs(const Game& game);

// Plays one input and keeps what came of it.
void own_marine_step(Game& game, const PlayerInput& input);

// The host has played that input. Whether it is known what was foreseen for it.
bool foreseen_confirm(PredictState& predict, uint32_t sequence);

// The own marine has been put to a start: it looks from there, whatever it saw before. The host
// cannot tell, since it learns from here where the marine looks.
void own_view_start(Game& game);

// It has come into the game just now: only the host knows where it looks.
void own_view_take(Game& game, const SnapMarine& told);

// All marines.
void marines_apply(Game& game, const Snapshot& snap, bool is_foreseen);
