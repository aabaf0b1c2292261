/*
 * Picks one way to spend a tick on closing in: turn in place, hold a band of distance, stand
 * within striking range, or walk on. machine_approach makes that choice, and walk_closer turns a
 * goal into a path direction, bends it with crowd push and weave, and takes the step. Without
 * sight of the target the goal is the last seen place, later a guess at where the target ran. The
 * side sign and replan timer in machine.walk are shared with the sidestepping and circling moves.
 */
#include <algorithm>

#include "base/random.h"
#include "base/trig.h"
#include "enemies/brain.h"
#include "enemies/kinds.h"
#include "levels/world.h"

// How a machine that has nothing better to do comes closer, or keeps its distance.

namespace {

// At its plain speed, whatever its rank.
float base_step(const Machine& machine) {
    return stats_of(machine.kind).speed * TICK;
}

// Unarmed or desperate machines come close.
bool keeps_distance(const Machine& machine) {
    // Below half health counts as desperate: 49 of 100 does, 50 of 100 does not.
    const bool desperate = has_trait(machine.kind, Trait::closes_in_wounded) &&
                           2 * machine.health < machine.max_health;
    return stats_of(machine.kind).keeps_distance && !desperate && !machine_is_disarmed(machine);
}

// Slow bodies first turn to where they want to go.
bool turns_on_the_spot(const Machine& machine, const MachineSense& sense) {
    return has_trait(machine.kind, Trait::turns_first) && machine.turn.sign != 0 && sense.sees &&
           sense.ground_distance < 420;
}

// From which its first blow that it can still deal hits.
float blow_range(const Machine& machine) {
    const auto attacks = machine_attack_list(machine.kind, machine.form);
    // The first usable melee attack in list order decides, not the longest. Without one the range
    // is 0, so machine_approach keeps walking instead of stopping to strike.
    for (size_t i = 0; i < attacks.size(); ++i)
        if (attacks[i].kind == AttackKind::melee && attack_usable(machine, uint8_t(i)))
            return attacks[i].max_range * machine_scale(machine);
    return 0;
}

void strafe(Game& game, Machine& machine, const MachineSense& sense) {
    MachineWalk& walk = machine.walk;
    if (walk.replan_time <= 0) {
        walk.replan_time = 1.2f + 0.8f * random_unit(game.rng);
        walk.side_sign = random_unit(game.rng) > 0.5f ? 1 : -1;
    }
    const Vec2 aside = Vec2{-sense.offset.z, sense.offset.x} * (1 / sense.ground_distance);
    const float step = base_step(machine) * stats_of(machine.kind).strafe_factor;
    // A blocked step flips the side, so the next call tries the other way instead of pushing on
    // against the wall.
    if (!machine_move_scaled(game, machine, walk.crowd_push + aside * walk.side_sign, step))
        walk.side_sign = -walk.side_sign;
}

void hold_distance(Game& game, Machine& machine, const MachineSense& sense) {
    // A rushing target widens the inner edge by 1.4: a scaled minimum of 200 becomes 280, so the
    // machine starts to back off earlier.
    const float nearest = machine_scale(machine) * stats_of(machine.kind).min_distance *
                          (machine.sight.target_rushing ? 1.4f : 1);
    machine_face_target(machine, sense, AT_ONCE);
    if (sense.ground_distance < nearest)
        machine_move_scaled(game, machine, sense.offset * (-1 / sense.ground_distance),
                            base_step(machine));
    else if (machine.kind != MachineKind::boss_broodmother)
        strafe(game, machine, sense);
}

// Where a target that ran on out of sight may be now.
Vec2 chase_point_guess(const Game& game, const Machine& machine, Vec2 last_seen) {
    const Vec2 velocity = machine.sight.target_velocity;
    const Vec2 way = velocity * (1 / length(velocity));
    // The farthest guess wins if its spot is dry and the body fits there; the way to it is not
    // tested. The division above needs a moving target, which approach_goal ensures by asking for
    // a speed of at least 60.
    for (const float distance : {300, 200, 110}) {
        const Vec2 spot = last_seen + way * distance;
        const float floor = level_floor_at(game.level, spot);
        if (!world_cell_is_wet(game.level, world_cell_at(spot)) &&
            world_circle_fits(game.level, spot, machine_radius(machine), floor, false))
            return spot;
    }
    return last_seen;
}

Vec2 approach_goal(const Game& game, Machine& machine, const MachineSense& sense, Vec2 last_seen) {
    if (sense.sees) return ground(sense.target);
    std::optional<Vec2>& chase = machine.walk.chase_point;
    const bool arrived = length(last_seen - ground(machine.pos)) < 48;
    // The guess is made once, within 48 units of the last seen place, and is then kept as the
    // goal, since a stored chase point bars another guess.
    if (!chase && arrived && length(machine.sight.target_velocity) >= 60) {
        chase = chase_point_guess(game, machine, last_seen);
        machine.walk.replan_time = 0;
    }
    return chase.value_or(last_seen);
}

// To the sides while it comes, each machine in its own rhythm.
float weave(const Machine& machine) {
    const float time = machine.walk.life_clock;
    // The two waves add up to at most 1.2 times the kind's weave. The id shifts the second wave,
    // so neighbours with equal clocks do not sway in step.
    return (0.5f * sine(2.3f * time) + 0.7f * sine(float(machine.id) + 5.1f * time)) *
           moves_of(machine.kind).weave;
}

void walk_closer(Game& game, Machine& machine, const MachineSense& sense, Vec2 last_seen) {
    const bool on_level = sense.sees && sense.same_level;
    const Vec2 goal = approach_goal(game, machine, sense, last_seen);
    const auto way = machine_path_dir(game, machine, goal, on_level);
    if (!way) return machine_face_target(machine, sense, AT_ONCE);

    const float sway = on_level && sense.ground_distance > 90 ? weave(machine) : 0;
    Vec2 course = machine.walk.crowd_push * 0.8f + *way + Vec2{-way->z, way->x} * sway;
    // The lower bound keeps the division finite when the crowd push cancels the way.
    course *= 1 / std::max(length(course), 0.01f);

    const bool gunner = stats_of(machine.kind).keeps_distance;
    // Gunners keep their front to a target they see while walking another way; others turn to
    // their course.
    if (sense.sees && gunner)
        machine_face_target(machine, sense, AT_ONCE);
    else
        machine_turn_to(machine, heading_of(course), AT_ONCE);
    const float hurry = gunner && machine_is_disarmed(machine) ? 1.7f : 1;
    machine_move_or_sidestep(game, machine, course, base_step(machine) * hurry);
}

}  // namespace

void machine_approach(Game& game, Machine& machine, const MachineSense& sense, Vec2 last_seen) {
    if (!has_legs(machine.kind)) {
        machine_face_target(machine, sense, AT_ONCE);
        return machine_pitch_toward(machine, sense, AT_ONCE);
    }
    if (turns_on_the_spot(machine, sense)) return machine_face_target(machine, sense, AT_ONCE);

    const bool on_level = sense.sees && sense.same_level;
    if (keeps_distance(machine)) {
        const float farthest = machine_scale(machine) * stats_of(machine.kind).max_distance;
        if (on_level && sense.ground_distance <= farthest)
            return hold_distance(game, machine, sense);
        // Having lost its target for 6 seconds, a machine that keeps its distance stays where it
        // is instead of searching on.
        if (!on_level && machine.sight.unseen_time >= 6) return;
    } else if (on_level && sense.ground_distance < blow_range(machine)) {
        return machine_face_target(machine, sense, AT_ONCE);
    }
    walk_closer(game, machine, sense, last_seen);
}
