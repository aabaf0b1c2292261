#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "base/vectors.h"

// Flat pictures in the scene: fire, smoke, glows, marks and icons.

// A corner of a sprite's triangle, 44 bytes.
struct SpriteVert {
    Vec3 p{};
    float u = 0;  // 0 to 1 across the picture
    float v = 0;
    std::array<float, 4> col{};
    std::array<uint32_t, 2> kind{};  // kind and mark, a byte each; the rest depends on the kind
};
static_assert(sizeof(SpriteVert) == 44);

// In the order in which they are drawn.
struct SpriteLists {
    std::vector<SpriteVert> icons{};
    std::vector<SpriteVert> smoke{};
    std::vector<SpriteVert> flats{};
    std::vector<SpriteVert> glows{};
};
