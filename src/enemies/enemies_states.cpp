/*
 * Runs the state that a machine is in for one tick and decides when it passes to another.
 * machine_state_step advances the state's clock, measures progress before and after, and calls the
 * step function of that state, which moves or turns the machine and enters the next state itself.
 * Aim, cooldowns and the planned leap are kept in machine.attack and machine.walk, so one state
 * can prepare what a later one uses. Results for the caller go into step_event, a single slot in
 * which a later event of the tick replaces an earlier one.
 */
#include "enemies/enemies_states.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/brain.h"
#include "enemies/enemies_move.h"

// The states of a machine: what it does in each, how long, and what follows.
//
//   ready     thinks: walks, hides, chooses attacks      -> any
//   alert     turns to whom it has noticed               -> ready
//   windup    aims while the attack announces itself     -> attack
//   attack    strikes at the attack's moments            -> recover, ready
//   recover   reloads                                    -> ready, hold
//   deploy    opens, or plants itself                    -> aim, hold, ready
//   hold      shoots from where it is planted            -> windup, aim, undeploy
//   aim       follows the target before a beam           -> beam
//   beam      burns across the target                    -> recover, ready
//   undeploy  folds up again                             -> ready
//   roll      rolls aside                                -> windup, ready
//   crouch    takes aim for a leap or charge             -> leap, charge, ready
//   leap      flies                                      -> land
//   land      slides to a halt                           -> ready, roll
//   dash      jerks aside                                -> ready
//   charge    runs straight on                           -> land

namespace {

using enum MachineState;

constexpr float PATIENCE = 1.1f;  // seconds that an aim may take too long

struct Progress {
    float before = 0;  // 0..1 of the state, at the last tick
    float now = 0;
    bool ended = false;
};

void ready_enter(Machine& machine) {
    machine_enter_state(machine, ready, 0);
}

void event_leave(Machine& machine, const MachineStepEvent& event) {
    machine.step_event = event;
}

void glow(Machine& machine, float strength) {
    event_leave(machine, {.kind = StepEventKind::glow, .a = strength});
}

void aim_at_target(Machine& machine, const MachineSense& sense, float rate) {
    machine_face_target(machine, sense, rate);
    machine_pitch_toward(machine, sense, rate);
}

// --- Attacks

void attack_begin(Machine& machine) {
    // event_times are compared with progress, a share of this length, so the blows shift along
    // when the factor stretches or shortens the attack.
    const float length = machine_current_attack(machine).attack_time * attack_speed_factor(machine);
    machine_enter_state(machine, attack, length);
}

// Rails and cannons show where they will strike. A rail stays there, flickering, for the last
// quarter.
void sighted_windup_step(Machine& machine, const MachineSense& sense, Progress progress) {
    const bool rail = machine_current_attack(machine).kind == AttackKind::rail;
    const bool locked = rail && progress.now > 0.75f;
    // From the lock on, a rail's strike_angle and aim_point stay as they are, while a cannon's
    // follow the target to the last tick.
    if (!locked) {
        aim_at_target(machine, sense, AT_ONCE);
        machine.attack.strike_angle = heading_of(sense.offset);
        machine.attack.aim_point = sense.target + Vec3{0, rail ? 34.0f : 14.0f, 0};
    }
    // The light changes every 1/14 second and is up on even counts: at 1.0 s the count is 14 and
    // 0.25 is added, at 1.08 s it is 15 and the glow drops back.
    const bool flickers = locked && truncate_to<int>(machine.state_time * 14) % 2 == 0;
    glow(machine, 0.2f + 0.3f * progress.now + (flickers ? 0.25f : 0));
    if (progress.ended) attack_begin(machine);
}

// A spear holds its direction for the rest of the wind-up, so it first makes sure of it.
void spear_windup_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    constexpr float LOCKS = 0.6f;
    const MachineAttack& spear = machine_current_attack(machine);
    // Tested with before, so the tick that crosses the lock still aims.
    if (progress.before < LOCKS) aim_at_target(machine, sense, AT_ONCE);
    machine_keep_spacing(game, machine, sense);
    glow(machine, 0.1f + 0.35f * progress.before);
    const bool locks = progress.before < LOCKS && progress.now >= LOCKS;
    if (locks && attack_hold_for_aim(machine, attack_aim_tolerance(machine.kind, spear))) {
        // Puts the clock just short of the lock, so that the next tick crosses it and checks the
        // aim again; in a state of 1 second it goes back to 0.599. Only a wind-up that is still
        // running is set back.
        if (machine.state == windup) machine.state_time = LOCKS * machine.state_length - 0.001f;
    } else if (progress.ended) {
        attack_begin(machine);
    }
}

