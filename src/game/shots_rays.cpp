/*
 * Resolves shots that land in the tick they are fired, by casting a ray from the eye. A hitscan
 * shot first finds the nearest solid obstacle, shortens that to the nearest machine, then offers
 * the shot to projectiles, eyes and hanging supports before the machine or the obstacle takes it.
 * The railgun slug instead settles how far it flies and then strikes what lies along that path.
 * Both pass their hits on to the same helpers, and the distance found in one step is the limit of
 * the next.
 */
#include <algorithm>
#include <cmath>

#include "base/trig.h"
#include "enemies/dying.h"
#include "enemies/parts.h"
#include "enemies/titan_fight.h"
#include "game/combat.h"
#include "game/event_kinds.h"
#include "game/game_events.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "game/scores.h"
#include "game/shots.h"
#include "game/weapons.h"

// Shots that strike at once.

namespace {

constexpr float AIM_HELP = 4;  // shots are a little larger to whom shoots at them

// The direction must have length 1, or the distances worked out from it, and `at`, would be off by
// its length.
struct Ray {
    Vec3 origin{};
    Vec3 direction{};
    Vec3 at(float distance) const { return origin + direction * distance; }
};

struct BallHit {
    float nearest = 0;  // where the ray comes closest to the centre
    float entry = 0;
};

// Only what lies before the ray.
std::optional<BallHit> ray_hit_ball(const Ray& ray, Vec3 centre, float radius) {
    // `along` is the way to the point nearest the centre, `off` the squared distance left there. A
    // centre 10 ahead and 3 aside with radius 5 gives along 10 and off 109 - 100 = 9, so the ray
    // enters at 10 - sqrt(25 - 9) = 6.
    const Vec3 offset = centre - ray.origin;
    const float along = dot(offset, ray.direction);
    const float off = dot(offset, offset) - along * along;
    if (along <= 0 || off > radius * radius) return {};
    // A ray that starts inside the ball would get a negative entry, so it counts as entering at 0.
    return BallHit{along, std::max(along - std::sqrt(radius * radius - off), 0.0f)};
}

struct EyeHit {
    size_t eye = 0;
    float distance = 0;
};
std::optional<EyeHit> ray_hit_eyes(const Level& level, const Ray& ray, float limit) {
    std::optional<EyeHit> best;
    for (size_t i = 0; i < level.eyes.size(); ++i) {
        const Eye& eye = level.eyes[i];
        const auto hit = ray_hit_ball(ray, eye.pos, EYE_RADIUS);
        // The assignment inside the braces also lowers the limit, so a later eye wins only if it
        // is strictly nearer.
        if (hit && hit->entry < limit) best = {i, limit = hit->entry};
    }
    return best;
}

void weapon_impact(Game& game, size_t index, Vec3 point, Vec3 direction) {
    const size_t weapon = game.players[index].gear.weapon;
    game_push_sound_event(game, point, direction, WEAPON_AMMO_TABLE[weapon].impact);
}

// What the shot struck of a machine, with the sparks of its metal.
struct Blow {
    int damage = 0;
    float push = 0;
    size_t sparks = 0;
    float spark_speed = 0;
    float spark_size = 0;
};
void machine_take_shot(Game& game, const Player& marine, const Ray& ray, const MachineRayHit& hit,
                       const Blow& blow) {
    const Vec3 point = ray.at(hit.distance);
    particles_burst(game, point, blow.sparks, remains_of(game.machines[hit.machine].kind).colour,
                    blow.spark_speed, blow.spark_size);
    // Only the ground part of the direction pushes, so steep shots shove less: at 60 degrees
    // downwards, a push of 85 becomes 42.5.
    machine_break_part(game, hit.machine, hit.zone,
                       {blow.damage, point, ground(marine.pos), ground(ray.direction) * blow.push});
}

// Wears the projectile down without erasing it, so indices from ray_hit_projectiles stay valid
// while a slug works through several. At 0 or less it is no longer found there. A predicted game
// leaves the damage alone.
void projectile_take_shot(Game& game, size_t projectile, int damage) {
    if (game.is_predicted) return;
    game.projectiles[projectile].damage -= damage;
}

// The walls, titans and props that a shot meets; at most one of them takes it.
struct Obstacle {
    float distance = 0;
    Vec3 normal{};
    std::optional<TitansRayHit> titan{};
    std::optional<size_t> prop{};
    bool is_wall = false;
};

bool titan_is_hit(const TitansRayHit& titan) {
    return titan.hit.kind != TitanRayKind::nothing;
}

// Looks for wall, titan and prop in turn, each within the distance left by the one before. With
// nothing in the way, the distance stays what the march gave and is_wall is false.
Obstacle obstacle_find(const Game& game, const Ray& ray, float reach) {
    constexpr float LEANING = 1;
    const RayHit wall = world_ray_march(game.level, ray.origin, ray.direction, reach);
    Obstacle found{
        .distance = wall.distance, .normal = wall.normal, .is_wall = wall.distance < reach};
    // What a titan leans on does not save it: it is struck even a little behind a wall or prop.
    const TitansRayHit titan =
        titans_ray_hit(game, ray.origin, ray.direction, found.distance + LEANING);
    // Shortens the way only for a titan in front of the wall, so that props behind the titan are
    // not found.
    if (titan_is_hit(titan)) found.distance = std::min(found.distance, titan.hit.distance);
    if (const auto prop = ray_hit_props(game, ray.origin, ray.direction, found.distance)) {
        found.distance = prop->distance;
        found.normal = -ray.direction;
        found.prop = prop->prop;
    }
    // A prop at 50 does not cover a titan at 50.6, since 50.6 is less than 51. The prop and
    // is_wall stay set in that case, so whoever reads the result has to ask for the titan first.
    if (titan_is_hit(titan) && titan.hit.distance < found.distance + LEANING) {
        found.distance = titan.hit.distance;
        found.normal = titan.hit.normal;
        found.titan = titan;
    }
    return found;
}

void obstacle_take_shot(Game& game, size_t index, const Ray& ray, const Obstacle& obstacle,
                        int damage) {
    const Vec3 point = ray.at(obstacle.distance);
    // Stands 1.5 off the surface, so that effects appear in front of it and not inside.
    const Vec3 before = point + obstacle.normal * 1.5f;
    if (obstacle.titan) {
        const bool core = obstacle.titan->hit.kind == TitanRayKind::core;
        titan_take_damage(game, obstacle.titan->titan, core, before, obstacle.normal, damage);
    } else if (obstacle.prop) {
        weapon_impact(game, index, point, -ray.direction);
        prop_take_hit(game, *obstacle.prop, damage);
    } else {
        // What ends in the air is not seen, but a fist still feels a secret door close behind.
        if (obstacle.is_wall) weapon_impact(game, index, before, obstacle.normal);
        // The door is sought 12 behind the point given, which from here is 10.5 behind the
        // surface.
        secret_door_shot(game, before, obstacle.normal);
    }
}

// How far the slug flies. Props that it breaks do not stop it.
float slug_break_props(Game& game, const Ray& ray, float limit, int damage) {
    // Starts again from the origin after each broken prop. This counts on prop_take_hit giving
    // true only for a prop that the next ray no longer meets; otherwise the loop would not end.
    while (const auto prop = ray_hit_props(game, ray.origin, ray.direction, limit))
        if (!prop_take_hit(game, prop->prop, damage)) return prop->distance;
    return limit;
}

// The distance at which the shield of an obelisk stops the slug, or the limit.
float slug_reach(const Game& game, const Player& marine, const Ray& ray, float limit) {
    // Takes the first shielded hit as the nearest, so it relies on the hits coming in order of
    // distance.
    for (const MachineRayHit& hit : machine_ray_hits(game, ray.origin, ray.direction, limit))
        if (obelisk_shields(game.machines[hit.machine], ground(marine.pos))) return hit.distance;
    return limit;
}

// Each machine on the way takes the full damage; nothing is lost in passing through. `end` must
// already be final, as whatever lies beyond it is spared.
void slug_hit_machines(Game& game, const Player& marine, const Ray& ray, float end, int damage) {
    // The one that stops the slug stands at its very end.
    for (const MachineRayHit& hit : machine_ray_hits(game, ray.origin, ray.direction, end + 0.01f))
        machine_take_shot(game, marine, ray, hit, {damage, 320, 8, 160, 3});
}

// The distance is where the ray passes closest to the support, not where it enters the ball around
// it.
struct HangingHit {
    float distance = 0;
    uint64_t support = 0;
};
std::optional<HangingHit> ray_hit_hanging(const Game& game, Vec3 origin, Vec3 direction,
                                          float limit) {
    const Ray ray{origin, direction};
    std::optional<HangingHit> best;
    // Loads and struts go through the same test, and each hit lowers the limit, so the nearest of
    // both kinds is left at the end.
    const auto test = [&](Vec3 point, float radius, uint64_t support) {
        const auto hit = ray_hit_ball(ray, point, radius);
        if (hit && hit->nearest < limit) best = {limit = hit->nearest, support};
    };
    for (size_t i = 0; i < game.level.loads.size(); ++i) {
        const DropLoad& load = game.level.loads[i];
        // The points are worked out for the current clock, so a result should not be kept for a
        // later tick.
        for (const SupportPoint& support : drop_load_support_points(load, game.clock))
            test(support.point, support_radius(load),
                 support_id({.owner = i, .number = support.support}));
    }
    for (const HangingPoint& strut : hanging_points(game))
        test(strut.point, STRUT_RADIUS, strut.support);
    return best;
}

struct ProjectileRayHit {
    float distance = 0;
    size_t projectile = 0;
};
// Those that can be shot down, the nearest first.
std::vector<ProjectileRayHit> ray_hit_projectiles(const Game& game, Vec3 origin, Vec3 direction,
                                                  float limit) {
    const Ray ray{origin, direction};
    std::vector<ProjectileRayHit> hits;
    for (size_t i = 0; i < game.projectiles.size(); ++i) {
        const Projectile& shot = game.projectiles[i];
        // The damage of an enemy projectile is also what it can withstand, so one that has none
        // left, or never had any, lets shots through.
        if (shot.from_marine || shot.damage <= 0) continue;
        const auto hit = ray_hit_ball(ray, shot.pos, shot_row(shot.type).radius + AIM_HELP);
        if (hit && hit->nearest < limit) hits.push_back({hit->nearest, i});
    }
    // The stable sort keeps projectiles at equal distance in the order of the game's list, so ties
    // always fall the same way.
    std::ranges::stable_sort(hits, {}, &ProjectileRayHit::distance);
    return hits;
}

}  // namespace

