/*
 * Chooses the next action of one machine by running down a fixed order, where the first step that
 * acts ends the call. Closed machines come first, then regrouping, searching without a target,
 * changes of posture, the running tactic, and last an open fight. Tactics form a small state
 * machine in machine.tactic, whose steps set the mode, time and length that the next call reads.
 * Some timers here grow by TICK per call, so it has to be called once a tick.
 */
#include "enemies/brain.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/kinds.h"
#include "levels/world.h"

// What a machine decides while it is ready, from the most urgent to the plainest.

namespace {

void deploy(Machine& machine) {
    machine_enter_state(machine, MachineState::deploy, timings_of(machine.kind).deploy_length);
}

// --- Folded or under the floor

void driller_dig(Game& game, Machine& machine, const MachineSense& sense) {
    // This path comes before the check for a last seen place in machine_think, so it needs its
    // own.
    if (!machine.sight.last_seen) return;
    const float distance = sense.ground_distance;
    const bool on_level = sense.sees && sense.same_level;
    // Surfaces at once when within 40; after 3 seconds in this state, anywhere within 420 will do.
    const bool near = distance < 40 || (machine.state_time > 3 && distance < 420);
    if (on_level && near && machine.attack.ready_in <= 0) return deploy(machine);

    // A reference into the attack state, so the count lasts between calls. For other kinds
    // closed_think uses the same field to add up the time a target is seen nearby.
    float& since_mine = machine.attack.kind_timer;
    since_mine += TICK;
    // The timer runs on while the distance does not suit, so a mine that is due is laid as soon as
    // it does.
    if (since_mine > 2.6f && distance > 110 && distance < 520) {
        since_mine = 0;
        machine.step_event.kind = StepEventKind::mine;
    }
    const auto way = machine_path_dir(game, machine, *machine.sight.last_seen, on_level);
    if (!way) return;
    // Underground it turns at once, without a turn rate.
    machine.yaw = heading_of(*way);
    if (distance > 30) machine_step_move(game, machine, *way, machine_speed(machine) * TICK);
}

void closed_think(Game& game, Machine& machine, const MachineSense& sense) {
    if (machine.kind == MachineKind::driller) return driller_dig(game, machine, sense);
    if (sense.sees && sense.ground_distance < 330) machine.attack.kind_timer += TICK;
    if (machine.awake) deploy(machine);
}

// --- Without a target

// Somewhere around its home. A place where it cannot stand keeps the one before.
void search_point_draw(Game& game, Machine& machine) {
    // Set even if the spot turns out bad, so a machine that still has a point keeps it for 2 to 4
    // seconds before drawing again.
    machine.walk.replan_time = 2 + 2 * random_unit(game.rng);
    const float angle = TAU * random_unit(game.rng);
    // Between 80 and 220 from home.
    const float distance = 80 + 140 * random_unit(game.rng);
    const Vec2 spot = machine.home + heading_direction(angle) * distance;
    const float rise = level_floor_at(game.level, spot) - machine.pos.y;
    // The floor there must be within one step of the machine's present height.
    if (std::abs(rise) <= STEP_HEIGHT &&
        world_circle_fits(game.level, spot, machine_radius(machine), machine.pos.y, false))
        machine.walk.search_point = spot;
}

void search_walk(Game& game, Machine& machine) {
    const float unseen = machine.sight.unseen_time;
    // Only machines that have been awake search, and only from 7 to 25 seconds after losing sight.
    if (!machine.ever_awake || unseen <= 7 || unseen >= 25) return;
    if (is_stationary_kind(machine.kind)) return;
    std::optional<Vec2>& point = machine.walk.search_point;
    if (!point || machine.walk.replan_time <= 0) search_point_draw(game, machine);
    if (!point) return;
    const Vec2 offset = *point - ground(machine.pos);
    const float distance = length(offset);
    // Arrived: the next call draws a new point. Returning here also keeps the division below away
    // from zero.
    if (distance <= 16) return point.reset();
    const Vec2 way = offset * (1 / distance);
    // A blocked way gives up the point, so the machine does not keep pushing against a wall.
    if (machine_move_scaled(game, machine, way, 0.7f))
        machine_turn_to(machine, heading_of(way), 0.5f * turning_of(machine.kind).turn_rate);
    else
        point.reset();
}

// --- Tactics

void tactic_set(MachineTactic& tactic, TacticMode mode, float seconds) {
    // Starts the clock of the new mode. The point and the count of holds are left alone, so they
    // last from cover to peek and back.
    tactic.mode = mode;
    tactic.time = 0;
    tactic.length = seconds;
}

// Whoever drops a tactic does not ask for another one so soon.
void tactic_drop(Machine& machine, float cooldown) {
    tactic_set(machine.tactic, TacticMode::none, 0);
    machine.tactic.claimed_point.reset();
    machine.tactic.hold_cycles = 0;
    machine.tactic.cooldown = cooldown;
}

float distance_to(const Machine& machine, Vec2 point) {
    return length(point - ground(machine.pos));
}

// Whether it still goes there.
bool tactic_walk(Game& game, Machine& machine, float speed_factor) {
    const MachineTactic& tactic = machine.tactic;
    // Once the time is up it does not move at all, and callers treat that like a blocked way.
    return tactic.time <= tactic.length &&
           machine_move_to(game, machine, tactic.point, speed_factor);
}

// False means the regrouping is over and the tactic dropped, so machine_think carries on with its
// other steps in the same call.
bool regroup(Game& game, Machine& machine) {
    if (distance_to(machine, machine.tactic.point) >= 90 && tactic_walk(game, machine, 1.25f))
        return true;
    tactic_drop(machine, 4);
    return false;
}

// Cover is the place to fill a magazine that has been begun.
void reload_in_cover(Machine& machine) {
    // A magazine that has not been started needs no filling, and the machine stays ready.
    if (machine.attack.mag_count == 0) return;
    machine.attack.mag_count = 0;
    float seconds = 0;
    // If several attacks have a reload mark, the last one in the list decides the time.
    for (const MachineAttack& attack : machine_attack_list(machine.kind, machine.form))
        if (attack.reload_mark != 0) seconds = attack.reload_time;
    machine_enter_state(machine, MachineState::recover, seconds);
}

// A shot on the way, before it has been in cover at all.
bool shoot_on_the_way(Machine& machine, const MachineSense& sense) {
    if (!sense.sees || sense.ground_distance <= 90) return false;
    if (!stats_of(machine.kind).keeps_distance) return false;
    // It turns to the target even when no shot comes of it.
    machine_face_target(machine, sense, AT_ONCE);
    const auto attack = machine_pick_ready_attack(machine, sense);
    // The count of holds is above zero once it has waited in cover, so returning from a peek it
    // runs without stopping to shoot.
    if (machine.attack.ready_in > 0 || machine.tactic.hold_cycles != 0) return false;
    // Relies on attack_is_shot refusing an empty pick, because the pick is read right after.
    if (!attack_is_shot(attack, machine.form, machine.kind)) return false;
    machine_choose_attack(machine, *attack);
    return true;
}

void to_cover(Game& game, Machine& machine, const MachineSense& sense) {
    MachineTactic& tactic = machine.tactic;
    if (distance_to(machine, tactic.point) < 10) {
        const float patience = machine.kind == MachineKind::wraith ? 0.5f : 1;
        tactic.hold_seen_time = 0;
        // Waits 0.6 to 1.5 seconds, a wraith half as long.
        tactic_set(tactic, TacticMode::in_cover, (0.6f + 0.9f * random_unit(game.rng)) * patience);
        reload_in_cover(machine);
    } else if (!shoot_on_the_way(machine, sense) && !tactic_walk(game, machine, 1.7f)) {
        // The time ran out or the way was blocked. A shot fired on the way does not lead here; it
        // only replaces the walking for this call.
        tactic_drop(machine, 3);
    }
}

void in_cover(Game& game, Machine& machine, const MachineSense& sense) {
    MachineTactic& tactic = machine.tactic;
    machine_face_target(machine, sense, AT_ONCE);
    const float seen_time = tactic.hold_seen_time;
    // Counts unbroken sight: one tick without seeing the target starts it again from zero.
    tactic.hold_seen_time = sense.sees ? seen_time + TICK : 0;
    if (has_trait(machine.kind, Trait::leaves_cover) && tactic.time > 0.4f)
        return tactic_drop(machine, 4);
    if (seen_time > 0.35f) return machine_ask_for_cover(machine);  // this place hides it no more
    if (tactic.time <= tactic.length) return;
    // Unless something else resets the count, holds 1 and 2 lead to a peek, hold 3 asks for new
    // cover and waits 0.8 seconds more, hold 4 leads to a last peek, and the hold after that ends
    // the tactic here.
    if (tactic.hold_cycles > 3) return tactic_drop(machine, 6 + 4 * random_unit(game.rng));

    tactic.hold_cycles += 1;
    if (tactic.hold_cycles == 3) {
        machine_ask_for_cover(machine);
        tactic_set(tactic, TacticMode::in_cover, 0.8f);
    } else {
        // Gives 2 to 4 shots: a draw of 0.5 makes 1.25, cut to 1, so 3 shots.
        tactic.peek_shots = uint8_t(2 + int(2.5f * random_unit(game.rng)));
        tactic_set(tactic, TacticMode::peek, 3.8f);
    }
}

void peek(Game& game, Machine& machine, const MachineSense& sense) {
    MachineTactic& tactic = machine.tactic;
    // Shots used up or time over: back to cover, with 4 seconds to get there.
    if (tactic.peek_shots == 0 || tactic.time > tactic.length)
        return tactic_set(tactic, TacticMode::to_cover, 4);
    if (sense.sees && machine.attack.ready_in <= 0)
        if (const auto attack = machine_pick_ready_attack(machine, sense))
            return machine_choose_attack(machine, *attack);
    // It leaves cover only as far as it must: once it sees the target it stops walking and waits
    // for an attack.
    if (!sense.sees && distance_to(machine, tactic.peek_spot) > 8)
        machine_move_to(game, machine, tactic.peek_spot, 1.1f);
    machine_face_target(machine, sense, AT_ONCE);
}

void to_point(Game& game, Machine& machine, const MachineSense& sense) {
    MachineTactic& tactic = machine.tactic;
    // In the first 1.2 seconds a target in view does not end the walk, so the machine gets away
    // from where it started.
    const bool meets = sense.sees && tactic.time > 1.2f && sense.ground_distance < 300;
    if (meets || tactic.time > tactic.length || distance_to(machine, tactic.point) < 14) {
        tactic_drop(machine, 4 + 3 * random_unit(game.rng));
        // Lets it attack soon after it arrives or meets its target. A blocked way, below, does not
        // shorten the wait.
        machine.attack.ready_in = std::min(machine.attack.ready_in, 0.2f);
    } else if (!machine_move_to(game, machine, tactic.point, 1.35f)) {
        tactic_drop(machine, 3);
    }
}

void scatter(Game& game, Machine& machine) {
    const bool arrived = distance_to(machine, machine.tactic.point) < 14;
    if (arrived || !tactic_walk(game, machine, 1.7f)) tactic_drop(machine, 2);
}

// Regroup cannot get this far from machine_think: regroup() either ends the call or sets the mode
// to none.
void tactic_think(Game& game, Machine& machine, const MachineSense& sense) {
    switch (machine.tactic.mode) {
        case TacticMode::to_cover:
            return to_cover(game, machine, sense);
        case TacticMode::in_cover:
            return in_cover(game, machine, sense);
        case TacticMode::peek:
            return peek(game, machine, sense);
        case TacticMode::to_point:
            return to_point(game, machine, sense);
        case TacticMode::scatter:
            return scatter(game, machine);
        case TacticMode::regroup:  // comes before everything else
        case TacticMode::none:
            return;
    }
}

// --- Leaps and charges

void crouch(Machine& machine, float seconds) {
    machine_enter_state(machine, MachineState::crouch, seconds);
}

// What somebody hides behind at the end of that way: the machine may run it down.
const Prop* cover_before(const Game& game, const Machine& machine, Vec2 way, float distance) {
    // `way` must have length 1, so that `along` is the distance to the prop down the line and
    // `aside` how far it stands off it. With way (1, 0), distance 250 and a prop of radius 20 at
    // offset (200, 15), along is 200 and aside 15: it stands 50 before the target and within 30 of
    // the line, so it covers.
    const auto covers = [&](const Prop& prop) {
        const Vec2 offset = prop.pos - ground(machine.pos);
        const float along = dot(way, offset);
        const float aside = std::abs(way.x * offset.z - way.z * offset.x);
        return prop.standing && prop.radius > 0 && along > 60 && distance > along &&
               distance - along < 130 && aside < prop.radius + 10;
    };
    // Takes the first match in the level's order, which need not be the nearest. The result points
    // into the level's own list.
    const auto prop = std::ranges::find_if(game.level.props, covers);
    return prop == game.level.props.end() ? nullptr : &*prop;
}

bool charge_at_cover(const Game& game, Machine& machine) {
    const MachineSight& sight = machine.sight;
    if (machine.kind != MachineKind::brute || !sight.last_seen) return false;
    if (!sight.target_camping || sight.unseen_time >= 6) return false;
    const Vec2 offset = *sight.last_seen - ground(machine.pos);
    const float distance = length(offset);
    const Vec2 way = offset * (1 / std::max(distance, 1.0f));
    const Prop* const prop = cover_before(game, machine, way, distance);
    if (!prop) return false;
    // Stops short of the prop, which would itself block the path test. At distance 200 with a prop
    // of radius 20 and a machine of radius 30, the run to check is 138.
    const float run = distance_to(machine, prop->pos) - prop->radius - machine_radius(machine) - 12;
    if (run < 60 || run >= 420 || !walk_path_clear(game, machine, way, run)) return false;
    machine.attack.charge_hit = false;
    crouch(machine, 0.8f);
    return true;
}

bool charge_at_target(const Game& game, Machine& machine, const MachineSense& sense) {
    const MachineMoves& moves = moves_of(machine.kind);
    const float distance = sense.ground_distance;
    if (!moves.charges || !sense.same_level) return false;
    if (distance <= moves.charge_min || distance >= moves.charge_max) return false;
    // The distance is above charge_min here, which keeps it from being zero as long as that limit
    // is not negative.
    const Vec2 way = sense.offset * (1 / distance);
    // Only the first 260 of the way has to be clear, even for a longer charge.
    if (!walk_path_clear(game, machine, way, std::min(distance, 260.0f))) return false;
    machine.attack.charge_hit = false;
    crouch(machine, 0.6f);
    return true;
}

bool leap_at_target(Game& game, Machine& machine, const MachineSense& sense) {
    const MachineMoves& moves = moves_of(machine.kind);
    if (moves.leap_style == LeapStyle::none) return false;
    // Without weapons it leaps from farther off, up to 330 or more.
    const float farthest =
        machine_is_disarmed(machine) ? std::max(moves.leap_max, 330.0f) : moves.leap_max;
    if (sense.ground_distance < moves.leap_min || sense.ground_distance >= farthest) return false;
    // The leap must be planned before the crouch begins; if no plan is found, the machine's state
    // stays as it is.
    if (!leap_plan(game, machine, moves.leap_style, sense)) return false;
    crouch(machine, moves.crouch_time);
    return true;
}

bool machine_try_leap_or_charge(Game& game, Machine& machine, const MachineSense& sense) {
    if (machine.attack.skill_cooldown > 0 || machine.attack.skill_check_time > 0) return false;
    // Set before the tests, so a failed try also waits 0.2 seconds and the path checks do not run
    // every tick.
    machine.attack.skill_check_time = 0.2f;
    if (!sense.sees) return charge_at_cover(game, machine);
    // Rushing a target in sight takes the rush role; running down its cover, above, does not.
    if (!machine.tactic.rush_role) return false;
    return charge_at_target(game, machine, sense) || leap_at_target(game, machine, sense);
}

// --- Blind fire

// Arcs reach behind cover; straight shots only keep a head down.
bool suits_blind_fire(const Machine& machine, uint8_t index, float distance) {
    const MachineAttack& attack = machine_attack_list(machine.kind, machine.form)[index];
    const bool arcs = attack.kind == AttackKind::throw_ || attack.kind == AttackKind::lob;
    const bool pins =
        attack.kind == AttackKind::shot && (machine.tactic.spotter || machine.sight.target_camping);
    const auto& cooldowns = machine.attack.cooldowns;
    // Attacks beyond the end of the cooldown list share its last slot: with 4 slots, attack 6
    // looks at slot 3. The distance comes divided by the machine's scale, to compare with the
    // unscaled ranges.
    return (arcs || pins) && attack_usable(machine, index) &&
           cooldowns[std::min(size_t(index), cooldowns.size() - 1)] <= 0 &&
           distance >= attack.min_range && distance < attack.max_range;
}

// An attack at where the target was last seen.
std::optional<uint8_t> machine_blind_fire_pick(const Game& game, const Machine& machine,
                                               const MachineSense& sense,
                                               std::optional<uint8_t> ready) {
    const MachineSight& sight = machine.sight;
    // An attack that is already picked goes through untouched, and so does the lack of one if the
    // target is seen or the kind has no such trait.
    if (ready || sense.sees || !has_trait(machine.kind, Trait::fires_blindly)) return ready;
    if (sight.unseen_time < 0.5f || sight.unseen_time >= 4.5f) return {};
    if (!machine.tactic.has_token || !sight.last_seen) return {};
    const Vec2 offset = *sight.last_seen - ground(machine.pos);
    const float distance = length(offset);
    const auto count = uint8_t(machine_attack_list(machine.kind, machine.form).size());
    // The first attack that suits decides. If the way before the machine is blocked within 110, it
    // gives up instead of trying the next.
    for (uint8_t i = 0; i < count; ++i) {
        if (!suits_blind_fire(machine, i, distance / machine_scale(machine))) continue;
        const Vec2 way = offset * (1 / std::max(distance, 1.0f));
        // Looks along the level, at most 130 far, so the machine does not fire into a wall right
        // in front of it.
        const float free =
            world_ray_march(game.level, machine_aim_point(machine), at_height(way, 0), 130)
                .distance;
        return free > 110 ? std::optional(i) : std::nullopt;
    }
    return {};
}

// --- Without a plan

// Obelisks and drillers change between rest and fight by what they see.
bool changes_posture(Machine& machine) {
    // Called only for machines that are not closed. True means a new state was entered, which ends
    // this call's thinking.
    const float unseen = machine.sight.unseen_time;
    const bool rises = machine.kind == MachineKind::obelisk && unseen < 4;
    const bool digs_in = machine.kind == MachineKind::driller && unseen > 2;
    if (rises) deploy(machine);
    if (digs_in)
        machine_enter_state(machine, MachineState::undeploy,
                            timings_of(machine.kind).undeploy_length);
    return rises || digs_in;
}

void fight_think(Game& game, Machine& machine, const MachineSense& sense) {
    if (machine_kind_maneuver(game, machine, sense)) return;
    if (machine_try_leap_or_charge(game, machine, sense)) return;
    // With no usable attack it falls through to moving, so it does not stand idle.
    if (machine.attack.ready_in <= 0) {
        const auto ready = machine_pick_ready_attack(machine, sense);
        if (const auto attack = machine_blind_fire_pick(game, machine, sense, ready))
            return machine_choose_attack(machine, *attack);
    }
    // Safe to read without a check only because machine_think returns earlier when there is no
    // last seen place.
    machine_approach(game, machine, sense, *machine.sight.last_seen);
}

}  // namespace

void machine_think(Game& game, Machine& machine, const MachineSense& sense) {
    if (machine.closed) return closed_think(game, machine, sense);
    // Before the check for a target, so a machine regroups even if it has not seen anybody.
    if (machine.tactic.mode == TacticMode::regroup && regroup(game, machine)) return;
    if (!machine.sight.last_seen) return search_walk(game, machine);
    if (changes_posture(machine)) return;
    if (machine.tactic.mode != TacticMode::none) {
        // A disarmed machine has no use for cover or peeking: it drops the tactic and goes on to
        // fight in the same call.
        if (!machine_is_disarmed(machine)) return tactic_think(game, machine, sense);
        tactic_drop(machine, 2);
    }
    fight_think(game, machine, sense);
}

// Leaves a request and nothing more: mode, point and clock stay as they are, so the caller's
// tactic runs on meanwhile.
void machine_ask_for_cover(Machine& machine) {
    const bool wraith = machine.kind == MachineKind::wraith;
    machine.tactic.request = wraith ? TacticRequest::peek_cover : TacticRequest::cover;
}
