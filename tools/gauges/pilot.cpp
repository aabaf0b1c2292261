/*
 * Makes the keys of the local marine for one tick. It looks for a target at its glances, builds a
 * distance field from where it stands, and picks a place to walk to: a supply close by, else the
 * prey if only fists are left for close range, else the goal. The walking keys are set first, and
 * a fight then overrides the aim and, when near enough, the steps. The Pilot carries the bot's
 * route memory and the last prey from tick to tick, so each player needs its own.
 */
#include "pilot.h"

#include <array>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "base/trig.h"
#include "bot/bot_move.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "levels/world.h"

namespace {

constexpr float SIGHT = 900;
constexpr float GUN_RANGE = 420;  // farther away it walks on and shoots

// The remainder takes the shorter way round: from 3.0 to -3.0 the difference of -6 becomes about
// 0.28, not nearly a full turn back. The result is then held to the given most.
float turn_toward(float from, float to, float most) {
    return clamp(std::remainder(to - from, TAU), -most, most);
}

// Before its eyes, or close enough to be heard.
bool is_noticed(const Player& marine, Vec3 point) {
    constexpr float VIEW = 0.65f, HEARING = 200;
    const Vec3 to = point - marine.pos;
    const float off = std::abs(std::remainder(std::atan2(to.z, to.x) - marine.yaw, TAU));
    return off < VIEW || length(to) < HEARING;
}

// The best distance starts at SIGHT, so nothing from there on is taken. The line through the level
// is asked last, only for a machine nearer than the best so far.
std::optional<Prey> nearest_seen(const Game& game, const Player& marine) {
    std::optional<Prey> nearest;
    float best = SIGHT;
    for (const Machine& machine : game.machines) {
        const Vec3 point = machine_aim_point(machine);
        if (!machine_can_be_hit(machine) || !is_noticed(marine, point)) continue;
        const float distance = length(point - marine.pos);
        if (distance >= best || !world_line_clear(game.level, marine.pos, point)) continue;
        best = distance;
        nearest = {point, is_boss_kind(machine.kind)};
    }
    return nearest;
}

struct GunWorth {
    WeaponSlot slot;
    int worth;      // the higher one is taken
    float nearest;  // a target nearer than that: the shot would hurt oneself
};
constexpr auto GUN_WORTHS = std::to_array<GunWorth>({
    {FIST,            0, 0  },
    {SHOTGUN,         1, 0  },
    {NAILGUN,         2, 0  },
    {ROCKET_LAUNCHER, 4, 200},
    {LIGHTNING,       7, 0  },
    {RAILGUN,         6, 0  },
    {SWARM,           5, 200},
    {IMPLODER,        3, 200},
});
static_assert(table_is_complete(GUN_WORTHS, &GunWorth::slot, WEAPONS));

// The best gun that has rounds.
int best_weapon(const Player& marine, float distance) {
    GunWorth best = GUN_WORTHS[FIST];
    for (const GunWorth& gun : GUN_WORTHS) {
        if (gun.worth <= best.worth || distance < gun.nearest) continue;
        if (weapon_is_usable(marine, gun.slot)) best = gun;
    }
    return best.slot;
}

// Nails matter only to an owner of the nailgun. Kinds that are not listed are not worth a detour,
// though walking over them may still happen.
bool is_needed(const Player& marine, PickupKind kind) {
    const auto& ammo = marine.gear.ammo;
    switch (kind) {
        case PickupKind::health:
            return marine.health < 65;
        case PickupKind::armour:
            return marine.armour < 40;
        case PickupKind::shells:
            return ammo[SHELLS] < 15;
        case PickupKind::nails:
            return marine_owns(marine, NAILGUN) && ammo[NAILS] < 40;
        default:
            return false;
    }
}

// What the marine lacks, if it is a few steps away.
std::optional<Vec2> supply_near(const Game& game, const Player& marine,
                                const DistanceField& field) {
    std::optional<Vec2> nearest;
    // Distance in the field that starts at the marine; 20 or more is too far for a detour.
    float best = 20;
    for (const Pickup& pickup : game.pickups) {
        if (pickup.taken || !is_needed(marine, pickup.kind)) continue;
        const float distance = bot_field_distance(field, pickup.pos);
        if (distance >= best) continue;
        best = distance;
        nearest = pickup.pos;
    }
    return nearest;
}

// Walks along a way of the world, whatever the marine looks at.
void walk(LocalInput& input, const Player& marine, Vec2 way) {
    const float heading = heading_of(way) - marine.yaw;
    input.forward = std::cos(heading);
    input.strafe = std::sin(heading);
}

// The next steps that the keys lead to are free.
bool is_safe_way(const Game& game, const Player& marine, const LocalInput& input) {
    const Vec2 ahead = heading_direction(marine.yaw);
    const Vec2 way = ahead * input.forward + Vec2{-ahead.z, ahead.x} * input.strafe;
    // Standing still counts as safe, as there is no way to probe.
    return length(way) < 0.05f || bot_steer_probe(game.level, marine, way) != Vec2{};
}

void fight(LocalInput& input, const Game& game, const Player& marine, const Prey& prey,
           const PilotSkill& skill, bool has_errand) {
    const Vec3 to = prey.point - marine.pos;
    const float distance = std::hypot(to.x, to.z);
    const float yaw = std::atan2(to.z, to.x), pitch = std::atan2(to.y, distance);
    // The habit shifts the clock, so two players of the same skill do not sway in step.
    const float time = game.clock + 7 * skill.habit;
    // Half the sum of two sines stays within aim_error. Their different speeds keep the aim from
    // swinging evenly.
    const float wander = skill.aim_error * (std::sin(1.9f * time) + std::sin(3.1f * time)) / 2;
    input.yaw_change = turn_toward(marine.yaw, yaw + wander, skill.turn * TICK);
    // The yaw is a change for this tick, the pitch a rate per second, hence the division by TICK.
    input.pitch_rate = turn_toward(marine.pitch, pitch + wander / 3, skill.turn * TICK) / TICK;
    const float off = std::abs(std::remainder(yaw + wander - marine.yaw, TAU));
    // The yaw is held against the wandering aim, so a poor player shoots although the gun points
    // beside the target.
    input.fire = off < 0.06f && std::abs(pitch - marine.pitch) < 0.08f && distance < 2 * GUN_RANGE;
    const int weapon = best_weapon(marine, distance);
    if (weapon != int(marine.gear.weapon_wanted)) input.weapon = weapon;
    // Leaves the keys that walk has set: the marine goes on to its supply, its goal or, with bare
    // fists, the prey.
    if (distance >= GUN_RANGE || has_errand || weapon == FIST) return;
    // To and fro across its line of fire, and away where it is near.
    input.strafe =
        std::sin((prey.is_boss ? 0.6f : 2.2f) * time) > 0 ? skill.footwork : -skill.footwork;
    const float near = prey.is_boss ? 330 : 190;
    input.forward = distance < near ? -skill.footwork : 0;
    // Tries the other side first, and stands still if that is barred too.
    if (!is_safe_way(game, marine, input)) input.strafe = -input.strafe;
    if (!is_safe_way(game, marine, input)) input.strafe = input.forward = 0;
}

}  // namespace

