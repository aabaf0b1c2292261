#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "scene/scene.h"

// Walls: cut as their texture is laid out, narrowed where trims stand, broken up where they are
// rock.

// A texture shows its head once, its middle as often as there is room, its foot once.
struct WallBand {
    float top = 0;
    float bottom = 0;
    float v = 0;  // of the texture, at the top
};
std::vector<WallBand> scene_split_wall_span(float bottom, float top);

// What the trims at an end of a wall leave of it.
struct WallEnd {
    float inset = 0;      // how far the top comes down
    bool column = false;  // trim stands in the corner, over this range
    float bottom = 0;
    float top = 0;
};

// The side of a cell, 64 long from its start along x or z.
struct WallSide {
    Vec2 start{};
    bool along_z = false;
    uint32_t bits = 0;  // what all its faces have
};

struct Wall {
    float bottom = 0;
    float top = 0;
    int layer = 0;
    std::array<float, 2> span{};  // of the vertices
    std::array<WallEnd, 2> ends{};
};

// Flat, whatever it is made of.
void scene_wall_face_quads(const WallLayers& layers, const WallSide& side, const Wall& wall,
                           std::vector<WorldVertex>& out);

// Rock is broken.
void scene_wall_strips(const Level& level, const WallLayers& layers, const WallSide& side,
                       const Wall& wall, std::vector<WorldVertex>& out);
