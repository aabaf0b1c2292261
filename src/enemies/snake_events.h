#pragma once

#include "game/game.h"

// What coils and serpents do to marines.

// A coil bites; a serpent breathes, drills or beats with its tail.
void snake_attack_event(Game& game, size_t machine, size_t target, uint8_t event);

// A serpent bursts out of the floor or dives into it.
void serpent_break_through(Game& game, size_t machine);
