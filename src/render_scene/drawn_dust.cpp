#include <algorithm>
#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/lamps_now.h"
#include "render_scene/sprites_build.h"

// Dust that drifts in the light of lamps near the eye. Nothing is simulated: the same mote is
// always at the same place at the same time.

namespace {

constexpr float CELL = 34;     // a mote in each
constexpr float REACH = 240;   // of a lamp
constexpr float NEAREST = 14;  // in front of the eye
constexpr int CELLS_AROUND = 5;

struct NearLamp {
    Vec3 place{};
    Vec3 light{};
};

std::vector<NearLamp> lamps_near(const Game& game, Vec3 eye) {
    constexpr float FARTHEST = REACH + (CELLS_AROUND + 2) * CELL * 1.5f;
    std::vector<NearLamp> near;
    for (size_t i = 0; i < game.level.lamps.size(); ++i) {
        const Lamp& lamp = game.level.lamps[i];
        const Vec3 place = lamp.pos;
        if (length(place - eye) < FARTHEST)
            near.push_back({place, lamp.colour * light_brightness(game, i)});
    }
    return near;
}

Vec3 light_at(const std::vector<NearLamp>& lamps, Vec3 point) {
    Vec3 light;
    for (const NearLamp& lamp : lamps) {
        const float near = std::max(1 - length(lamp.place - point) / REACH, 0.0f);
        light = light + lamp.light * (near * near);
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

// Whether it is lit.
bool mote_push(SpritePass& pass, const std::vector<NearLamp>& lamps, Vec3 place) {
    const float depth = view_depth(pass.out.view, place);
    if (depth < NEAREST || !world_cell_is_open(pass.game.level, world_cell_at(ground(place))))
        return false;
    const Vec3 light = light_at(lamps, place);
    if (light.x + light.y + light.z <= 0.05f) return false;
    const float strength =
        0.5f * std::sqrt(pass.look.dust_power) * clamp((depth - NEAREST) / 30, 0, 1);
    sprite_push(pass.out.glows, pass.out.view, place, clamp(0.0016f * depth, 0.1f, 0.45f),
                lit(light, strength), sprite_kind(SpriteShape::speck));
    return true;
}

}  // namespace

void drawn_dust(SpritePass& pass) {
    const float power = pass.look.dust_power;
    if (power <= 0) return;
    const Vec3 eye = pass.out.view.eye;
    const std::vector<NearLamp> lamps = lamps_near(pass.game, eye);
    const int x0 = floor_to<int>(eye.x / CELL), y0 = floor_to<int>(eye.y / CELL),
              z0 = floor_to<int>(eye.z / CELL);
    int left = truncate_to<int>(130 * std::max(power, 1.0f));
    for (int z = z0 - CELLS_AROUND; z <= z0 + CELLS_AROUND; ++z) {
        for (int x = x0 - CELLS_AROUND; x <= x0 + CELLS_AROUND; ++x) {
            for (int y = y0 - 1; y <= y0 + 1 && left > 0; ++y) {
                const Mote mote = mote_of(x, y, z, pass.game.clock);
                if (mote.rank <= power && mote_push(pass, lamps, mote.place)) --left;
            }
        }
    }
}
