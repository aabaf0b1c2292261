/*
 * Decides what a hit does to a machine: which plate or zone takes it, what breaks off, and how the
 * machine staggers, wakes and is pushed. Hits enter through `machine_break_part`, which hands each
 * to a chained body, a plate, a zone or the plain damage call. Plates and zones keep their own
 * health in `machine.parts`, with a bit set once one is gone. Those bits are read back on later
 * hits, so a lost part no longer takes damage or shields what is behind it. Sparks, chunks and
 * glowing marks go straight into the lists of the game.
 */
#include "enemies/parts.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/damage.h"
#include "enemies/dying.h"
#include "enemies/enemies_states.h"
#include "enemies/kinds.h"
#include "enemies/snake_hits.h"
#include "enemies/zones.h"
#include "game/combat.h"
#include "game/game_events.h"
#include "game/scores.h"

namespace {

constexpr size_t MAX_HIT_MARKS = 12;

// A single chunk that flies off.
void chunk_throw(Game& game, Vec3 point, Vec3 velocity, float size, float life, uint32_t colour) {
    if (game.particles.size() >= MAX_PARTICLES) return;
    game.particles.push_back(
        {.pos = point, .vel = velocity, .size = size, .life = life, .colour = colour});
}

// From the hit back to where it came from.
Vec3 way_back(Vec3 point, Vec2 source) {
    const Vec2 way = way_to(ground(point), source);
    return at_height(way, 0);
}

// With its last gun a machine loses the attack that it has begun with it.
void machine_disarm(Machine& machine) {
    // Reads `broken_zones`, so the bit of the zone just lost must be set before this is called.
    if (!gun_zones_broken(machine.kind, machine.parts.broken_zones)) return;
    // Compares by the order of the enum: `ready` and `alert` stand before `windup` and have no
    // attack to lose. A new state must be put on the right side of it.
    if (!machine_current_attack(machine).gun_part || machine.state < MachineState::windup) return;
    // A deployed machine has to fold up first, so it goes through `undeploy` instead of dropping
    // the attack on the spot.
    if (machine.deployed || machine.state == MachineState::deploy) {
        const float length = timings_of(machine.kind).undeploy_length;
        machine_enter_state(machine, MachineState::undeploy, length);
    } else {
        attack_give_up(machine);
    }
}

void weak_spot_hit(Game& game, Machine& machine, const Hit& hit) {
    const Vec3 point = *hit.point;
    // Full strength from 100 damage on, never under 0.08 so that weak shots still show. A hit of
    // 50 gives 0.5, thus 12 sparks and 6 in the colour of the remains.
    const float strength = clamp(float(hit.damage) / 100, 0.08f, 1);
    const Vec3 back = way_back(point, hit.source);
    machine_mark_hit(game, machine, point, back, strength);
    const auto sparks = truncate_to<size_t>(strength * 14) + 5;
    particles_burst(game, point, sparks, 0xFFC050, 260, 1.8f);
    particles_burst(game, point, sparks / 2, remains_of(machine.kind).colour, 200, 3.2f);
    game_push_sound_event(game, point, back, EventKind::spark_burst);
    machine_hurt_reaction(machine, 0.35f);
}

// What is left of the damage for the machine itself, by the class of the zone.
float zone_damage_factor(const Machine& machine, ZoneClass zone) {
    switch (zone) {
        case ZoneClass::weapon:
            return 0.6f;
        case ZoneClass::armour:
            return 0.45f;
        case ZoneClass::head:
            return 1.5f;
        case ZoneClass::weak_spot:
            break;
    }
    // Weak spots arrive here by the `break`. Shielded kinds take half the usual bonus there,
    // unless they are giants.
    return has_trait(machine.kind, Trait::shielded) && !machine.giant ? 1.25f : 2.5f;
}

// The zone loses the raw damage while the machine loses the scaled one, rounded up: a 10 on armour
// costs the zone 10 and the machine 5.
void zone_take_shot(Game& game, size_t index, size_t number, Hit hit) {
    Machine& machine = game.machines[index];
    const MachineZone& zone = machine_zones(machine.kind)[number];
    const int damage = hit.damage;
    hit.damage = ceil_to<int>(float(damage) * zone_damage_factor(machine, zone.zone_class));
    // A weak spot has no health of its own taken here and so does not break; it pays out in
    // damage, push and effects. The effects get the raw damage, not the multiplied one.
    if (zone.zone_class == ZoneClass::weak_spot) {
        weak_spot_hit(game, machine, {damage, hit.point, hit.source});
        hit.push *= 2.2f;
        hit.lens = true;
    } else if (machine_zone_hit(game, index, number, damage) && zone.head_falls) {
        // Losing such a head is meant to kill, so all the health that is left goes on as damage.
        hit.damage = machine.health;
    }
    machine_take_damage(game, index, hit);
}

}  // namespace

