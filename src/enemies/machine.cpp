/*
 * Sets up a machine from the tables of its kind. machine_new gives it the plain values and its
 * place on the floor, machine_form_pick computes a form without any random draw, and
 * machine_set_strength writes health and zones anew for rank, cycle and giant size. As that last
 * one starts from the tables, calling it again does not add up, but it also discards earlier
 * damage to them.
 */
#include "enemies/machine.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/few.h"
#include "base/numbers.h"
#include "enemies/kinds.h"
#include "enemies/snakes.h"
#include "enemies/zones.h"
#include "game/game.h"
#include "levels/world.h"

namespace {

using enum MachineKind;

// Hits that a plate of its armour takes.
int plate_strength(MachineKind kind) {
    // A tenth of the full health within bounds: 16 for a brute, 50 for the arsenal.
    return has_trait(kind, Trait::thin_plates) ? 1 : clamp(stats_of(kind).max_health / 10, 8, 50);
}

void machine_strengthen(Machine& machine, float factor) {
    // Scales the present values, so calls in a row multiply, with rounding after each.
    const auto grow = [&](int& value) { value = round_to<int>(float(value) * factor); };
    grow(machine.health);
    grow(machine.max_health);
    for (int& health : machine.parts.zone_health) grow(health);
}

// Of a warrior, by the sector alone.
uint8_t warrior_base_form(uint32_t sector, size_t count) {
    if (sector <= 1) return uint8_t(sector);
    if (sector == 2) return count % 3 == 2 ? 1 : 2;
    if (sector == 4) return 2;
    return uint8_t(count % 2 + 1);
}

}  // namespace

Machine machine_new(MachineKind kind, Vec2 at, const Game& game) {
    Machine machine;
    machine.kind = kind;
    machine.pos = at_height(at, machine.pos.y);
    machine.pos.y = level_floor_at(game.level, at);
    machine.home = machine.sight.target_prev = at;
    machine.attack.aim_point = at_height(at, 0);
    machine.closed = stats_of(kind).rest != MachineRest::open;
    machine.health = machine.max_health = stats_of(kind).max_health;
    machine.parts.plate_health.fill(int16_t(plate_strength(kind)));
    const auto zones = machine_zones(kind);
    for (size_t i = 0; i < zones.size(); ++i) machine.parts.zone_health[i] = zones[i].points;
    machine.body = serpent_body_new(kind);
    machine_seat_serpent_body(machine, game.level);
    return machine;
}

uint8_t machine_form_pick(MachineKind kind, uint32_t sector, size_t count, MachineRank rank,
                          uint32_t cycle) {
    if (kind == boss_overlord) return sector >= 3 ? 3 : 0;
    if (kind != warrior) return 0;
    const uint8_t base = warrior_base_form(sector, count);
    // Each cycle after the first counts as one more sector; cycles 0 and 1 are the same.
    const uint32_t depth = sector + std::max(cycle, 1u) - 1;
    if (depth <= 3) return base;

    constexpr std::array<float, 3> BONUS{0, 0.05f, 0.1f};
    // The cap comes before the bonus, so a champion can reach 0.7.
    const float chance = std::min(0.25f + 0.08f * float(depth - 4), 0.6f) + BONUS[size_t(rank)];
    // Spread evenly over the machines of a sector, without a draw.
    const float roll = 0.17f * float(cycle) + (0.31f * float(sector) + 0.618034f * float(count));
    // Only the fraction counts. In sector 4, cycle 1, count 0 gives 0.41, above the chance of
    // 0.25, and count 1 gives about 0.03, which passes.
    if (roll - std::trunc(roll) >= chance) return base;

    // Those that carry their weapon on the shoulder; the later ones are worse.
    const size_t unlocked = depth >= 6 ? 3 : depth >= 5 ? 2 : 1;
    const size_t ordinary = (count / 2 + sector) % unlocked;
    const bool last = (rank == MachineRank::armoured && count % 3 == 0) ||
                      (rank == MachineRank::champion && count % 2 == 0);
    // Forms 4 to 6, as far as unlocked.
    return uint8_t(4 + (last ? unlocked - 1 : ordinary));
}

void machine_set_strength(Machine& machine, MachineRank rank, bool giant, uint32_t cycle) {
    constexpr std::array<float, 3> HEALTH{1, 1.25f, 1.75f};
    constexpr std::array<float, 3> ZONES{1, 1.5f, 1.4f};
    machine.rank = rank;
    if (machine.body) machine.body->rank = rank;
    const float health = float(stats_of(machine.kind).max_health) * HEALTH[size_t(rank)];
    machine.health = machine.max_health = round_to<int>(health);
    const auto zones = machine_zones(machine.kind);
    for (size_t i = 0; i < zones.size(); ++i)
        machine.parts.zone_health[i] = round_to<int>(float(zones[i].points) * ZONES[size_t(rank)]);

    // Stops at 4, so cycles add at most 60 percent.
    machine.tier = uint8_t(std::min(std::max(cycle, 1u) - 1, 4u));
    machine_strengthen(machine, 1 + 0.15f * float(machine.tier));
    machine.giant = giant && is_boss_kind(machine.kind);
    // Comes on top of rank and tier: a champion overlord of tier 0 goes from 2975 to 3719.
    if (machine.giant) machine_strengthen(machine, 1.25f);
}
