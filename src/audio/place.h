#pragma once

#include "audio/hearing.h"
#include "game/game.h"

// What a sector sounds like by itself, and what its floors make of a step.

// Forgets the last sector and takes this one as it stands: only later changes are heard.
void ears_reset_for_sector(EarsState& ears, const Game& game);

void ambience_heard(EarsState& ears, const Game& game);

// By the style of the cell; a wall is made like the ceiling beside it.
Surface floor_surface(const Level& level, Cell cell);
Surface wall_surface(const Level& level, Cell cell);

// Under the feet of a marine; plate for lifts, and for who does not touch the floor.
Surface footstep_surface(const Level& level, const Player& marine);

// The sounds of an attack whose moments lie in (from, to] of its wind-up.
struct AttackMoments {
    float from = 0;
    float to = 0;
};
void attack_release_sounds(EarsState& ears, const Game& game, const Machine& machine, size_t attack,
                           AttackMoments moments, Vec3 source, float pitch);