LocalInput pilot_input(Pilot& pilot, const Game& game, Vec2 goal) {
    auto& [skill, bot, prey, next_glance] = pilot;
    const Player& marine = game.players[game.local_index];
    const Vec2 here = ground(marine.pos);
    // With a glance of 0 it looks every tick. Otherwise the prey stays as last seen, even if it
    // has moved or died since.
    if (bot.clock >= next_glance) {
        prey = nearest_seen(game, marine);
        next_glance = bot.clock + skill.glance;
    }
    // At distance 0 the guns that would hurt oneself drop out, so a marine with rockets alone also
    // closes in.
    const bool boxes = prey && best_weapon(marine, 0) == FIST;
    bot.clock += TICK;
    std::erase_if(bot.avoid_cells, [&](const CellNote& note) { return note.until <= bot.clock; });
    const DistanceField field = bot_distance_field(bot.avoid_cells, game, here);
    const std::optional<Vec2> supply = supply_near(game, marine, field);
    const Vec2 to = supply.value_or(boxes ? ground(prey->point) : goal);
    bot.goal = {.kind = GoalKind::exit, .pos = to};
    // A supply is taken from its own place: what lies near it may be behind a wall.
    bot.route = bot_route_from_field(field, supply ? to : bot_reachable_near(field, to));
    // Without a route it heads straight for the place.
    BotSteer steer{.move = bot_follow_route(bot, game, here).value_or(to - here)};
    // Not in a fight, where standing still can be intended.
    if (!prey) bot_unstick_step(bot, game, here, steer);
    LocalInput input{.second = steer.second_button};
    walk(input, marine, steer.move);
    if (prey) {
        fight(input, game, marine, *prey, skill, supply.has_value());
    } else {
        input.yaw_change = turn_toward(marine.yaw, heading_of(steer.move), skill.turn * TICK);
        input.pitch_rate = turn_toward(marine.pitch, 0, skill.turn * TICK) / TICK;
    }
    return input;
}
