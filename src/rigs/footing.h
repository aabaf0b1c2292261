#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/vectors.h"
#include "rigs/rig.h"

struct Level;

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
    std::array<float, 6> offsets{};  // of the floor under each foot, from the machine's own height
    float body = 0;
    float pitch = 0;
    float base_y = 0;
    float clock = -1e9f;  // of the last update
};

struct FootCache {
    std::map<std::string, LegLayout, std::less<>> layouts{};  // by rig
    std::map<uint8_t, FootState> states{};                    // by machine
};

// A machine as it is posed now.
struct Standing {
    uint8_t machine = 0;  // its id
    Vec3 position{};
    float yaw = 0;
    float clock = 0;  // of the game
    float brace = 0;  // 0 to 1: how firmly its pads stand on the floor instead of its legs
};

// Changes the pose. Legs are found by their parts: "hind", "hind_shin" and "hind_foot" are one.
void feet_plant(FootCache& cache, std::string_view rig_name, const Rig& rig,
                std::vector<PartMatrix>& pose, const Level& level, const Standing& standing);
