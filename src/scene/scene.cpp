#include "scene/scene.h"

#include <algorithm>

#include "levels/world.h"

namespace {

// Entries of the largest mesh that each cell can have while lifts travel; cells that no lift
// changes have none.
std::vector<size_t> lift_rooms(const Level& level, const WallLayers& layers,
                               const TrimEdges& trims) {
    constexpr int STOPS = 32;
    std::vector<size_t> rooms(level.width * level.height);
    if (level.lifts.empty()) return rooms;
    Level moved = level;
    std::vector<WorldVertex> vertices;
    for (int stop = 0; stop <= STOPS; ++stop) {
        for (MovingFloor& lift : moved.lifts) lift.t = float(stop) / STOPS;
        for (const MovingFloor& lift : moved.lifts) {
            const Cell own{lift.cx, lift.cz};
            for (const Cell step : {
                     Cell{  },
                     Cell{  1,  0},
                     Cell{ -1,  0},
                     Cell{ 0,  1},
                     Cell{ 0, -1}
            }) {
                const Cell cell = own + step;
                if (!world_has_cell(level, cell)) continue;
                vertices.clear();
                scene_mesh_cell(moved, layers, trims, cell.x, cell.z, vertices);
                size_t& room = rooms[world_index(level, cell)];
                room = std::max(room, vertices.size());
            }
        }
    }
    return rooms;
}

}  // namespace

WorldMesh scene_build_world_mesh(const Level& level, const WallLayers& layers) {
    WorldMesh mesh;
    const std::vector<size_t> rooms = lift_rooms(level, layers, mesh.trims);
    for (size_t cell = 0; cell < rooms.size(); ++cell) {
        const size_t first = mesh.vertices.size();
        scene_mesh_cell(level, layers, mesh.trims, int(cell % level.width), int(cell / level.width),
                        mesh.vertices);
        const size_t length = std::max(mesh.vertices.size() - first, rooms[cell]);
        // Triangles without area fill the room.
        if (length > 0) mesh.vertices.resize(first + length, mesh.vertices.back());
        const auto lips = uint32_t(mesh.vertices.size());
        mesh.cells.push_back({uint32_t(first), lips, lips});
    }
    const auto end = uint32_t(mesh.vertices.size());
    mesh.cells.push_back({end, end, end});
    return mesh;
}

std::vector<Vec4> scene_bake_probes(const Level& level, const CellLights&, Vec3,
                                    std::span<const Vec3>, const WallLayers&) {
    return std::vector(level.width * level.height * 6, Vec4{0.12f, 0.12f, 0.12f, 1});
}
