#pragma once

#include "kit.h"

// The texture that a rig gets from its own form: shade in corners, worn rims, panel lines, rust.
struct Texture {
    int size = 0;
    float texels = 0;  // a unit
    std::vector<uint32_t> palette{};
    std::vector<uint8_t> indices{};  // into the palette, row by row
};

// Paints rigs that share a texture. Their faces get their places on it, and those that nobody sees
// are hidden.
Texture rigs_paint(std::vector<NamedRig>& rigs);
