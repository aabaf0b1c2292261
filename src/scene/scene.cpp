#include "scene/scene.h"

WorldMesh scene_build_world_mesh(const Level& level, const WallLayers&) {
    return {.cells = std::vector<CellMeshRange>(level.width * level.height + 1)};
}

void scene_mesh_cell(const Level&, const WallLayers&, const TrimEdges&, int, int,
                     std::vector<WorldVertex>&) {}

CellLights scene_build_cell_lights(const Level& level) {
    const size_t cells = level.width * level.height;
    return {std::vector(level.lamps.size(), std::vector<uint8_t>(cells)),
            std::vector<uint32_t>(2 * cells)};
}

std::vector<Vec4> scene_bake_probes(const Level& level, const CellLights&, Vec3,
                                    std::span<const Vec3>, const WallLayers&) {
    return std::vector(level.width * level.height * 6, Vec4{0.12f, 0.12f, 0.12f, 1});
}
