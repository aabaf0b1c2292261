#include "scene/scene.h"

#include <algorithm>

#include "levels/world.h"
#include "scene/trims.h"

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

// The trims that look into a cell: lips, edges of roofs and posts; feet and rims.
struct CellTrims {
    std::vector<WorldVertex> upper{};
    std::vector<WorldVertex> lower{};
};

std::vector<CellTrims> cells_trims(const Level& level, const WallLayers& layers,
                                   const TrimEdges& edges) {
    std::vector<CellTrims> cells(level.width * level.height);
    const auto trims_of = [&](Cell cell, Cell own) -> CellTrims& {
        return cells[world_index(level, world_has_cell(level, cell) ? cell : own)];
    };
    for (int z = 0; z < int(level.height); ++z) {
        for (int x = 0; x < int(level.width); ++x) {
            for (size_t side = 0; side < 4; ++side) {
                const TrimPlace place{
                    level, layers, edges, {x, z},
                       side
                };
                const Cell beside = place.cell + side_step(side);
                CellTrims& out = trims_of(beside, place.cell);
                trim_place_family(place, TrimFamily::lips, out.upper);
                trim_place_family(place, TrimFamily::roofs, out.upper);
                trim_place_family(place, TrimFamily::feet, out.lower);
                trim_place_family(place, TrimFamily::rims, out.lower);
                trim_place_posts(place, trims_of(beside + side_step(side + 3), place.cell).upper);
            }
        }
    }
    return cells;
}

uint32_t vertices_append(std::vector<WorldVertex>& out, const std::vector<WorldVertex>& more) {
    out.insert(out.end(), more.begin(), more.end());
    return uint32_t(out.size());
}

}  // namespace

WorldMesh scene_build_world_mesh(const Level& level, const WallLayers& layers) {
    WorldMesh mesh{.trims = scene_find_edges(level, layers)};
    const std::vector<size_t> rooms = lift_rooms(level, layers, mesh.trims);
    const std::vector<CellTrims> trims = cells_trims(level, layers, mesh.trims);
    std::vector<WorldVertex>& vertices = mesh.vertices;
    for (size_t cell = 0; cell < rooms.size(); ++cell) {
        const size_t first = vertices.size();
        scene_mesh_cell(level, layers, mesh.trims, int(cell % level.width), int(cell / level.width),
                        vertices);
        const size_t length = std::max(vertices.size() - first, rooms[cell]);
        // Triangles without area fill the room.
        if (length > 0) vertices.resize(first + length, vertices.back());
        const auto lips = uint32_t(vertices.size());
        const uint32_t rest = vertices_append(vertices, trims[cell].upper);
        vertices_append(vertices, trims[cell].lower);
        mesh.cells.push_back({uint32_t(first), lips, rest});
    }
    const auto end = uint32_t(vertices.size());
    mesh.cells.push_back({end, end, end});
    return mesh;
}
