#pragma once

#include "levels/levels.h"
#include "rigs/ragdoll.h"

// Bodies that fall on a plain ground, for whoever wants to see or judge how.

// A walled yard: down along x a step of that height in each cell, from a landing on.
Level fall_ground(float step);
constexpr Vec2 FALL_START{236, 352};

// Shot in its back while it stands there. None for rigs that leave no body.
std::optional<Ragdoll> fall_begin(const NamedRig& rig, const Level& level);

// What is wrong with the way in which a body lies.
struct FallFaults {
    float gap = 0;    // between the ends of a joint, in units
    float bend = 0;   // of a joint beyond what it allows, in degrees
    float depth = 0;  // of its skin in the ground
};
FallFaults fall_judge(const Rig& rig, const Ragdoll& ragdoll, const Level& level);
