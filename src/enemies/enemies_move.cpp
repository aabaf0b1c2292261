/*
 * Moves a walking machine where it does not choose its own way: pushes, charges and leaps.
 * machine_drift_step settles the position against walls, neighbours and floor; charge_step and
 * leap_step carry a rush or a flight on by a tick, and walk_phase_step turns the ground covered
 * into leg motion. They share machine.walk, where rush_dir is the heading of a rush and leap the
 * flight under way. A charge that ends goes straight into the land state, and a blocked leap
 * restarts as a plain fall.
 */
#include "enemies/enemies_move.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/brain.h"
#include "enemies/enemies_states.h"
#include "levels/world.h"

namespace {

// A buried driller is not: it can lie at the foot of a ledge, or on another one.
bool is_rooted(const Machine& machine) {
    if (machine.kind == MachineKind::driller && machine.closed) return false;
    return is_stationary_kind(machine.kind) || machine.closed || machine.deployed;
}

// Speed falls by an eighth each tick, so a blow of speed v carries the machine less than 8 ticks'
// worth of v in all. At a speed of 2 or less (4 when squared) it is cut to zero, or the tail would
// drag on.
void knock_back_step(const Level& level, Machine& machine) {
    Vec2& speed = machine.walk.knockback;
    if (dot(speed, speed) <= 4) {
        speed = {};
        return;
    }
    machine_slide(level, machine, speed * TICK);
    speed *= 0.875f;
}

// Pushes up to 0.45 are ignored, which also keeps a zero push out of the division below. Stronger
// ones are split into direction and rate, the rate held to 1.
void crowd_step(Game& game, Machine& machine) {
    const Vec2 push = machine.walk.crowd_push;
    const float strength = length(push);
    if (strength <= 0.45f || is_rooted(machine)) return;
    machine_step_move(game, machine, push * (1 / strength), std::min(strength, 1.0f));
}

void free_spot_step(const Level& level, Machine& machine) {
    if (is_rooted(machine)) return;
    const auto spot = find_free_spot_around(level, ground(machine.pos), machine_radius(machine),
                                            machine.pos.y, false);
    if (!spot) return;
    machine.pos = at_height(*spot, machine.pos.y);
}

void charge_end(Machine& machine, float length, const MachineStepEvent& event) {
    machine_enter_state(machine, MachineState::land, length);
    machine.step_event = event;
}

// The first prop that the machine has run into.
std::optional<size_t> rammed_prop(const Level& level, const Machine& machine, Vec2 direction) {
    // The search point lies 20 units ahead of the centre. With a prop of radius 10 and a machine
    // of 20, a prop centre less than 36 from that point counts. The lowest index wins, not the
    // nearest prop.
    const Vec2 ahead = ground(machine.pos) + direction * 20;
    for (size_t i = 0; i < level.props.size(); ++i) {
        const Prop& prop = level.props[i];
        if (!prop.standing || prop.radius <= 0) continue;
        const float reach = prop.radius + machine_radius(machine) + 6;
        if (length(prop.pos - ahead) < reach) return i;
    }
    return {};
}

void charge_crash(const Level& level, Machine& machine) {
    const Vec2 direction = machine.walk.rush_dir;
    // land_step slides along rush_dir, so clearing it keeps the machine from pushing on into the
    // obstacle. rammed_prop still needs the direction, hence the copy.
    machine.walk.rush_dir = {};
    machine_flinch(machine);
    if (const auto prop = rammed_prop(level, machine, direction))
        return charge_end(machine, 0.7f,
                          {.kind = StepEventKind::rammed_prop, .value = uint16_t(*prop)});
    charge_end(machine, 1.8f, {.kind = StepEventKind::impact});
}

// Out of the air at once: something was in the way.
void leap_drop(const Level& level, Machine& machine) {
    Leap& leap = machine.walk.leap;
    const float height = machine.pos.y - level_floor_at(level, ground(machine.pos));
    leap.start = machine.pos;
    leap.velocity = {};
    leap.landing = ground(machine.pos);
    // A fall of height h from rest takes sqrt(2h / g). The minimum of 1 unit keeps the time above
    // zero even on the ground.
    leap.time = std::sqrt(std::max(height, 1.0f) * 2 / LEAP_GRAVITY);
    leap.chained = false;
    leap.falling = true;
    machine_enter_state(machine, MachineState::leap, leap.time);
}

bool stands_dry_at(const Level& level, const Machine& machine, Vec2 point) {
    const Cell cell = world_cell_at(point);
    return !world_cell_is_wet(level, cell) &&
           world_circle_fits(level, point, machine_radius(machine), world_floor_at(level, cell),
                             false);
}

void leap_fly(const Game& game, Machine& machine, Vec3 point) {
    // The new point is tested before it is taken, so a blocked leap falls from the last clear
    // position.
    if (!leap_point_clear(game, machine.giant, machine.kind, point, machine.walk.rush_dir))
        return leap_drop(game.level, machine);
    machine.pos = point;
    if (stands_dry_at(game.level, machine, ground(point)))
        machine.walk.leap.last_free = ground(point);
}

// Off the wall, if the second half of the leap is still free.
bool leap_again(const Game& game, Machine& machine, float height) {
    Leap& leap = machine.walk.leap;
    if (!leap.chained) return false;
    // Cleared before the attempt, so the second half is tried once at most.
    leap.chained = false;
    machine.pos.y = height;
    if (!leap_aim(game, machine, leap.landing2, 0, 0.5f)) return false;
    machine_enter_state(machine, MachineState::leap, leap.time);
    return true;
}

}  // namespace

