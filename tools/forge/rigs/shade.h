#pragma once

#include <vector>

#include "bodies.h"

// What throws shade: each body of a rig, with its twin on the left. Open ones throw none.
struct Shaders {
    struct Caster {
        Solid solid{};
        bool both = false;
    };

    std::vector<Caster> casters{};
};
Shaders shaders_of(const Rig& rig);

// How closed in a place on a surface is: 0 open, 1 deep in a corner.
float shade_at(const Shaders& shaders, Vec place, Vec normal);