// The order of the tests decides who takes the hit: chained body, shield or immunity, plate, zone,
// hull. `hit.point` must be set for a hit that can reach a plate or zone, since it is read there
// without a check.
void machine_break_part(Game& game, size_t index, std::optional<size_t> zone, const Hit& hit) {
    if (game.is_predicted) return;
    Machine& machine = game.machines[index];
    if (machine.body)
        return chain_body_take_hit(game, index, hit.point, hit.damage, hit.source, hit.push);
    // Ahead of plates and zones, so that neither can be broken through a raised shield or on a
    // machine that can't be hit.
    if (obelisk_shields(machine, hit.source) || !machine_can_be_hit(machine))
        return machine_take_damage(game, index, hit);

    const bool zone_counts = zone && machine_zone_alive(machine, *zone);
    const bool weak =
        zone_counts && machine_zones(machine.kind)[*zone].zone_class == ZoneClass::weak_spot;
    // Leaving out the rig skips the plate test: a weak spot is struck even with a plate close by.
    const Rig* const rig = weak ? nullptr : machine_rig(game, machine);
    if (const auto plate = rig ? machine_plate_at(*rig, machine, *hit.point) : std::nullopt)
        return machine_plate_hit(game, index, plate->plate, hit);
    if (zone_counts) return zone_take_shot(game, index, *zone, hit);
    machine_take_damage(game, index, hit);
}

void machine_zone_fall_off(Game& game, const Machine& machine, size_t number) {
    const MachineZone& zone = machine_zones(machine.kind)[number];
    const Vec2 ahead = heading_direction(machine.yaw);
    // Zone offsets are in the machine's own frame, x ahead and z to the right, and are turned by
    // its yaw here.
    const Vec2 right{-ahead.z, ahead.x};
    const Vec2 at = ahead * zone.offset.x + right * zone.offset.z;
    const Vec3 point{machine.pos.x + at.x, machine.pos.y + zone.offset.y, machine.pos.z + at.z};
    const bool head = zone.zone_class == ZoneClass::head;
    const uint32_t colour = head ? remains_of(machine.kind).colour : 0x707880;
    // Flies forward and out to the side it sat on; a zone in the middle, with z 0, goes right.
    const Vec2 way = (ahead + right * std::copysign(1.0f, zone.offset.z)) * 90;
    particles_burst(game, point, 9, colour, 190, 0.28f * zone.radius);
    chunk_throw(game, point, at_height(way, 170), 0.5f * zone.radius, 4, colour);
}

bool machine_zone_hit(Game& game, size_t index, size_t number, int damage) {
    Machine& machine = game.machines[index];
    const MachineZone& zone = machine_zones(machine.kind)[number];
    int& health = machine.parts.zone_health[number];
    // A zone that starts without health counts as unbreakable, and a broken one can't break twice,
    // so true comes back once per zone.
    if ((machine.parts.broken_zones >> number & 1) || health <= 0) return false;
    health -= damage;
    if (health >= 1) return false;
    machine_hurt_reaction(machine, 0.5f);
    // Must come before `machine_disarm`, which looks at this bit to see whether the last gun is
    // gone.
    machine.parts.broken_zones |= uint8_t(1 << number);
    machine_disarm(machine);
    if (has_trait(machine.kind, Trait::shielded) && zone.zone_class == ZoneClass::armour)
        machine.parts.shield_regen_delay = 5;
    machine_zone_fall_off(game, machine, number);
    return true;
}

std::optional<PlateHit> machine_plate_at(const Rig& rig, const Machine& machine, Vec3 point) {
    const auto lost = size_t(std::popcount(machine.parts.plates_lost));
    // Also returns for a rig without plates, as 0 >= 0, which keeps the search below from an empty
    // list.
    if (machine.rank != MachineRank::armoured || lost >= rig.plates.size()) return {};
    const std::vector<Vec3> plates = machine_part_points(rig, machine, rig.plates);
    const auto distance = [&](Vec3 plate) { return dot(plate - point, plate - point); };
    // Searches lost plates too. Were they left out, a hit on a bare spot would go to the nearest
    // plate still on.
    const auto nearest = std::ranges::min_element(plates, {}, distance);
    const auto plate = size_t(nearest - plates.begin());
    // Where a plate has come off, the hit goes through.
    if (machine_hidden_parts(rig, machine)[rig.plates[plate]]) return {};
    return PlateHit{plate, *nearest};
}

// The plate swallows the whole hit: damage beyond its health is not passed on to the machine.
void machine_plate_hit(Game& game, size_t index, size_t plate, const Hit& hit) {
    Machine& machine = game.machines[index];
    MachineParts& parts = machine.parts;
    const Vec3 point = *hit.point;
    game_push_sound_event(game, point, way_back(point, hit.source), EventKind::part_spark);
    machine_knock_back(machine, hit.push * 0.5f);
    machine_alert_toward(machine, hit.source);

    int16_t& health = parts.plate_health[plate];
    const bool was_on = !(parts.plates_lost >> plate & 1);
    // Counts for the score only what the plate still had: 50 on a plate with 30 left scores 30,
    // though its health drops to -20.
    const int taken = was_on ? clamp(std::min(hit.damage, int(health)), 0, INT16_MAX) : 0;
    health = narrow_to<int16_t>(int(health) - clamp(hit.damage, 0, INT16_MAX));
    if (taken > 0) stats_add_hit(game, machine.id, taken);
    if (health > 0 || !was_on) return;
    parts.plates_lost |= uint16_t(1 << plate);
    machine_flinch(machine);
    particles_gib_burst(game, machine.giant, machine.kind, point, hit.source);
}

