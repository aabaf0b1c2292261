#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/vectors.h"
#include "scene/gloom.h"
#include "scene/scene.h"
#include "scene/scene_sight.h"
#include "textures/station_tex.h"

struct Game;

struct SectorIdentity {
    uint64_t map = 0;  // of the game's visit: a restart shows the same
    size_t width = 0;  // in cells
    size_t height = 0;
    size_t lamps = 0;
};

// The sector as pictures show it: made when it is entered, then kept up with its lifts and lamps.
struct SectorScene {
    uint32_t number = 0;  // another one whenever all of it is new
    SectorIdentity identity{};
    uint32_t look = 0;  // decides palette and textures
    uint32_t sky = 0;
    bool outdoor = false;
    bool has_pools = false;  // that can be drained

    WorldMesh mesh{};  // as the lifts stand
    SectorSight sight{};
    std::vector<StationTexture> surfaces{};

    CellLights lamps_of_cells{};
    std::vector<Vec3> lamp_sources{};
    std::vector<float> lamp_levels{};  // how bright they shine now
    GloomMap gloom{};
    std::vector<Vec4> baked_probes{};  // bounced light with all lamps at their usual strength
    std::vector<Vec4> probes{};        // the same as the lamps shine now
    uint32_t probe_changes = 0;

    std::vector<float> lifts{};        // how far each has travelled
    std::vector<size_t> lift_cells{};  // whose mesh changes with them
    std::vector<size_t> lift_lamps{};  // that shine on them
};

// Before each picture.
void sector_scene_follow(SectorScene& sector, const Game& game);

// The number of the cell around a point; none outside of the sector.
std::optional<size_t> cell_number_at(const SectorIdentity& sector, Vec3 point);
