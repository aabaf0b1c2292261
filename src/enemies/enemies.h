#pragma once

#include "game/machine.h"

// What follows from a machine's kind and shape.

// Giants are larger than their kind by this.
float machine_scale(const Machine& machine);

// Height above its feet at which it sees and is aimed at.
float machine_eye_height(const Machine& machine);
