#include "render/render_gloom.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/game.h"
#include "levels/world.h"
#include "render/render.h"
#include "render_scene/lamps_now.h"
#include "scene/scene_lights.h"

namespace {

constexpr float BRIGHT = 2;  // more light than that makes no difference

// --- Bounced light ---

void probes_follow(LevelGpu& gpu, const RenderDevice& card, const Level& level,
                   std::span<const float> levels) {
    const auto left = gloom_update(gpu.gloom, levels, gpu.baked_probes);
    if (!left) return;
    std::vector<Vec4> probes = gpu.baked_probes;
    for (size_t i = 0; i < probes.size(); ++i) {
        Vec4& light = probes[i];
        const float share = (*left)[i % left->size()];
        light = {light.x * share, light.y * share, light.z * share, light.w * share};
    }
    const gpu::Extent3D size{uint32_t(level.width), uint32_t(level.height), 6};
    gpu_texture_write_rgba16f(card, gpu.probes.texture, size, probes);
}

// --- The light at the marine ---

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
    if (lamp.mode == LampMode::beacon) return 0.12f;  // of a whole turn
    const float inside = dot(way, lamp_aim(level, index)) - lamp.cone;
    return clamp(inside / (1 - lamp.cone) / 0.45f, 0, 1) + 0.04f;
}

float lamps_light(const Level& level, const LevelGpu& gpu, std::span<const float> levels,
                  Vec3 point, size_t cell) {
    constexpr float STRENGTH = 4.6f * 0.6f;
    float light = 0;
    for (size_t i = 0; i < std::min(levels.size(), gpu.lamps_of_cells.visibility.size()); ++i) {
        if (levels[i] <= 0 || !gpu.lamps_of_cells.visibility[i][cell]) continue;
        const Vec3 way = point - lamp_source(level, level.lamps[i]);
        const float distance = std::max(length(way), 1.0f);
        light += lamp_falloff(distance, LAMP_REACH * level.lamps[i].range) * levels[i] * STRENGTH *
                 lamp_share(level, i, way * (1 / distance));
    }
    return light;
}

// The marine's own place counts twice.
float light_around(const Level& level, const LevelGpu& gpu, std::span<const float> levels,
                   Vec2 marine) {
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
        if (!world_cell_is_free(level, cell)) continue;
        const size_t index = world_index(level, cell);
        const Vec3 point = at_height(place, world_floor_at(level, cell) + 30);
        const float sky = world_cell_is_under_sky(level, cell) ? BRIGHT : 0;
        sum += std::min(
            lamps_light(level, gpu, levels, point, index) + sky + 2 * gpu.gloom.luminance[index],
            BRIGHT);
        ++count;
    }
    return count > 0 ? sum / count : BRIGHT;
}

// --- Darkness ---

// Half dark at the light that the setting names, wholly dark at half of it.
float darkness_of(float light, float gloom_at) {
    constexpr float LEAST = 1e-4f;
    const float half = gloom_at / 50;
    const float steps = std::log2(std::max(light, LEAST) / std::max(half * half * 0.045f, LEAST));
    return smooth(clamp(0.5f - 0.5f * steps, 0, 1));
}

void darkness_follow(Darkness& darkness, float wanted, const Game& game) {
    constexpr float DELAY = 0.4f;
    const float span = game.clock - darkness.clock;
    const int sector = int(game.level.index);
    const bool goes_on = darkness.sector == sector && span >= 0 && span < 0.5f;
    const float share = goes_on ? 1 - std::exp(-span / DELAY) : 1;
    darkness.first_stage = mix(darkness.first_stage, wanted, share);
    darkness.share = mix(darkness.share, darkness.first_stage, share);
    darkness.clock = game.clock;
    darkness.sector = sector;
}

}  // namespace

void render_gloom_update(Renderer& renderer, const Game& game, float gloom_at) {
    LevelGpu& gpu = *renderer.level;
    std::vector<float> levels;
    for (size_t i = 0; i < game.level.lamps.size(); ++i) levels.push_back(light_level(game, i));
    probes_follow(gpu, renderer.card, game.level, levels);

    Darkness& darkness = renderer.darkness;
    darkness.light = BRIGHT;
    if (game.local_index < game.players.size()) {
        const Player& marine = game.players[game.local_index];
        darkness.light = light_around(game.level, gpu, levels, ground(marine.pos));
    }
    darkness_follow(darkness, darkness_of(darkness.light, gloom_at), game);
}
