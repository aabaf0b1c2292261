#pragma once

#include "kit.h"

// Ends the forge: a recipe asks for what cannot be.
[[noreturn]] void recipe_fault(const Rig& rig, const std::string& fault);

int part_find(const Rig& rig, const std::string& name);  // -1 when there is none
int part_named(const Rig& rig, const std::string& name);

inline Vec mirrored(Vec place) {
    return {place.x, place.y, -place.z};
}

// The part on the other side, or the same one when it stands in the middle.
inline int part_across(const Rig& rig, int part) {
    const int twin = rig.parts[size_t(part)].twin;
    return twin < 0 ? part : twin;
}
