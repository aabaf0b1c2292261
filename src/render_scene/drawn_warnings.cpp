#include <cmath>

#include "base/numbers.h"
#include "game/shots.h"
#include "levels/world.h"
#include "render_scene/sprites_build.h"

// What tells a marine where to run and what to shoot.

namespace {

// --- Landing shells ---
// A ring on the floor, as wide as the blast, fills up and blinks faster as the shell comes.

struct LandingRing {
    float radius;
    Vec3 colour;
};

constexpr LandingRing FIRE_RING{
    72, {1, 0.26f, 0.08f}
};
constexpr LandingRing ACID_RING{
    60, {0.62f, 1, 0.14f}
};

const LandingRing* landing_ring(ProjectileType type) {
    if (type == ProjectileType::falling_shell) return &FIRE_RING;
    return type == ProjectileType::falling_acid ? &ACID_RING : nullptr;
}

SpriteKind ring_kind(const Projectile& shell, float radius) {
    const auto raster = truncate_to<uint32_t>(clamp(1.2f * radius, 24, 96));
    const auto seed =
        truncate_to<uint32_t>(std::abs(0.37f * shell.pos.x + 0.11f * shell.pos.z)) % 997;
    return sprite_kind(SpriteShape::target, MARK_DRAWN, raster << 16 | seed << 1);
}

// It blinks faster the nearer the shell is, at 9 to 25 radians a second. The closeness itself grows
// evenly with time, so this is that rate summed up.
float blink_phase(const Projectile& shell, float near) {
    return 9 * shell.age + 16 * SKY_SHOT_WARNING * near * near / 2;
}

void warning_push(SpritePass& pass, const Projectile& shell, const LandingRing& ring) {
    constexpr float LIFT = 0.7f;
    const Level& level = pass.game.level;
    const float floor = level_floor_at(level, ground(shell.pos));
    const float near = sky_shot_closeness(shell, floor);
    const Vec3 centre = at_height(shell.pos, floor + LIFT);
    floor_drawing_push(pass.out, level, centre, ring.radius, LIFT, lit(ring.colour, near),
                       ring_kind(shell, ring.radius),
                       view_depth(pass.out.view, centre) + ring.radius);

    const float blink = 0.7f + 0.3f * std::sin(blink_phase(shell, near));
    const float size = 1.25f * ring.radius;
    sprite_quad_push(pass.out.glows, at_height(shell.pos, floor + 1.3f), {size, 0, 0}, {0, 0, size},
                     lit(ring.colour, (0.25f + 0.45f * near) * blink),
                     sprite_kind(SpriteShape::halo));
}

}  // namespace

void drawn_warnings(SpritePass& pass) {
    for (const Projectile& shell : pass.game.projectiles)
        if (const LandingRing* ring = landing_ring(shell.type)) warning_push(pass, shell, *ring);
    for (const Vec3 weak_spot : pass.moving.glow_points)
        glow_push(pass.out, weak_spot, 9, {1, 0.6f, 0.12f}, 1.1f, MARK_FULL);
}