void windup_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    const MachineAttack& chosen = machine_current_attack(machine);
    if (chosen.kind == AttackKind::rail || chosen.kind == AttackKind::cannon)
        return sighted_windup_step(machine, sense, progress);
    if (chosen.kind == AttackKind::spear) return spear_windup_step(game, machine, sense, progress);
    aim_at_target(machine, sense, AT_ONCE);
    machine_keep_spacing(game, machine, sense);
    const float tolerance = attack_aim_tolerance(machine.kind, chosen);
    // A poor aim can keep the machine in the wind-up past its length; ended stays true there, so
    // the aim is checked again in the next tick.
    if (progress.ended && !attack_hold_for_aim(machine, tolerance)) attack_begin(machine);
}

void cannon_step(Game& game, Machine& machine, Progress progress) {
    machine_turn_to(machine, cannon_lead_yaw(machine), AT_ONCE);
    if (progress.ended) return attack_finish(game, machine);
    const float window = cannon_fire_window(machine);
    glow(machine, window > 0 && window < 1 ? 1 : 0.6f);
}

void sweep_step(Game& game, Machine& machine, Progress progress) {
    // The event holds the arc of this tick alone. Each tick starts at the progress where the last
    // one stopped, so a machine that does not turn leaves no gap. Before and after the swing both
    // angles are equal and nothing is sent.
    const float from = sweep_yaw(machine, progress.before), to = sweep_yaw(machine, progress.now);
    if (to > from) event_leave(machine, {.kind = StepEventKind::sweep, .a = from, .b = to});
    if (progress.ended) attack_finish(game, machine);
}

// Close attacks carry the machine to its target before the first blow. The pace of the whole game
// does not change how far.
void lunge_step(Game& game, Machine& machine, const MachineSense& sense) {
    const MachineAttack& blow = machine_current_attack(machine);
    if (blow.kind != AttackKind::melee || blow.lunge_speed <= 0) return;
    const bool arrived = sense.ground_distance <= machine_radius(machine) + 18;
    // The rush is over once the first blow has fired, or within 18 units of the machine's edge.
    if (machine.events_fired > 0 || arrived) return;
    const float speed = blow.lunge_speed * (machine.rank == MachineRank::champion ? 1.4f : 1);
    machine_step_move(game, machine, heading_direction(machine.yaw), speed * TICK / game.pace);
}

void strike_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    const MachineAttack& strike = machine_current_attack(machine);
    machine_keep_spacing(game, machine, sense);
    lunge_step(game, machine, sense);
    if (strike.kind != AttackKind::spear && strike.kind != AttackKind::slam)
        aim_at_target(machine, sense, AT_ONCE);

    const size_t next = machine.events_fired;
    // One blow a tick: if two moments have passed, the second falls in the next tick. The index is
    // the count before it is raised, so the first blow is 0.
    if (next < strike.event_times.size() && progress.now >= strike.event_times[next]) {
        event_leave(machine, {.kind = StepEventKind::attack, .index = machine.events_fired++});
        return;  // even the last blow falls before the attack ends
    }
    // A mend has no fixed need to run its full time: a mend_target of 0 ends it early. Until then
    // it is reported in each tick that has no timed event.
    const bool mends = strike.kind == AttackKind::mend;
    if (progress.ended || (mends && machine.attack.mend_target == 0))
        return attack_finish(game, machine);
    if (mends) event_leave(machine, {.kind = StepEventKind::mend});
}

void attack_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    switch (machine_current_attack(machine).kind) {
        case AttackKind::lash:
            return lash_attack_step(game, machine, sense, machine.step_event);
        case AttackKind::cannon:
            return cannon_step(game, machine, progress);
        case AttackKind::sweep:
            return sweep_step(game, machine, progress);
        default:
            return strike_step(game, machine, sense, progress);
    }
}

void recover_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    if (!machine.deployed) {
        machine_face_target(machine, sense, 0.5f * turning_of(machine.kind).turn_rate);
        machine_keep_spacing(game, machine, sense);
    }
    if (progress.ended) recover_finish(machine, sense.sees, machine.step_event);
}

