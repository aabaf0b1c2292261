#pragma once

#include "game/game.h"
#include "game/inputs.h"

// One tick of a client: its own marine moves ahead of the host. Gives the input to send.
PlayerInput predict_step(Game& game, const LocalInput& input);
