/*
 * Lists the functions that make rigs, once as declarations and once as a table that can be walked
 * through.
 */
#pragma once

#include "kit.h"

// Each file of recipes/ ends with such a function, which makes its rigs.
using Recipe = void(Maker& make);

// Recipe is a function type, so these lines declare functions and not variables.
Recipe make_arsenal, make_boss_broodmother, make_boss_overlord, make_boss_voidtyrant, make_brute,
    make_coil, make_decor, make_driller, make_gardener, make_grey, make_herald, make_items,
    make_kits_heavy, make_kits_light, make_lasher, make_loader, make_marine, make_obelisk,
    make_projectiles, make_serpent, make_shoulders, make_siege, make_spitter, make_stalker,
    make_titan_arch, make_titan_bastion, make_titan_forge, make_titan_pylon, make_turret,
    make_vaults, make_warlock, make_warrior, make_weapon_fist, make_weapon_imploder,
    make_weapon_lightning, make_weapon_nailgun, make_weapon_railgun, make_weapon_rocket,
    make_weapon_shotgun, make_weapon_swarm, make_wraith;

// A new recipe has to be added both above and here: the declaration lets the name compile, the
// entry puts it in the table. As the table takes the address of each function, one without a body
// fails at the link once the table is used.
constexpr Recipe* RECIPES[] = {
    make_arsenal,
    make_boss_broodmother,
    make_boss_overlord,
    make_boss_voidtyrant,
    make_brute,
    make_coil,
    make_decor,
    make_driller,
    make_gardener,
    make_grey,
    make_herald,
    make_items,
    make_kits_heavy,
    make_kits_light,
    make_lasher,
    make_loader,
    make_marine,
    make_obelisk,
    make_projectiles,
    make_serpent,
    make_shoulders,
    make_siege,
    make_spitter,
    make_stalker,
    make_titan_arch,
    make_titan_bastion,
    make_titan_forge,
    make_titan_pylon,
    make_turret,
    make_vaults,
    make_warlock,
    make_warrior,
    make_weapon_fist,
    make_weapon_imploder,
    make_weapon_lightning,
    make_weapon_nailgun,
    make_weapon_railgun,
    make_weapon_rocket,
    make_weapon_shotgun,
    make_weapon_swarm,
    make_wraith,
};
