/*
 * Takes the game's projectiles through one tick and carries out what their ends do.
 * projectiles_step gives rocket warnings first, then ticks one shot after another: it homes, may
 * split, moves and is tested for touches, and if it is over, its damage, blast, sound, pool or
 * field follows before it leaves the list. The list grows and fills its gaps from the end while
 * the loop runs. So a reference into it holds only until the next push or removal, and code that
 * goes on after one works from a copy.
 */
#include "game/shots.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/lash.h"
#include "enemies/parts.h"
#include "enemies/snake_hits.h"
#include "enemies/titan_fight.h"
#include "game/acting.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/event_kinds.h"
#include "game/game_events.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "game/pools.h"
#include "levels/world.h"

namespace {

using enum ProjectileType;

constexpr float WARNING_AGE = 0.1f;
constexpr float WARNING_LENGTH = 620;
constexpr float WARNING_WIDTH = 60;
constexpr size_t FRAGMENTS = 6;

const ShotBlast& blast_of(const Projectile& shot) {
    const ShotRow& row = shot_row(shot.type);
    return shot.from_marine ? row.blast : row.machine_blast;
}

// Machines in the way of a fresh rocket may dodge it.
void rocket_warn(Game& game, const Projectile& shot) {
    const bool is_rocket = shot.from_marine && (shot.type == seeker || shot.type == rocket);
    // Passes only in the tick in which the age crosses 0.1, so a rocket warns once. This relies on
    // the call coming before projectile_move adds TICK to the age.
    if (!is_rocket || shot.age >= WARNING_AGE || shot.age + TICK < WARNING_AGE) return;
    for (Machine& machine : game.machines) {
        const MachineMoves& moves = moves_of(machine.kind);
        const Vec2 way = ground(machine.pos - shot.pos);
        // The dot product tells how far ahead the machine is, the cross product how far beside the
        // course.
        const float along = way.x * shot.dir.x + way.z * shot.dir.z;
        const float aside = way.x * shot.dir.z - way.z * shot.dir.x;
        if (machine_can_be_hit(machine) && 0 < along && along < WARNING_LENGTH &&
            std::abs(aside) < WARNING_WIDTH && moves.dodge_chance + moves.dodge_chance_more > 0)
            machine.attack.dodge_request = true;
    }
}

// The last shot takes the place of one that is over.
void projectile_remove(Game& game, size_t index) {
    game.projectiles[index] = game.projectiles.back();
    game.projectiles.pop_back();
}

// One of six, to fall somewhere ahead.
Projectile fragment_of(Game& game, const Projectile& shot, size_t number) {
    // Numbers 0 to 5 give -0.5 to 0.5, so the fan runs from -0.75 to 0.75 radians in steps of 0.3,
    // before the random part.
    const float spread = float(number) / float(FRAGMENTS - 1) - 0.5f;
    const float angle = (random_unit(game.rng) - 0.5f) * 0.25f + spread * 1.5f;
    const float reach = random_unit(game.rng) * 110 + 50;
    const float seconds = random_unit(game.rng) * 0.3f + 0.45f;
    const Vec2 direction = heading_direction(heading_of(ground(shot.dir)) + angle);
    const Vec2 spot = ground(shot.pos) + direction * reach;
    const float floor = level_floor_at(game.level, spot);
    const Vec3 velocity = lob_velocity(shot.pos, at_height(spot, floor + 4), seconds);
    // `dir` is no unit vector here but the lob velocity divided by the table speed, as
    // projectile_move multiplies by that speed again. With 300, a climb of 150 a second is kept as
    // 0.5.
    const float speed = shot_row(fragment).speed;
    return {
        .pos = shot.pos,
        .dir = Vec3{velocity.x / speed, velocity.y / speed, velocity.z / speed},
        .life = 5,
        .source_kind = shot.source_kind,
        .type = fragment,
    };
}

void splitter_burst(Game& game, size_t index) {
    const Projectile shot = game.projectiles[index];
    const Vec2 course = ground(shot.dir);
    const Vec2 ahead = course * (1 / std::max(length(course), 0.001f));
    if (game.events.size() < MAX_EVENTS)
        game_append_event(game, EventClass::other, EventKind::pod_blast, shot.pos,
                          at_height(ahead, 0), 0.5f, 0.3f);
    for (size_t i = 0; i < FRAGMENTS; ++i) game.projectiles.push_back(fragment_of(game, shot, i));
    // Comes after the pushes, so the last fragment takes over this index and is the next to be
    // ticked.
    projectile_remove(game, index);
}

Actor actor_behind(const Projectile& shot) {
    if (!shot.from_marine) return {.machine = shot.source_kind};
    return {.marine = shot.owner, .weapon = shot.weapon, .input_seq = shot.input_seq};
}

// Where the course of the shot meets a snake: its weak points are small, and the shot is thick.
Vec3 snake_hit_point(const Game& game, size_t index, const Projectile& shot) {
    // The ray begins 60 behind the shot and ends 140 past it. A touch counts the shot's radius, so
    // the ray through its centre may miss the body; then the shot's own place serves.
    constexpr float BEFORE = 60, REACH = 200;
    const Vec3 start = shot.pos - shot.dir * BEFORE;
    for (const MachineRayHit& hit : chain_body_ray_hits(game, start, shot.dir, REACH))
        if (hit.machine == index) return start + shot.dir * hit.distance;
    return shot.pos;
}

void machine_is_struck(Game& game, size_t index, const Projectile& shot, int damage) {
    const Machine& machine = game.machines[index];
    const Vec3 course = shot.dir;
    const Vec3 place = machine.body ? snake_hit_point(game, index, shot) : shot.pos;
    particles_burst(game, place, 4, remains_of(machine.kind).colour, 110, 2.4f);
    std::optional<size_t> zone;
    // The ray starts 60 back, to come from outside even if the shot is already within the body.
    // Without a rig or a hit the zone stays empty.
    if (const Rig* rig = machine_rig(game, machine)) {
        if (const auto hit = machine_ray_hit_zones(*rig, machine, place - course * 60, course))
            zone = hit->zone;
    }
    machine_break_part(game, index, zone, {damage, place, ground(place - course * 300)});
}

// What shots without a blast do to what they strike.
void targets_are_struck(Game& game, const ProjectileHits& hits, Vec3 place, int damage) {
    if (hits.marine) player_take_damage(game, *hits.marine, damage);
    if (hits.prop) prop_take_hit(game, *hits.prop, damage);
    if (hits.eye) eye_take_hit(game, *hits.eye, damage, place);
    if (hits.support) drop_load_support_hit(game, *hits.support, place);
}

// Where an implosion has ended, its field goes on pulling.
Projectile implosion_field_of(const Game& game, const Projectile& shot,
                              const std::optional<ImpactPoint>& impact) {
    const auto [point, normal] = impact.value_or(ImpactPoint{shot.pos, {}});
    // 14 off the surface, or the point of impact itself where that place is blocked. Without an
    // impact the normal is zero and both are the shot's place.
    const Vec3 before = point + normal * 14;
    const Vec3 spot = world_point_blocked(game.level, ground(before)) ? point : before;
    const Cell cell = world_cell_at(ground(spot));
    // With a table speed of 0 the field stays where it is, whatever `dir` says. When its life runs
    // out, projectile_end sets off its blast. The event in implosion_field_open repeats the 0.38,
    // so change both together.
    return {
        .pos = Vec3{spot.x,
                    clamp(spot.y, world_floor_at(game.level, cell) + 20,
                    world_ceiling_at(game.level, cell) - 20),
                    spot.z},
        .dir = Vec3{1},
        .life = 0.38f,
        .input_seq = shot.input_seq,
        .owner = shot.owner,
        .weapon = shot.weapon,
        .type = implosion_field,
        .from_marine = true,
    };
}

void implosion_field_open(Game& game, const Projectile& shot,
                          const std::optional<ImpactPoint>& impact) {
    const Projectile field = implosion_field_of(game, shot, impact);
    game.projectiles.push_back(field);
    if (game.events.size() < MAX_EVENTS)
        game_append_event(game, EventClass::other, EventKind::implosion, field.pos, {0, 1, 0}, 1,
                          0.38f);
}

// `impact_scale` changes the radius and the gain, while the amounts are passed on as they are: at
// 0.5 a rocket has 85 over 57.5 instead of 115.
void shot_explode(Game& game, const Projectile& shot, const std::optional<ImpactPoint>& impact) {
    const ShotBlast& blast = blast_of(shot);
    explosion_apply_damage(game, shot.pos,
                           {.amount = blast.amount,
                            .marine_amount = blast.marine_amount,
                            .radius = blast.radius * shot.impact_scale,
                            .gain = shot.impact_scale,
                            .event_kind = projectile_event(shot),
                            .by_marine = shot.from_marine},
                           impact);
}

// Leaves the shot in the list; projectile_tick removes it afterwards. `impact` is empty where the
// shot ran out or was shot down.
void projectile_end(Game& game, size_t index, const ProjectileHits& hits,
                    std::optional<ImpactPoint> impact) {
    const Projectile shot = game.projectiles[index];
    const bool bursts = blast_of(shot).radius > 0;
    const int damage = shot_row(shot.type).damage;
    const Acting acting(game, actor_behind(shot));
    // The `damage` of a projectile is what is left of it to shoot away; what it deals is in the
    // table. A siege shell with 14 left keeps 5 after a nail's 9. A second nail takes it to -4,
    // and its own next projectile_move ends it, so no index shifts here.
    if (hits.projectile && !game.is_predicted && game.projectiles[*hits.projectile].damage >= 1)
        game.projectiles[*hits.projectile].damage -= damage;
    // A hook that caught a marine loses its impact, and with it the event below. One that was shot
    // down gets an impact facing back along its course, so that it does raise the event.
    if (shot.type == hook) {
        lash_hook_end(game, shot, hits.marine);
        if (hits.marine) impact.reset();
        if (!hits.marine && !impact && shot.damage < 1)
            impact = {
                shot.pos, {-shot.dir.x, -shot.dir.y, -shot.dir.z}
            };
    }
    // A direct hit on a machine counts for bursting shots too: a marine's rocket deals its 90
    // here, then sets off its blast. Marines, props, eyes and supports are struck directly only by
    // shots without one.
    if (hits.machine) machine_is_struck(game, *hits.machine, shot, damage);
    if (!bursts) targets_are_struck(game, hits, shot.pos, damage);
    if (hits.titan && impact)
        titan_take_damage(game, hits.titan->titan, hits.titan->hit.kind == TitanRayKind::core,
                          impact->point, hits.titan->hit.normal, damage);
    if (impact && shot.from_marine) secret_door_shot(game, impact->point, impact->direction);

    if (bursts) {
        game.projectiles[index].damage = 0;  // its own blast does not reach it
        shot_explode(game, shot, impact);
    } else if (impact && !hits.titan) {
        game_push_sound_event(game, impact->point, impact->direction, projectile_event(shot));
    }
    // `gravity` is set on the single shot, not by type: fragments and thrown loads fall without
    // it, and then leave no pool.
    if (shot.type == falling_acid || shot.gravity)
        burning_pool_add(game, shot.pos, shot.source_kind);
    if (shot.type == implosion) implosion_field_open(game, shot, impact);
}

// Whether it is over.
bool projectile_step(Game& game, size_t index) {
    ProjectileMove move = projectile_move(game, index);
    const Projectile& shot = game.projectiles[index];
    // Once the move has ended the flight, the pull is left to the field, which is ticked later in
    // the same pass.
    if (shot.type == implosion && !move.finished)
        implosion_pull_step(game, shot.pos, 210, 1100, true);
    if (shot.type == implosion_field) implosion_pull_step(game, shot.pos, 250, 2700, false);
    const ProjectileHits hits = projectile_collide(game, index, move);
    if (move.finished) projectile_end(game, index, hits, move.impact);
    return move.finished;
}

// Seconds that a shot from the sky takes to the floor.
float fall_time(const Projectile& shot, float floor) {
    return (shot.pos.y - floor) / shot_row(shot.type).speed;
}

}  // namespace

