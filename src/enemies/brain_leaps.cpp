/*
 * Plans a leap and stores it in the machine, without flying it. leap_plan measures the target,
 * then hands over to the plan for the style, which offers landing points to leap_aim. That asks
 * leap_solve for a launch velocity whose whole arc is clear, and writes walk.leap, rush_dir and
 * state_length on success alone. So plans can try one point after another, and the accepted one is
 * what stays stored.
 */
#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/brain.h"
#include "levels/world.h"

// Leaps are thrown like a ball: from where the machine stands to a landing point, in a time that
// the leap's style sets.

namespace {

// leap_solve and leap_arc both build on this value; if they differed, the tested arc would miss
// the landing point.
constexpr float HALF_GRAVITY = LEAP_GRAVITY / 2;

Vec2 turned(Vec2 direction, float angle) {
    const float c = cosine(angle), s = sine(angle);
    return {c * direction.x - s * direction.z, s * direction.x + c * direction.z};
}

// Doors have to stand open.
bool lets_fly(const Level& level, Cell cell) {
    // A cell that is open but not of the plain open kind must hold a door, and that door must have
    // passed DOOR_OPEN.
    if (!world_cell_is_open(level, cell)) return false;
    if (level.kind[world_index(level, cell)] == CellKind::open) return true;
    const Door* door = world_door_at(level, cell);
    return door && door->openness > DOOR_OPEN;
}

bool shore_is_near(const Level& level, Vec2 point, float radius) {
    for (const Vec2 side : {
             Vec2{radius,  0      },
             Vec2{-radius, 0      },
             Vec2{0,       radius },
             Vec2{0,       -radius}
    }) {
        const Vec2 edge = point + side;
        if (world_cell_is_wet(level, world_cell_at(edge))) return true;
    }
    return false;
}

// Direction and distance are measured to where the target is now, while `target` may lie ahead of
// it.
struct LeapGoal {
    Vec2 direction{};  // to the target
    Vec2 target{};     // where it will be
    float distance = 0;
};

float leap_seconds(LeapStyle style, float distance) {
    switch (style) {
        case LeapStyle::pounce:
            // A pounce from 215 units takes 0.5 seconds; one from 100 is held at 0.38, and beyond
            // about 322 it stays at 0.75.
            return clamp(distance / 430, 0.38f, 0.75f);
        case LeapStyle::overlord:
            return clamp(distance / 480, 0.95f, 1.3f);
        case LeapStyle::warrior:
            return 0.9f;
        case LeapStyle::siege:
            return 0.8f;
        case LeapStyle::none:
            break;
    }
    return 0;
}

LeapGoal leap_goal(const Machine& machine, LeapStyle style, const MachineSense& sense) {
    const MachineSight& sight = machine.sight;
    const float ahead = style == LeapStyle::pounce ? 1 : style == LeapStyle::overlord ? 0.5f : 0;
    // The lead is a time, multiplied by the target's velocity below. A pounce from 215 units with
    // skill 0.8 and factor 1 leads by 0.4 seconds, so a target running at 100 is met 40 units on.
    // Warrior and siege leaps, and leaps at an unseen target, do not lead.
    const float lead = sense.sees ? ahead * leap_seconds(style, sense.ground_distance) *
                                        sight.aim_skill * sight.lead_factor
                                  : 0;
    return {.direction = sense.offset * (1 / sense.ground_distance),
            .target = ground(sense.target) + sight.target_velocity * lead,
            .distance = sense.ground_distance};
}

// Off a wall beside the way, and from there at the target.
bool plan_wall_jump(Game& game, Machine& machine, Vec2 landing) {
    // The way to the wall is 0.9 radians, about 52 degrees, off the way to the landing point, on a
    // random side.
    const float side = random_unit(game.rng) < 0.5f ? 0.9f : -0.9f;
    const Vec2 way = heading_direction(heading_of(landing - ground(machine.pos)) + side);
    const float wall =
        world_ray_march(game.level, raised(machine.pos, 40), at_height(way, 0), 190).distance;
    // The wall must be far enough for a real hop and near enough to reach; a march that runs its
    // full 190 does not count as a wall.
    if (wall <= 70 || wall >= 185) return false;
    // The body stops 6 units short of touching: with the wall at 120 and a radius of 20, the hold
    // is 94 units away.
    const Vec2 hold = ground(machine.pos) + way * (wall - machine_radius(machine) - 6);
    if (!leap_aim(game, machine, hold, 42, 0.34f)) return false;

    const Vec3 start = machine.pos;
    // leap_solve starts from machine.pos, so the machine is put at the hold for the second test.
    // The true position must be restored before returning.
    machine.pos = at_height(hold, machine.pos.y);
    machine.pos.y = level_floor_at(game.level, hold) + 42;
    machine.walk.leap.chained = leap_solve(game, machine, landing, 0, 0.5f).has_value();
    // Just the second landing point is kept here; the velocity found for that hop is dropped.
    machine.walk.leap.landing2 = landing;
    machine.pos = start;
    return machine.walk.leap.chained;
}

bool plan_pounce(Game& game, Machine& machine, const LeapGoal& goal) {
    const float reach = machine_radius(machine) + 14;
    // With a radius of 16 the near point lies 30 short of the target and the far one 60 beyond it.
    // One of them is tried first by chance, the other if that fails.
    const Vec2 near = goal.target - goal.direction * reach;
    const Vec2 far = goal.target + goal.direction * (reach + 30);
    const float seconds = leap_seconds(LeapStyle::pounce, goal.distance);
    if (machine.kind == MachineKind::stalker && random_unit(game.rng) < 0.4f &&
        plan_wall_jump(game, machine, near))
        return true;
    machine.walk.leap.chained = false;
    const bool over = random_unit(game.rng) < 0.4f;
    return leap_aim(game, machine, over ? far : near, 0, seconds) ||
           leap_aim(game, machine, over ? near : far, 0, seconds);
}

// To another place around the target, from which to shoot; best to a high one.
bool plan_reposition(Game& game, Machine& machine, const LeapGoal& goal) {
    // Angles are counted from the line machine to target and set off from the target: 0 lies
    // behind it, 3.14 on the machine's own side.
    struct Spot {
        float angle;
        float distance;
        float score;
    };
    constexpr auto SPOTS = std::to_array<Spot>({
        {0,     250, 2   },
        {0.9f,  280, 1.4f},
        {-0.9f, 280, 1.4f},
        {1.8f,  300, 1   },
        {-1.8f, 300, 1   },
        {3.14f, 340, 0.4f},
    });
    const float seconds = leap_seconds(LeapStyle::warrior, goal.distance);
    // One random turn of up to 0.4 radians either way shifts the whole pattern, so the spots keep
    // their spacing.
    const float off = random_unit(game.rng) * 0.8f - 0.4f;
    std::optional<Vec2> best;
    float best_score = 0;
    for (const auto& [angle, distance, base_score] : SPOTS) {
        const Vec2 spot = goal.target + turned(goal.direction, angle + off) * distance;
        // Spots behind the target drop out when it is far: at 300 units the first one would need a
        // leap of about 550.
        if (length(spot - ground(machine.pos)) > 440) continue;
        const bool high = level_floor_at(game.level, spot) > machine.pos.y + STEP_HEIGHT;
        // The bonus puts every high spot above every flat one: the poorest high spot scores 2.4,
        // the best flat one 2.
        const float score = base_score + (high ? 2.0f : 0.0f);
        // The score is compared before the arc is solved, which spares the costly test for spots
        // that could not win. On a tie the earlier spot stays.
        if (best && score <= best_score) continue;
        if (!leap_solve(game, machine, spot, 0, seconds)) continue;
        best = spot;
        best_score = score;
    }
    return best && leap_aim(game, machine, *best, 0, seconds);
}

bool plan_warrior(Game& game, Machine& machine, const LeapGoal& goal) {
    // With its guns intact a warrior leaps to a new firing place; once the gun zones are broken it
    // leaps at the target, if that is over 100 away.
    if (!gun_zones_broken(machine.kind, machine.parts.broken_zones))
        return plan_reposition(game, machine, goal);
    const float seconds = clamp(goal.distance / 420, 0.4f, 0.8f);
    return goal.distance > 100 &&
           leap_aim(game, machine, goal.target - goal.direction * 44, 0, seconds);
}

bool plan_retreat(Game& game, Machine& machine, const LeapGoal& goal) {
    const float off = (random_unit(game.rng) - 0.5f) * 1.2f;
    // Straight back is tried first, then back to either side, all shifted by the same random angle
    // of up to 0.6. The search ends at the first leap that leap_aim stores.
    return std::ranges::any_of(std::array{3.14f, 2.4f, -2.4f}, [&](float angle) {
        const Vec2 spot = ground(machine.pos) + turned(goal.direction, angle + off) * 230;
        return leap_aim(game, machine, spot, 0, leap_seconds(LeapStyle::siege, goal.distance));
    });
}

bool plan_crash(const Game& game, Machine& machine, const LeapGoal& goal) {
    // In order of preference: just short of the target, farther short, then past it on either
    // side.
    const Vec2 spots[] = {
        goal.target - goal.direction * 30,
        goal.target - goal.direction * 90,
        goal.target + turned(goal.direction, 1) * 80,
        goal.target + turned(goal.direction, -1) * 80,
    };
    return std::ranges::any_of(spots, [&](Vec2 spot) {
        return leap_aim(game, machine, spot, 0, leap_seconds(LeapStyle::overlord, goal.distance));
    });
}

}  // namespace

