/*
 * Turns a machine's current attack into projectiles, each with a start, a direction and timings,
 * appended to the game's list. Direct shots and pods share one path: aim, add fan and spread,
 * launch. Throws and lobs pick a flight time first and derive the velocity of the arc from it. The
 * event number tells which moment of the attack is firing; it selects the launcher's side, the
 * step in the fan or the place of a shell. Sky strikes need event 0 to come first, because it
 * stores the centre and angle that the later events read.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/game_events.h"
#include "game/shots.h"
#include "levels/world.h"

// The attacks of machines that fly: aimed at somebody, lobbed, or fallen from the sky.

namespace {

using enum ProjectileType;

// Machines of later cycles shoot faster.
float launch_speed_scale(const Machine& machine) {
    return 1 + 0.1f * float(machine.tier);
}

// Sets what all projectiles here have in common; callers then overwrite life, speed scale, delay
// or target as they need.
Projectile projectile_from(ProjectileType type, Vec3 start, Vec3 direction) {
    return {.pos = start,
            .dir = direction,
            .life = 5,
            .damage = shot_row(type).toughness,
            .type = type};
}

// As seen from the muzzle: the heading, the ground distance and the rise.
struct Aim {
    // A heading in the world, not relative to the machine's own yaw.
    float yaw = 0;
    // At least 1 when it comes from shot_aim, even with the target right at the muzzle.
    float distance = 0;
    float rise = 0;
};

// Where the shot has to go to meet a target in sight, or else to where it was last seen.
// `seen_drop` is measured from the marine's eyes, `floor_rise` from the floor.
Aim shot_aim(Game& game, const Machine& machine, const Player& marine, Vec3 muzzle, float seen_drop,
             float floor_rise) {
    const MachineAttack& attack = machine_current_attack(machine);
    const MachineSight& sight = machine.sight;
    Vec2 offset;
    float height;
    // A target hidden for no more than 0.15 seconds is still followed at its true place, so a
    // brief loss of sight does not make the aim jump. So is one with no last seen place on record.
    if (sight.last_seen && sight.unseen_time > 0.15f) {
        offset = *sight.last_seen - ground(muzzle);
        height = level_floor_at(game.level, *sight.last_seen) + floor_rise;
    } else {
        // Has to match the speed that shot_launch gives, or the lead would be wrong.
        const float speed = shot_row(attack.projectile).speed * launch_speed_scale(machine);
        const Vec2 velocity = ground(marine.velocity);
        const float trust =
            attack_lead_trust(machine, attack) * (0.85f + 0.3f * random_unit(game.rng));
        offset = ground(marine.pos) - ground(muzzle);
        // The lead time is worked out from the offset before the lead is added. With a velocity of
        // 100 and a lead time of 0.5, the aim moves 50 ahead.
        offset += velocity * attack_lead_time(offset, velocity, std::max(speed, 1.0f), trust);
        height = marine.pos.y - seen_drop;
    }
    return {heading_of(offset), std::max(length(offset), 1.0f), height - muzzle.y};
}

// In radians to either side. Who stands still, and is looked at, shoots straighter.
float shot_spread(const Machine& machine) {
    const float still = machine.attack.still_time;
    // Moving costs 0.07. After 0.1 seconds of standing still it drops to about 0.041, after 0.3 to
    // about 0.030, and from 0.6 on it stays at 0.012.
    const float stance = still < 0.1f ? 0.07f : 0.012f + 0.035f * std::max(1 - still / 0.6f, 0.0f);
    // A share of the kind's full turn rate, so turning at full speed adds 0.05 to the spread.
    const float turning = std::abs(machine.turn.yaw_speed) / turning_of(machine.kind).turn_rate;
    const float from_behind = machine.sight.out_of_view_time > 0.5f ? 0.045f : 0;
    return stance + 0.05f * turning + from_behind;
}

// From -1 to 1.
float random_side(Game& game) {
    return 2 * random_unit(game.rng) - 1;
}

void shot_launch(Game& game, const Machine& machine, Vec3 muzzle, float yaw, float pitch,
                 float fall_delay) {
    Projectile shot = projectile_from(machine_current_attack(machine).projectile, muzzle,
                                      view_direction(yaw, pitch));
    shot.fall_delay = fall_delay;
    shot.speed_scale = launch_speed_scale(machine);
    game.projectiles.push_back(shot);
}

// Launchers take turns, the right one first.
float launcher_side(uint8_t event) {
    // Even events use the right side, odd ones the left. launcher_is_broken relies on the same
    // parity.
    return event % 2 ? -1 : 1;
}

// Each broken zone is one bit. For the overlord the right launcher is zone 1 and the left zone 0;
// for the gardener they are zones 4 and 3. An overlord with only bit 1 set skips its even events
// and still fires the odd ones.
bool launcher_is_broken(const Machine& machine, uint8_t event) {
    const auto is_broken = [&](int zone) { return machine.parts.broken_zones >> zone & 1; };
    const int left = event % 2;
    switch (machine.kind) {
        case MachineKind::boss_overlord:
            return is_broken(1 - left);
        case MachineKind::gardener:
            return is_broken(4 - left);
        default:
            return false;
    }
}

// --- From the sky

// The first shell fixes where all of them fall.
void strikes_place(Game& game, Machine& machine, const Player& marine) {
    const MachineSight& sight = machine.sight;
    const bool hidden = sight.last_seen && sight.unseen_time > 0.15f;
    // No lead here: the centre is where the marine stands now, or was last seen, and later shells
    // do not follow it.
    const Vec2 centre = hidden ? *sight.last_seen : ground(marine.pos);
    const float turn = TAU * random_unit(game.rng);
    const bool line = machine_current_attack(machine).in_line;
    machine.attack.aim_point = at_height(centre, 0);
    // In a line the angle is the heading from the machine to the centre; otherwise it is a random
    // turn of the ring.
    machine.attack.strike_angle = line ? heading_of(centre - ground(machine.pos)) : turn;
}

// Around the centre, or from the machine to it and beyond.
Vec2 strike_point(const Machine& machine, uint8_t event) {
    const MachineAttack& attack = machine_current_attack(machine);
    const size_t events = attack.event_times.size();
    // At least 2, so that the division by shells - 1 below cannot be by zero.
    const float shells = events >= 3 ? float(events) : 2;
    const float spacing = attack.projectile == falling_shell ? 72 : 60;
    const Vec2 centre = ground(machine.attack.aim_point);
    const float angle = machine.attack.strike_angle;
    if (attack.in_line) {
        const float step = 1.45f * spacing;
        const float last = length(centre - ground(machine.pos));
        // Places the last shell but one on the centre and the last one step beyond. With 5 falling
        // shells and the centre 400 away, the step is 104.4 and the first lands at 86.8, so event
        // 3 lands at 400. The lower limit keeps the first shell clear of the machine itself; where
        // it applies, the whole line moves outward.
        const float first = std::max(last - (shells - 2) * step, machine_radius(machine) + 30);
        return ground(machine.pos) + heading_direction(angle) * (first + float(event) * step);
    }
    if (event == 0) return centre;
    // Spreads the remaining shells evenly around the centre: of 5 events, events 1 to 4 land a
    // quarter turn apart.
    const float around = angle + float(event - 1) * TAU / (shells - 1);
    return centre + heading_direction(around) * (2.4f * spacing);
}

void strike_flash(Game& game, const Machine& machine, uint8_t event) {
    const Rig* const rig = machine_rig(game, machine);
    // Without a rig or such a point on it, the flash appears near the top of the body instead.
    const auto lid =
        rig ? pose_named_point(*rig, machine, event % 2 ? "lid_l" : "lid_r") : std::nullopt;
    const float top = 0.95f * machine_scale(machine) * stats_of(machine.kind).height;
    const Vec3 point = lid.value_or(raised(machine.pos, top));
    game_append_event(game, EventClass::flash, EventKind::attack_flash, point + Vec3{0, 6, 0},
                      {0, 1, 0}, 1, 0.25f);
}

}  // namespace

void machine_attack_shot(Game& game, size_t index, size_t target, uint8_t event) {
    const Machine& machine = game.machines[index];
    const MachineAttack& attack = machine_current_attack(machine);
    // Counts the shots of all events together, so the fan runs on from one event to the next. With
    // 3 events of 2 shots it goes from -2.5 to 2.5, and the first shot of event 1 gets 2 - 2.5 =
    // -0.5.
    const int all = int(attack.event_times.size()) * attack.shots;
    const float most_turn = attack_aim_tolerance(machine.kind, attack);
    const float spread = shot_spread(machine) + (attack.projectile == bullet ? 0.035f : 0);
    for (int i = 0; i < attack.shots; ++i) {
        const Vec3 muzzle = machine_muzzle_point(game, index, 1);
        const Aim aim = shot_aim(game, machine, game.players[target], muzzle, 6, 39);
        // All shots of the attack fan out evenly.
        const float fan = float(event * attack.shots + i) - 0.5f * float(all - 1);
        // The aim may leave the body's heading only by the attack's tolerance. Fan and spread are
        // added afterwards and can go past it.
        const float turn = clamp(angle_wrap(aim.yaw - machine.yaw), -most_turn, most_turn);
        const float pitch = clamp(arc_tangent(aim.rise, aim.distance), machine.pitch - 0.35f,
                                  machine.pitch + 0.35f);
        const float yaw = machine.yaw + turn + fan * attack.fan + spread * random_side(game);
        shot_launch(game, machine, muzzle, yaw, pitch, 0);
    }
}

// Unlike machine_attack_shot, this fires straight at the aim however the body is turned, and each
// event has a complete fan of its own.
void machine_attack_pods(Game& game, size_t index, size_t target, uint8_t event) {
    const Machine& machine = game.machines[index];
    const MachineAttack& attack = machine_current_attack(machine);
    if (launcher_is_broken(machine, event)) return;
    const float spread = shot_spread(machine);
    for (int i = 0; i < attack.shots; ++i) {
        const Vec3 muzzle = machine_muzzle_point(game, index, launcher_side(event));
        const Aim aim = shot_aim(game, machine, game.players[target], muzzle, 20, 20);
        const float fan = float(i) - 0.5f * float(attack.shots - 1);
        const float yaw = aim.yaw + fan * attack.fan + spread * random_side(game);
        // A splitter bursts a little before it gets there.
        const float speed = shot_row(attack.projectile).speed * launch_speed_scale(machine);
        const bool splits = attack.projectile == splitter;
        // At distance 510 and speed 400 the burst comes after 1 second, 110 short of the target.
        // Close targets still leave it 0.25 seconds of flight.
        const float delay = splits ? std::max((aim.distance - 110) / speed, 0.25f) : 0;
        shot_launch(game, machine, muzzle, yaw, arc_tangent(aim.rise, aim.distance), delay);
    }
}

void machine_attack_volley(Game& game, size_t index, size_t target, uint8_t event) {
    const Machine& machine = game.machines[index];
    if (launcher_is_broken(machine, event)) return;
    const float side = launcher_side(event);
    const Vec3 muzzle = machine_muzzle_point(game, index, side);
    // Out and up; they find their way by themselves.
    Projectile missile =
        projectile_from(seeker, muzzle, view_direction(machine.yaw + 0.4f * side, 0.45f));
    missile.life = 6;
    missile.speed_scale = launch_speed_scale(machine);
    // The marine's id, not its index in the players' list.
    missile.target_id = game.players[target].id;
    game.projectiles.push_back(missile);
}

void machine_attack_throw(Game& game, size_t index, size_t, uint8_t) {
    const Machine& machine = game.machines[index];
    if (!machine.sight.last_seen) return;
    const Vec2 goal = *machine.sight.last_seen;
    const float top = 0.9f * machine_scale(machine) * stats_of(machine.kind).height;
    const Vec3 hands = raised(machine.pos, top);
    const float floor = level_floor_at(game.level, goal);
    // Between 198 and 540 away the load covers 360 a second; nearer throws still take 0.55
    // seconds, and farther ones fly faster instead of longer than 1.5.
    const float seconds = clamp(length(goal - ground(machine.pos)) / 360, 0.55f, 1.5f);
    const Vec3 velocity = lob_velocity(hands, at_height(goal, floor + 10), seconds);
    // The direction carries the whole velocity, divided by the type's speed, so its length is
    // usually not 1. The speed scale is left alone, since the arc was worked out for the plain
    // speed.
    game.projectiles.push_back(
        projectile_from(thrown_load, hands, velocity * (1 / shot_row(thrown_load).speed)));
}

void machine_attack_lob(Game& game, size_t index, size_t target, uint8_t) {
    const Machine& machine = game.machines[index];
    if (!machine.sight.last_seen) return;
    const auto seconds = [](Vec2 way) { return clamp(length(way) / 330, 0.65f, 1.7f); };
    const MachineAttack& attack = machine_current_attack(machine);
    const Vec3 muzzle = machine_muzzle_point(game, index, 1);
    Vec2 way = *machine.sight.last_seen - ground(muzzle);
    // Leads the target only while it is in sight or barely lost; otherwise the blobs go to where
    // it was last seen.
    if (machine.sight.unseen_time < 0.2f) {
        const Player& marine = game.players[target];
        const float trust =
            attack_lead_trust(machine, attack) * (0.85f + 0.3f * random_unit(game.rng));
        way += ground(marine.velocity) * (seconds(way) * trust);
    }
    const Vec2 aside = Vec2{-way.z, way.x} * (1 / std::max(length(way), 1.0f));
    for (int i = 0; i < attack.shots; ++i) {
        // Sets the blobs side by side across the way, 95 apart: three of them get -95, 0 and 95.
        const Vec2 offset = way + aside * (95 * (float(i) - 0.5f * float(attack.shots - 1)));
        const Vec2 goal = ground(muzzle) + offset;
        const float floor = level_floor_at(game.level, goal);
        // Each blob has its own floor height and flight time, so the outer ones may land slightly
        // later.
        const Vec3 velocity = lob_velocity(muzzle, at_height(goal, floor + 6), seconds(offset));
        Projectile blob = projectile_from(acid, muzzle, velocity * (1 / shot_row(acid).speed));
        blob.gravity = true;
        game.projectiles.push_back(blob);
    }
}

void machine_attack_strikes(Game& game, size_t index, size_t target, uint8_t event) {
    Machine& machine = game.machines[index];
    const Player& marine = game.players[target];
    if (event == 0) strikes_place(game, machine, marine);
    const Vec2 point = strike_point(machine, event);
    const Cell cell = world_cell_at(point);
    // Drops this shell alone; the other events still try their own places.
    if (!world_cell_is_free(game.level, cell) || world_cell_is_wet(game.level, cell)) return;
    const float floor = world_floor_at(game.level, cell);
    // Shells after the first are left out where the floor is more than 100 above or below the
    // marine's feet, such as on another storey.
    if (event > 0 && std::abs(floor - (marine.pos.y - EYE_HEIGHT)) > 100) return;

    // However low the ceiling, it strikes at the same time after its flash.
    const float height = sky_shot_start(game.level, point);
    const auto type = machine_current_attack(machine).projectile;
    Projectile shell = projectile_from(type, at_height(point, height), {0, -1, 0});
    shell.life = 2.3f;
    // The wait is the warning time less the time of the fall. At speed 800, a drop of 400 takes
    // 0.5 seconds and one of 200 takes 0.25, so the lower start waits 0.25 longer. The speed scale
    // is not set, as it would upset this sum.
    shell.fall_delay = std::max(SKY_SHOT_WARNING - (height - floor) / shot_row(type).speed, 0.0f);
    game.projectiles.push_back(shell);
    strike_flash(game, machine, event);
}
