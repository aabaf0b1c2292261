/*
 * Draws the light at the muzzle of the local player's weapon, and nothing if there is no such
 * player or no muzzle place. A charging weapon gathers a soft glow there. After a shot, the
 * remaining flash time gives a freshness from 1 down to 0 that shrinks and dims the flash: rays in
 * the usual look, a star in the toon look, and a halo in both.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "game/event_kinds.h"
#include "gfx/weapon_looks.h"
#include "render_scene/sprites_build.h"

namespace {

constexpr float LARGEST_FLASH = 8;  // a larger one hides the fight, so near to the eye

// A star for the drawn look.
void drawn_flash_push(SpritePass& pass, const Player& marine, const EventLook& look, float fresh,
                      float turn) {
    // Read without a check here and in charge_push; drawn_muzzle_flash has returned already if
    // there is no muzzle.
    const Vec3 muzzle = *pass.moving.muzzle;
    // Two fixed sizes instead of a smooth shrinking: full while fresh is above 0.6, then three
    // quarters.
    const float size =
        std::min(look.flash_size, LARGEST_FLASH) * pass.look.toon_size * (fresh > 0.6f ? 1 : 0.75f);
    flat_drawing_push(pass.out, SpriteShape::star, muzzle, size, look.colour, 1 - fresh,
                      400 * turn);
    if (!WEAPON_LOOKS[marine.gear.weapon].ring) return;
    flat_drawing_push(pass.out, SpriteShape::ring, muzzle, 0.9f * size, look.colour,
                      1 - 0.5f * fresh, 400 * turn);
}

// Long thin rays a sixth of a turn apart.
void rays_push(SpriteBuilder& out, Vec3 muzzle, Vec3 colour, float size, float fresh, float turn) {
    // Each quad reaches to both sides of the muzzle, so three of them make six rays; 1.047 is a
    // sixth of a turn in radians.
    for (int i = 0; i < 3; ++i) {
        const float a = 1.047f * float(i) + turn;
        const Vec3 along = out.view.right * std::cos(a) + out.view.up * std::sin(a);
        const Vec3 across = out.view.up * std::cos(a) - out.view.right * std::sin(a);
        sprite_quad_push(out.glows, muzzle, along * (3.8f * size), across * (0.9f * size),
                         lit(colour, 2.2f * fresh), sprite_kind(SpriteShape::halo));
    }
}

// Light gathers there while the weapon charges.
void charge_push(SpritePass& pass, const Player& marine, const EventLook& look) {
    const float charge = marine.gear.charge;
    glow_push(pass.out, *pass.moving.muzzle, 0.5f + 1.5f * charge, look.colour, charge, MARK_SOFT);
}

}  // namespace

void drawn_muzzle_flash(SpritePass& pass) {
    const Game& game = pass.game;
    if (game.local_index >= game.players.size() || !pass.moving.muzzle) return;
    const Player& marine = game.players[game.local_index];
    const float fresh = clamp(marine.gear.flash_time / MUZZLE_FLASH_TIME, 0, 1);
    const EventLook& look = event_look(WEAPON_AMMO_TABLE[marine.gear.weapon].impact);
    // Comes before the return below, since a weapon can charge while no flash is left.
    if (marine.gear.charge > 0) charge_push(pass, marine, look);
    if (fresh == 0 || marine.gear.weapon == FIST) return;

    const float turn = std::sin(97 * game.clock);  // another one in each frame
    // A flash size of 10 is held at 8 and gives 1.48 when fresh, 0.74 at half. The halo is 4.6
    // times that, about 6.8 at first.
    const float size = std::min(look.flash_size, LARGEST_FLASH) / 5.4f * fresh;
    if (!pass.look.toon)
        rays_push(pass.out, *pass.moving.muzzle, look.colour, size, fresh, turn);
    else if (fresh > 0.25f)
        drawn_flash_push(pass, marine, look, fresh, turn);
    sprite_push(pass.out.glows, pass.out.view, *pass.moving.muzzle, 4.6f * size,
                lit(look.colour, 1.1f * fresh), sprite_kind(SpriteShape::halo, MARK_SOFT));
}
