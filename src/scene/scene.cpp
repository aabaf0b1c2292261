/*
 * Builds the vertices of a whole level, cell by cell, in one list. The trim edges come first, as
 * all else reads them; then lift_rooms measures how large the cells near lifts can grow, and
 * cells_mesh fills every cell in parallel. At last the cells are padded to that size and joined in
 * index order. In the list each cell has its faces, then its upper trims, then its lower ones.
 */
#include "scene/scene.h"

#include <algorithm>

#include "base/parallel.h"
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
    // The lifts are moved in a copy, so the level itself keeps its state.
    Level moved = level;
    std::vector<WorldVertex> vertices;
    // 33 stops, with `t` from 0 to 1 and both ends among them.
    for (int stop = 0; stop <= STOPS; ++stop) {
        for (MovingFloor& lift : moved.lifts) lift.t = float(stop) / STOPS;
        for (const MovingFloor& lift : moved.lifts) {
            const Cell own{lift.cx, lift.cz};
            // A lift changes its own cell and may change the walls of the four beside it, so all
            // five are measured.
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
                // The largest over all stops, and over all lifts that share this cell.
                room = std::max(room, vertices.size());
            }
        }
    }
    return rooms;
}

// What stands in a cell: its faces, then the trims that look into it.
struct CellMesh {
    std::vector<WorldVertex> faces{};
    std::vector<WorldVertex> upper{};  // lips, edges of roofs and posts
    std::vector<WorldVertex> lower{};  // feet and rims
};

// The trims belong to the cells around this one; those that look out of the sector stay with their
// own cell.
void cell_trims(const Level& level, const WallLayers& layers, const TrimEdges& edges, Cell cell,
                CellMesh& out) {
    const auto is_here = [&](Cell place, Cell own) {
        // A trim counts for the cell it looks into, or for its own cell if that one lies outside
        // the level. Thus each goes to one cell only.
        return (world_has_cell(level, place) ? place : own) == cell;
    };
    // Gathers from the neighbours instead of handing trims out to them. So a cell is filled by its
    // own task alone, which cells_mesh relies on.
    for (int z = cell.z - 1; z <= cell.z + 1; ++z) {
        for (int x = cell.x - 1; x <= cell.x + 1; ++x) {
            if (!world_has_cell(level, {x, z})) continue;
            for (size_t side = 0; side < 4; ++side) {
                const TrimPlace place{
                    level, layers, edges, {x, z},
                       side
                };
                const Cell beside = place.cell + side_step(side);
                if (is_here(beside, place.cell)) {
                    trim_place_family(place, TrimFamily::lips, out.upper);
                    trim_place_family(place, TrimFamily::roofs, out.upper);
                    trim_place_family(place, TrimFamily::feet, out.lower);
                    trim_place_family(place, TrimFamily::rims, out.lower);
                }
                // Posts stand at corners, so the cell that counts is one step further on from the
                // one beside. `side + 3` runs up to 6, which side_step has to take.
                if (is_here(beside + side_step(side + 3), place.cell))
                    trim_place_posts(place, out.upper);
            }
        }
    }
}

std::vector<CellMesh> cells_mesh(const Level& level, const WallLayers& layers,
                                 const TrimEdges& edges) {
    std::vector<CellMesh> cells(level.width * level.height);
    // The vector has its full size before the tasks start, and each task writes to its own entry
    // only, so they need no lock.
    parallel_for(cells.size(), [&](size_t i) {
        const Cell cell{int(i % level.width), int(i / level.width)};
        scene_mesh_cell(level, layers, edges, cell.x, cell.z, cells[i].faces);
        cell_trims(level, layers, edges, cell, cells[i]);
    });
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
    std::vector<CellMesh> cells = cells_mesh(level, layers, mesh.trims);
    size_t total = 0;
    for (size_t i = 0; i < cells.size(); ++i) {
        std::vector<WorldVertex>& faces = cells[i].faces;
        // Triangles without area fill the room.
        if (rooms[i] > faces.size())
            faces.resize(rooms[i], faces.empty() ? WorldVertex{} : faces.back());
        total += faces.size() + cells[i].upper.size() + cells[i].lower.size();
    }
    mesh.vertices.reserve(total);
    for (const CellMesh& cell : cells) {
        const auto first = uint32_t(mesh.vertices.size());
        const uint32_t lips = vertices_append(mesh.vertices, cell.faces);
        const uint32_t rest = vertices_append(mesh.vertices, cell.upper);
        vertices_append(mesh.vertices, cell.lower);
        // Where faces, upper and lower trims begin. From 100 on, 18 faces vertices, 6 upper and 12
        // lower give 100, 118 and 124, and the next cell begins at 136.
        mesh.cells.push_back({first, lips, rest});
    }
    const auto end = uint32_t(mesh.vertices.size());
    // The lower trims of a cell end where the next cell begins, so the last one needs this entry
    // behind it.
    mesh.cells.push_back({end, end, end});
    return mesh;
}
