#include "scene/scene.h"

WorldMesh scene_build_world_mesh(const Level& level, const WallLayers&) {
    return {.cells = std::vector<CellMeshRange>(level.width * level.height + 1)};
}

void scene_mesh_cell(const Level&, const WallLayers&, const TrimEdges&, int, int,
                     std::vector<WorldVertex>&) {}

std::vector<Vec4> scene_bake_probes(const Level& level, const CellLights&, Vec3,
                                    std::span<const Vec3>, const WallLayers&) {
    return std::vector(level.width * level.height * 6, Vec4{0.12f, 0.12f, 0.12f, 1});
}
