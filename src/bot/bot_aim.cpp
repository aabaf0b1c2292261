#include "bot/bot_aim.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "base/tables.h"
#include "base/trig.h"
#include "bot/bot_sight.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "enemies/snakes.h"
#include "enemies/zones.h"
#include "game/shots.h"
#include "game/shoulder.h"
#include "levels/world.h"

namespace {

constexpr float AT_ONCE_SPEED = std::numeric_limits<float>::infinity();

// A blast needs room, or it hurts the marine too: the target has to be farther away than this, and
// the view free up to there.
struct BlastRoom {
    float distance = 0;
    float view = 0;
};

struct WeaponHabit {
    WeaponSlot slot;
    float distance;                  // that it keeps from a target
    float speed;                     // of its shots
    float slack;                     // radians beside the target at which it fires
    BlastRoom room{};                // against machines
    BlastRoom chain_room{};          // against coils and serpents
    float farthest = AT_ONCE_SPEED;  // target that is worth a shot
};
// clang-format off
constexpr auto WEAPON_HABITS = [] {
    using enum ProjectileType;
    return std::to_array<WeaponHabit>({
        {FIST,            40,  AT_ONCE_SPEED,             0.015f},
        {SHOTGUN,         130, AT_ONCE_SPEED,             0.07f, {}, {}, 620},
        {NAILGUN,         240, shot_row(nail).speed,      0.015f},
        {ROCKET_LAUNCHER, 300, shot_row(rocket).speed,    0.05f, {130, 140}, {140, 150}},
        {LIGHTNING,       280, AT_ONCE_SPEED,             0.015f},
        {RAILGUN,         380, AT_ONCE_SPEED,             0.015f},
        {SWARM,           340, AT_ONCE_SPEED,             0.05f, {0, 190}, {0, 190}},
        {IMPLODER,        360, shot_row(implosion).speed, 0.05f, {240, 260}, {240, 0}},
    });
}();
// clang-format on
static_assert(table_is_complete(WEAPON_HABITS, &WeaponHabit::slot, WEAPONS));

const WeaponHabit& habit_of(const Player& marine) {
    return WEAPON_HABITS[marine.gear.weapon];
}

// Seconds that a shot takes to a target, as far as it is worth reckoning with.
float lead_time(const Player& marine, float distance) {
    return std::min(distance / habit_of(marine).speed, 0.8f);
}

bool has_room(const Game& game, const Player& marine, const BlastRoom& room, float distance) {
    return distance > room.distance && !bot_view_blocked(game, marine, room.view);
}

// --- Machines on legs

bool pulls_trigger(const Game& game, const Player& marine, float distance, bool on_target) {
    const MarineGear& gear = marine.gear;
    if (gear.weapon == RAILGUN) return bot_pulls_trigger(marine, on_target);
    if (gear.weapon == SWARM && gear.lock < 1 && distance >= 220) return false;
    const WeaponHabit& habit = habit_of(marine);
    return on_target && distance < habit.farthest && has_room(game, marine, habit.room, distance);
}

struct AimSpot {
    Vec3 point{};
    float radius = 0;
};

// An open weak spot, once the marine is near enough and has looked long enough to make it out. An
// arsenal's eye stays open without one of its plates, so the first plate comes before the eye.
std::optional<AimSpot> weak_spot(const Game& game, const BotFocus& focus) {
    const auto& [threat, machine, distance] = focus;
    const bool is_large = machine.kind == MachineKind::boss_voidtyrant || bot_saves_rounds(machine);
    if (!is_large && (distance >= 520 || threat.seen_time <= 0.5f)) return {};
    const bool is_plated = bot_saves_rounds(machine) && machine.parts.broken_zones == 0;
    const ZoneClass wanted = is_plated ? ZoneClass::armour : ZoneClass::weak_spot;
    const auto zones = machine_zones(machine.kind);
    for (const auto& [zone, point] : machine_zone_points(machine_rig(game, machine), machine))
        if (zones[zone].zone_class == wanted) return AimSpot{point, zones[zone].radius};
    return {};
}

// The tyrant shows its lens, or has just shut it: shots at its shell would be wasted.
bool waits_for_weak_spot(const Machine& machine) {
    if (bot_saves_rounds(machine)) return true;
    return machine.kind == MachineKind::boss_voidtyrant &&
           (machine.parts.exposed_timer > 0 || machine.parts.exposed_cooldown > 0);
}

void aim_at_walker(const Game& game, const Player& marine, const BotFocus& focus, BotSteer& steer) {
    const auto& [threat, machine, distance] = focus;
    const size_t weapon = marine.gear.weapon;
    const float chest =
        machine.pos.y + 0.6f * stats_of(machine.kind).height * machine_scale(machine);
    const std::optional<AimSpot> weak = weak_spot(game, focus);
    const auto [point, radius] =
        weak.value_or(AimSpot{at_height(threat.pos, chest), machine_radius(machine)});

    const Vec2 led = ground(point) + threat.velocity * lead_time(marine, distance);
    steer.aim = at_height(led, point.y);
    // A rocket that misses the feet still bursts beside them.
    const bool is_level = std::abs(marine.pos.y - EYE_HEIGHT - machine.pos.y) < 30;
    if (weapon == ROCKET_LAUNCHER && is_level && !bot_saves_rounds(machine))
        steer.aim.y = machine.pos.y + 16;

    float cone = arc_tangent(radius / distance) + habit_of(marine).slack;
    if (machine.kind == MachineKind::boss_voidtyrant) cone *= 1.6f;
    if (bot_saves_rounds(machine))
        cone = arc_tangent(radius / distance);
    else if (weapon == RAILGUN)
        cone = 0.5f * arc_tangent(radius / distance);
    const bool is_fresh = threat.unseen_time < 0.3f;
    const bool on_target = bot_aims_at(marine, steer.aim, cone);
    if (weapon == FIST)
        steer.fire = distance < 78;
    else
        steer.fire = is_fresh && pulls_trigger(game, marine, distance, on_target);
    if (!weak && waits_for_weak_spot(machine)) steer.fire = false;
    if (weapon != SWARM && obelisk_shields(machine, ground(marine.pos))) steer.fire = false;
}

// --- Coils and serpents

// The target point in sight that lies nearest to the middle of the view.
std::optional<TargetPoint> chain_target(const Game& game, const Player& marine,
                                        const Machine& machine) {
    std::vector<TargetPoint> points =
        snake_target_points(game, size_t(&machine - game.machines.data()));
    std::erase_if(points, [&](const TargetPoint& target) {
        return !world_line_clear_of_props(game.level, marine.pos, target.point);
    });
    const auto best = std::ranges::min_element(points, {}, [&](const TargetPoint& target) {
        return bot_angle_off(marine, ground(target.point));
    });
    return best == points.end() ? std::nullopt : std::optional(*best);
}

void aim_at_chain(const Game& game, const Player& marine, const BotFocus& focus, BotSteer& steer) {
    const auto& [threat, machine, _] = focus;
    const float chest =
        machine.pos.y + 0.6f * stats_of(machine.kind).height * machine_scale(machine);
    steer.aim = at_height(threat.pos, chest);
    const std::optional<TargetPoint> seen = chain_target(game, marine, machine);
    if (!seen && machine.kind == MachineKind::serpent) return;
    const auto [point, radius, velocity] = seen.value_or(
        TargetPoint{steer.aim, machine_radius(machine), at_height(threat.velocity, 0)});

    const float distance = std::max(length(ground(point - marine.pos)), 1.0f);
    steer.aim = point + velocity * lead_time(marine, distance);
    if (!world_line_clear_of_props(game.level, marine.pos, steer.aim)) return;
    const float slack = marine.gear.weapon == SHOTGUN ? 0.05f : 0.012f;
    const bool on_target = bot_aims_at(marine, steer.aim, arc_tangent(radius / distance) + slack);
    if (marine.gear.weapon == RAILGUN)
        steer.fire = bot_pulls_trigger(marine, on_target);
    else
        steer.fire = on_target && has_room(game, marine, habit_of(marine).chain_room, distance);
}

// --- On the shoulder

// They start a moment after the trigger: the marine must not have run behind a corner by then.
bool rockets_have_room(const Game& game, const Player& marine, float distance, Vec3 aim) {
    const Vec3 muzzle = shoulder_muzzle(game, marine, 0).point;
    const Vec3 later = muzzle + at_height(ground(marine.velocity) * SHOULDER_SECOND_SHOT, 0);
    return has_room(game, marine, {180, 190}, distance) &&
           world_line_clear(game.level, muzzle, aim) && world_line_clear(game.level, later, aim);
}

bool fires_shoulder_weapon(const Game& game, const Player& marine, const BotFocus& focus,
                           Vec3 aim) {
    const std::optional<ShoulderKind> kind = shoulder_kind(game);
    const auto& [threat, machine, distance] = focus;
    if (!kind || marine.gear.shoulder_charge < 1 || marine.gear.shoulder_time > 0) return false;
    if (threat.unseen_time >= 0.3f || obelisk_shields(machine, ground(marine.pos))) return false;
    if (!bot_aims_at(marine, aim, arc_tangent(machine_radius(machine) / distance) + 0.04f))
        return false;
    return kind != ShoulderKind::rockets || rockets_have_room(game, marine, distance, aim);
}

}  // namespace

bool bot_saves_rounds(const Machine& machine) {
    return machine.kind == MachineKind::arsenal;
}

bool bot_pulls_trigger(const Player& marine, bool on_target) {
    if (marine.gear.weapon != RAILGUN) return on_target;
    return marine.gear.charge <= 0.55f || !on_target;
}

float weapon_wanted_distance(const Player& marine) {
    return habit_of(marine).distance;
}

void bot_aim_at_machine(const Game& game, const Player& marine, const BotFocus& focus,
                        BotSteer& steer) {
    if (focus.machine.body)
        aim_at_chain(game, marine, focus, steer);
    else
        aim_at_walker(game, marine, focus, steer);
    steer.shoulder = fires_shoulder_weapon(game, marine, focus, steer.aim);
}