// Gives the distance at which the shot ended, or the full reach if there is no such player. One
// thing takes the whole damage: the kinds are tried in a fixed order, and the first that answers
// ends the search.
float player_hitscan(Game& game, size_t index, float yaw, float pitch, int damage, float reach) {
    if (index >= game.players.size()) return reach;
    const Player& marine = game.players[index];
    const Ray ray{shot_eye(marine), view_direction(yaw, pitch)};
    const Obstacle obstacle = obstacle_find(game, ray, reach);
    const auto machines = machine_ray_hits(game, ray.origin, ray.direction, obstacle.distance);
    // The machine in front counts as the nearest. Nothing behind it can be struck, as all later
    // searches stop at this limit.
    const float limit = machines.empty() ? obstacle.distance : machines[0].distance;

    const auto shots = ray_hit_projectiles(game, ray.origin, ray.direction, limit);
    if (!shots.empty()) {
        weapon_impact(game, index, ray.at(shots[0].distance), -ray.direction);
        projectile_take_shot(game, shots[0].projectile, damage);
        return shots[0].distance;
    }
    if (const auto eye = ray_hit_eyes(game.level, ray, limit)) {
        eye_take_hit(game, eye->eye, damage, ray.at(eye->distance));
        return eye->distance;
    }
    if (const auto support = ray_hit_hanging(game, ray.origin, ray.direction, limit)) {
        drop_load_support_hit(game, support->support, ray.at(support->distance));
        return support->distance;
    }
    if (!machines.empty()) {
        weapon_impact(game, index, ray.at(limit), -ray.direction);
        machine_take_shot(game, marine, ray, machines[0], {damage, 85, 3, 95, 2});
        return limit;
    }
    obstacle_take_shot(game, index, ray, obstacle, damage);
    return obstacle.distance;
}