// --- Planted machines

void deploy_finish(Game& game, Machine& machine) {
    const MachineKind kind = machine.kind;
    machine.closed = false;
    machine.attack.ready_in = 0.2f;
    machine.deployed = has_trait(kind, Trait::stays_deployed);
    // The obelisk is asked for before the beam: it can go on to aim one as well, but begins by
    // holding.
    if (kind == MachineKind::obelisk)
        machine_enter_state(machine, hold, timings_of(kind).hold_length);
    else if (timings_of(kind).beam_length > 0)
        aim_begin(game, machine);
    else
        ready_enter(machine);
}

void deploy_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    machine_face_target(machine, sense, timings_of(machine.kind).deployed_turn_rate);
    // Clearing closed halfway makes this happen once, and from here on the driller no longer
    // counts as buried.
    if (machine.kind == MachineKind::driller && machine.closed && progress.now >= 0.5f) {
        machine.closed = false;
        event_leave(machine, {.kind = StepEventKind::broke_through});
    }
    if (progress.ended) deploy_finish(game, machine);
}

void undeploy_enter(Machine& machine) {
    machine_enter_state(machine, undeploy, timings_of(machine.kind).undeploy_length);
}

// Shots and beam in turn, as long as somebody is there.
void obelisk_hold_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    if (!progress.ended) return;
    // With nobody in sight and the 4 seconds not yet over, nothing changes. ended stays true, so
    // the next sighting is answered in the same tick.
    if (sense.sees) {
        machine_choose_attack(machine, machine.attack.index == 0 ? 1 : 0);
        if (machine.state == aim) aim_begin(game, machine);
    } else if (machine.sight.unseen_time > 4) {
        undeploy_enter(machine);
    }
}

void hold_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    if (machine.kind == MachineKind::lasher) return lasher_hold_step(machine, progress.ended);
    machine_face_target(machine, sense, timings_of(machine.kind).deployed_turn_rate);
    machine_pitch_toward(machine, sense, AT_ONCE);
    if (machine.kind == MachineKind::obelisk)
        return obelisk_hold_step(game, machine, sense, progress);

    // Attack 0 is not started from here. aim_time counts the seconds of unbroken turning after a
    // visible target, so above 1 the planted machine is not keeping up and folds.
    const auto next = machine_pick_ready_attack(machine, sense);
    if (next && *next > 0 && machine.attack.ready_in <= 0)
        machine_choose_attack(machine, *next);
    else if (progress.ended || machine.attack.aim_time > 1)
        undeploy_enter(machine);
    const bool armed = !gun_zones_broken(machine.kind, machine.parts.broken_zones);
    // The state is asked for again because the choice above may have left hold, and a chosen
    // attack must keep its index.
    if (machine.kind == MachineKind::siege && machine.state == hold && !sense.sees && armed) {
        machine.attack.index = 1;
        glow(machine, 0.05f);
    }
}

void aim_step(Machine& machine, const MachineSense& sense, Progress progress) {
    const MachineTimings& timings = timings_of(machine.kind);
    machine_aim_beam(machine, sense, timings.deployed_turn_rate);
    // Squared, so the light stays low and swells late: 0.06 at the start, 0.145 halfway, 0.4 at
    // the end.
    glow(machine, 0.06f + 0.34f * progress.now * progress.now);
    const float tolerance = attack_aim_tolerance(machine.kind, machine_current_attack(machine));
    if (progress.ended && !attack_hold_for_aim(machine, tolerance))
        machine_enter_state(machine, beam, timings.beam_length);
}

// Slow enough to run away from.
void beam_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    const float side = machine.attack.sweep_side;
    const float cap = timings_of(machine.kind).sweep_rate_cap;
    // With a side, the goal lies 1.5 radians on from the current yaw in every tick, so it is never
    // reached and the turn keeps its rate. Without one, the rate falls with distance: 1 at 180
    // units, 0.5 at 360, so the beam crosses the ground at the target equally fast. Close up the
    // cap takes over. sense_of keeps ground_distance above zero for this division.
    if (side != 0)
        machine_turn_to(machine, machine.yaw - 1.5f * side, 1.05f * game.pace);
    else
        aim_at_target(machine, sense, std::min(cap, 180 / sense.ground_distance) * game.pace);
    glow(machine, 1);
    if (progress.ended) attack_finish(game, machine);
}

