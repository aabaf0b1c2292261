/*
 * Dims the bounced light of cells as their lamps dim, without baking it again. gloom_build_map
 * stores for each cell which lamps light it and by what share, in one flat list that `starts` cuts
 * up by cell. gloom_update then compares the lamps with the levels last taken over, and on a
 * visible change works out anew what light each cell has left. Both need the probes in the same
 * layout.
 */
#include "scene/gloom.h"

#include <algorithm>
#include <cmath>

#include "levels/world.h"
#include "scene/scene_lights.h"

namespace {

constexpr float HIDDEN = 0.1f;  // of a lamp's light comes round corners

float cell_luminance(std::span<const Vec4> probes, size_t cells, size_t cell) {
    float sum = 0;
    for (size_t plane = 0; plane < 6; ++plane) {
        // The probes lie in six planes of one entry a cell: of 100 cells, cell 7 reads 7, 107 and
        // so on to 507.
        const Vec4& light = probes[plane * cells + cell];
        sum += luminance_of({light.x, light.y, light.z});
    }
    return sum / 6;
}

void cell_shares_push(std::vector<GloomShare>& out, const Level& level, size_t cell,
                      std::span<const float> base_levels,
                      std::span<const std::vector<uint8_t>> visibility) {
    const size_t first = out.size();
    const Vec2 centre = cell_centre({int(cell % level.width), int(cell / level.width)});
    float sum = 0;
    for (size_t i = 0; i < level.lamps.size(); ++i) {
        const Lamp& lamp = level.lamps[i];
        const float distance = length(ground(lamp.pos) - centre);
        const float weight = base_levels[i] * lamp_falloff(distance, LAMP_REACH * lamp.range) *
                             (visibility[i][cell] ? 1 : HIDDEN);
        if (weight <= 0.0001f) continue;
        out.push_back({uint16_t(i), weight});
        sum += weight;
    }
    // Weights 0.6 and 0.2 become 0.75 and 0.25. A sum of 0 divides nothing, as the cell then has
    // no shares.
    for (size_t i = first; i < out.size(); ++i) out[i].weight /= sum;
}

// Flicker has to be strong to be seen; a lamp that comes to rest is always seen.
bool has_changed(float factor, float last) {
    const bool rests = factor == 0 || factor == 1;
    return std::abs(factor - last) > (rests ? 0.0001f : 0.02f);
}

float light_left(const GloomMap& map, size_t cell) {
    const uint32_t first = map.starts[cell], end = map.starts[cell + 1];
    // No lamp reaches this cell, or it lies under the sky: its light stays whole.
    if (first == end) return 1;
    float sum = 0;
    for (uint32_t i = first; i < end; ++i)
        sum += map.shares[i].weight * map.factors[map.shares[i].lamp];
    return sum;
}

}  // namespace

GloomMap gloom_build_map(const Level& level, std::vector<float> base_levels,
                         std::span<const Vec4> probes,
                         std::span<const std::vector<uint8_t>> visibility) {
    GloomMap map{.factors = std::vector(base_levels.size(), 1.0f)};
    const size_t cells = level.width * level.height;
    for (size_t cell = 0; cell < cells; ++cell) {
        if (!level.outdoor) cell_shares_push(map.shares, level, cell, base_levels, visibility);
        // Pushed for outdoor cells too, so that `starts` has one entry more than there are cells
        // and light_left can read the one after.
        map.starts.push_back(uint32_t(map.shares.size()));
        map.luminance.push_back(cell_luminance(probes, cells, cell));
    }
    // Moved only now, as the loop above still reads them.
    map.base_levels = std::move(base_levels);
    return map;
}

std::optional<std::vector<float>> gloom_update(GloomMap& map, std::span<const float> levels,
                                               std::span<const Vec4> probes) {
    std::vector<float> factors;
    bool changed = false;
    for (size_t i = 0; i < std::min(levels.size(), map.base_levels.size()); ++i) {
        factors.push_back(levels[i] / map.base_levels[i]);
        // Compared with the factors last taken over, not with those of the last call, so a slow
        // fade adds up until it shows.
        changed = changed || has_changed(factors[i], map.factors[i]);
    }
    if (!changed) return {};
    map.factors = std::move(factors);
    std::vector<float> left;
    for (size_t cell = 0; cell < map.luminance.size(); ++cell) {
        left.push_back(light_left(map, cell));
        // From the probes each time, not from the old luminance, which is already dimmed.
        map.luminance[cell] = cell_luminance(probes, map.luminance.size(), cell) * left[cell];
    }
    return left;
}
