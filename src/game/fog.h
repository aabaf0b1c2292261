#pragma once

#include <span>

#include "game/game.h"

// What the marines have seen of the sector.

// Everybody who is alive looks around.
void fog_step(Game& game);

void fog_reveal_for_local(Game& game, Vec2 at, float yaw);
// `ordinal` counts the other marines in this step.
void fog_reveal_for_mate(Game& game, uint32_t ordinal, Vec2 at, float yaw);

// A part of the host's map.
void fog_apply_chunk(Game& game, std::span<const uint8_t> chunk);

bool fog_cell_explored(const Fog& fog, int cx, int cz);
bool fog_cell_in_view(const Fog& fog, int cx, int cz);
