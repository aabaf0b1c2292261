#pragma once

#include "levels/levels.h"

// The bodies of loads that hang or lean. What holds them stands in world.h.

constexpr float LOAD_HEIGHT = 62;

// Height of the load's underside.
float load_bottom(const DropLoad& load);

// How a load leans that has lost supports, and swings: radians by which its end and its side rise.
// `time` is the game's clock.
struct LoadLean {
    float along = 0;
    float across = 0;
};
LoadLean load_lean(const DropLoad& load, float time);
