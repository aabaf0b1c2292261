#include <algorithm>
#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/lamps_now.h"
#include "render_scene/sprites_build.h"
#include "scene/scene_lights.h"

// Dust that drifts in the light of lamps near the eye. Nothing is simulated: the same mote is
// always at the same place at the same time.

namespace {

constexpr float CELL = 34;       // a mote in each
constexpr int CELLS_AROUND = 5;  // the eye
constexpr int CELLS_ABOVE = 2;   // and below
constexpr float REACH = 240;     // of a lamp
constexpr float NEAREST = 14;    // in front of the eye
constexpr float MOST = 130;      // at the usual thickness

struct NearLamp {
    Vec3 place{};
    Vec3 light{};
};

std::vector<NearLamp> lamps_near(const Game& game, Vec3 eye) {
    constexpr float FARTHEST = REACH + (CELLS_AROUND + 2) * CELL * 1.5f;
    std::vector<NearLamp> near;
    for (size_t i = 0; i < game.level.lamps.size(); ++i) {
        const Lamp& lamp = game.level.lamps[i];
        const Vec3 place = lamp_source(game.level, lamp);
        if (length(place - eye) < FARTHEST)
            near.push_back({place, lamp.colour * light_brightness(game, i)});
    }
    return near;
}

Vec3 light_at(const Level& level, const std::vector<NearLamp>& lamps, Vec3 point) {
    Vec3 light;
    for (const NearLamp& lamp : lamps) {
        const float near = 1 - length(lamp.place - point) / REACH;
        if (near > 0 && world_line_of_sight(level, lamp.place, point))
            light += lamp.light * (near * near);
    }
    return light;
}

// 0 to 1, another number for each key.
float draw(uint32_t hash, uint32_t key) {
    const uint32_t mixed = (hash ^ key) * 1540483477;
    return float(mixed >> 4 ^ mixed >> 19) / float(1 << 28);
}

struct Mote {
    Vec3 place{};
    float rank = 0;  // it is there when the dust is thicker than that
};

Mote mote_of(int x, int y, int z, float clock) {
    const uint32_t hash = uint32_t(x) * 73856093 ^ uint32_t(y) * 19349663 ^ uint32_t(z) * 83492791;
    const float a = draw(hash, 0xDAA66D13), b = draw(hash, 0x3C6EF362), c = draw(hash, 0x9E3779B1);
    return {
        {CELL * (float(x) + c) + 5 * std::sin(40 * b + 0.31f * clock),
         CELL * (float(y) + b) + 4 * std::sin(40 * a + 0.23f * clock),
         CELL * (float(z) + a) + 5 * std::cos(40 * c + 0.27f * clock)},
        draw(hash, 0x78DDE6C4)
    };
}

struct LitMote {
    Vec3 place{};
    Vec3 light{};
    float distance = 0;  // from the eye
};

// A mote is gone before the cells that are looked through leave it behind.
float share_within_reach(Vec3 from_eye) {
    constexpr float SIDE = CELLS_AROUND * CELL - 5, ABOVE = CELLS_ABOVE * CELL - 4;
    const float aside = std::max(std::abs(from_eye.x), std::abs(from_eye.z));
    return clamp((SIDE - aside) / 40, 0, 1) * clamp((ABOVE - std::abs(from_eye.y)) / 25, 0, 1);
}

std::vector<LitMote> lit_motes(const SpritePass& pass) {
    const Level& level = pass.game.level;
    const Vec3 eye = pass.out.view.eye;
    const std::vector<NearLamp> lamps = lamps_near(pass.game, eye);
    std::vector<LitMote> motes;
    if (lamps.empty()) return motes;
    const int x0 = floor_to<int>(eye.x / CELL), y0 = floor_to<int>(eye.y / CELL),
              z0 = floor_to<int>(eye.z / CELL);
    for (int z = z0 - CELLS_AROUND; z <= z0 + CELLS_AROUND; ++z) {
        for (int x = x0 - CELLS_AROUND; x <= x0 + CELLS_AROUND; ++x) {
            for (int y = y0 - CELLS_ABOVE; y <= y0 + CELLS_ABOVE; ++y) {
                const auto [place, rank] = mote_of(x, y, z, pass.game.clock);
                const float share = share_within_reach(place - eye);
                if (rank > pass.look.dust_power || share == 0) continue;
                if (view_depth(pass.out.view, place) < NEAREST) continue;
                if (!world_cell_is_open(level, world_cell_at(ground(place)))) continue;
                const Vec3 light = light_at(level, lamps, place) * share;
                if (light.x + light.y + light.z > 0.01f)
                    motes.push_back({place, light, length(place - eye)});
            }
        }
    }
    return motes;
}

// Only so many are drawn. The farthest ones fade before they give way to others.
float farthest_shown(std::vector<LitMote>& motes, size_t most) {
    if (motes.size() <= most) return 1e6f;
    const auto first_left_out = motes.begin() + ptrdiff_t(most);
    std::ranges::nth_element(motes, first_left_out, {}, &LitMote::distance);
    const float distance = first_left_out->distance;
    motes.resize(most);
    return distance;
}

}  // namespace

void drawn_dust(SpritePass& pass) {
    const float power = pass.look.dust_power;
    if (power <= 0) return;
    std::vector<LitMote> motes = lit_motes(pass);
    const float farthest = farthest_shown(motes, truncate_to<size_t>(MOST * std::max(power, 1.0f)));
    for (const LitMote& mote : motes) {
        const float depth = view_depth(pass.out.view, mote.place);
        const float strength = 0.5f * std::sqrt(power) * clamp((depth - NEAREST) / 30, 0, 1) *
                               clamp((farthest - mote.distance) / 40, 0, 1);
        sprite_push(pass.out.glows, pass.out.view, mote.place, clamp(0.0016f * depth, 0.1f, 0.45f),
                    lit(mote.light, strength), sprite_kind(SpriteShape::speck));
    }
}
