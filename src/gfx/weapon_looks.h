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
    float jolt;              // of the view while the muzzle flashes, in lines of a picture of 200
    bool ring;               // round the drawn flash at the muzzle
};
// clang-format off
constexpr auto WEAPON_LOOKS = std::to_array<WeaponLook>({
    {FIST,            "weapon_fist",      "vault_swarm",     {0.4f, 0.9f, 1},   {},                   0.4f,  0, false},
    {SHOTGUN,         "weapon_shotgun",   "vault_swarm",     {0.4f, 0.9f, 1},   {1.5f, 1.23f, 0.72f}, 1,     0, false},
    {NAILGUN,         "weapon_nailgun",   "vault_nailgun",   {0.4f, 0.9f, 1},   {0.44f, 0.8f, 0.44f}, 0.3f,  0, false},
    {ROCKET_LAUNCHER, "weapon_rocket",    "vault_rocket",    {0.4f, 0.9f, 1},   {1.6f, 0.96f, 0.48f}, 1.35f, 3, false},
    {LIGHTNING,       "weapon_lightning", "vault_lightning", {0.4f, 0.9f, 1},   {0.63f, 1.19f, 1.4f}, 0.18f, 0, false},
    {RAILGUN,         "weapon_railgun",   "vault_railgun",   {0.4f, 0.9f, 1},   {0.63f, 1.19f, 1.4f}, 1.6f,  0, true },
    {SWARM,           "weapon_swarm",     "vault_swarm",     {0.4f, 0.9f, 1},   {0.63f, 1.19f, 1.4f}, 1.6f,  0, false},
    {IMPLODER,        "weapon_imploder",  "vault_imploder",  {1, 0.36f, 0.72f}, {0.63f, 1.19f, 1.4f}, 1.6f,  0, false},
});
// clang-format on
static_assert(table_is_complete(WEAPON_LOOKS, &WeaponLook::slot, WEAPONS));
