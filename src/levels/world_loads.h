#pragma once

#include "levels/levels.h"

// The bodies of loads that hang or lean, beside what world.h tells of them.

constexpr float LOAD_HEIGHT = 62;
constexpr float LOAD_HALF_LENGTH = 61;
constexpr float LOAD_HALF_WIDTH = 28;
constexpr float LOAD_SHAKE_TIME = 0.8f;  // seconds, then it falls

// How a load leans that has lost supports, and swings: radians by which its end and its side rise.
// `time` is the game's clock.
struct LoadLean {
    float along = 0;
    float across = 0;
};
LoadLean load_lean(const DropLoad& load, float time);
