#pragma once

#include <span>

#include "game/game.h"

// What the marines have seen of the sector: every room that one of them has entered, and whatever
// came into their sight.

// Everybody who is alive looks around.
void fog_step(Game& game);

// A part of the host's map: what is explored there is explored here.
void fog_apply_chunk(Game& game, std::span<const uint8_t> chunk);

bool fog_cell_explored(const Fog& fog, int cx, int cz);

// In the room of the local marine, or seen in its last look around.
bool fog_cell_in_view(const Fog& fog, int cx, int cz);
