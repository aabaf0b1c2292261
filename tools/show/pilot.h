#pragma once

#include <vector>

#include "game/game.h"
#include "game/inputs.h"

// The cells from one to another as a marine can walk them, the first left out. Empty: no way.
std::vector<Cell> pilot_way(const Game& game, Cell from, Cell to);

// How well somebody plays.
struct PilotSkill {
    float aim_error = 0;  // radians by which the aim wanders about its target
    float turn = 4.5f;    // radians a second
    float footwork = 1;   // share of its speed at which it keeps moving in a fight
    float habit = 0;      // tells players of the same skill apart
};

// The local marine's keys for the next tick: it walks to the cell, and fights what it sees on the
// way like somebody who plays for the first time.
LocalInput pilot_input(const Game& game, Cell to, const PilotSkill& skill = {});
