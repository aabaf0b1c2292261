/*
 * Finds out which lamps light which cells. Rays from each lamp's source test the open cells within
 * its reach, and the table of seen cells then feeds the choice of the strongest lamps for each
 * cell. The table has to be complete before the lists are built from it. Source, colour and
 * falloff of a lamp are plain functions without state, so other lighting code can work with the
 * same values.
 */
#include "scene/scene_lights.h"

#include <algorithm>
#include <array>
#include <functional>
#include <utility>

#include "base/parallel.h"
#include "levels/world.h"
#include "scene/scene.h"

namespace {

constexpr size_t LIST_LENGTH = 10;  // lamps that a cell is lit by
constexpr float LEAST_SHARE = 0.004f;

// --- Which cells a lamp sees ---

// The middle of the cell and four points near its corners.
constexpr std::array<Vec2, 5> CELL_POINTS{
    {{0, 0}, {-27, -27}, {27, -27}, {27, 27}, {-27, 27}}
};

bool lamp_sees_cell(const Level& level, Vec3 source, Cell cell) {
    const Vec2 centre = cell_centre(cell);
    if (length(centre - ground(source)) < 96) return true;
    const float low = lit_floor(level, cell) + 6;
    // Three heights times five points make up to 15 rays, and the first that gets through settles
    // it. The cap of 320 keeps the samples low where the ceiling is very high.
    const float high = std::min(world_ceiling_at(level, cell), 320.0f) - 6;
    for (const float height : {low, (low + high) / 2, high}) {
        for (const Vec2 off : CELL_POINTS) {
            const Vec3 point{centre.x + off.x, height, centre.z + off.z};
            if (world_line_of_sight(level, source, point)) return true;
        }
    }
    return false;
}

std::vector<uint8_t> lamp_visibility(const Level& level, const Lamp& lamp) {
    std::vector<uint8_t> seen(level.width * level.height);
    const Vec3 source = lamp_source(level, lamp);
    // Distance is measured to the cell's middle, so 64 more lets in cells of which only the near
    // part is within reach.
    const float reach = LAMP_REACH * lamp.range + 64;
    for (size_t i = 0; i < seen.size(); ++i) {
        const Cell cell{int(i % level.width), int(i / level.width)};
        if (!world_cell_is_open(level, cell)) continue;
        if (length(cell_centre(cell) - ground(source)) > reach) continue;
        seen[i] = lamp_sees_cell(level, source, cell);
    }
    return seen;
}

// --- Which lamps matter to a cell ---

using Weighed = std::pair<float, uint32_t>;  // light, lamp

float lamp_weight(const Lamp& lamp, Cell cell) {
    // Taken 32 nearer than the middle, so that a cell whose near side is lit isn't dropped. A
    // weight of 0 keeps the lamp out of the list.
    const float distance = length(cell_centre(cell) - ground(lamp.pos));
    const float share = lamp_falloff(std::max(distance - 32, 0.0f), LAMP_REACH * lamp.range);
    return share > LEAST_SHARE ? (lamp.colour.x + lamp.colour.y + lamp.colour.z) * share : 0;
}

std::vector<Weighed> cell_lamps(const Level& level, const CellLights& lights, size_t cell) {
    std::vector<Weighed> lamps;
    for (uint32_t lamp = 0; lamp < level.lamps.size(); ++lamp) {
        if (!lights.visibility[lamp][cell]) continue;
        const Cell place{int(cell % level.width), int(cell / level.width)};
        const float weight = lamp_weight(level.lamps[lamp], place);
        if (weight > 0) lamps.emplace_back(weight, lamp);
    }
    // Strongest first, so that cutting the list drops the weakest and readers may stop early.
    // Equal weights keep the order of the lamps.
    std::ranges::stable_sort(lamps, std::greater{}, &Weighed::first);
    if (lamps.size() > LIST_LENGTH) lamps.resize(LIST_LENGTH);
    return lamps;
}

}  // namespace

float lit_floor(const Level& level, Cell cell) {
    return world_floor_at(level, cell) + (level_is_pit(level, cell) ? ABYSS_DEPTH : 0);
}

float ceiling_above(const Level& level, Vec2 at) {
    return world_ceiling_at(level, world_cell_at(at));
}

Vec3 lamp_source(const Level& level, const Lamp& lamp) {
    const float ceiling = ceiling_above(level, ground(lamp.pos));
    const bool under_the_sky = level.outdoor && ceiling >= OPEN_SKY;
    // Under a ceiling of 128 a lamp at 160 is lowered to 124 and shines from 121.
    return {lamp.pos.x, (under_the_sky ? lamp.pos.y : std::min(lamp.pos.y, ceiling - 4)) - 3,
            lamp.pos.z};
}

Vec3 lamp_colour(const Lamp& lamp) {
    const float grey = 0.4f * luminance_of(lamp.colour);
    return {0.6f * lamp.colour.x + grey, 0.6f * lamp.colour.y + grey, 0.6f * lamp.colour.z + grey};
}

float lamp_falloff(float distance, float radius) {
    const float near = distance / radius;
    const float w = clamp(1 - near * near * near * near, 0, 1);
    // 9025 is 95 squared: at distance 95 the tail alone halves the light. With radius 190, `w` is
    // 0.9375 there and the share about 0.44.
    return w * w / (1 + distance * distance / 9025);
}

CellLights scene_build_cell_lights(const Level& level) {
    CellLights out;
    out.visibility.resize(level.lamps.size());
    parallel_for(level.lamps.size(), [&](size_t lamp) {
        out.visibility[lamp] = lamp_visibility(level, level.lamps[lamp]);
    });
    const size_t cells = level.width * level.height;
    out.lists.resize(2 * cells);
    for (size_t cell = 0; cell < cells; ++cell) {
        const std::vector<Weighed> lamps = cell_lamps(level, out, cell);
        // The front of `lists` holds a start and a count for each cell, the lamps follow. With 4
        // cells the first cell's lamps start at 8; if it has 3, the next cell's start at 11. The
        // start must be read before the lamps are appended.
        out.lists[2 * cell] = uint32_t(out.lists.size());
        out.lists[2 * cell + 1] = uint32_t(lamps.size());
        for (const Weighed& lamp : lamps) out.lists.push_back(lamp.second);
    }
    return out;
}
