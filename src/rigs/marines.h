#pragma once

#include <cstdint>

#include "levels/levels.h"

// The view of a marine that arrives: around it, down to its landing, and at last into its eyes.

struct MarineView {
    Vec3 eye{};
    float yaw = 0;
    float pitch = 0;
};

// `time` since the arrival began, `state` short or long, `side` -1 or 1 where the camera has room.
MarineView marine_view(const Level& level, float time, uint8_t state, float side, Vec3 feet,
                       float yaw, float pitch, float eye_height);
