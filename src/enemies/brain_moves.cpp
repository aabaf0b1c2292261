/*
 * Turns wishes to move into checked steps. machine_move_scaled applies the leg factor,
 * machine_step_move the game's pace and the look-out for water, and machine_slide alone writes the
 * position. machine_move_to and machine_circle_target choose a direction and go through these
 * layers. The path tests look ahead along a straight line without moving anything.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/brain.h"
#include "levels/world.h"

// How machines get about on the ground.

namespace {

// Sample i of n of a straight dash of that length; carries the floor height on.
bool dash_path_blocked(const Game& game, const Machine& machine, Vec2 direction, float length,
                       int samples, int sample, float& floor) {
    // A dash of 110 in 5 samples is tested at 22, 44, 66, 88 and 110 units.
    const Vec2 point = ground(machine.pos) + direction * (float(sample) * length / float(samples));
    const Cell cell = world_cell_at(point);
    const float before = floor;
    floor = world_floor_at(game.level, cell);
    if (world_cell_is_wet(game.level, cell)) return true;
    // Each floor is compared with the one before, so samples must be taken in order. A stair of
    // small steps passes, while a single ledge blocks, whether up or down.
    if (std::abs(floor - before) > STEP_HEIGHT) return true;
    // The fit is tested at the previous floor height, from which the body arrives.
    return !world_circle_fits(game.level, point, machine_radius(machine), before, false);
}

bool samples_are_free(const Game& game, const Machine& machine, Vec2 direction, float length,
                      int samples) {
    float floor = machine.pos.y;
    for (int i = 1; i <= samples; ++i)
        if (dash_path_blocked(game, machine, direction, length, samples, i, floor)) return false;
    return true;
}

}  // namespace

bool machine_slide(const Level& level, Machine& machine, Vec2 way) {
    const float radius = machine_radius(machine);
    const Vec2 before = ground(machine.pos);
    const Vec2 goal = before + way;
    // Only the end position of each axis is tested, so `way` has to be short. The z test below
    // starts from the x just reached, which keeps the two together from cutting into a corner.
    if (world_circle_fits(level, {goal.x, machine.pos.z}, radius, machine.pos.y, false))
        machine.pos.x = goal.x;
    if (world_circle_fits(level, {machine.pos.x, goal.z}, radius, machine.pos.y, false))
        machine.pos.z = goal.z;
    return ground(machine.pos) != before;
}

bool machine_step_move(Game& game, Machine& machine, Vec2 direction, float length) {
    const float step = length * game.pace;
    // Looks a body's radius beyond the step, so the machine halts before its edge is over water.
    const Vec2 ahead = ground(machine.pos) + direction * (step + machine_radius(machine));
    if (world_cell_is_wet(game.level, world_cell_at(ahead))) return false;
    const bool moved = machine_slide(game.level, machine, direction * step);
    // Or-ed in, so a blocked step does not erase an earlier successful one.
    machine.walk.moved |= moved;
    machine.walk.move_dir = direction;
    return moved;
}

bool machine_move_scaled(Game& game, Machine& machine, Vec2 direction, float length) {
    return machine_step_move(game, machine, direction,
                             length * machine_leg_factor(machine, direction));
}

bool machine_move_or_sidestep(Game& game, Machine& machine, Vec2 direction, float length) {
    if (machine_move_scaled(game, machine, direction, length)) return true;
    float& side = machine.walk.side_sign;
    const Vec2 aside = Vec2{-direction.z, direction.x} * side;
    if (machine_move_scaled(game, machine, aside, length)) return true;
    // The side flips only after both tries fail, so a side that works is kept and the next call
    // tries the other.
    side = -side;
    return false;
}

bool machine_move_to(Game& game, Machine& machine, Vec2 point, float speed_factor) {
    const Vec2 way = point - ground(machine.pos);
    const float distance = std::max(length(way), 0.01f);
    // Short clear stretches may go straight; longer or blocked ones are left to the path search.
    const bool straight =
        distance < 150 && walk_path_clear(game, machine, way * (1 / distance), distance);
    const auto direction = machine_path_dir(game, machine, point, straight);
    if (!direction) return false;
    // A turn already requested is respected.
    if (!machine.turn.request) machine_turn_to(machine, heading_of(*direction), 99);
    const float step = machine_speed(machine) * TICK * speed_factor;
    // The step is cut to the distance left, so it does not overshoot. The result still says that
    // there is a way, even if this step was blocked.
    machine_move_or_sidestep(game, machine, *direction, std::min(step, length(way)));
    return true;
}

void machine_circle_target(Game& game, Machine& machine, const MachineSense& sense, float distance,
                           float speed_factor) {
    const Vec2 ahead = sense.offset * (1 / sense.ground_distance);
    // How far round the target the machine still is from its assigned flank angle; within 0.2
    // radians it counts as there.
    const float to_go = angle_wrap(machine.tactic.flank_angle - heading_of(-ahead));
    float& side = machine.walk.side_sign;
    const float around = std::abs(to_go) < 0.2f ? 0 : to_go < 0 ? -side : side;
    // Pulls in or out in proportion within 60 units of the ring: for a ring at 300, standing at
    // 330 gives 0.5, at 270 gives -0.5.
    const float nearer = clamp((sense.ground_distance - distance) / 60, -1, 1);
    const Vec2 way = ahead * nearer + Vec2{ahead.z, -ahead.x} * around + machine.walk.crowd_push;
    const float urge = length(way);
    machine_face_target(machine, sense, 99);
    // Ignores small corrections: on the right flank and without crowd push, being less than 15
    // units off the ring moves nothing.
    if (urge < 0.25f) return;
    const float step = std::min(urge, 1.0f) * machine_speed(machine) * TICK * speed_factor;
    if (!machine_move_scaled(game, machine, way * (1 / urge), step)) {
        side = -side;
        // A blocked machine goes round the other way until this timer runs out; then the side
        // returns to 1.
        machine.walk.replan_time = 1.5f;
    } else if (machine.walk.replan_time <= 0) {
        side = 1;
    }
}

std::optional<Vec2> find_free_spot_around(const Level& level, Vec2 point, float radius, float y,
                                          bool through_doors) {
    const auto fits = [&](Vec2 spot) {
        return world_circle_fits(level, spot, radius, y, through_doors);
    };
    if (fits(point)) return {};
    // Rings grow outward, so the first hit is on the nearest ring. For a radius of 20 they are 2.4
    // apart and end at 28.8. If none fits the result is empty, just as for a body that stands
    // free.
    for (int ring = 1; ring <= 12; ++ring) {
        const float distance = float(ring) * 0.12f * radius;
        for (int i = 0; i < 16; ++i) {
            const Vec2 direction = heading_direction(float(i) * TAU / 16);
            if (fits(point + direction * distance))
                return point + direction * std::min(distance, 5.0f);
        }
    }
    return {};
}

bool roll_path_clear(const Game& game, const Machine& machine, Vec2 direction) {
    return samples_are_free(game, machine, direction, 110, 5);
}

bool walk_path_clear(const Game& game, const Machine& machine, Vec2 direction, float length) {
    // Rounding up keeps the gaps at 26 or less: 100 units give 4 samples, 25 apart.
    return samples_are_free(game, machine, direction, length, ceil_to<int>(length / 26));
}