void machine_drift_step(Game& game, Machine& machine) {
    if (machine.state == MachineState::leap) {
        machine.walk.knockback = {};
        return;
    }
    // Pushes come first: the floor height must be read under the place they lead to, and the
    // search for a free spot uses that height.
    knock_back_step(game.level, machine);
    crowd_step(game, machine);
    machine.pos.y = level_floor_at(game.level, ground(machine.pos));
    free_spot_step(game.level, machine);
}

void charge_step(Game& game, Machine& machine, const MachineSense& sense) {
    constexpr float TURN = 0.0125f;  // radians a tick
    const Level& level = game.level;
    MachineWalk& walk = machine.walk;
    const float radius = machine_radius(machine);
    const bool hunts = !machine.attack.charge_hit;
    if (sense.sees && hunts) {
        const float to_go = angle_wrap(heading_of(sense.offset) - machine.yaw);
        machine.yaw = angle_wrap(machine.yaw + clamp(to_go, -TURN, TURN));
    }
    walk.rush_dir = heading_direction(machine.yaw);
    // The blow reaches 12 units further than the distance that triggers it. rush_dir stays set, so
    // the landing still slides forward, unlike after a crash.
    if (hunts && sense.same_level && sense.ground_distance < radius + 34) {
        machine.attack.charge_hit = true;
        return charge_end(machine, 0.6f,
                          {.kind = StepEventKind::impact, .a = 24, .b = radius + 46});
    }
    const Vec2 before = ground(machine.pos);
    const Vec2 ahead = before + walk.rush_dir * 8;
    if (world_cell_is_wet(level, world_cell_at(ahead))) {
        machine.step_event = {.kind = StepEventKind::in_liquid};
        return;
    }
    const float step = 320 * TICK * game.pace;
    if (machine_slide(level, machine, walk.rush_dir * step)) {
        walk.moved = true;
        walk.move_dir = walk.rush_dir;
    }
    // Progress is measured along the heading, so sliding sideways along a wall does not count: of
    // a 5 unit step, 4 forward goes on and 3 is a crash.
    if (dot(ground(machine.pos) - before, walk.rush_dir) < 0.7f * step)
        return charge_crash(level, machine);
    if (machine.state_time >= machine.state_length) charge_end(machine, 0.4f, {});
}

bool leap_step(Game& game, Machine& machine) {
    const Level& level = game.level;
    const Leap& leap = machine.walk.leap;
    const Vec3 point = leap_arc(leap.start, leap.velocity, std::min(machine.state_time, leap.time));
    if (machine.state_time < machine.state_length) {
        if (leap.falling)
            machine.pos.y = std::max(level_floor_at(level, ground(machine.pos)), point.y);
        else
            leap_fly(game, machine, point);
        return false;
    }
    // A tick seldom ends just as the arc does, so the landing is set outright. One that is wet or
    // too narrow gives way to last_free, the latest dry spot passed in flight.
    machine.pos = at_height(leap.landing, machine.pos.y);
    if (leap_again(game, machine, point.y)) return false;
    if (!stands_dry_at(level, machine, leap.landing)) {
        machine.pos = at_height(leap.last_free, machine.pos.y);
    }
    machine.pos.y = level_floor_at(level, ground(machine.pos));
    return true;
}

void walk_phase_step(Machine& machine, Vec2 before) {
    if (!machine.walk.moved) return;
    const MachineStats& stats = stats_of(machine.kind);
    const bool striding = machine.awake && stats.awake_walk_stride > 0;
    const float stride =
        (striding ? stats.awake_walk_stride : stats.walk_stride) * machine_scale(machine);
    // A whole stride is one turn of TAU: with a stride of 40, 10 units add a quarter turn, or take
    // one off when backing.
    const float turns = length(ground(machine.pos) - before) / stride;
    machine.walk.phase += TAU * (machine.walk.backing ? -turns : turns);
}
