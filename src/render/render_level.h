#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "render/render_resources.h"
#include "render_scene/sector_scene.h"
#include "scene/scene.h"

struct Renderer;

constexpr uint32_t SHADOW_ATLAS_WIDTH = 8192;

// A tile of the shadow atlas: what one lamp sees through one of its six windows.
struct ShadowTileState {
    bool drawn = false;
    uint64_t content = 0;  // of the light and all that stands in it
    uint64_t frame = 0;    // in which it was drawn
};

// All that depends on the sector alone.
struct LevelGpu {
    uint32_t number = 0;         // of the sector, like the next two
    std::vector<float> lifts{};  // how far each had travelled when the vertices were sent
    std::optional<uint32_t> probe_changes{};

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

    // Everything that the scene's shaders read, with the one or the other map of the sun's shadows.
    std::array<gpu::Held<gpu::BindGroup>, 2> groups{};
};

// The largest tiles with which the windows of all lamps, and of a few lights that move, fit.
struct ShadowAtlasSize {
    uint32_t tile = 0;
    uint32_t height = 0;
};
ShadowAtlasSize shadow_atlas_size(size_t lamps);

// The sector of a renderer that has none yet: something to bind.
LevelGpu level_gpu_bare(const Renderer& renderer);

// Before each picture: sends a sector that is new, and keeps up with its lifts and lamps.
void render_level_update(Renderer& renderer, const SectorScene& sector);
