/*
 * Runs one tick of one machine and returns what it did as a step event. machine_step clears the
 * marks of the last tick, treats the machine as dead, sealed or living, and closes with turning,
 * leg motion and timers. For a living one, live_step counts timers, applies drift, stops if it is
 * stunned, updates what it has noticed, and then lets either a dodge or the current state act.
 * Turn requests are cleared before the state runs, and machine_turn_step comes after it. Machines
 * with a body go to chain_body_step instead.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/brain.h"
#include "enemies/enemies_move.h"
#include "enemies/enemies_states.h"
#include "enemies/snakes.h"

// One tick of a machine, whatever it is doing.

namespace {

constexpr float SIGHT_RANGE = 760;  // of a machine that knows of nobody
constexpr float LOST_AFTER = 1.4f;  // seconds without sight until it tells the others
constexpr float FORGETS_AFTER = 7;

// Stops at exactly zero, so a caller can test for == 0 to catch the end.
void count_down(float& seconds) {
    seconds = std::max(seconds - TICK, 0.0f);
}

// A void tyrant is open for a while when it has taken enough, and mends its two shields.
void shields_step(Machine& machine) {
    MachineParts& parts = machine.parts;
    if (parts.exposed_timer > 0) {
        count_down(parts.exposed_timer);
        if (parts.exposed_timer == 0) parts.exposed_cooldown = 6;
    } else {
        count_down(parts.exposed_cooldown);
    }
    // Zero means that no mending is under way; the shields come back in the one tick in which the
    // delay runs out. For a giant of rank index 2, 420 * 1.4 * 1.25 gives 735.
    if (parts.shield_regen_delay <= 0) return;
    count_down(parts.shield_regen_delay);
    if (parts.shield_regen_delay > 0) return;
    constexpr std::array<float, 3> BY_RANK{1, 1.5f, 1.4f};
    const float strength = 420 * BY_RANK[size_t(machine.rank)] * (machine.giant ? 1.25f : 1);
    for (size_t shield = 0; shield < 2; ++shield)
        if (parts.broken_zones >> shield & 1) parts.zone_health[shield] = round_to<int>(strength);
    // Clears the two shield bits and leaves other broken zones broken.
    parts.broken_zones &= 0b11111100;
}

void timers_step(Machine& machine) {
    MachineFight& fight = machine.attack;
    // These run on below zero, so they are to be tested with <= 0; the ones given to count_down
    // stop there.
    fight.ready_in -= TICK;
    fight.lunge_cooldown -= TICK;
    fight.skill_check_time -= TICK;
    machine.walk.replan_time -= TICK;
    std::ranges::for_each(fight.cooldowns, count_down);
    count_down(fight.skill_cooldown);
    count_down(fight.dodge_cooldown);
    count_down(machine.tactic.cooldown);
    machine.tactic.time += TICK;
    machine.walk.life_clock += TICK;
}

// A hard hit holds every machine for a moment, any hit the light ones.
bool is_stunned(Machine& machine) {
    using enum MachineState;
    MachineHurt& hurt = machine.hurt;
    const MachineState state = machine.state;
    count_down(hurt.flinch_guard);
    // Holds every state but a leap, which would otherwise hang in the air. stun_time does not run
    // down until the hold is over.
    if (state != leap && hurt.hold_time > 0) {
        count_down(hurt.hold_time);
        return true;
    }
    if (hurt.stun_time <= 0) return false;
    count_down(hurt.stun_time);
    const bool carried_on = state == roll || state == leap || state == land || state == dash;
    return !carried_on && stats_of(machine.kind).flinches;
}

float sight_range(const Machine& machine) {
    // Once awake, distance no longer matters and notice_step goes by sees alone.
    if (machine.awake) return INFINITY;
    if (stats_of(machine.kind).rest != MachineRest::folded || !machine.closed) return SIGHT_RANGE;
    return machine.in_view && machine.attack.kind_timer < 3 ? 165 : 290;  // it lies in wait
}

// Seconds until a machine is sure of what it sees: more for what is far, or not before its eyes.
float notice_seconds(const Machine& machine, Vec2 target) {
    const Vec2 way = target - ground(machine.pos);
    const float distance = std::min(length(way) / SIGHT_RANGE, 1.0f);
    const float off = angle_wrap(heading_of(way) - machine.yaw - machine.head_yaw);
    // Straight ahead at 380 units this is 0.255 s, at 760 or more 0.78 s; over 1.5 radians off the
    // head's direction it takes 1.8 times as long. It never falls below 0.08, so
    // machine_grows_sure can divide by it.
    return (distance * distance * 0.7f + 0.08f) * (std::abs(off) > 1.5f ? 1.8f : 1);
}

void forget_step(Machine& machine) {
    MachineSight& sight = machine.sight;
    sight.unseen_time += TICK;
    if (sight.unseen_time <= FORGETS_AFTER) return;
    machine.awake = false;
    sight.last_seen.reset();
}

void lose_sight_step(Machine& machine) {
    MachineSight& sight = machine.sight;
    // Taken before forget_step adds its tick, so target_lost goes out once, as the time crosses
    // LOST_AFTER.
    const bool knew = sight.unseen_time < LOST_AFTER;
    forget_step(machine);
    sight.notice = std::max(sight.notice - 0.7f * TICK, 0.0f);
    if (machine.awake && knew && sight.unseen_time >= LOST_AFTER)
        machine.tactic.squad_signal = SquadAlertKind::target_lost;
}

void notice_step(Machine& machine, Vec2 target, bool sees) {
    MachineSight& sight = machine.sight;
    if (!sees || length(target - ground(machine.pos)) >= sight_range(machine))
        return lose_sight_step(machine);
    if (!machine.awake && !machine_grows_sure(machine, target)) return forget_step(machine);
    // Asks for the old awake and unseen_time, so it must come before both are set below.
    if (!machine.awake || sight.unseen_time > 3)
        machine.tactic.squad_signal = SquadAlertKind::target_spotted;
    if (!machine.awake && machine.state == MachineState::ready && !machine.closed)
        machine_enter_state(machine, MachineState::alert, timings_of(machine.kind).alert_length);
    machine.awake = machine.ever_awake = true;
    sight.notice = 0;
    sight.last_seen = target;
    sight.unseen_time = 0;
    machine.walk.search_point.reset();
    machine.walk.chase_point.reset();
}

MachineSense sense_of(const Machine& machine, Vec3 target, bool sees) {
    const Vec2 offset = ground(target) - ground(machine.pos);
    const float height = stats_of(machine.kind).height * machine_scale(machine);
    const Vec3 eye = raised(machine.pos, 0.55f * height);
    // The least distance of 0.001 keeps divisions by it finite when the target stands on the same
    // spot.
    return {.target = target,
            .offset = offset,
            .ground_distance = std::max(length(offset), 0.001f),
            .eye_distance = length(target + Vec3{0, 34, 0} - eye),
            .sees = sees,
            .same_level = std::abs(target.y - machine.pos.y) <= 24};
}

// A hit, or the end of an attack, makes some machines jump aside. They do so between attacks and
// while a wind-up has only begun; otherwise the wish is forgotten.
bool wants_to_dodge(Machine& machine) {
    using enum MachineState;
    MachineFight& fight = machine.attack;
    const bool free =
        machine.state == ready || (machine.state == recover && !fight.dash_after_attack);
    const bool begins = machine.state == windup && machine_progress(machine) < 0.5f;
    // The flag lasts through ready, an early wind-up and the dash itself, where dash_step reads
    // it.
    if (!free && !begins && machine.state != dash) fight.dash_after_attack = false;
    return std::exchange(fight.dodge_request, false) && (free || begins);
}

std::optional<Vec2> dodge_direction(const Game& game, const Machine& machine,
                                    const MachineSense& sense, float side) {
    const float base = machine.kind == MachineKind::grey ? 0.9f : 1.57f;
    const float ahead = heading_of(sense.offset);
    // Tries the favoured side, then the other, then both turned 0.7 radians further from the
    // target: 1.57, square to it, becomes 2.27.
    for (const float angle : {base, -base, base + 0.7f, -base - 0.7f}) {
        const Vec2 direction = heading_direction(ahead + side * angle);
        if (walk_path_clear(game, machine, direction, 130)) return direction;
    }
    return {};
}

bool dodge_step(Game& game, Machine& machine, const MachineSense& sense) {
    // wants_to_dodge is asked first because it also clears the request: a wish during the cooldown
    // is spent, not saved.
    if (!wants_to_dodge(machine) || !sense.sees || machine.attack.dodge_cooldown > 0) return false;
    const float side = random_unit(game.rng) < 0.5f ? 1 : -1;
    const auto direction = dodge_direction(game, machine, sense, side);
    if (!direction) return false;
    machine.walk.rush_dir = *direction;
    const float draw = random_unit(game.rng);
    if (has_trait(machine.kind, Trait::dashes)) {
        machine.attack.dodge_cooldown = 1.6f + draw;
        machine_enter_state(machine, MachineState::dash, 0.2f);
    } else {
        machine.attack.dodge_cooldown = 2.6f + 1.5f * draw;
        machine_enter_state(machine, MachineState::roll, roll_length(machine.kind));
    }
    return true;
}

void live_step(Game& game, Machine& machine, Vec3 target, bool sees) {
    // Timers and drift run for a stunned machine too, so it recovers and can still be thrown. The
    // sense is built after the drift, as it measures from the new position.
    timers_step(machine);
    machine_drift_step(game, machine);
    if (is_stunned(machine)) return;
    notice_step(machine, ground(target), sees);
    const MachineSense sense = sense_of(machine, target, sees);
    if (dodge_step(game, machine, sense)) return;
    machine_state_step(game, machine, sense);
}

void stillness_step(Machine& machine, bool sees) {
    MachineFight& fight = machine.attack;
    const bool turns_after_it = sees && machine.awake && machine.turn.sign != 0;
    // One tick without sight or turning starts it from zero; hold_step folds a planted machine
    // when it passes 1.
    fight.aim_time = turns_after_it ? fight.aim_time + TICK : 0;
    fight.still_time = machine.walk.moved ? 0 : fight.still_time + TICK;
}

}  // namespace

bool machine_grows_sure(Machine& machine, Vec2 target) {
    MachineSight& sight = machine.sight;
    // Adds this tick's share, so notice reaches 1 after about notice_seconds in view;
    // lose_sight_step takes it back more slowly.
    sight.notice += TICK / notice_seconds(machine, target);
    sight.noise_point = target;
    sight.noise_look_time = 0.5f;
    return sight.notice >= 1;
}

void machine_track_target(Machine& machine, Vec2 target, bool sees) {
    MachineSight& sight = machine.sight;
    // target_prev moves on even while unseen, or the first sight after a gap would look like a
    // huge speed. The limit of 900 below is 15 units in one tick.
    const Vec2 velocity = (target - std::exchange(sight.target_prev, target)) * 60;
    if (!sees || length(velocity) >= 900) return;  // a leap that long is another target
    // Closes a share of the gap each tick, which smooths sudden turns; the cap of 1 keeps a very
    // short response_time from overshooting.
    const float share = std::min(TICK / turning_of(machine.kind).response_time, 1.0f);
    sight.target_velocity += (velocity - sight.target_velocity) * share;
}

MachineStepEvent machine_step(Game& game, Machine& machine, Vec3 target, bool sees) {
    if (machine.body) return chain_body_step(game, machine, target, sees);
    // Kept from before anything moves, so walk_phase_step can measure the ground covered in the
    // whole tick.
    const Vec2 before = ground(machine.pos);
    if (has_trait(machine.kind, Trait::shielded)) shields_step(machine);
    machine.walk.moved = false;
    machine.turn.request = machine.turn.pitch_request = false;
    machine.step_event = {};
    machine_track_target(machine, ground(target), sees);
    if (!machine.alive)
        machine.death_time += TICK;
    else if (machine.sealed)
        count_down(machine.hurt.stun_time);
    else
        live_step(game, machine, target, sees);

    stillness_step(machine, sees);
    if (machine.alive && !machine.sealed) machine_turn_step(machine, target, sees);
    walk_phase_step(machine, before);
    machine.open_time = machine.closed ? 0 : std::min(machine.open_time + TICK, 1.0f);
    count_down(machine.hurt.time);
    machine_clip_step(machine);
    return machine.step_event;
}