// Unlike a hitscan shot, the slug can strike an eye, a support, several machines and several
// projectiles at once. The index is not checked here, so it must be that of a player in the game.
void railgun_fire(Game& game, size_t index, Vec3 eye, Vec3 direction, Vec3 muzzle, int damage,
                  uint8_t marine_id) {
    const Ray ray{eye, direction};
    weapon_noise(game, index);
    const RayHit wall = world_ray_march(game.level, eye, direction, 3000);
    // The order matters: a shield shortens the flight before props are broken, so those behind it
    // stay whole, and a titan is sought only as far as the props let the slug through.
    const float reach = slug_reach(game, game.players[index], ray, wall.distance);
    float end = slug_break_props(game, ray, reach, damage);
    const TitansRayHit titan = titans_ray_hit(game, eye, direction, end);
    if (titan_is_hit(titan)) end = titan.hit.distance;
    const Vec3 normal = titan_is_hit(titan) ? titan.hit.normal : wall.normal;

    if (const auto struck = ray_hit_eyes(game.level, ray, end))
        eye_take_hit(game, struck->eye, damage, ray.at(struck->distance));
    if (const auto support = ray_hit_hanging(game, eye, direction, end))
        drop_load_support_hit(game, support->support, ray.at(support->distance));
    slug_hit_machines(game, game.players[index], ray, end, damage);
    for (const ProjectileRayHit& shot : ray_hit_projectiles(game, eye, direction, end))
        projectile_take_shot(game, shot.projectile, damage);

    // The end is settled by now and is shared by the impact, the secret door and the beam.
    const Vec3 point = ray.at(end);
    const Vec3 before = point + normal * 1.5f;
    if (titan_is_hit(titan)) {
        const bool core = titan.hit.kind == TitanRayKind::core;
        titan_take_damage(game, titan.titan, core, before, normal, damage);
    } else {
        game_push_sound_event(game, before, normal, EventKind::slug_hit);
    }
    secret_door_shot(game, point, normal);
    // The ray runs from the eye but the beam is drawn from the muzzle, so both meet only at the
    // end point.
    game.beams.push_back({.start = muzzle,
                          .end = point,
                          .strength = 1,
                          .time_left = 0.4f,
                          .duration = 0.4f,
                          .style = BeamStyle::slug,
                          .owner = marine_id});
    marine_recoil(game.players[index], direction, 60);
}