bool leap_point_clear(const Game& game, bool giant, MachineKind kind, Vec3 point, Vec2 facing) {
    const Level& level = game.level;
    const float scale = giant ? GIANT_SCALE : 1;
    const float radius = stats_of(kind).radius * scale;
    const float height = stats_of(kind).height * scale;
    const Vec2 aside{-facing.z, facing.x};
    // Samples the middle, the front edge and both flanks, but not the back, which follows where
    // the front has been.
    for (const Vec2 offset :
         {Vec2{}, facing * radius, aside * (0.8f * radius), aside * (-0.8f * radius)}) {
        const Vec2 sample = ground(point) + offset;
        const Cell cell = world_cell_at(sample);
        if (!lets_fly(level, cell)) return false;
        // The point is at the feet. A body 60 high under a ceiling at 128 may have its feet up to
        // 80, so a fifth of its height may overlap.
        if (point.y > world_ceiling_at(level, cell) - 0.8f * height) return false;
        if (point.y < world_floor_at(level, cell) - 0.5f) return false;
    }
    return std::ranges::none_of(level.props, [&](const Prop& prop) {
        return prop.standing && prop.radius > 0 &&
               length(prop.pos - ground(point)) <= prop.radius + radius &&
               point.y < level_floor_at(level, prop.pos) + prop.height;
    });
}

