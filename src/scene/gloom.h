#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/vectors.h"
#include "levels/levels.h"

// How much each lamp adds to the bounced light of a cell, so that a room darkens with its lamps
// without baking that light again.

struct GloomShare {
    uint16_t lamp = 0;
    float weight = 0;  // those of a cell add up to 1
};

struct GloomMap {
    std::vector<uint32_t> starts{0};  // where the shares of each cell begin, and the end
    std::vector<GloomShare> shares{};
    std::vector<float> base_levels{};  // of the lamps, when the light was baked
    std::vector<float> factors{};      // of the lamps to these, when they last changed
    std::vector<float> luminance{};    // of the cells' bounced light
};

// `probes` as `scene_bake_probes` gives them; `visibility` has a byte a cell for each lamp. Under
// the sky no lamp matters enough.
GloomMap gloom_build_map(const Level& level, std::vector<float> base_levels,
                         std::span<const Vec4> probes,
                         std::span<const std::vector<uint8_t>> visibility);

// Takes over the lamps' levels. Gives the share of its baked light that each cell has left, or
// nothing while no change is worth showing.
std::optional<std::vector<float>> gloom_update(GloomMap& map, std::span<const float> levels,
                                               std::span<const Vec4> probes);