void machine_hurt_reaction(Machine& machine, float strength) {
    MachineHurt& hurt = machine.hurt;
    if (!machine.alive || hurt.flinch_guard > 0) return;
    const bool flinches = stats_of(machine.kind).flinches;
    // Seconds of immunity after the stagger, so that steady fire can't hold a machine in place for
    // good. The hold is added on top: strength 0.5 on a kind that doesn't flinch holds for 0.3 and
    // guards for 1.8.
    const float guard = is_boss_kind(machine.kind) ? 3 : flinches ? 0.6f : 1.5f;
    hurt.hold_time = flinches ? strength : 0.6f * strength;
    hurt.flinch_guard = guard + hurt.hold_time;
    machine_flinch(machine);

    const LashState lash = machine.attack.lash_state;
    // A line that is out gets reeled in, in place of giving up the attack.
    if (lash == LashState::thrown || lash == LashState::caught) return lash_reel_in(machine);
    const MachineState state = machine.state;
    // Only preparation is interrupted; an attack already in `attack` or `beam` goes on.
    if (state == MachineState::windup || state == MachineState::aim ||
        state == MachineState::crouch)
        attack_give_up(machine);
}

void machine_knock_back(Machine& machine, Vec2 push) {
    if (!machine_can_be_hit(machine) || is_stationary_kind(machine.kind) || machine.deployed)
        return;
    const MachineStats& stats = stats_of(machine.kind);
    const float size = machine_scale(machine) * stats.radius / 13;
    // Uses the health of the kind, not that of the rank. With 160 health, radius 13 and scale 1
    // the mass is 2 and the push is halved; the floor of 0.8 limits light ones to 1.25 times the
    // push.
    const float mass = std::max(std::sqrt(float(stats.max_health) / 40) * size, 0.8f);
    machine.walk.knockback += push * (1 / mass);
}

void machine_alert_toward(Machine& machine, Vec2 at) {
    if (machine.sealed) return;
    // Tested before `awake` is set below, or the alert would never play. Closed or busy machines
    // wake without it.
    if (!machine.awake && machine.state == MachineState::ready && !machine.closed)
        machine_enter_state(machine, MachineState::alert, timings_of(machine.kind).alert_length);
    machine.awake = machine.ever_awake = true;
    machine.sight.notice = 0;
    machine.sight.last_seen = at;
    machine.sight.unseen_time = 0;
}

bool obelisk_shields(const Machine& machine, Vec2 at) {
    const bool guards = machine.kind == MachineKind::obelisk && machine.alive && machine.deployed &&
                        machine.state == MachineState::hold;
    if (!guards) return false;
    const float bearing =
        angle_wrap(heading_of({at.x - machine.pos.x, at.z - machine.pos.z}) - machine.yaw);
    // Each shield covers its own side of the front, up to 1.25 radians: a bearing of 0.5 asks for
    // bit 1, so breaking that one opens only that side.
    const int shield = bearing > 0 ? 1 : 0;
    return std::abs(bearing) < 1.25f && !(machine.parts.broken_zones >> shield & 1);
}

void machine_mark_hit(Game& game, const Machine& machine, Vec3 point, Vec3 direction,
                      float strength) {
    const auto is_fresh = [&](const MachineHitMark& mark) {
        return mark.machine_id == machine.id && mark.age < 0.1f;
    };
    const auto mark = std::ranges::find_if(game.machine_hits, is_fresh);
    // Moves the young mark to the new point and sets its age back to 0, so rapid fire feeds one
    // glow: 0.4 and 0.3 make 0.7.
    if (mark != game.machine_hits.end()) {
        *mark = {point, direction, 0, std::min(mark->strength + strength, 1.0f), machine.id};
        return;
    }
    if (game.machine_hits.size() >= MAX_HIT_MARKS)
        game.machine_hits.erase(game.machine_hits.begin());
    game.machine_hits.push_back({point, direction, 0, strength, machine.id});
}

void particles_gib_burst(Game& game, bool giant, MachineKind kind, Vec3 point, Vec2 source) {
    particles_burst(game, point, 10, 0xFFD890, 240, 1.4f);
    const Vec2 away = way_to(source, ground(point)) * 150;
    // Grows with the body within limits: radius 13 gives about 4.2, and a giant's chunk stops at
    // 12.
    const float size = 0.32f * stats_of(kind).radius * (giant ? GIANT_SCALE : 1);
    chunk_throw(game, point, at_height(away, 190), clamp(size, 3, 12), 4.5f, 0x505A68);
}
