#pragma once

#include "game/game.h"

// Lashers throw a hook on a rope and reel in whom it catches.
void lashes_step(Game& game);

// A hook has ended its flight, in a marine or in nothing.
void lash_hook_end(Game& game, const Projectile& hook, std::optional<size_t> marine);

// Where the rope starts.
Vec3 lash_anchor_point(const Game& game, size_t machine);
