#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "rigs/rig.h"

struct MeshFace {
    std::array<size_t, 3> vertex{};
    uint32_t colour = 0;
};

// One body of flat triangles in several poses.
struct Mesh {
    std::vector<std::vector<Vec3>> frames{};  // places of the vertices
    std::vector<MeshFace> faces{};
};

// Adds a rig in its poses, one for each frame of the mesh. `seat` carries it there; hands of
// weapons stay away when `with_hands` is false.
struct MeshPose {
    std::vector<ClipLayer> layers{};
    PartMatrix seat{};
};
void mesh_add(Mesh& mesh, const Rig& rig, const std::vector<MeshPose>& poses, bool with_hands);

// Drops faces without area, the smallest pieces beyond so many faces, and vertices without a face.
void mesh_tidy(Mesh& mesh, size_t most_faces);

std::string model_text(const Mesh& mesh, size_t frame);
