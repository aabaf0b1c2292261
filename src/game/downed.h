#pragma once

#include "game/player.h"

// Puts a marine into one of the arriving states: it stands still and lets go of everything.
void marine_hold(Player& marine, uint8_t state);
