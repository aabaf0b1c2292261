#pragma once

#include <span>
#include <vector>

#include "scene/scene.h"

struct OpenEdge {
    Vec3 a{};
    Vec3 b{};
};

// Where a surface ends: pieces of triangles' edges along which an odd number of triangles lie. Long
// edges may meet several short ones.
std::vector<OpenEdge> mesh_open_edges(std::span<const WorldVertex> vertices);
