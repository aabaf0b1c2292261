#pragma once

#include <string>

#include "game/game.h"

// What a machine does in its squad.
enum class Duty : uint8_t { sleeps, rushes, flanks, hides, peeks, falls_back, strikes, fights };
Duty duty_of(const Machine& machine);

// "rushes: GREY 3, GREY 5  hides: SPITTER 7", of all that are awake.
std::string duties_text(const Game& game);