void undeploy_finish(Machine& machine) {
    machine.deployed = false;
    // The driller alone closes again, and is_rooted then lets it be pushed once more.
    machine.closed = machine.kind == MachineKind::driller;
    machine.attack.ready_in = 1.2f;
    ready_enter(machine);
}

// --- Rolls, leaps and charges

void rush(Game& game, Machine& machine, float speed) {
    machine_step_move(game, machine, machine.walk.rush_dir, speed * TICK);
}

// A warrior that still has its gun.
bool is_gunner(const Machine& machine) {
    return machine.kind == MachineKind::warrior && !(machine.parts.broken_zones & 1);
}

void roll_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    // Starts fast and brakes to zero. Over the whole roll the bracket averages 2/3, so the roll
    // asks for about 140 units however long it lasts.
    rush(game, machine, 210 / machine.state_length * (1 - progress.now * progress.now));
    if (!progress.ended) return;
    machine.attack.ready_in = 0;
    machine.crouched = is_gunner(machine);
    // Ready is entered first, so a machine that finds no attack is already back to thinking.
    ready_enter(machine);
    if (const auto next = machine_pick_ready_attack(machine, sense))
        machine_choose_attack(machine, *next);
}

// Where the target will be when the charge gets there.
Vec2 charge_target(const Machine& machine, const MachineSense& sense) {
    const MachineSight& sight = machine.sight;
    // At 224 units the lead is 0.7 s; from 336 on it stays at 1.05 s, before skill and lead_factor
    // scale it. The result is an offset from the machine, not a place in the world.
    const float seconds = std::min(sense.ground_distance / 224, 1.5f) * 0.7f;
    return sense.offset + sight.target_velocity * (seconds * sight.aim_skill * sight.lead_factor);
}

void charge_begin(Game& game, Machine& machine) {
    const Vec2 ahead = heading_direction(machine.yaw);
    const bool aimed = machine.turn.error <= 0.12f && machine.turn.pitch_error <= 0.28f &&
                       machine_leg_factor(machine, ahead) > 0.96f;
    if (aimed) {
        machine.attack.skill_cooldown = 4 + 1.5f * random_unit(game.rng);
        machine.walk.rush_dir = ahead;
        return machine_enter_state(machine, charge, 1.5f);
    }
    // Pins the crouch to its end, so that the aim is tried again each tick. state_retry keeps the
    // real waiting time, and past PATIENCE the charge is dropped for a short cooldown.
    machine.state_time = machine.state_length;
    machine.state_retry += TICK;
    if (machine.state_retry <= PATIENCE) return;
    machine.attack.skill_cooldown = 1.5f;
    ready_enter(machine);
}

// Machines that leap to shoot go where they have planned to, if they still can; the others aim
// anew.
bool leap_ready(Game& game, Machine& machine, const MachineSense& sense) {
    const LeapStyle style = moves_of(machine.kind).leap_style;
    const Leap& planned = machine.walk.leap;
    const bool keeps_plan = (style == LeapStyle::warrior || style == LeapStyle::siege) &&
                            !gun_zones_broken(machine.kind, machine.parts.broken_zones);
    return (keeps_plan && leap_aim(game, machine, planned.landing, 0, planned.time)) ||
           leap_plan(game, machine, style, sense);
}

void leap_begin(Game& game, Machine& machine, const MachineSense& sense) {
    const bool rages = is_boss_kind(machine.kind) && 2 * machine.health < machine.max_health;
    float& cooldown = machine.attack.skill_cooldown;
    // The random factor runs from 0.8 to 1.2: a cooldown of 10 becomes 8 to 12, or 4.8 to 7.2 for
    // a boss under half health. If no leap can be found, the 2 below replaces it.
    cooldown = (rages ? 0.6f : 1) * moves_of(machine.kind).skill_cooldown *
               (0.8f + 0.4f * random_unit(game.rng));
    if (leap_ready(game, machine, sense))
        return machine_enter_state(machine, leap, machine.walk.leap.time);
    cooldown = 2;
    ready_enter(machine);
}

