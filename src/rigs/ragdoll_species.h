#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "rigs/ragdoll.h"

// How far a joint lets a limb go, in degrees. A hinge bends from the first limit to the second, a
// mirrored one down and up. A cone gives way forward, back, outward and inward, and twists.
struct RagdollSocket {
    RagdollJointKind kind = RagdollJointKind::ball;
    std::array<float, 5> limits{};
};

// A part that falls as a body of its own, and the earlier one that it hangs on.
struct RagdollMember {
    std::string part{};
    size_t parent = 0;
    RagdollSocket socket{};
};

// What the dead body of that rig consists of, the chassis first. Nothing for rigs that leave none.
std::vector<RagdollMember> ragdoll_members(std::string_view rig_name);
