/*
 * Draws each burning pool as two flat quads, smoke below and glow above, with three small flames
 * over them. The strength and radius of the pool scale all of these, so they grow and fade
 * together. Nothing is stored between frames: the flames get their places from the clock and a
 * hash.
 */
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/pools.h"
#include "render_scene/sprites_build.h"

// Acid and fire that burn on the floor: dark smoke that lies flat, a glow on it, small flames.

namespace {

constexpr Vec3 FLAME{0.5f, 1, 0.2f};

struct PoolLook {
    Vec3 smoke;
    Vec3 glow;
};
constexpr PoolLook ACID{
    {0.1f,  0.34f, 0.03f},
    {0.28f, 0.85f, 0.1f }
};
constexpr PoolLook FIRE{
    {0.32f, 0.07f, 0.01f},
    {1,     0.4f,  0.06f}
};

void flat_push(std::vector<SpriteVert>& out, Vec3 centre, float size, Vec4 light, SpriteKind kind) {
    sprite_quad_push(out, centre, {size, 0, 0}, {0, 0, size}, light, kind);
}

// Rises and fades, then starts anew somewhere else in the pool.
void flame_push(SpritePass& pass, const BurningPool& pool, float radius, uint64_t number,
                uint64_t flame) {
    // The whole part counts the flame's lives and the fraction is its progress through one. At
    // clock 10, flame 2 of pool 1 has 13 + 0.37 * 5 = 14.85 turns: life 14, 85% over.
    const float turns = 1.3f * pass.game.clock + 0.37f * float(3 * number + flame);
    const auto turn = truncate_to<uint32_t>(turns);
    const float phase = turns - std::floor(turns);
    // The place stays fixed within one life, as the hash changes only with the whole turn. The
    // jump is not seen, since the light has faded to nothing by then.
    const uint64_t hash = stable_hash(turn, number, flame);
    const float angle = float(hash & 0xFF) / 255 * TAU;
    const float off = float(hash >> 8 & 0xFF) / 255 * 0.7f * radius;
    const Vec3 place{pool.pos.x + off * std::cos(angle), pool.pos.y + 2 + 5 * phase,
                     pool.pos.z + off * std::sin(angle)};
    glow_push(pass.out, place, 2 + 2.5f * phase, FLAME,
              (1 - phase) * 1.2f * burning_pool_strength(pool), MARK_FULL);
}

void pool_push(SpritePass& pass, const BurningPool& pool, uint64_t number) {
    const PoolLook& look = pool.kind == MachineKind::serpent ? FIRE : ACID;
    const float growth = burning_pool_strength(pool);
    const float radius = burning_pool_radius(pool);
    // Taken from the place, so a pool that stays put keeps the same puff pattern.
    const float seed = remainder_of(0.31f * pool.pos.x + 0.17f * pool.pos.z, 50.0f);
    flat_push(pass.out.smoke, raised(pool.pos, 0.8f), 1.1f * radius, lit(look.smoke, 0.9f * growth),
              sprite_kind(SpriteShape::puff, MARK_NONE, truncate_to<uint32_t>(seed)));
    flat_push(pass.out.glows, raised(pool.pos, 1.4f), 1.25f * radius,
              lit(look.glow, 0.42f * growth), sprite_kind(SpriteShape::halo));
    for (uint64_t flame = 0; flame < 3; ++flame) flame_push(pass, pool, radius, number, flame);
}

}  // namespace

void drawn_pools(SpritePass& pass) {
    for (size_t i = 0; i < pass.game.burning_pools.size(); ++i)
        pool_push(pass, pass.game.burning_pools[i], i);
}
