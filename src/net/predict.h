#pragma once

#include <vector>

#include "game/game.h"
#include "game/inputs.h"
#include "game/snapshot.h"

// A client's game: its own marine moves ahead of the host, all else is as the host last told.

// One tick. Gives the input to send.
PlayerInput predict_step(Game& game, const LocalInput& input);

// What the host may not have seen yet, oldest first.
std::vector<PlayerInput> predict_pending_inputs(const Game& game);

// Takes over what the host told, then plays the own marine's later inputs again.
void predict_apply_snapshot(Game& game, const Snapshot& snapshot);
