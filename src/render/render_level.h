#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "render/render_resources.h"
#include "scene/gloom.h"
#include "scene/scene.h"
#include "scene/scene_sight.h"

struct Game;
struct Renderer;

constexpr uint32_t SHADOW_ATLAS_WIDTH = 8192;

// A tile of the shadow atlas: what one lamp sees through one of its six windows.
struct ShadowTileState {
    bool drawn = false;
    uint64_t content = 0;  // of the light and all that stands in it
    uint64_t frame = 0;    // in which it was drawn
};

// What makes two sectors the same for the card.
struct LevelIdentity {
    uint32_t key = 0;
    size_t width = 0;
    size_t height = 0;
    size_t lamps = 0;

    bool operator==(const LevelIdentity&) const = default;
};
// The number of the cell around a point; none outside of the sector.
std::optional<size_t> cell_number_at(const LevelIdentity& level, Vec3 point);

// All that depends on the sector alone.
struct LevelGpu {
    LevelIdentity identity{};
    WorldMesh mesh{};
    SectorSight sight{};
    std::vector<float> lifts{};  // how far each had travelled when the mesh was made
    CellLights lamps_of_cells{};
    GloomMap gloom{};
    std::vector<Vec4> baked_probes{};  // with all lamps at their usual strength
    bool has_pools = false;            // that can be drained

    gpu::Held<gpu::Buffer> vertices{};  // of the station
    gpu::Held<gpu::Buffer> joints{};    // for each of them the first that lies there too
    gpu::Held<gpu::Buffer> lights{};
    size_t light_limit = 160;
    gpu::Held<gpu::Buffer> cell_lights{};
    gpu::Held<gpu::Buffer> moving_lights{};  // by cell, filled by each frame that a processor draws

    Picture walls{};  // surfaces, a layer each
    Picture wall_relief{};
    Picture icons{};
    Picture probes{};  // light that came round corners, six directions a cell

    Picture shadow_atlas{};
    uint32_t atlas_height = 0;
    uint32_t tile = 0;  // side of a tile
    std::vector<ShadowTileState> tiles{};
    std::vector<std::array<DrawRun, 6>> casters{};  // by lamp and window: which indices shade it
    gpu::Held<gpu::Buffer> caster_indices{};        // of vertices of the station

    gpu::Held<gpu::BindGroup> group{};  // everything that the scene's shaders read
};

// The largest tiles with which the windows of all lamps, and of a few lights that move, fit.
struct ShadowAtlasSize {
    uint32_t tile = 0;
    uint32_t height = 0;
};
ShadowAtlasSize shadow_atlas_size(size_t lamps);

// The sector of a renderer that has none yet: something to bind.
LevelGpu level_gpu_bare(const Renderer& renderer);

// Before each picture: makes the data of a sector that is new, and keeps up with moving floors.
void render_level_update(Renderer& renderer, const Game& game);
