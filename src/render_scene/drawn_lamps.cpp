#include <algorithm>
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/lamps_now.h"
#include "render_scene/sprites_build.h"
#include "scene/scene_lights.h"

// The glow of lamps, their light in dusty air, and open fires.

namespace {

// A wide halo of the lamp's colour, and a small core that is nearly white.
void halo_push(SpritePass& pass, size_t index) {
    const Lamp& lamp = pass.game.level.lamps[index];
    if (lamp.size <= 0) return;
    const float light = light_brightness(pass.game, index);
    const Vec3 tint = light_tint(pass.game, index);
    const Vec3 source = lamp_source(pass.game.level, lamp);
    glow_push(pass.out, source, 0.75f * lamp.size, tinted(lamp.colour, tint),
              0.8f * light * pass.look.halo_power);
    glow_push(pass.out, source, 0.3f * lamp.size,
              {1, 0.95f * std::max(tint.y, 0.5f), 0.85f * std::max(tint.z, 0.5f)}, 0.9f * light);
}

// A beacon that shines to all sides is a fire.
bool lamp_is_fire(const Lamp& lamp) {
    return lamp.mode == LampMode::beacon && lamp.beam == LampBeam::all_round;
}

// Flames as large as the lamp. One after the other rises, shrinks and starts anew at the foot.
void fire_push(SpritePass& pass, size_t index) {
    const Lamp& lamp = pass.game.level.lamps[index];
    if (lamp.size <= 0) return;
    constexpr uint64_t FLAMES = 9;
    constexpr Vec3 FLAME{1, 0.62f, 0.12f};
    for (uint64_t i = 0; i < FLAMES; ++i) {
        const float turns =
            0.9f * pass.game.clock + float(i) / float(FLAMES) + 0.37f * float(index);
        const float phase = turns - std::floor(turns);
        const uint64_t hash = stable_hash(truncate_to<uint32_t>(turns), uint64_t(index), i);
        const float angle = float(hash & 0xFF) / 255 * TAU;
        const float off = 0.5f * lamp.size * (1 - phase);
        const Vec3 place = lamp.pos + Vec3{off * std::cos(angle), (2.1f * phase - 0.4f) * lamp.size,
                                           off * std::sin(angle)};
        flat_drawing_push(pass.out, SpriteShape::fire, place, lamp.size * (1.2f - 0.9f * phase),
                          FLAME, 0.22f * phase, float(hash >> 8 & 0xFFF));
    }
    glow_push(pass.out, lamp.pos, 0.9f * lamp.size, {1, 0.8f, 0.3f}, 0.8f, MARK_FULL);
}

// Light that goes up into the open sky meets nothing.
float beam_length(const Level& level, const Lamp& lamp, Vec3 source, Vec3 aim) {
    const Cell cell = world_cell_at(ground(lamp.pos));
    if (aim.y > 0.7f && world_has_cell(level, cell) && world_cell_is_under_sky(level, cell))
        return lamp.range;
    return world_ray_march(level, source, aim, lamp.range).distance;
}

// As wide at its end as the cone of light.
void beam_push(SpritePass& pass, size_t index) {
    const Level& level = pass.game.level;
    const Lamp& lamp = level.lamps[index];
    if (lamp.beam != LampBeam::shaft) return;
    const Vec3 source = lamp_source(level, lamp);
    const Vec3 aim = light_direction(pass.game, index);
    const float length = beam_length(level, lamp, source, aim);
    const Vec3 middle = source + aim * (length / 2);
    const float width = length * std::sqrt(1 - lamp.cone * lamp.cone) / std::max(lamp.cone, 0.2f);
    const Vec3 across = unit(cross(aim, middle - pass.out.view.eye)) * width;

    constexpr float BRIGHTEST = 5;
    const Vec3 colour = tinted(lamp.colour, light_tint(pass.game, index));
    const Vec3 pale{std::min(colour.x / BRIGHTEST, 1.0f), std::min(colour.y / BRIGHTEST, 1.0f),
                    std::min(colour.z / BRIGHTEST, 1.0f)};
    const float power = 0.9f * light_brightness(pass.game, index) * pass.look.shaft_power;
    sprite_quad_push(pass.out.glows, middle, across, aim * (-length / 2), lit(pale, power),
                     sprite_kind(SpriteShape::shaft));
}

}  // namespace

void drawn_lamps(SpritePass& pass) {
    const size_t lamps = pass.game.level.lamps.size();
    for (size_t i = 0; i < lamps; ++i) {
        if (lamp_is_fire(pass.game.level.lamps[i]))
            fire_push(pass, i);
        else if (pass.look.halo_power > 0)
            halo_push(pass, i);
    }
    for (size_t i = 0; i < lamps && pass.look.shaft_power > 0; ++i) beam_push(pass, i);
}
