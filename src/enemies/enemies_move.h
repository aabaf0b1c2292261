#pragma once

#include "enemies/enemies.h"

// How a machine on legs moves without deciding to: pushed, charging, in the air.

// Hits throw it back, neighbours push it aside, floors carry it, and it gets out of what it is
// stuck in.
void machine_drift_step(Game& game, Machine& machine);

// A tick straight ahead, until it strikes its target or something stops it.
void charge_step(Game& game, Machine& machine, const MachineSense& sense);

// A tick in the air; whether it stands again.
bool leap_step(Game& game, Machine& machine);

// The legs keep pace with the ground that it has covered since `before`.
void walk_phase_step(Machine& machine, Vec2 before);
