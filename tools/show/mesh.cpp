/*
 * Builds the surfaces of a sector, writes them to a file if one is named, and tells where they
 * have open edges. The file and the number of triangles come from the full world mesh, while the
 * edges are looked for in a second, plainer mesh from plain_faces. Open edges are only reported:
 * the command still returns 0.
 */
#include <fmt/format.h>

#include <fstream>

#include "base/text.h"
#include "game/sectors.h"
#include "mesh_edges.h"
#include "scene/scene.h"
#include "show.h"

namespace {

constexpr size_t EDGES_TOLD = 12;

// Wavefront OBJ, which all modelling programs read.
void mesh_write(const std::string& file, const WorldMesh& mesh) {
    std::ofstream out(file);
    for (const WorldVertex& vertex : mesh.vertices)
        out << fmt::format("v {} {} {}\nvt {} {}\n", vertex.p.x, vertex.p.y, vertex.p.z,
                           vertex.u / 64, vertex.v / 64);
    // OBJ counts from 1, and three vertices in a row make a triangle: six vertices give the faces
    // 1 2 3 and 4 5 6. Position and texture point share a number because one of each is written
    // per vertex.
    for (size_t i = 1; i + 2 <= mesh.vertices.size(); i += 3)
        out << fmt::format("f {0}/{0} {1}/{1} {2}/{2}\n", i, i + 1, i + 2);
}

// Floors, walls and ceilings alone: trims only lie on them.
std::vector<WorldVertex> plain_faces(const Level& level) {
    std::vector<WorldVertex> vertices;
    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x)
            scene_mesh_cell(level, LEVEL_LAYER_BASES, {}, x, z, vertices);
    return vertices;
}

int mesh_show(Words words) {
    const auto sector = words.empty() ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    const Level level = level_build(*sector);
    const WorldMesh mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
    if (words.size() > 1) mesh_write(words[1], mesh);

    const std::vector<OpenEdge> open = mesh_open_edges(plain_faces(level));
    fmt::print("{} x {} cells, {} triangles, {} open edges\n", level.width, level.height,
               mesh.vertices.size() / 3, open.size());
    // The line above has the full count; this list stops after twelve to stay readable.
    for (size_t i = 0; i < std::min(open.size(), EDGES_TOLD); ++i) {
        const auto& [a, b] = open[i];
        fmt::print("  from {:.1f} {:.1f} {:.1f} to {:.1f} {:.1f} {:.1f}\n", a.x, a.y, a.z, b.x, b.y,
                   b.z);
    }
    return 0;
}

const bool added = show_add({"mesh", "SECTOR [FILE]",
                             "the surfaces of a sector as an OBJ file; where they end under a "
                             "closed sky is a hole",
                             mesh_show});

}  // namespace
