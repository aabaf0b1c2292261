#pragma once

#include "base/vectors.h"

struct Game;

// What befalls the marine and tints the whole picture.

struct FrameStorm {
    float dust = 0;     // at the marine, 0 to 1
    float front = 0;    // where its wall stands along the heading
    float wall = -1;    // how clearly that is seen, 0 to 1; below 0 there is none
    float heading = 0;  // radians
};

struct FrameMood {
    Vec4 flash{};  // a colour, and how much of it lies over the picture, like the next one
    Vec4 hurt{};
    Vec4 warp{};  // the tunnel between sectors: seconds, how open, how fast, 1 while it lasts
    FrameStorm storm{};
};
FrameMood frame_mood(const Game& game);
