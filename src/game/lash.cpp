/*
 * Does nothing when called; the anchor point is a default Vec3.
 */
#include "game/lash.h"

void lashes_step(Game&) {}

void lash_hook_end(Game&, const Projectile&, std::optional<size_t>) {}

Vec3 lash_anchor_point(const Game&, size_t) {
    return {};
}
