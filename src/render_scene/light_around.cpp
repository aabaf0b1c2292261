/*
 * Estimates how much light falls about the marine by sampling a few places near it and averaging
 * them. Each sample adds the lamps that reach its cell, the sky and the gloom map's light, and is
 * capped before it enters the average. The levels are matched to the level's lamps by number.
 */
#include "render_scene/light_around.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"
#include "scene/scene_lights.h"

namespace {

Vec3 lamp_aim(const Level& level, size_t index) {
    const auto eye = std::ranges::find(level.eyes, index, &Eye::lamp);
    if (eye != level.eyes.end()) return view_direction(eye->aim_yaw, -eye->aim_pitch);
    const Lamp& lamp = level.lamps[index];
    return lamp.aim;
}

// The share that a lamp sends along a way from it.
float lamp_share(const Level& level, size_t index, Vec3 way) {
    const Lamp& lamp = level.lamps[index];
    if (lamp.beam == LampBeam::all_round) return 1;
    if (lamp.mode == LampMode::beacon) return BEACON_SHARE;
    const float inside = dot(way, lamp_aim(level, index)) - lamp.cone;
    // The share is full once the cosine is 45 percent of the way from the cone's edge to its axis:
    // with a cone of 0.6, a cosine of 0.69 gives 0.5 + 0.04. The 0.04 also remains outside the
    // cone.
    return clamp(inside / (1 - lamp.cone) / 0.45f, 0, 1) + 0.04f;
}

float lamps_light(const Level& level, const CellLights& lamps, std::span<const float> levels,
                  Vec3 point, size_t cell) {
    constexpr float STRENGTH = 0.6f * LAMP_STRENGTH;
    float light = 0;
    for (size_t i = 0; i < std::min(levels.size(), lamps.visibility.size()); ++i) {
        if (levels[i] <= 0 || !lamps.visibility[i][cell]) continue;
        const Vec3 way = point - lamp_source(level, level.lamps[i]);
        // At least 1, so that a point at the lamp itself does not divide by 0 below.
        const float distance = std::max(length(way), 1.0f);
        light += lamp_falloff(distance, LAMP_REACH * level.lamps[i].range) * levels[i] * STRENGTH *
                 lamp_share(level, i, way * (1 / distance));
    }
    return light;
}

}  // namespace

float light_around(const Level& level, const CellLights& lamps, const GloomMap& gloom,
                   std::span<const float> levels, Vec2 marine) {
    // The place itself counts twice.
    constexpr Vec2 AROUND[] = {
        {0,   0  },
        {0,   0  },
        {90,  0  },
        {-90, 0  },
        {0,   90 },
        {0,   -90}
    };
    float sum = 0, count = 0;
    for (const Vec2 off : AROUND) {
        const Vec2 place = marine + off;
        const Cell cell = world_cell_at(place);
        // Places in walls are left out of the count too, so they do not darken the average.
        if (!world_cell_is_free(level, cell)) continue;
        const size_t index = world_index(level, cell);
        const Vec3 point = at_height(place, world_floor_at(level, cell) + 30);
        const float sky = world_cell_is_under_sky(level, cell) ? BRIGHT : 0;
        // Capped one by one, or a single glaring place would outweigh dark ones around it.
        sum += std::min(
            lamps_light(level, lamps, levels, point, index) + sky + 2 * gloom.luminance[index],
            BRIGHT);
        ++count;
    }
    // With no free place there is nothing to measure, and it counts as bright.
    return count > 0 ? sum / count : BRIGHT;
}
