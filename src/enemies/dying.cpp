/*
 * Takes health from machines and carries out their deaths. machine_apply_damage lowers health,
 * sets off reactions and reports the killing hit; machine_credit_kill then counts it for the
 * acting marine and the helpers. A small machine goes straight on to machine_kill, which drops the
 * body and loot, scatters weaker machines and ends a boss fight, while a large one gets only a
 * first burst here and needs machine_kill called later. Chances are worked out from the remaining
 * health instead of being drawn, so equal states react alike.
 */
#include "enemies/dying.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <vector>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies_states.h"
#include "enemies/parts.h"
#include "enemies/squad.h"
#include "enemies/tactics.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/ending.h"
#include "game/game_events.h"
#include "game/loot.h"
#include "game/scores.h"
#include "levels/world.h"

namespace {

// 0..127 from the health that is left: a chance without a draw.
int hurt_roll(int health, uint32_t mask, uint32_t factor) {
    // The shift keeps the top 7 bits of the product. Health 1 with mask 0 and factor 0x9E3779B9
    // gives 79.
    return int(((uint32_t(health) ^ mask) * factor) >> 25);
}

// What gets through the posture of some kinds.
int damage_through(const Machine& machine, int damage) {
    const bool folded = machine.closed || machine.state == MachineState::deploy;
    const bool folds = stats_of(machine.kind).rest == MachineRest::folded;
    // Adding 2 rounds the third up, so a hit of 1 still does 1 and a hit of 10 does 4.
    return folds && folded ? (damage + 2) / 3 : damage;
}

// Some run back when they are nearly done.
bool machine_wants_back(Machine& machine) {
    // Strictly below a third: of 100 health, 33 qualifies and 34 does not.
    if (!has_trait(machine.kind, Trait::falls_back) || 3 * machine.health >= machine.max_health)
        return false;
    if (machine.parent_id != 0 || machine.tactic.fallback_done) return false;
    machine.tactic.fallback_done = true;
    machine.tactic.request = TacticRequest::fall_back;
    return true;
}

// Gunners under fire look for cover.
void machine_wants_cover(Machine& machine) {
    if (!has_trait(machine.kind, Trait::takes_cover)) return;
    if (gun_zones_broken(machine.kind, machine.parts.broken_zones)) return;
    MachineTactic& tactic = machine.tactic;
    // Being hit while peeking ends the remaining shots, though no new cover is requested in that
    // mode.
    if (tactic.mode == TacticMode::peek) tactic.peek_shots = 0;
    if (tactic.mode != TacticMode::none || tactic.cooldown > 0) return;
    // Out of 128: about 86% below half health, about 41% above. The mask and factor differ from
    // those of the dodge roll, so that the two choices do not go hand in hand.
    const int chance = 2 * machine.health < machine.max_health ? 110 : 52;
    if (hurt_roll(machine.health, 0x55, 0x85EBCA6B) < chance) tactic.request = TacticRequest::cover;
}

// Everybody who dealt a quarter of the damage has helped.
void assists_credit(Game& game, uint8_t machine_id) {
    const auto sums = stats_take_machine_damage(game.stats, machine_id).sums;
    // At least 1, since with a total of 0 every marine's 0 would reach a quarter of it and earn an
    // assist.
    const uint32_t total = std::max(std::accumulate(sums.begin(), sums.end(), 0u), 1u);
    for (uint8_t marine = 0; marine < 8; ++marine)
        if (marine != game.harm.actor && float(sums[marine]) >= 0.25f * float(total))
            stats_add_counter(game, marine, MarineStats::assists);
}

MarineStats::Counter kill_counter(const Machine& machine) {
    if (is_boss_kind(machine.kind)) return MarineStats::boss_kills;
    return machine.rank == MachineRank::champion ? MarineStats::champion_kills : MarineStats::kills;
}

std::vector<PickupKind> machine_loot(const Machine& machine) {
    using enum PickupKind;
    const auto& own = remains_of(machine.kind).loot;
    std::vector<PickupKind> loot(own.begin(), own.end());
    if (machine.rank == MachineRank::common) return loot;
    // Every kind needs at least one item of loot, or this reads past the end. It is a copy because
    // push_back may move the list.
    const PickupKind first = loot[0];
    const bool ammo = first == nails || first == rockets || first == cells || first == slugs;
    loot.push_back(ammo ? first : shells);
    loot.push_back(machine.rank == MachineRank::armoured ? armour : health);
    return loot;
}

// Beside the wreck, which falls away from the shot: on the side of the nearest marine, as far as
// there is room.
void loot_drop(Game& game, const Machine& machine) {
    const std::vector<PickupKind> loot = machine_loot(machine);
    const auto count = float(loot.size());
    const Vec2 here = ground(machine.pos);
    const Player* const marine = nearest_marine(game, machine.pos);
    const float ahead = marine ? heading_of(ground(marine->pos) - here) : float(machine.id);
    const float distance = 1.5f * machine_radius(machine) + 20;
    for (size_t i = 0; i < loot.size(); ++i) {
        // Fans the items over the half circle facing the marine: one lies straight ahead, three
        // lie at -60, 0 and 60 degrees.
        const float angle = ahead + ((float(i) + 0.5f) / count - 0.5f) * PI;
        const Vec2 spot = here + heading_direction(angle) * distance;
        const bool free = world_circle_fits(game.level, spot, 10, machine.pos.y, false) &&
                          !world_cell_is_wet(game.level, world_cell_at(spot));
        // Without room or on wet ground the item lies where the machine stood, so none is lost.
        const Vec2 at = free ? spot : here;
        loot_spawn_pickup(game, loot[i], at);
    }
}

bool is_frightened(const Machine& machine, const Machine& dead) {
    const Vec2 offset = ground(machine.pos - dead.pos);
    // The tier must be strictly lower: machines are not scared by the fall of an equal.
    return has_trait(machine.kind, Trait::is_timid) && machine_can_be_hit(machine) &&
           machine.awake && machine.parent_id == 0 &&
           remains_of(machine.kind).tier < remains_of(dead.kind).tier && length(offset) <= 560;
}

std::optional<Vec2> flee_point(const Game& game, const Machine& machine) {
    const Player* const marine = nearest_marine(game, machine.pos);
    if (!marine) return {};
    const Vec2 here = ground(machine.pos);
    const float away = heading_of(here - ground(marine->pos));
    const float aside = machine.id % 2 == 0 ? 0.5f : -0.5f;
    const float radius = stats_of(machine.kind).radius * machine_scale(machine);
    // Tries slight turns off the straight way back, then wide ones: 0.5, -0.5, 1.3 and -1.3
    // radians for an even id. Odd ids begin on the other side, which splits a group.
    for (const float turn : {aside, -aside, 2.6f * aside, -2.6f * aside}) {
        const Vec2 spot = here + heading_direction(away + turn) * 260;
        if (world_circle_fits(game.level, spot, radius, machine.pos.y, false) &&
            !world_cell_is_wet(game.level, world_cell_at(spot)))
            return spot;
    }
    return {};
}

// When a strong machine falls, lesser ones nearby scatter; the nearest of them tells the others.
void machines_scatter(Game& game, const Machine& dead) {
    if (remains_of(dead.kind).tier < 2) return;
    std::optional<size_t> witness;
    float witness_distance = 0;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        Machine& machine = game.machines[i];
        // Compares addresses, so the dead machine must be passed as the element of game.machines
        // and not as a copy.
        if (&machine == &dead || !is_frightened(machine, dead)) continue;
        const auto point = flee_point(game, machine);
        if (!point) continue;
        // A machine that is closed, deployed or leaping stays as it is, yet may still be the
        // witness.
        if (!machine.closed && !machine.deployed && machine.state != MachineState::leap) {
            machine.tactic.claimed_point.reset();
            machine.tactic.point = *point;
            // Lasts from 1.3 to 2.05 depending on the id, so that a group does not turn back all
            // at once.
            machine_start_tactic(machine, TacticMode::scatter,
                                 float(machine.id % 4) * 0.25f + 1.3f);
        }
        const float distance = length(ground(machine.pos - dead.pos));
        if (witness && distance >= witness_distance) continue;
        witness = i;
        witness_distance = distance;
    }
    if (witness) squad_post_alert(game, *witness, SquadAlertKind::machine_down);
}

