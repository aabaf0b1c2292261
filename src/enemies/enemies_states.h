#pragma once

#include "enemies/enemies.h"

// A tick of the state that the machine is in; what it did is left in its `step_event`.
void machine_state_step(Game& game, Machine& machine, const MachineSense& sense);

float roll_length(MachineKind kind);

// The heading of a blade that sweeps round, at that part of its attack.
float sweep_yaw(const Machine& machine, float progress);

// What every machine keeps track of, chained bodies too.
void machine_track_target(Machine& machine, Vec2 target, bool sees);

// A tick in which a sleeping one has somebody before its eyes; whether it is sure of it now.
bool machine_grows_sure(Machine& machine, Vec2 target);
void machine_clip_step(Machine& machine);

// It flinches, unless it still does: from the midst of it, it would stand upright for a picture
// before it flinches anew.
constexpr float FLINCH_TIME = 0.35f;
void machine_flinch(Machine& machine);
