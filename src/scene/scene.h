#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "base/matrix.h"
#include "base/vectors.h"
#include "levels/levels.h"
#include "scene/scene_edges.h"

// The sector as the graphics card draws it: one list of triangles, cell by cell.

// A corner of a triangle of the station, 32 bytes.
struct WorldVertex {
    Vec3 p{};
    float u = 0;  // world units; a texture has two texels a unit
    float v = 0;
    float span_0 = 0;  // bottom and top of a wall; x and z of the hole on a drain's faces
    float span_1 = 0;
    uint32_t bits = 0;
};
static_assert(sizeof(WorldVertex) == 32);

enum class FaceSide : uint32_t { PLUS_X, MINUS_X, UP, DOWN, PLUS_Z, MINUS_Z };

// The `bits`: the side that a face looks to, its texture layer from bit 3, the edges that lie in a
// corner from bit 11, those of a floor that lie over a deadly drop from bit 24, and these.
constexpr uint32_t TRIM_BIT = 1 << 15;
constexpr uint32_t SMOOTH_ROCK_BIT = 1 << 16;
constexpr uint32_t ABYSS_BIT = 1 << 17;  // walls of an abyss: light rises in it
constexpr uint32_t DRAIN_BIT = 1 << 20;

constexpr uint32_t face_bits(int layer, FaceSide side) {
    return uint32_t(layer) << 3 | uint32_t(side);
}

constexpr Vec3 world_side_normal(uint32_t bits) {
    constexpr std::array<Vec3, 6> SIDES{
        {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}
    };
    return SIDES[bits & 7];
}

// Two triangles. Corners go round the face, all with the same span and bits.
void world_quad_push(std::vector<WorldVertex>& out, const std::array<Vec3, 4>& corners,
                     const std::array<Vec2, 4>& uvs, const std::array<float, 2>& span,
                     uint32_t bits);

// Where the vertices of a cell lie: its own faces, then two groups of trims, up to the next cell's
// first. A last entry closes the list.
struct CellMeshRange {
    uint32_t first = 0;
    uint32_t lips = 0;
    uint32_t rest = 0;
};

// Around all vertices of a cell, wherever they stand out of it; inside out when it has none.
struct CellBox {
    Vec3 low{3.4028235e38f, 3.4028235e38f, 3.4028235e38f};
    Vec3 high{-3.4028235e38f, -3.4028235e38f, -3.4028235e38f};
};

// Vertices that one draw covers, `end` excluded.
struct DrawRun {
    uint32_t first = 0;
    uint32_t end = 0;
};

std::vector<CellBox> scene_cell_boxes(std::span<const WorldVertex> vertices,
                                      std::span<const CellMeshRange> cells);

// A lamp looks through six square windows, numbered like the sides of a face.
bool scene_lamp_face_sees_cell(Vec3 lamp, size_t face, const CellBox& box);

// Adds the vertices of a cell, joined with the last run when little lies between them.
void draw_run_push(std::vector<DrawRun>& runs, std::span<const CellMeshRange> cells, size_t cell);

// The cells that a camera or the sun can see, as few draws. `in_sight` has a 1 for each cell that
// nothing hides; without it none is hidden.
std::vector<DrawRun> scene_cull_cell_ranges(const Mat4& view_proj,
                                            std::span<const CellMeshRange> cells,
                                            std::span<const CellBox> boxes,
                                            std::span<const uint8_t> in_sight = {});

// Is a ball wholly beside what the matrix shows?
bool scene_ball_is_outside(const Mat4& view_proj, Vec3 centre, float radius);

struct WorldMesh {
    std::vector<WorldVertex> vertices{};
    std::vector<CellMeshRange> cells{};  // row by row, and the closing entry
    TrimEdges trims{};
};

// The whole sector. Cells that a lift changes have room for their largest mesh, filled up with
// triangles without area.
WorldMesh scene_build_world_mesh(const Level& level, const WallLayers& layers);

// Adds one cell's own faces, as its lift stands now.
void scene_mesh_cell(const Level& level, const WallLayers& layers, const TrimEdges& trims, int x,
                     int z, std::vector<WorldVertex>& out);

// Where a corner of a wall's grid lies when the wall is broken rock; elsewhere the point itself.
Vec3 world_rough_point(const Level& level, Vec3 point);

// How far from it that can be at most, along x or z.
float world_rough_reach(const Level& level);

// How far such a wall is displaced. Its corners lie 32 apart in height, wherever it ends, so that
// walls of all heights fit each other.
Vec3 world_rough_offset_at(const Level& level, Vec3 point);

// Which lamps matter for each cell.
struct CellLights {
    std::vector<std::vector<uint8_t>> visibility{};  // by lamp, then by cell: 1 where it shines
    std::vector<uint32_t>
        lists{};  // for each cell start and count, then the lamps, strongest first
};
CellLights scene_build_cell_lights(const Level& level);

// Light that arrives by one bounce or from the sky, for surfaces that look to each of the six
// sides: six planes of a value a cell. `layer_means` are the mean colours of the textures.
std::vector<Vec4> scene_bake_probes(const Level& level, const CellLights& lights, Vec3 sky,
                                    std::span<const Vec3> layer_means, const WallLayers& layers);
