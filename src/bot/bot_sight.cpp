/*
 * Answers questions of aim, sight, health and reach from the state it is given, and changes
 * nothing. The yaw tests wrap their differences, so they hold across the seam of the circle.
 */
#include "bot/bot_sight.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "levels/world.h"

ViewAngles bot_angles_to(const Player& marine, Vec3 point) {
    const Vec3 way = point - marine.pos;
    // The floor of 1 keeps the level distance from zero when the point is straight above or below.
    const float distance = std::max(length(ground(way)), 1.0f);
    return {heading_of(ground(way)), arc_tangent(way.y, distance)};
}

bool bot_aims_at(const Player& marine, Vec3 point, float cone) {
    const ViewAngles wanted = bot_angles_to(marine, point);
    // Pitch has a tolerance of at least 0.05: with a cone of 0.02, yaw must be within 0.02 but
    // pitch within 0.05.
    return std::abs(angle_wrap(wanted.yaw - marine.yaw)) < cone &&
           std::abs(wanted.pitch - marine.pitch) < std::max(cone, 0.05f);
}

bool bot_has_gun(const Player& marine) {
    for (size_t slot = SHOTGUN; slot < WEAPONS; ++slot)
        if (weapon_is_usable(marine, slot)) return true;
    return false;
}

bool bot_is_weak(const Game& game, const Player& marine) {
    // The limit is 50 in cycle 1, 60 in cycle 3, and stays at 70 from cycle 5 on.
    return marine.health < 50 + 5 * int(std::min(game.cycle - 1, 4u));
}

float bot_angle_off(const Player& marine, Vec2 point) {
    return std::abs(angle_wrap(heading_of(point - ground(marine.pos)) - marine.yaw));
}

const Machine* bot_machine(const Game& game, uint8_t id) {
    const auto machine = std::ranges::find_if(game.machines, [&](const Machine& other) {
        return other.id == id && machine_can_be_hit(other);
    });
    return machine == game.machines.end() ? nullptr : &*machine;
}

bool bot_ray_reaches(const Level& level, Vec3 from, Vec3 to) {
    // The floor of 1 prevents a division by zero when both points coincide.
    const float distance = std::max(length(to - from), 1.0f);
    return world_ray_march(level, from, (to - from) * (1 / distance), distance).distance >=
           distance - 30;
}

bool bot_pylon_stands(const Level& level) {
    return std::ranges::any_of(level.pylons, [&](uint64_t pylon) {
        // An index past the end of the props counts as no pylon.
        return pylon < level.props.size() && level.props[pylon].standing;
    });
}

float bot_striking_reach(const Machine& machine) {
    const bool boxes = gun_zones_broken(machine.kind, machine.parts.broken_zones);
    // It stays 0 for a machine with neither a usable blow nor a sweep.
    float reach = 0;
    for (const MachineAttack& attack : machine_attack_list(machine.kind, machine.form)) {
        const bool blow = attack.kind == AttackKind::melee && (!attack.shared_clip || boxes);
        if (blow || attack.kind == AttackKind::sweep) reach = std::max(reach, attack.reach);
    }
    return reach * machine_scale(machine);
}
