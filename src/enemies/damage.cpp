/*
 * Decides what a hit does to a machine and passes on what gets through. machine_take_damage asks
 * in turn whether the machine is a chained body, sealed, armoured or anchored under a load; those
 * cases end there, mostly with a ricochet. A hit that passes pushes and alerts the machine, may
 * still be stopped by an obelisk's shield, and then goes to machine_apply_damage, with statistics,
 * shed ammunition and the kill following from the health lost. Pings and hints are limited by
 * times kept in game.harm, whose actor must name the marine who acts.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>
#include <vector>

#include "base/hashes.h"
#include "base/numbers.h"
#include "base/tables.h"
#include "base/trig.h"
#include "enemies/damage.h"
#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "enemies/snake_hits.h"
#include "game/combat.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/loot.h"
#include "game/scores.h"
#include "levels/world.h"

// The one door through which machines are hurt.

namespace {

constexpr float PING_PAUSE = 0.35f;
// Must stay below the 0.9 that is_loud_ping asks for, or hushed pings would still count as loud.
constexpr float QUIET_PING = 0.5f;

struct AnchoredHint {
    LoadKind kind;
    std::string_view way_out;
};
// machine_take_damage indexes this table by the load's kind, so the rows must follow the order of
// LoadKind.
constexpr auto ANCHORED_HINTS = std::to_array<AnchoredHint>({
    {LoadKind::hoist,   "SHOOT THE GLOWING ROPES, DROP THE LOAD ON IT"},
    {LoadKind::propped, "SHOOT THE GLOWING PROPS, DROP THE SLAB ON IT"},
    {LoadKind::chained, "BREAK THE CHAIN'S FLOOR ANCHOR"              },
});
static_assert(table_is_complete(ANCHORED_HINTS, &AnchoredHint::kind));

// When the marine who acts was last told that a hit did nothing.
float& last_ping(HarmSource& harm) {
    const auto ping = std::ranges::find(harm.immune_pings, harm.actor, &ImmunePing::id);
    if (ping != harm.immune_pings.end()) return ping->time;
    // A new entry starts one pause in the past, so that a first hit at clock 0 is loud: 0 -
    // (-0.35) is not below 0.35.
    return harm.immune_pings.emplace_back(ImmunePing{.id = harm.actor, .time = -PING_PAUSE}).time;
}

void immune_hint(Game& game, std::string_view text) {
    constexpr float PAUSE = 14;
    // The time is shared by the marines: a hint shown to one holds back the next for another too.
    if (game.clock - game.harm.last_immune_message <= PAUSE) return;
    game.harm.last_immune_message = game.clock;
    game_post_hud_message(game, game.harm.actor, text, 3.5f);
}

bool ricochet(Game& game, Vec3 point, Vec2 source) {
    return immune_ping(game, point, at_height(way_to(ground(point), source), 0));
}

// Its armour holds everywhere but at the lens; much fire stuns it and opens it for a while.
void tyrant_armour_hit(Game& game, Machine& machine, const Hit& hit, Vec3 point) {
    MachineParts& parts = machine.parts;
    const bool is_loud = ricochet(game, point, hit.source);
    machine_alert_toward(machine, hit.source);
    // While either timer runs, absorbed damage is not counted toward the next opening.
    if (parts.exposed_timer <= 0 && parts.exposed_cooldown <= 0) {
        parts.armour_damage += std::max(hit.damage, 0);
        // The threshold is 4% of full health: with 5000, 200 points of absorbed damage open it.
        // Health itself is not touched here.
        if (float(parts.armour_damage) >= 0.04f * float(machine.max_health)) {
            parts.armour_damage = 0;
            parts.exposed_timer = 3.5f;
            machine.hurt.flinch_guard = 0;
            machine_hurt_reaction(machine, 0.9f);
            particles_burst(game, machine_aim_point(machine), 18, 0xFF2020, 260, 1.8f);
        }
    }
    if (is_loud) immune_hint(game, "ARMOURED - SHOOT THE LENS AS IT CHARGES AND FIRES");
}

// The load under which the machine is anchored.
const DropLoad* load_above(const Game& game, const Machine& machine) {
    const auto covers = [&](const DropLoad& load) {
        if (load.supports == 0 || load.state == LoadState::down) return false;
        // The offset is measured along and across the load, so the covered area turns with it: 170
        // long and 104 wide.
        const auto [along, across] = drop_load_offset(load, ground(machine.pos));
        return std::abs(along) < 85 && std::abs(across) < 52;
    };
    const auto load = std::ranges::find_if(game.level.loads, covers);
    return load == game.level.loads.end() ? nullptr : &*load;
}

void shield_glow(Game& game, const Machine& machine, Vec2 source) {
    const float reach = 24 * machine_scale(machine);
    const Vec2 way = way_to(ground(machine.pos), source);
    const Vec3 point = machine_aim_point(machine) + Vec3{reach * way.x, 0, reach * way.z};
    game_push_sound_event(game, point, at_height(way, 0), EventKind::machine_hurt);
}

// Beside the marine on the tyrant's side, else at its feet.
void tyrant_drop(Game& game, const Machine& machine, const Player& marine, uint32_t roll) {
    const Vec2 here = ground(marine.pos);
    const Vec2 way = way_to(here, ground(machine.pos));
    // Spreads the drops sideways in seven steps from -42 to 42; a roll of 5 gives 28.
    const float aside = float(int(roll % 7) - 3) * 14;
    const Vec2 beside = here + way * 60 + Vec2{-way.z, way.x} * aside;
    for (const Vec2 spot : {beside, here}) {
        const Cell cell = world_cell_at(spot);
        const bool wet =
            world_has_cell(game.level, cell) && game.level.liquid[world_index(game.level, cell)];
        const float floor = world_floor_at(game.level, cell);
        // If neither spot is dry and has room, this drop is lost.
        if (wet || !world_circle_fits(game.level, spot, 10, floor, false)) continue;
        return loot_spawn_pickup(game, loot_pick_ammo_drop(marine, roll), spot);
    }
}

// Ammunition for the marines with each sixteenth of its health.
void tyrant_shed_ammo(Game& game, const Machine& machine, int health_before) {
    const int step = std::max(machine.max_health / 16, 1);
    // Counts the steps passed, not the damage: with 1600 health a step is 100, and falling from
    // 450 to 290 gives 4 - 2 = 2 drops. One large hit can thus release several.
    const int crossed = std::max(health_before, 0) / step - std::max(machine.health, 0) / step;
    const int drops = crossed * (game.players.size() > 2 ? 2 : 1);
    const auto distance = [&](const Player* marine) {
        return length(ground(marine->pos - machine.pos));
    };
    std::vector<const Player*> near;
    for (const Player& marine : game.players)
        if (marine.alive && distance(&marine) <= 2400) near.push_back(&marine);
    // Nearest first, with ties in player order; the drops then go round, so four among three
    // marines give the nearest one two.
    std::ranges::stable_sort(near, {}, distance);
    for (int i = 0; i < drops && !near.empty(); ++i) {
        // The roll comes from the drop's number and the earlier health, so the same hit gives the
        // same drops without a random draw.
        const uint32_t roll = loot_hash(uint32_t(i), uint32_t(health_before)) >> 7;
        tyrant_drop(game, machine, *near[size_t(i) % near.size()], roll);
    }
}

}  // namespace

Vec3 wreck_impulse(const Machine& machine, Vec2 push, bool aimed) {
    const float radius = machine_scale(machine) * stats_of(machine.kind).radius;
    const float force = length(push);
    const float speed = std::min(length(machine.walk.knockback), 600.0f);
    const float lightness = clamp(power(14 / radius, 0.8f), 0.3f, 1);
    // With no knockback and a push of 100 this is 100 * 0.3 + 14 = 44, at full lightness for a
    // radius of 14 or less. The caps keep heavy blasts from flinging the wreck without limit.
    const float strength = std::min((speed * 0.5f + force) * 0.3f + 14, 170.0f) * lightness;
    // A push of 1 or less has no usable direction, so the wreck just goes up.
    const Vec2 way = force > 1 ? push * (1 / force) : Vec2{};
    return at_height(way, aimed ? 0.1f : 0.55f) * strength;
}

bool immune_ping(Game& game, Vec3 point, Vec3 direction) {
    float& last = last_ping(game.harm);
    const bool soon = last <= game.clock && game.clock - last < PING_PAUSE;
    // Quiet pings leave the time alone, so steady fire still rings now and then: hits at 0, 0.2
    // and 0.4 are loud, quiet, loud. A stored time later than the clock counts as long ago.
    if (!soon) last = game.clock;
    game_push_sound_event_at(game, EventKind::blocked_hit, point, direction, soon ? QUIET_PING : 1,
                             0.8f);
    return !soon;
}

void immune_pings_hush(Game& game) {
    const HarmSource& harm = game.harm;
    last_ping(game.harm) = game.clock;  // for those that follow
    // Pellets of this shot that bounced before the one that hurts have already posted their pings,
    // so those are turned down afterwards.
    for (GameEvent& event : game.events)
        if (is_loud_ping(event) && event.age == 0 && event.source == harm.actor &&
            event.input_seq == harm.actor_input_seq)
            event.gain = QUIET_PING;
}

void machine_take_damage(Game& game, size_t index, const Hit& hit) {
    if (game.is_predicted) return;
    Machine& machine = game.machines[index];
    if (machine.body)
        return chain_body_take_hit(game, index, hit.point, hit.damage, hit.source, hit.push);

    const Vec3 point = hit.point.value_or(machine_aim_point(machine));
    if (machine.sealed) {
        ricochet(game, point, hit.source);
        return;
    }
    const bool armoured =
        has_trait(machine.kind, Trait::shielded) && !machine.giant && machine.alive;
    if (armoured && !hit.lens) return tyrant_armour_hit(game, machine, hit, point);
    // Damage dealt by a falling load skips this test, or the load could not hurt the machine it
    // anchors.
    const DropLoad* const load = game.harm.load_crush ? nullptr : load_above(game, machine);
    if (load) {
        ricochet(game, point, hit.source);
        machine_alert_toward(machine, hit.source);
        return immune_hint(game, fmt::format("IMMUNE - ANCHORED AND ARMOURED: {}",
                                             ANCHORED_HINTS[size_t(load->kind)].way_out));
    }

    if (armoured) immune_pings_hush(game);
    // Taken before the knock-back, so the push enters as force and is not counted again through
    // the machine's speed.
    const Vec3 impulse = wreck_impulse(machine, hit.push, hit.point.has_value());
    machine_knock_back(machine, hit.push);
    machine_alert_toward(machine, hit.source);
    if (obelisk_shields(machine, hit.source)) return shield_glow(game, machine, hit.source);

    const int before = machine.health;
    const bool killed = machine_apply_damage(machine, hit.damage);
    // Measured from health, so armour posture and overkill are left out: a hit of 100 on the last
    // 30 counts as 30.
    const int lost = before - machine.health;
    if (lost > 0) stats_add_hit(game, machine.id, lost);
    if (machine.kind == MachineKind::boss_voidtyrant) tyrant_shed_ammo(game, machine, before);
    if (killed) machine_credit_kill(game, index, {point, impulse});
}