void boss_fall(Game& game, const Machine& boss) {
    boss_beaten(game, machine_display_name(boss));
    if (boss_ends_cycle(game)) ending_silence_machines(game, boss.pos);
}

}  // namespace

bool machine_apply_damage(Machine& machine, int damage) {
    // Returns before health changes, so the caller sees neither loss nor kill.
    if (!machine_can_be_hit(machine)) return false;
    machine.health -= damage_through(machine, damage);
    machine.hurt.stun_time = 0.15f;
    machine_flinch(machine);
    const MachineMoves& moves = moves_of(machine.kind);
    const float chance = moves.dodge_chance + moves.dodge_chance_more;
    // Uses the health after the hit: a roll of 79 needs a total chance above 79 / 128, about 0.62.
    if (chance * 128 > float(hurt_roll(machine.health, 0, 0x9E3779B9)))
        machine.attack.dodge_request = true;
    // Falling back goes first; when it is requested, cover is not considered and cannot overwrite
    // the request.
    if (!machine.closed && !machine_wants_back(machine)) machine_wants_cover(machine);
    if (machine.health > 0) return false;
    machine.health = 0;
    machine.alive = false;
    machine.death_time = 0;
    // A dead machine must let go of whom it held; 255 lies outside the marine numbers 0 to 7.
    machine.attack.lash_state = LashState::idle;
    machine.attack.held_marine = 255;
    return true;
}