// Only measures and harms nothing. Each search is limited by the nearest hit so far, so the last
// one that succeeds is the nearest. Machines are not counted; callers look for them separately.
SolidHit ray_meet_solids(const Game& game, Vec3 origin, Vec3 direction, float length) {
    const RayHit wall = world_ray_march(game.level, origin, direction, length);
    SolidHit hit{wall.distance, wall.normal};
    const TitansRayHit titan = titans_ray_hit(game, origin, direction, hit.distance);
    if (titan_is_hit(titan)) hit = {titan.hit.distance, titan.hit.normal};
    if (const auto prop = ray_hit_props(game, origin, direction, hit.distance))
        hit = {prop->distance, -direction, prop->prop};
    return hit;
}

void secret_door_shot(Game& game, Vec3 point, Vec3 normal) {
    if (game.is_predicted) return;
    // Steps 12 against the normal to get from the surface into the cell behind it. Height plays no
    // part.
    const Cell cell = world_cell_at({point.x - 12 * normal.x, point.z - 12 * normal.z});
    const auto is_there = [&](const Door& door) {
        return door.secret && door.locked && std::ranges::count(door.cells, cell) > 0;
    };
    const auto door = std::ranges::find_if(game.level.doors, is_there);
    if (door == game.level.doors.end()) return;
    // Once unlocked, the door no longer matches the search, so further shots do not credit it
    // again. With an actor of 255 it still opens, but nobody gets the secret.
    door->locked = false;
    if (game.harm.actor != 255) stats_add_secret(game, game.harm.actor);
}
