#pragma once

#include "rigs/footing.h"

// The legs that the names of a rig's parts tell of.
LegLayout leg_layout_of(const Rig& rig);
