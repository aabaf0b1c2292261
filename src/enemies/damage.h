#pragma once

#include "game/game.h"

// Damage to machines.

// `source` is where the damage came from, `push` a ground vector as long as the hit is strong.
void machine_take_damage(Game& game, size_t machine, int amount, Vec2 source, Vec2 push);

// A hit that does nothing: sparks, and after a while a word why.
void immune_ping(Game& game, Vec3 point, Vec3 direction);
