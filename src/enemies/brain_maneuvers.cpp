/*
 * Gives some kinds a habit of movement that runs ahead of attack decisions. machine_kind_maneuver
 * picks it by kind and passes on whether it used up the tick. Greys, brutes and stalkers may move
 * or lie in wait and so take the tick; warriors, wraiths, warlocks and siege machines at most file
 * a tactical request and carry on. Timers in machine.attack carry a lunge or a lurk from one call
 * to the next.
 */
#include <algorithm>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/brain.h"
#include "enemies/kinds.h"

// How each kind moves in a fight before it thinks of attacking.

namespace {

// Darts in and out again.
void grey_lunge(Game& game, Machine& machine, const MachineSense& sense, Vec2 way) {
    float& left = machine.attack.lunge_time;
    left -= TICK;
    // A lunge starts with 1.1 seconds, so at most about 0.7 go into closing in.
    const bool closes_in = sense.ground_distance > 110 && left > 0.4f;
    // On reaching 110 units the rest is cut to 0.4, which also keeps the machine from turning
    // inward again when the target moves off. Arriving with 0.8 left, it still withdraws for just
    // 0.4.
    if (!closes_in) left = std::min(left, 0.4f);
    machine_face_target(machine, sense, AT_ONCE);
    machine_move_scaled(game, machine, closes_in ? way : -way, machine_speed(machine) * TICK);
}

// Backs off from a muzzle that points at it, to and fro.
void grey_evade(Game& game, Machine& machine, const MachineSense& sense, Vec2 way) {
    const float sway = sine(float(machine.id) + 3.1f * machine.walk.life_clock);
    // The backward part is constant and the sideways part swings between -1 and 1, so the course
    // stays within about 55 degrees of straight back.
    const Vec2 back = Vec2{way.z, -way.x} * sway - way * 0.7f;
    machine_face_target(machine, sense, AT_ONCE);
    machine_move_or_sidestep(game, machine, back * (1 / std::max(length(back), 0.01f)),
                             machine_speed(machine) * TICK);
}

// Greys keep round the target while others rush it.
bool grey_maneuver(Game& game, Machine& machine, const MachineSense& sense) {
    const float distance = sense.ground_distance;
    MachineFight& fight = machine.attack;
    const bool on_level = sense.sees && sense.same_level;
    if (machine.tactic.rush_role || !on_level || distance < 60 || distance >= 470) {
        // Dropping the lunge here means it is not resumed halfway when the target comes back into
        // range.
        fight.lunge_time = 0;
        return false;
    }
    const Vec2 way = sense.offset * (1 / distance);
    // A running lunge takes precedence over evading, so being aimed at does not break it off.
    if (fight.lunge_time > 0) {
        grey_lunge(game, machine, sense, way);
    } else if (machine.sight.aimed_at_time > 0.3f) {
        grey_evade(game, machine, sense, way);
    } else {
        if (distance < 300 && fight.lunge_cooldown <= 0 && machine.in_view) {
            fight.lunge_cooldown = 3 + 3.5f * random_unit(game.rng);
            // The lunge begins with the next call; this tick still circles.
            fight.lunge_time = 1.1f;
        }
        // The id spreads the greys over four rings, at 205, 221, 237 and 253 units.
        machine_circle_target(game, machine, sense, 205 + 16 * float(machine.id % 4), 0.85f);
    }
    return true;
}

// Gunners who meet somebody far away look for cover first, once in their life.
void gunner_maneuver(Machine& machine, const MachineSense& sense) {
    if (machine.tactic.far_request_done) return;
    // Set before the distance is looked at, so a first meeting at close range uses up the one
    // chance too. Warriors with odd ids never ask here.
    machine.tactic.far_request_done = true;
    const bool stays = machine.kind == MachineKind::warrior && machine.id % 2 == 1;
    if (sense.ground_distance > 230 && !stays) machine_ask_for_cover(machine);
}

bool brute_maneuver(Game& game, Machine& machine, const MachineSense& sense) {
    // Nearer than 110, or when given the rush role, the brute goes on to think of attacking.
    const bool waits = !machine.tactic.rush_role && sense.sees && sense.same_level &&
                       sense.ground_distance >= 110 && sense.ground_distance < 420;
    if (waits) machine_circle_target(game, machine, sense, 300, 0.8f);
    return waits;
}

// Stands still, low on the ground, as long as nobody minds it.
bool stalker_lurks(Machine& machine) {
    float& watched = machine.attack.kind_timer;
    const bool found_out = machine.hurt.time > 0 || machine.sight.aimed_at_time > 0.55f;
    // Being hurt or aimed at for over 0.55 seconds lifts the timer past every limit, which ends
    // the lurking at once. Otherwise it lasts 1.1, 1.35 or 1.6 seconds, depending on the id.
    watched = found_out ? 9 + TICK : watched + TICK;
    return watched < 1.1f + 0.25f * float(machine.id % 3);
}

bool stalker_maneuver(Game& game, Machine& machine, const MachineSense& sense) {
    const float distance = sense.ground_distance;
    MachineTactic& tactic = machine.tactic;
    // Cleared first, so that each early return leaves the machine standing.
    machine.crouched = false;
    if (machine.parent_id != 0 || !sense.sees || !sense.same_level) return false;
    if (distance < 70 || distance > 620) return false;

    // A pending request is not overwritten, and none is made during the cooldown.
    const bool may_ask = tactic.cooldown <= 0 && tactic.request == TacticRequest::none;
    if (machine.in_view && may_ask && distance > 260) tactic.request = TacticRequest::peek_cover;
    if (machine.in_view && distance > 130) {
        if (stalker_lurks(machine)) {
            machine.crouched = true;
            machine_face_target(machine, sense, AT_ONCE);
            return true;
        }
        if (!tactic.rush_role && may_ask) tactic.request = TacticRequest::peek_cover;
    } else {
        // Out of view or close up, the timer drains and patience returns. After discovery it falls
        // from 9 to 2.5 at once, then by 0.025 a call, so about 56 more calls bring it to 1.1.
        machine.attack.kind_timer = clamp(machine.attack.kind_timer - 0.025f, 0, 2.5f);
    }
    // A rusher that is done lurking goes on to its attack decisions instead of circling.
    if (tactic.rush_role) return false;
    machine_circle_target(game, machine, sense, 235, 0.75f);
    return true;
}

void siege_maneuver(Machine& machine, const MachineSense& sense) {
    if (!sense.sees && machine.sight.unseen_time > 1.5f && machine.tactic.cooldown <= 0)
        machine.tactic.request = TacticRequest::firing_point;
}

}  // namespace

bool machine_kind_maneuver(Game& game, Machine& machine, const MachineSense& sense) {
    switch (machine.kind) {
        case MachineKind::grey:
            return grey_maneuver(game, machine, sense);
        case MachineKind::brute:
            return brute_maneuver(game, machine, sense);
        case MachineKind::stalker:
            return stalker_maneuver(game, machine, sense);
        case MachineKind::warrior:
        case MachineKind::wraith:
        case MachineKind::warlock:
            gunner_maneuver(machine, sense);
            return false;
        case MachineKind::siege:
            siege_maneuver(machine, sense);
            return false;
        default:
            return false;
    }
}