std::optional<Vec3> leap_solve(const Game& game, const Machine& machine, Vec2 landing, float rise,
                               float seconds) {
    const Level& level = game.level;
    const float radius = machine_radius(machine);
    const Cell cell = world_cell_at(landing);
    const float floor = world_floor_at(level, cell);
    if (!lets_fly(level, cell) || world_cell_is_wet(level, cell)) return {};
    // Only the climb is limited, to 84 above the present feet; a drop of any depth passes this
    // test.
    if (floor > machine.pos.y + 84) return {};
    if (!world_circle_fits(level, landing, radius + 2, floor, false)) return {};
    if (shore_is_near(level, landing, radius)) return {};

    const Vec2 speed = (landing - ground(machine.pos)) * (1 / seconds);
    // Solves height = v * t - 410 * t * t for v. To end 20 higher after 0.5 seconds: 205 + 40 =
    // 245, and 245 * 0.5 - 102.5 gives 20 again.
    const Vec3 velocity =
        at_height(speed, HALF_GRAVITY * seconds + (floor + rise - machine.pos.y) / seconds);
    // The bound avoids dividing by zero when the leap goes nearly straight up.
    const Vec2 facing = speed * (1 / std::max(length(speed), 1.0f));
    // Half a second gives samples 1 to 29. Start and end are left out, the landing having been
    // tested above. The 60 has to agree with TICK, or the samples would not span the flight.
    for (int i = 1; i < truncate_to<int>(seconds * 60); ++i) {
        const Vec3 point = leap_arc(machine.pos, velocity, float(i) * TICK);
        if (!leap_point_clear(game, machine.giant, machine.kind, point, facing)) return {};
    }
    return velocity;
}

Vec3 leap_arc(Vec3 start, Vec3 velocity, float seconds) {
    return start + velocity * seconds - Vec3{0, HALF_GRAVITY * seconds * seconds, 0};
}

bool leap_aim(const Game& game, Machine& machine, Vec2 landing, float rise, float seconds) {
    // On failure the machine is left as it was, which lets the plans call this repeatedly.
    const auto velocity = leap_solve(game, machine, landing, rise, seconds);
    if (!velocity) return false;
    Leap& leap = machine.walk.leap;
    leap.start = machine.pos;
    leap.velocity = *velocity;
    leap.landing = landing;
    leap.time = seconds;
    leap.falling = false;
    leap.last_free = ground(machine.pos);
    machine.walk.rush_dir = ground(*velocity) * (1 / std::max(length(ground(*velocity)), 1.0f));
    // The state lasts exactly as long as the planned flight.
    machine.state_length = seconds;
    return true;
}

bool leap_plan(Game& game, Machine& machine, LeapStyle style, const MachineSense& sense) {
    const LeapGoal goal = leap_goal(machine, style, sense);
    // leap_aim leaves this flag alone, so a second hop from an earlier plan has to be cleared
    // here.
    machine.walk.leap.chained = false;
    switch (style) {
        case LeapStyle::pounce:
            return plan_pounce(game, machine, goal);
        case LeapStyle::warrior:
            return plan_warrior(game, machine, goal);
        case LeapStyle::siege:
            return plan_retreat(game, machine, goal);
        case LeapStyle::overlord:
            return plan_crash(game, machine, goal);
        case LeapStyle::none:
            break;
    }
    return false;
}
