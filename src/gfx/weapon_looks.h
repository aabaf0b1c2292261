#pragma once

#include <array>
#include <string_view>

#include "base/vectors.h"
#include "game/player.h"

// How weapons look, by slot.
struct WeaponLook {
    WeaponSlot slot;
    std::string_view rig;    // in the hand, and where it lies in a sector
    std::string_view vault;  // that holds it
    Vec3 vault_glow;         // through the glass
    Vec3 flash;              // light at the own muzzle
    float kick;              // how hard a shot pushes it back in the hand
};
// clang-format off
constexpr auto WEAPON_LOOKS = std::to_array<WeaponLook>({
    {FIST,            "weapon_fist",      "vault_swarm",     {0.4f, 0.9f, 1},   {},                   0.4f },
    {SHOTGUN,         "weapon_shotgun",   "vault_swarm",     {0.4f, 0.9f, 1},   {1.5f, 1.23f, 0.72f}, 1    },
    {NAILGUN,         "weapon_nailgun",   "vault_nailgun",   {0.4f, 0.9f, 1},   {0.44f, 0.8f, 0.44f}, 0.3f },
    {ROCKET_LAUNCHER, "weapon_rocket",    "vault_rocket",    {0.4f, 0.9f, 1},   {1.6f, 0.96f, 0.48f}, 1.35f},
    {LIGHTNING,       "weapon_lightning", "vault_lightning", {0.4f, 0.9f, 1},   {0.63f, 1.19f, 1.4f}, 0.18f},
    {RAILGUN,         "weapon_railgun",   "vault_railgun",   {0.4f, 0.9f, 1},   {0.63f, 1.19f, 1.4f}, 1.6f },
    {SWARM,           "weapon_swarm",     "vault_swarm",     {0.4f, 0.9f, 1},   {0.63f, 1.19f, 1.4f}, 1.6f },
    {IMPLODER,        "weapon_imploder",  "vault_imploder",  {1, 0.36f, 0.72f}, {0.63f, 1.19f, 1.4f}, 1.6f },
});
// clang-format on
static_assert(table_is_complete(WEAPON_LOOKS, &WeaponLook::slot, WEAPONS));
