/*
 * Moves a coil or a serpent through one tick. chain_body_step is the way in: a dead body has its
 * pieces updated, a sealed one skips its behaviour, and a living one senses its target, runs its
 * state and then has the spine updated. A coil goes from slithering in ready through windup to
 * attack and back, while a serpent gets the same sense in serpent_step. The states steer the head,
 * and the machine's own position is read back from the joints near the end of the tick.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/enemies_states.h"
#include "enemies/snakes_states.h"

// One tick of a chained body, and the ways of a coil. The head is steered; the machine itself is
// only where its first segment is.

namespace {

using enum MachineState;

constexpr float SIGHT_RANGE = 760;  // of one that knows of nobody
constexpr float FORGETS_AFTER = 9;  // seconds; a serpent never does

// Stops at exactly 0, so tests like rest_time <= 0 hold once the time is up.
void count_down(float& seconds) {
    seconds = std::max(seconds - TICK, 0.0f);
}

// Sleep and the loss of last_seen go together, and after that coil_slither has no goal. For a
// serpent unseen_time goes on growing without effect here.
void lose_sight_step(Machine& machine) {
    MachineSight& sight = machine.sight;
    sight.unseen_time += TICK;
    if (machine.kind == MachineKind::serpent || sight.unseen_time <= FORGETS_AFTER) return;
    machine.awake = false;
    sight.last_seen.reset();
}

// An awake body notices whatever it sees, at any distance. A sleeping one also needs the target
// within 760 units and machine_grows_sure to agree, which is asked only when it sees the target
// near.
void notice_step(Machine& machine, Vec2 target, bool sees) {
    MachineSight& sight = machine.sight;
    const bool near = length(target - ground(machine.pos)) < SIGHT_RANGE;
    const bool notices = sees && (machine.awake || (near && machine_grows_sure(machine, target)));
    if (!notices) return lose_sight_step(machine);
    // Announced on waking, and again when the target was out of sight for more than 3 seconds.
    // This has to read awake and unseen_time before they are overwritten below.
    if (!machine.awake || sight.unseen_time > 3)
        machine.tactic.squad_signal = SquadAlertKind::target_spotted;
    const bool rises = !machine.awake && machine.state == ready && !machine.closed;
    if (rises && machine.kind == MachineKind::serpent) machine_enter_state(machine, alert, 1.2f);
    machine.awake = machine.ever_awake = true;
    sight.notice = 0;
    sight.last_seen = target;
    sight.unseen_time = 0;
}

ChainSense sense_of(const Machine& machine, Vec3 target, bool sees) {
    const Vec2 way = ground(target) - ground(machine.body->head_point);
    return {target, heading_of(way), length(way), sees};
}

// --- Coils

void coil_rear(Machine& machine) {
    machine.attack.index = 0;
    const float seconds =
        machine_current_attack(machine).windup_time * attack_speed_factor(machine);
    machine_enter_state(machine, windup, chain_windup_length(machine, seconds));
}

// The target has to be 18 to 140 units away, within 24 in height and within 1 radian (about 57
// degrees) of the head's heading. Both pauses must be over: rest_time runs down in coil_slither,
// ready_in in live_step.
bool coil_can_bite(const Machine& machine, const ChainSense& sense) {
    const ChainBody& body = *machine.body;
    return sense.sees && sense.distance > 18 && sense.distance < 140 &&
           std::abs(sense.target.y - machine.pos.y) <= 24 &&
           std::abs(angle_wrap(sense.yaw - body.head_heading)) < 1 && body.rest_time <= 0 &&
           machine.attack.ready_in <= 0;
}

// They come from different sides, and after a bite they first slip away.
float coil_yaw(const Machine& machine, const ChainSense& sense) {
    const ChainBody& body = *machine.body;
    const float weave = 0.62f * sine(body.slither_phase);
    // last_seen has a value here, because coil_slither returns earlier when it is empty.
    const Vec2 goal = sense.sees ? ground(sense.target) : *machine.sight.last_seen;
    const Vec2 way = goal - ground(body.head_point);
    // 1.9 radians are about 109 degrees, so a resting coil heads sideways and somewhat back from
    // its goal, to the side drawn after the bite.
    if (body.rest_time > 0) return heading_of(way) + 1.9f * body.side + weave;
    // The id gives a fixed direction: id 1 lies at 2.399 radians, id 3 at 7.197 - 6.283 = 0.914.
    // Beyond 160 units the coil aims 70 units off the goal that way, and nearer it goes for the
    // goal itself.
    const Vec2 spread = heading_direction(std::fmod(float(machine.id) * 2.399f, TAU)) * 70;
    return heading_of(length(way) > 160 ? way + spread : way) + weave;
}

void coil_slither(Game& game, Machine& machine, const ChainSense& sense) {
    ChainBody& body = *machine.body;
    body_rear(body, 0, 0, 0.1f);
    count_down(body.rest_time);
    // The wanted heading stays 0.4 radians ahead of the present one, so the head keeps turning
    // slowly, and the return comes before any serpent_move.
    if (!machine.awake || !machine.sight.last_seen)
        return body_turn_toward(body, body.head_heading + 0.4f, 0.3f);
    body_turn_toward(body, coil_yaw(machine, sense), 7.5f);
    serpent_move(machine, game.level, machine_speed(machine) * game.pace * TICK);
    if (coil_can_bite(machine, sense)) coil_rear(machine);
}

void coil_windup(Machine& machine, const ChainSense& sense) {
    ChainBody& body = *machine.body;
    const MachineSight& sight = machine.sight;
    body_rear(body, 1.25f, 0.55f, 0.15f);
    body_turn_toward(body, sense.yaw, 6);
    if (machine.state_time < machine.state_length) return;
    // Leads a moving target: at 100 units a second and an aim_skill of 1 the point lies 18 units
    // ahead. It is fixed here, and coil_bite steers for it even if the target turns away.
    const Vec2 lead = sight.target_velocity * (sight.aim_skill * 0.18f);
    body.lunge_point = sense.target + at_height(lead, 0);
    body.struck.clear();
    machine_enter_state(machine, attack,
                        machine_current_attack(machine).attack_time * attack_speed_factor(machine));
}

void coil_bite(Game& game, Machine& machine) {
    ChainBody& body = *machine.body;
    const MachineAttack& bite = machine_current_attack(machine);
    const Vec2 way = ground(body.lunge_point) - ground(body.head_point);
    const float speed = bite.lunge_speed * (machine.rank == MachineRank::champion ? 1.4f : 1);
    body_rear(body, 0.25f, 0, 14 * TICK);
    body_turn_toward(body, heading_of(way), 4);
    // Asks for at most 10 units more than the way left, so a fast lunge does not shoot far past
    // its point in one tick.
    serpent_move(machine, game.level, std::min(speed * game.pace * TICK, length(way) + 10));

    // events_fired lets the bite's event out once, on the first tick at or past its time.
    // chain_body_step returns it to the caller.
    if (machine.events_fired == 0 && machine_progress(machine) >= bite.event_times[0]) {
        machine.events_fired = 1;
        machine.step_event = {.kind = StepEventKind::attack};
    }
    if (machine.state_time < machine.state_length) return;
    // The next bite waits for this pause and for a rest of 0.7 to 1.2 seconds, whichever takes
    // longer.
    machine.attack.ready_in = chain_attack_pause(game, machine);
    body.rest_time = 0.7f + 0.5f * random_unit(game.rng);
    body.side = random_unit(game.rng) < 0.5f ? -1 : 1;
    machine_enter_state(machine, ready, 0);
}

void coil_step(Game& game, Machine& machine, const ChainSense& sense) {
    switch (machine.state) {
        case windup:
            return coil_windup(machine, sense);
        case attack:
            return coil_bite(game, machine);
        case ready:
            return coil_slither(game, machine, sense);
        // A state that coils have no step for leads back to ready, and the rest of this tick
        // passes without a move.
        default:
            return machine_enter_state(machine, ready, 0);
    }
}

void live_step(Game& game, Machine& machine, Vec3 target, bool sees) {
    ChainBody& body = *machine.body;
    machine.attack.ready_in -= TICK;
    std::ranges::for_each(machine.attack.cooldowns, count_down);
    machine_track_target(machine, ground(target), sees);
    notice_step(machine, ground(target), sees);

    machine.state_time += TICK;
    const ChainSense sense = sense_of(machine, target, sees);
    if (body.kind == MachineKind::coil)
        coil_step(game, machine, sense);
    else
        serpent_step(game, machine, sense);
    // Comes after the state's step, so that the joints follow the head to where it has just gone.
    spine_update(body, game.level);
    if (machine.state != windup && machine.state != attack && machine.state != recover)
        body.mouth_time = 0;
}

}  // namespace

void body_rear(ChainBody& body, float curl, float head_back, float share) {
    body.rear = {mix(body.rear[0], curl, share), mix(body.rear[1], head_back, share)};
}

// At tier 4 a windup of 1 second takes 1 / 1.2 = 0.83. The floor is 0.3 seconds, or the windup's
// own length if that is shorter, so 0.2 stays 0.2.
float chain_windup_length(const Machine& machine, float seconds) {
    return std::max(std::min(seconds, 0.3f), seconds / (1 + 0.05f * float(machine.tier)));
}

// With a cooldown of 2, a jitter of 1 and a tier factor of 1.25 the pause is 1.6 to 2.4 seconds.
// It reads the current attack, so call it before another one is chosen.
float chain_attack_pause(Game& game, const Machine& machine) {
    const MachineAttack& last = machine_current_attack(machine);
    return (random_unit(game.rng) * last.cooldown_jitter + last.cooldown) /
           machine_tier_factor(machine);
}

MachineStepEvent chain_body_step(Game& game, Machine& machine, Vec3 target, bool sees) {
    ChainBody& body = *machine.body;
    body.body_clock += TICK;
    // Both are results of a single tick. Left uncleared, an old event would be returned again and
    // old movement would hold still_time at 0.
    machine.walk.moved = false;
    machine.step_event = {};
    if (!machine.alive) {
        machine.death_time += TICK;
        snake_body_pieces_update(machine, game.level, TICK);
    } else if (!machine.sealed) {
        live_step(game, machine, target, sees);
    }
    // Also done for dead and sealed bodies, and after live_step, so that the position fits the
    // joints of this tick.
    machine_place_on_spine(machine, body.spine.joints, game.level);
    if (body.kind == MachineKind::serpent) serpent_vents_step(machine, game.level);
    count_down(machine.hurt.time);
    count_down(machine.hurt.stun_time);
    machine.attack.still_time = machine.walk.moved ? 0 : machine.attack.still_time + TICK;
    machine_clip_step(machine);
    return machine.step_event;
}
