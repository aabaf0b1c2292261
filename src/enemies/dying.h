#pragma once

#include <array>

#include "base/few.h"
#include "enemies/kinds.h"
#include "game/game.h"

// What is left of a machine.
struct MachineRemains {
    MachineKind kind;
    uint32_t colour;  // of its hull: sparks and debris
    size_t gibs;
    float gib_size;
    int tier;          // lesser machines flee when one of tier 2 or more falls
    float limb_speed;  // with which limbs fly off, of those that die slowly
    float limb_share;  // of the joints that break
    Few<PickupKind, 5> loot;
};
// clang-format off
constexpr auto MACHINE_REMAINS = [] {
    using enum MachineKind;
    using enum PickupKind;
    return std::to_array<MachineRemains>({
        // kind, colour, gibs, their size, tier, speed and share of limbs, loot
        {grey,             0x6A6C66, 12,  5.5f, 1, 0,   0,     {shells}},
        {warrior,          0x4E5258, 16,  6,    2, 0,   0,     {cells}},
        {brute,            0x6A3A2C, 22,  7.5f, 3, 0,   0,     {shells, health}},
        {spitter,          0x5A6648, 14,  5.8f, 1, 0,   0,     {cells}},
        {stalker,          0x4A4E54, 10,  4.8f, 1, 0,   0,     {shells}},
        {wraith,           0x505A70, 16,  5.6f, 2, 0,   0,     {cells}},
        {warlock,          0x4C4458, 20,  6.8f, 4, 0,   0,     {cells, health}},
        {boss_overlord,    0x6E4030, 76,  9,    5, 330, 0.75f, {rockets, rockets, cells, health, armour}},
        {boss_broodmother, 0x5E5048, 84,  9.5f, 5, 330, 0.75f, {cells, shells, nails, health, armour}},
        {boss_voidtyrant,  0x46425A, 96,  10,   5, 330, 0.75f, {cells, slugs, rockets, health, armour}},
        {loader,           0x6A5A40, 22,  7,    3, 0,   0,     {nails, armour}},
        {gardener,         0x4C5A44, 44,  7,    3, 240, 0.6f,  {rockets, cells, health}},
        {driller,          0x5E5048, 20,  6.5f, 3, 0,   0,     {nails, health}},
        {siege,            0x555B60, 56,  8,    3, 240, 0.6f,  {slugs, armour}},
        {arsenal,          0x6C6860, 104, 10,   5, 330, 0.75f, {rockets, slugs, cells, health, armour}},
        {obelisk,          0x2C343A, 60,  8.5f, 3, 240, 0.6f,  {cells, slugs, armour}},
        {lasher,           0x584A40, 18,  6,    3, 0,   0,     {shells, health}},
        {coil,             0x484C52, 6,   2.6f, 3, 0,   0,     {nails}},
        {serpent,          0x5A4A3E, 120, 11,   5, 330, 0.75f, {rockets, slugs, nails, health, armour}},
        {turret,           0x403C38, 68,  8,    3, 240, 0.6f,  {shells, slugs, armour}},
    });
}();
// clang-format on
static_assert(table_is_complete(MACHINE_REMAINS, &MachineRemains::kind, MACHINE_KINDS));

constexpr const MachineRemains& remains_of(MachineKind kind) {
    return MACHINE_REMAINS[size_t(kind)];
}

// After the machines have acted: coils and serpents touch marines, large machines fall apart
// slowly.
void machines_contact_step(Game& game);
void machines_dying_step(Game& game);

// Those that have been dead long enough.
void machines_remove_dead(Game& game);

// Whether this hit killed it.
bool machine_apply_damage(Machine& machine, int damage);

// The kill is counted for whoever acts. Small machines fall at once, large ones after a while.
void machine_credit_kill(Game& game, size_t machine, const RagdollHit& hit);
void machine_kill(Game& game, size_t machine, const RagdollHit& hit);

// What is seen of it: the body falls, of a large machine in pieces, and debris flies.
void machine_body_fall(Game& game, const Machine& machine, const RagdollHit& hit);

// Whether it is shown on its feet: alive, or dead with no such body on the floor yet.
bool machine_is_upright(const Game& game, const Machine& machine);

void machine_death_effects(Game& game, size_t machine, Vec3 point, float size);