EventKind projectile_event(const Projectile& shot) {
    if (!shot.from_marine && shot.type == bolt) return EventKind::machine_bolt_hit;
    if (!shot.from_marine && shot.type == seeker) return EventKind::machine_seeker_blast;
    return shot_row(shot.type).event;
}

float sky_shot_start(const Level& level, Vec2 at) {
    constexpr float HEADROOM = 60, STEP = 8;
    const Cell cell = world_cell_at(at);
    const float floor = world_floor_at(level, cell);
    // A ceiling 300 above the floor gives 290, one only 25 above gives the least, 20. The scan
    // begins 60 up, so it does not run under a low ceiling; an obstacle first met at 100 gives 92.
    const float top =
        std::max(std::min(world_ceiling_at(level, cell) - 10, floor + 460), floor + 20);
    for (float height = floor + HEADROOM; height < top; height += STEP)
        if (world_round_obstacle_at(level, at_height(at, height))) return height - STEP;
    return top;
}

// The longer wait decides, the rest of the warning or the rest of the fall. At age 0.65 and 360
// above the floor these are 0.65 and 0.5 seconds, which gives 0.5.
float sky_shot_closeness(const Projectile& shot, float floor) {
    const float to_go = std::max({SKY_SHOT_WARNING - shot.age, fall_time(shot, floor), 0.0f});
    return clamp(1 - to_go / SKY_SHOT_WARNING, 0, 1);
}

