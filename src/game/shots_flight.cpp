/*
 * Steers and moves a single projectile and finds what it touches, but deals no damage. In each
 * tick projectile_home comes first, then projectile_move, then projectile_collide. The move
 * advances life, age and place and tests the level; its result goes on to projectile_collide,
 * which tests only a flight still unfinished and completes the result when something is touched.
 * Most touches come back as positions in the game's lists, which hold only while those lists stay
 * as they are.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "enemies/titan_fight.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "game/shots.h"
#include "levels/world.h"

// How projectiles fly and what they touch.

namespace {

using enum ProjectileType;

constexpr float HOMING_DELAY = 0.22f;
constexpr float MINE_DELAY = 0.8f;
constexpr float MINE_REACH = 54;
constexpr float MINE_HEIGHT = 50;
constexpr float SAMPLE_STEP = 8;
constexpr float LOWEST_AIM = 10;  // below the eyes of a marine

struct HomingTarget {
    Vec3 point{};
    float turn = 0;  // radians a tick at most
};
// Found anew by id at each call. A target that is gone, dead or cannot be hit gives nothing, and
// the seeker flies straight on. A marine's seeker turns about 4.8 degrees a tick at most, a
// machine's about 1.8.
std::optional<HomingTarget> homing_target(const Game& game, const Projectile& shot) {
    if (shot.from_marine) {
        const auto machine = std::ranges::find(game.machines, shot.target_id, &Machine::id);
        if (machine == game.machines.end() || !machine_can_be_hit(*machine)) return {};
        return HomingTarget{machine_aim_point(*machine), 5.0f / 60};
    }
    const auto marine = std::ranges::find(game.players, shot.target_id, &Player::id);
    if (marine == game.players.end() || !marine->alive) return {};
    return HomingTarget{raised(marine->pos, -LOWEST_AIM), 1.9f / 60};
}

// Turns a unit direction toward another by that angle.
Vec3 turned_toward(Vec3 direction, Vec3 wanted, float angle) {
    // Rounding can take the product of two unit vectors just past 1, where there is no arc cosine.
    const float along = clamp(dot(direction, wanted), -1, 1);
    if (arc_cosine(along) <= angle) return wanted;
    // The part of `wanted` that lies across the course; cosine and sine then turn the course in
    // the plane of both. If `wanted` points straight back nothing is left of it, and a level
    // vector at right angles takes its place.
    Vec3 side = wanted - direction * along;
    if (length(side) < 0.0001f) {
        side =
            Vec3{-direction.z, 0, direction.x} * (1 / std::max(length(ground(direction)), 0.0001f));
    } else {
        side *= 1 / length(side);
    }
    return direction * cosine(angle) + side * sine(angle);
}

// Shots that can be shot down end when nothing is left of them.
bool can_be_shot_down(ProjectileType type) {
    return type == seeker || type == mine || type == thrown_load || type == siege_shell ||
           type == splitter || type == machine_rocket || type == hook;
}

bool falls(const Projectile& shot) {
    return shot.type == thrown_load || shot.type == fragment || shot.gravity;
}

// The world where the shot flies, a little away from its surface.
std::optional<ImpactPoint> world_impact(const Level& level, Projectile& shot, float step) {
    const Vec3 course = shot.dir;
    const Vec3 place = shot.pos;
    // The shot has already moved, so its step is sampled backwards from where it is: a step of 12
    // gives 2 samples, one 6 back and one at the end. Testing the end alone would let a fast shot
    // pass a thin wall.
    const int samples = std::max(int(std::ceil(step / SAMPLE_STEP)), 1);
    for (int i = 1; i <= samples; ++i) {
        const Vec3 point = place - course * ((1 - float(i) / float(samples)) * step);
        if (!world_stops_shot(level, point)) continue;
        // The sample only tells that something is there. A ray from 6 before the step to 6 past
        // its end finds the surface, and the impact is set 1 off it.
        const Vec3 start = place - course * (6 + step);
        const RayHit wall = world_ray_march(level, start, course, step + 12);
        return ImpactPoint{start + course * wall.distance + wall.normal, wall.normal};
    }
    // Reached only when no sample was blocked. A shot at or under the floor is put back onto it,
    // which is why `shot` is not const.
    const float floor = level_floor_at(level, ground(shot.pos));
    if (shot.pos.y > floor) return {};
    shot.pos.y = floor;
    return ImpactPoint{
        at_height(shot.pos, floor + 1), {0, 1, 0}
    };
}

// Somebody near enough for the mine to burst.
bool mine_is_triggered(const Game& game, const Projectile& mine_shot) {
    const Vec2 place = ground(mine_shot.pos);
    const auto is_near = [&](float x, float z, float feet, float radius) {
        return length(Vec2{x, z} - place) < MINE_REACH + radius &&
               std::abs(feet - mine_shot.pos.y) < MINE_HEIGHT;
    };
    if (!mine_shot.from_marine)
        return std::ranges::any_of(game.players, [&](const Player& marine) {
            return marine.alive &&
                   is_near(marine.pos.x, marine.pos.z, marine.pos.y - EYE_HEIGHT, 0);
        });
    return std::ranges::any_of(game.machines, [&](const Machine& machine) {
        return machine_can_be_hit(machine) &&
               is_near(machine.pos.x, machine.pos.z, machine.pos.y,
                       stats_of(machine.kind).radius * machine_scale(machine));
    });
}

// The first of the list that is touched.
std::optional<size_t> first_touched(const auto& list, auto is_touched) {
    const auto found = std::ranges::find_if(list, is_touched);
    if (found == list.end()) return {};
    return size_t(found - list.begin());
}

// Shots of its own side, itself among them, do not count. A nail meets a siege shell when their
// centres are less than 8 + 16 = 24 apart.
std::optional<size_t> touched_projectile(const Game& game, const Projectile& shot, float radius) {
    return first_touched(game.projectiles, [&](const Projectile& other) {
        return other.from_marine != shot.from_marine && other.damage >= 1 &&
               length(other.pos - shot.pos) < radius + shot_row(other.type).radius;
    });
}

bool machine_is_touched(const Game& game, const Machine& machine, const Projectile& shot,
                        float radius) {
    if (!machine.alive || machine_is_buried(machine)) return false;
    // A chain body is measured from the nearest segment of its spine, with that segment's own
    // radius; the tests below are for other machines.
    if (machine.body) {
        const ChainBody& body = *machine.body;
        const auto [segment, distance] = spine_nearest_segment(body.spine, shot.pos);
        return distance < radius + segment_radius(body.kind, body.segment_kinds[segment]);
    }
    const float height = stats_of(machine.kind).height * machine_scale(machine);
    const bool in_body =
        length(ground(machine.pos - shot.pos)) < machine_radius(machine) + radius &&
        machine.pos.y - 8 <= shot.pos.y && shot.pos.y <= machine.pos.y + height + 8;
    // Repeats the step that projectile_move has just made. The outline is tested along all of it,
    // the upright body only at its end.
    const Vec3 step = shot.dir * (projectile_speed(shot) * TICK);
    return in_body || machine_outline_met(game, machine, shot.pos - step, shot.pos);
}

bool marine_is_touched(const Player& marine, const Projectile& shot, float radius) {
    // The height counts from 6 under the feet to 62 above them, without the shot's radius.
    const float feet = marine.pos.y - EYE_HEIGHT;
    return marine.alive && length(ground(marine.pos - shot.pos)) < radius + MARINE_RADIUS &&
           feet - 6 <= shot.pos.y && shot.pos.y <= feet + 62;
}

std::optional<size_t> touched_prop(const Level& level, const Projectile& shot, float radius) {
    return first_touched(level.props, [&](const Prop& prop) {
        if (!prop.standing || prop.radius <= 0) return false;
        if (length(prop.pos - ground(shot.pos)) >= prop.radius + radius) return false;
        const float floor = level_floor_at(level, prop.pos);
        return floor - 6 <= shot.pos.y && shot.pos.y <= floor + prop.height;
    });
}

// Struts come before loads, and the first within reach wins. The points of a load depend on the
// clock, so they are worked out at each call.
std::optional<uint64_t> touched_support(const Game& game, const Projectile& shot, float radius) {
    for (const HangingPoint& strut : hanging_points(game)) {
        if (length(strut.point - shot.pos) < radius + STRUT_RADIUS) return strut.support;
    }
    const std::vector<DropLoad>& loads = game.level.loads;
    for (size_t i = 0; i < loads.size(); ++i) {
        for (const auto& [support, point] : drop_load_support_points(loads[i], game.clock)) {
            if (length(point - shot.pos) < radius + support_radius(loads[i]))
                return support_id({.owner = i, .number = support});
        }
    }
    return {};
}

// The ray starts 30 behind the shot and ends its radius ahead, so it is 46 long for a rocket. The
// course is made a unit vector first, since gravity changes its length. A hit writes its exact
// point into `move`.
std::optional<TitanHit> touched_titan(const Game& game, const Projectile& shot, float radius,
                                      ProjectileMove& move) {
    constexpr float PROBE = 30;  // behind the shot
    const Vec3 course = shot.dir;
    const float speed = length(course);
    const Vec3 direction = speed > 0 ? course * (1 / speed) : Vec3{0, 1, 0};
    const Vec3 start = shot.pos - direction * PROBE;
    const auto [titan, hit] = titans_ray_hit(game, start, direction, radius + PROBE);
    if (hit.kind == TitanRayKind::nothing) return {};
    move = {
        true, ImpactPoint{start + direction * hit.distance, hit.normal}
    };
    return TitanHit{titan, hit};
}

// Whoever the shot may touch now; mines and falling shots wait first.
bool is_armed(const Projectile& shot) {
    return shot.type != implosion_field &&
           !(comes_from_sky(shot.type) && shot.age < shot.fall_delay);
}

}  // namespace

void projectile_home(Game& game, size_t index) {
    Projectile& shot = game.projectiles[index];
    if (shot.type != seeker || shot.age < HOMING_DELAY) return;
    const auto target = homing_target(game, shot);
    if (!target) return;
    const Vec3 way = target->point - shot.pos;
    // The 1 keeps a seeker that is right on its target from dividing by 0.
    const Vec3 course =
        turned_toward(shot.dir, way * (1 / std::max(length(way), 1.0f)), target->turn);
    shot.dir = course;
}

ProjectileMove projectile_move(Game& game, size_t index) {
    Projectile& shot = game.projectiles[index];
    shot.life -= TICK;
    // Comes before the speed is read, as a shot from the sky gets its speed in the tick in which
    // its age reaches `fall_delay`.
    shot.age += TICK;
    const float speed = projectile_speed(shot);
    const float step = speed * TICK;
    // Velocity is `dir` times speed, so the pull is divided by the speed and `dir` is no unit
    // vector afterwards.
    if (falls(shot) && speed > 0) shot.dir.y -= SHOT_GRAVITY * TICK / speed;
    shot.pos += shot.dir * step;

    // Run out or shot down: it ends without an impact, and the level is not tested.
    if (shot.life <= 0 || (can_be_shot_down(shot.type) && shot.damage <= 0))
        return {.finished = true};
    if (shot.type == implosion_field) return {};
    // Mines are tested too, though they stand still: one that is not above the floor ends at once.
    const auto impact = world_impact(game.level, shot, step);
    return {impact.has_value(), impact};
}

ProjectileHits projectile_collide(const Game& game, size_t index, ProjectileMove& move) {
    ProjectileHits hits;
    const Projectile& shot = game.projectiles[index];
    // A shot that the level has stopped touches nothing in this tick, not even a body it overlaps.
    if (move.finished || !is_armed(shot)) return hits;
    if (shot.type == mine) {
        // No hit and no impact is noted, so whoever set it off gets only the blast.
        move.finished = shot.age > MINE_DELAY && mine_is_triggered(game, shot);
        return hits;
    }

    const float radius = shot_row(shot.type).radius;
    // Leaves out the support, so a shot that touches one is still tested against titans and may
    // report both.
    const auto nothing_yet = [&] {
        return !hits.projectile && !hits.machine && !hits.marine && !hits.prop && !hits.eye;
    };
    hits.projectile = touched_projectile(game, shot, radius);
    if (nothing_yet() && shot.from_marine)
        hits.machine = first_touched(game.machines, [&](const Machine& machine) {
            return machine_is_touched(game, machine, shot, radius);
        });
    if (nothing_yet() && !shot.from_marine)
        hits.marine = first_touched(game.players, [&](const Player& marine) {
            return marine_is_touched(marine, shot, radius);
        });
    const bool passes_props =
        !shot.from_marine && (shot.type == seeker || shot.type == thrown_load || shot.type == hook);
    if (nothing_yet() && !passes_props) hits.prop = touched_prop(game.level, shot, radius);
    if (nothing_yet() && shot.from_marine) {
        hits.eye = first_touched(game.level.eyes, [&](const Eye& eye) {
            return length(eye.pos - shot.pos) < radius + EYE_RADIUS;
        });
        hits.support = touched_support(game, shot, radius);
    }
    // Titans fire from within their own hull.
    if (nothing_yet() && shot.from_marine) hits.titan = touched_titan(game, shot, radius, move);
    // For a titan `move` already holds the exact point. Other touches end the shot where it is,
    // facing back along its course.
    if (!hits.titan && (!nothing_yet() || hits.support))
        move = {
            true, ImpactPoint{shot.pos, -shot.dir}
        };
    return hits;
}
