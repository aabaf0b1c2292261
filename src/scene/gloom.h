#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/vectors.h"

struct Game;

// How much each lamp adds to the bounced light of a cell, so that a room darkens with its lamps.

struct GloomShare {
    uint16_t lamp = 0;
    float weight = 0;  // those of a cell add up to 1
};

struct GloomMap {
    std::vector<uint32_t> starts{0};  // where the shares of each cell begin, and the end
    std::vector<GloomShare> shares{};
    std::vector<float> base_levels{};  // of the lamps, when the light was baked
    std::vector<float> factors{};      // of the lamps, when they were last looked at
    std::vector<float> luminance{};    // of the cells' bounced light
};

// `probes` as `scene_bake_probes` gives them; `visibility` has a byte a cell for each lamp.
GloomMap gloom_build_map(const Game& game, std::span<const Vec4> probes,
                         std::span<const std::vector<uint8_t>> visibility);
