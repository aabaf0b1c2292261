#pragma once

#include "game/game.h"

// How the dead are told from the living, in both pictures: their lights go out, their skin turns
// dark and cold. 0 is alive, 1 is dark for good.

float machine_darkness(const Machine& machine);

// Of its body on the floor. What shook and burnt for seconds does not light up again when it falls.
float wreck_darkness(const Game& game, const Ragdoll& wreck);

float titan_darkness(const Titan& titan);

// Lights do not go out without a last flicker.
bool lights_are_out(float darkness);
