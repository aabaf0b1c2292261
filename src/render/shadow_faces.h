#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/matrix.h"
#include "base/vectors.h"

struct Frame;
struct Renderer;

// A light that throws shadows looks at the sector through six square windows, along +x -x +y -y +z
// -z. What a window sees lies in a tile of the shadow atlas and stays there from frame to frame:
// only windows in which something has changed are drawn again.

// One window that is drawn again in this frame.
struct ShadowFace {
    float priority = 0;  // below 0 it cannot wait; the lowest come first
    uint32_t light = 0;  // in the frame's list
    uint32_t side = 0;   // 0 to 5
    uint32_t tile = 0;
    uint64_t content = 0;       // of all that it sees
    uint32_t first_caster = 0;  // the models in it, in the list of all windows
    uint32_t end_caster = 0;
    bool has_panels = false;  // doors and the like
};

struct ShadowFaces {
    std::vector<ShadowFace> faces{};  // in the order in which they are drawn
    std::vector<uint32_t> casters{};  // numbers of the frame's draw items
};

// Chooses the windows of this frame: all that were never drawn or whose light moves, then those of
// near lamps and those that have waited long, as many as the settings allow.
ShadowFaces shadow_faces_choose(const Renderer& renderer, const Frame& frame);

// What a window shows, a little wider than a right angle, in a tile of that side. The shader finds
// a point's texel by the same rule.
Mat4 shadow_face_matrix(Vec3 light, float radius, size_t side, uint32_t tile_side);
