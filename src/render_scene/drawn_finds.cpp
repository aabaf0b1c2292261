#include <algorithm>
#include <array>

#include "game/loot.h"
#include "game/vaults.h"
#include "gfx/weapon_looks.h"
#include "levels/world.h"
#include "render_scene/sprites_build.h"
#include "scene/scene_lights.h"

// What shows from afar that there is something to be had: light on open vaults, glowing pickups.

namespace {

constexpr Vec3 WEAPON_COLOUR{0.4f, 0.9f, 1};

// --- Weapons ---

// A column of light from above.
void vault_beam_push(SpritePass& pass, const Vault& vault) {
    constexpr float TALLEST = 300;
    constexpr float SLOPE = 0.3952f;  // of its sides
    const float strength = vault_openness(vault) * pass.look.shaft_power;
    if (strength <= 0) return;
    const float top =
        std::min(ceiling_above(pass.game.level, ground(vault.pos)), vault.pos.y + TALLEST) - 8;
    const float height = top - vault.pos.y;
    const Vec3 centre = raised(vault.pos, height / 2);
    const Vec3 across = unit(cross({0, 1, 0}, centre - pass.out.view.eye)) * (height * SLOPE);
    sprite_quad_push(pass.out.glows, centre, across, {0, height / 2, 0},
                     {1, 0.97f, 0.9f, 1.6f * strength}, sprite_kind(SpriteShape::shaft));
}

// The weapon in it shines through the glass, and more once it is open.
void vault_glow_push(SpriteBuilder& out, const Vault& vault) {
    const float light = vault_openness(vault);
    glow_push(out, raised(vault.pos, 66), 12 + 20 * light, WEAPON_LOOKS[vault.weapon].vault_glow,
              0.2f + light, MARK_FULL);
}

// Weapons that lie in the sector, for a marine who has none of them.
void guns_glow_push(SpritePass& pass) {
    const Game& game = pass.game;
    const bool plays = game.local_index < game.players.size();
    for (const GunSpot& gun : game.level.guns) {
        if (plays && marine_owns(game.players[game.local_index], gun.weapon)) continue;
        glow_push(pass.out, raised(gun.pos, 40), 22, WEAPON_COLOUR, 0.55f, MARK_FULL);
    }
}

// --- Pickups ---

struct PickupGlow {
    PickupKind kind;
    float size;  // of the thing
    Vec3 colour;
};
constexpr auto PICKUP_GLOWS = std::to_array<PickupGlow>({
    {PickupKind::health,  12, {1, 0.3f, 0.25f}},
    {PickupKind::armour,  12, {0.3f, 0.6f, 1} },
    {PickupKind::shells,  11, {1, 0.7f, 0.35f}},
    {PickupKind::nails,   11, {1, 0.7f, 0.35f}},
    {PickupKind::rockets, 11, {1, 0.7f, 0.35f}},
    {PickupKind::cells,   11, {0.3f, 0.9f, 1} },
    {PickupKind::fuse,    13, {1, 0.8f, 0.25f}},
    {PickupKind::slugs,   11, {0.5f, 1, 0.8f} },
    {PickupKind::map,     12, {0.2f, 1, 0.55f}},
});
static_assert(table_is_complete(PICKUP_GLOWS, &PickupGlow::kind));

void pickup_glow_push(SpritePass& pass, const Pickup& pickup) {
    const auto& [_, size, colour] = PICKUP_GLOWS[size_t(pickup.kind)];
    const float floor = level_floor_at(pass.game.level, pickup.pos);
    const uint8_t mark = pickup.kind == PickupKind::health ? MARK_SOFT : MARK_FULL;
    glow_push(pass.out, at_height(pickup.pos, floor + pickup_lift(pickup) + size), 1.7f * size,
              colour, 0.16f, mark);
}

}  // namespace

void drawn_finds(SpritePass& pass) {
    for (const Vault& vault : pass.game.level.vaults) {
        vault_beam_push(pass, vault);
        vault_glow_push(pass.out, vault);
    }
    guns_glow_push(pass);
    for (const Pickup& pickup : pass.game.pickups)
        if (!pickup.taken) pickup_glow_push(pass, pickup);
}
