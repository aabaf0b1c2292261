#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/vectors.h"

// Drawing bends the legs of machines so that their feet stand on the floor under them.

struct Leg {
    std::vector<uint8_t> tags{};  // for each part: 1 moves with the thigh, 2 the shin, 3 the foot
    size_t upper = 0;
    size_t shin = 0;
    size_t foot = 0;
    float lift = 0;  // of the foot's centre above its sole
    Vec3 knee_dir{};
};

// A piston across a joint.
struct LegRod {
    size_t cylinder = 0;
    size_t rod = 0;
    size_t carrier = 0;
    size_t far = 0;
    Vec3 cylinder_pivot{};
    Vec3 rod_pivot{};
};

struct LegLayout {
    std::vector<Leg> legs{};  // at most 6
    std::vector<size_t> pads{};
    std::vector<LegRod> rods{};
    float span = 0;  // of the hips from front to back, 0 when the body does not pitch
};

struct FootState {
    std::array<float, 6> offsets{};
    float body = 0;
    float pitch = 0;
    float base_y = 0;
    uint32_t last_frame = 0;
};

struct FootCache {
    std::map<std::string, LegLayout, std::less<>> layouts{};  // by rig
    std::map<uint8_t, FootState> states{};                    // by machine
    uint32_t frame = 0;
};