// Turns true 0.08 seconds early: from 360 up the fall takes 0.5, so it holds from age 0.72 on.
bool sky_shot_falls(const Projectile& shot, float floor) {
    return fall_time(shot, floor) + 0.08f >= SKY_SHOT_WARNING - shot.age;
}

float projectile_speed(const Projectile& shot) {
    switch (shot.type) {
        case ProjectileType::falling_shell:
        case ProjectileType::falling_acid:
            return shot.age >= shot.fall_delay ? shot_row(shot.type).speed : 0;
        case ProjectileType::seeker:
            return (shot.from_marine ? 430 : shot_row(shot.type).speed) * shot.speed_scale;
        default:
            return shot_row(shot.type).speed * shot.speed_scale;
    }
}

// Warnings have a loop of their own, before any age changes. In the second loop the index stays
// when a shot ends, as another may now have that place, and the size is read anew each time.
void projectiles_step(Game& game) {
    for (const Projectile& shot : game.projectiles) rocket_warn(game, shot);
    // Shots that end give their place to the last one; fragments and fields join at the end. All
    // of them still move in this tick.
    for (size_t i = 0; i < game.projectiles.size();) i += !projectile_tick(game, i);
}

// Homing comes before the move, so the new course counts in this tick. For a splitter `fall_delay`
// is a fuse: at that age it bursts without moving, and 0 means it has none.
bool projectile_tick(Game& game, size_t index) {
    projectile_home(game, index);
    const Projectile& shot = game.projectiles[index];
    if (shot.type == splitter && shot.fall_delay > 0 && shot.fall_delay <= shot.age) {
        splitter_burst(game, index);
        return true;
    }
    const bool is_over = projectile_step(game, index);
    if (is_over) projectile_remove(game, index);
    return is_over;
}