void machine_credit_kill(Game& game, size_t index, const RagdollHit& hit) {
    const Machine& machine = game.machines[index];
    // game.run.kills rises at the deadly hit, game.kills only in machine_kill, so for large
    // machines the two differ for a while.
    game.run.kills += 1;
    stats_add_counter(game, game.harm.actor, kill_counter(machine));
    assists_credit(game, machine.id);
    if (is_large_kind(machine.kind))
        machine_death_effects(game, index, machine_aim_point(machine), 0.4f);
    else
        machine_kill(game, index, hit);
}

void machine_kill(Game& game, size_t index, const RagdollHit& hit) {
    const Machine& machine = game.machines[index];
    game.kills += 1;
    machine_body_fall(game, machine, hit);
    loot_drop(game, machine);
    machines_scatter(game, machine);
    if (is_boss_kind(machine.kind)) boss_fall(game, machine);
}

void machine_body_fall(Game& game, const Machine& machine, const RagdollHit& hit) {
    const MachineRemains& remains = remains_of(machine.kind);
    if (auto ragdoll = machine_ragdoll_from_pose(game, machine, hit)) {
        // The joints must break before the body is moved into the list.
        if (is_large_kind(machine.kind))
            ragdoll_break_joints(*ragdoll, machine_aim_point(machine), remains.limb_speed,
                                 remains.limb_share);
        ragdolls_add(game.ragdolls, std::move(*ragdoll));
    }
    // Debris flies even if no ragdoll could be made.
    particles_burst(game, raised(machine.pos, 26), remains.gibs, remains.colour, 150,
                    remains.gib_size);
}

bool machine_is_upright(const Game& game, const Machine& machine) {
    constexpr float BODY_SHOWN = 8;  // seconds
    if (machine.alive) return true;
    // Once wreck_time is over it is not shown upright even without a body, and a body older than
    // BODY_SHOWN no longer hides a machine with the same id.
    return machine.death_time <= wreck_time(machine.kind) &&
           std::ranges::none_of(game.ragdolls, [&](const Ragdoll& body) {
               return body.owner == machine.id && body.age < BODY_SHOWN;
           });
}

void machine_death_effects(Game& game, size_t index, Vec3 point, float size) {
    const MachineKind kind = game.machines[index].kind;
    const MachineRemains& remains = remains_of(kind);
    const float gain = is_boss_kind(kind) ? 1 : 0.8f;
    game_append_event(game, EventClass::blast, EventKind::burst, point, {0, 1, 0}, gain * size,
                      0.4f);
    // At least three pieces whatever the size: 0.4 gives 1 + 3 = 4.
    particles_burst(game, point, truncate_to<size_t>(4 * size) + 3, remains.colour,
                    120 * size + 120, remains.gib_size / 2);
    particles_burst(game, point, 4, 0xFF9A30, 200, 1.4f);
}