void crouch_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    const bool brute = machine.kind == MachineKind::brute;
    // Once it runs, a charge steers by no more than 0.0125 radians a tick, so the brute turns to
    // where the target will be beforehand.
    if (brute && sense.sees)
        machine_turn_to(machine, heading_of(charge_target(machine, sense)), AT_ONCE);
    else
        machine_face_target(machine, sense, AT_ONCE);
    if (!progress.ended) return;
    if (brute)
        charge_begin(game, machine);
    else
        leap_begin(game, machine, sense);
}

// Leaps land through here; a charge enters the same state through charge_end, with a length and
// event of its own.
void land_enter(Machine& machine) {
    const MachineMoves& moves = moves_of(machine.kind);
    machine_enter_state(machine, land, moves.land_time);
    event_leave(
        machine,
        {.kind = StepEventKind::impact, .a = float(moves.impact_damage), .b = moves.impact_radius});
}

void land_step(Game& game, Machine& machine, Progress progress) {
    const float left = 1 - progress.now;
    // The square averages 1/3, so the slide asks for 70 units per second of landing: 42 units in
    // 0.6 s. After a crash rush_dir is zero and the machine stays put.
    rush(game, machine, 210 * left * left);
    if (!progress.ended) return;
    machine.attack.ready_in = std::min(machine.attack.ready_in, 0.15f);
    ready_enter(machine);
    // Overrides the ready state just entered: a gunner rolls on the way it was flying, if there is
    // room.
    if (is_gunner(machine) && roll_path_clear(game, machine, machine.walk.rush_dir))
        machine_enter_state(machine, roll, roll_length(machine.kind));
}

void dash_step(Game& game, Machine& machine, const MachineSense& sense, Progress progress) {
    rush(game, machine, 440);
    machine_face_target(machine, sense, AT_ONCE);
    if (!progress.ended) return;
    float& ready_in = machine.attack.ready_in;
    // Reads and clears the flag at once. A dash that belongs to an attack leaves ready_in alone;
    // any other cuts the wait to 0.1 s at most.
    const bool after_attack = std::exchange(machine.attack.dash_after_attack, false);
    if (!after_attack) ready_in = std::min(ready_in, 0.1f);
    ready_enter(machine);
}

}  // namespace

float roll_length(MachineKind kind) {
    return kind == MachineKind::grey ? 0.95f : 0.9f;
}

// From 2 radians on one side to 2 on the other.
float sweep_yaw(const Machine& machine, float progress) {
    // Needs a first event time below 0.9. With 0.3, a progress of 0.6 gives swept 0.5 and the
    // blade points straight ahead. The angle is not wrapped, since sweep_step compares two of them
    // by size.
    const float begins = machine_current_attack(machine).event_times[0];
    const float swept = clamp((progress - begins) / (0.9f - begins), 0, 1);
    return machine.yaw + 2 * (2 * swept - 1);
}

void machine_state_step(Game& game, Machine& machine, const MachineSense& sense) {
    // Progress must be read before the clock moves, or both values would be the same and no
    // crossing would be seen.
    Progress progress{.before = machine_progress(machine)};
    machine.state_time += TICK;
    progress.now = machine_progress(machine);
    progress.ended = machine.state_time >= machine.state_length;
    switch (machine.state) {
        case ready:
            return machine_think(game, machine, sense);
        case alert:
            machine_face_target(machine, sense, AT_ONCE);
            if (progress.ended) ready_enter(machine);
            return;
        case windup:
            return windup_step(game, machine, sense, progress);
        case attack:
            return attack_step(game, machine, sense, progress);
        case recover:
            return recover_step(game, machine, sense, progress);
        case deploy:
            return deploy_step(game, machine, sense, progress);
        case hold:
            return hold_step(game, machine, sense, progress);
        case aim:
            return aim_step(machine, sense, progress);
        case beam:
            return beam_step(game, machine, sense, progress);
        case undeploy:
            if (progress.ended) undeploy_finish(machine);
            return;
        case roll:
            return roll_step(game, machine, sense, progress);
        case crouch:
            return crouch_step(game, machine, sense, progress);
        case leap:
            // leap_step compares the clock with the length itself. Once it reports that the
            // machine stands, the landing and its impact follow in the same tick.
            if (leap_step(game, machine)) land_enter(machine);
            return;
        case land:
            return land_step(game, machine, progress);
        case dash:
            return dash_step(game, machine, sense, progress);
        case charge:
            return charge_step(game, machine, sense);
    }
}
