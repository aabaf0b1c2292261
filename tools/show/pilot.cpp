/*
 * Steers the local marine for one tick. The nearest machine it notices, its guns and the supplies
 * close by decide which cell it makes for; a search over the level gives the next cell on the way,
 * and the movement keys are set toward that. If a machine is noticed, the fighting code then takes
 * over the view and, at close range, the movement keys too. Nothing is kept between calls: what
 * varies over time comes from the game's clock and the skill's habit.
 */
#include "pilot.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <optional>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "levels/world.h"

namespace {

constexpr float STEP_UP = 24;
constexpr float STEP_DOWN = 60;
constexpr float SIGHT = 900;
constexpr float GUN_RANGE = 420;  // farther away it walks on and shoots

// Says whether a way may lead through a cell. The bounds are checked first, because the later
// tests look the cell up in the level. A cell is also refused when its centre is less than 36
// units from a vault, or too tight for a circle of 17.
bool is_walkable(const Game& game, Cell cell) {
    const Level& level = game.level;
    if (!world_has_cell(level, cell) || !world_cell_is_open(level, cell)) return false;
    if (level.liquid[world_index(level, cell)]) return false;
    const Door* door = world_door_at(level, cell);
    if (door && door->locked) return false;
    const Vec2 centre = cell_centre(cell);
    for (const Vault& vault : level.vaults)
        if (length(centre - ground(vault.pos)) < 36) return false;
    return world_circle_fits(level, centre, 17, world_floor_at(level, cell), true);
}

float turn_toward(float from, float to, float most) {
    // The remainder brings the difference into half a turn either way, so the turn takes the short
    // side: from 3.0 to -3.0 the difference of -6.0 becomes about 0.28.
    return clamp(std::remainder(to - from, TAU), -most, most);
}

// Before its eyes, or close enough to be heard.
bool is_noticed(const Player& marine, Vec3 point) {
    constexpr float VIEW = 0.65f, HEARING = 200;
    const Vec3 to = point - marine.pos;
    // Yaw is measured from the x axis toward z, hence the order of the arguments. VIEW reaches to
    // both sides, 1.3 radians in all.
    const float off = std::abs(std::remainder(std::atan2(to.z, to.x) - marine.yaw, TAU));
    return off < VIEW || length(to) < HEARING;
}

// The result points into game.machines, so it holds only as long as that list is not changed. Null
// means that nothing is noticed.
const Machine* nearest_seen(const Game& game, const Player& marine) {
    const Machine* nearest = nullptr;
    float best = SIGHT;
    for (const Machine& machine : game.machines) {
        const Vec3 point = machine_aim_point(machine);
        if (!machine_can_be_hit(machine) || !is_noticed(marine, point)) continue;
        const float distance = length(point - marine.pos);
        // Distance is compared first, so that the line through the level is traced only for a
        // machine that would become the nearest.
        if (distance >= best || !world_line_clear(game.level, marine.pos, point)) continue;
        best = distance;
        nearest = &machine;
    }
    return nearest;
}

// The best gun that has rounds; rockets only where they do not hurt oneself.
int best_weapon(const Player& marine, float distance) {
    constexpr std::array<int, 6> BY_WORTH{LIGHTNING, RAILGUN, ROCKET_LAUNCHER,
                                          NAILGUN,   SHOTGUN, FIST};
    for (const int slot : BY_WORTH) {
        const WeaponAmmo& gun = WEAPON_AMMO_TABLE[size_t(slot)];
        if (slot == ROCKET_LAUNCHER && distance < 200) continue;
        if (marine_owns(marine, size_t(slot)) && marine.gear.ammo[gun.pool] >= gun.per_shot)
            return slot;
    }
    return FIST;
}

// Nails count only once the gun for them is owned. Kinds without a case, such as fuses, are not
// fetched as supplies and have to be the caller's goal.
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

// What the marine lacks, if it is a few steps away. Counted in steps, so that each step brings it
// nearer.
std::optional<Cell> supply_near(const Game& game, const Player& marine) {
    std::optional<Cell> nearest;
    // Both the limit and the best so far: a supply has to be fewer than 15 steps away.
    size_t best = 15;
    for (const Pickup& pickup : game.pickups) {
        if (pickup.taken || !is_needed(marine, pickup.kind)) continue;
        // The straight distance spares a search through the level for a pickup that is too far
        // off.
        if (length(pickup.pos - ground(marine.pos)) >= float(best) * CELL_SIZE) continue;
        const Cell cell = world_cell_at(pickup.pos);
        const size_t steps = pilot_way(game, world_cell_at(ground(marine.pos)), cell).size();
        // No steps means that there is no way, or that the marine already stands in that cell.
        if (steps == 0 || steps >= best) continue;
        best = steps;
        nearest = cell;
    }
    return nearest;
}

// Walks along a heading of the world, whatever the marine looks at; aside where something stops it.
void walk(LocalInput& input, const Game& game, const Player& marine, float heading) {
    // Below a speed of 20 it counts as stopped, also when it is just setting off. The heading then
    // swings aside by 1.4 radians, about 80 degrees, and the side changes whenever the sine
    // changes sign, each 1.57 units of the clock.
    const bool is_stopped = length(ground(marine.velocity)) < 20;
    if (is_stopped) heading += std::sin(2 * game.clock) > 0 ? 1.4f : -1.4f;
    // The heading is split into a part along the view and a part across it. A heading a quarter
    // turn from the yaw gives forward 0 and strafe 1.
    input.forward = std::cos(heading - marine.yaw);
    input.strafe = std::sin(heading - marine.yaw);
}

// The ground to which the keys take the marine next: neither a pit nor a deep drop.
bool is_safe_way(const Game& game, const Player& marine, const LocalInput& input) {
    constexpr float AHEAD = 48;
    const Vec2 ahead = heading_direction(marine.yaw);
    // Puts together again what walk splits: the second vector is the view direction turned by a
    // quarter.
    const Vec2 way = ahead * input.forward + Vec2{-ahead.z, ahead.x} * input.strafe;
    // The divisor is at least 1, so that without keys the marine's own place is tested and nothing
    // is divided by zero. Slower steps look less far: strafing alone at 0.6 tests 28.8 units away.
    const Vec2 there = ground(marine.pos) + way * (AHEAD / std::max(length(way), 1.0f));
    if (world_cell_is_wet(game.level, world_cell_at(there))) return false;
    // The marine's position is at its eyes, so the eye height comes off before the floors are
    // compared.
    const float drop = marine.pos.y - EYE_HEIGHT - level_floor_at(game.level, there);
    return drop < STEP_DOWN;
}

// Runs after walk and relies on the keys set there. The early return leaves them alone, so the
// marine shoots while it walks on, fetches supplies or closes in with its fists.
void fight(LocalInput& input, const Game& game, const Player& marine, const Machine& machine,
           const PilotSkill& skill) {
    const Vec3 to = machine_aim_point(machine) - marine.pos;
    const float distance = std::hypot(to.x, to.z);
    const float yaw = std::atan2(to.z, to.x), pitch = std::atan2(to.y, distance);
    // Habit shifts the time by 7 for each unit, so players of one skill wander and dodge at
    // different moments.
    const float time = game.clock + 7 * skill.habit;
    // Two sines of different speed make the drift uneven, and half their sum stays within
    // aim_error to either side.
    const float wander = skill.aim_error * (std::sin(1.9f * time) + std::sin(3.1f * time)) / 2;
    input.yaw_change = turn_toward(marine.yaw, yaw + wander, skill.turn * TICK);
    // The yaw is given as the turn of this tick but the pitch as a rate, hence the division by
    // TICK.
    input.pitch_rate = turn_toward(marine.pitch, pitch + wander / 3, skill.turn * TICK) / TICK;
    const float off = std::abs(std::remainder(yaw + wander - marine.yaw, TAU));
    // Yaw is compared with the wandering aim, not with the machine itself, so an unsure marine
    // also fires when it points beside its target.
    input.fire = off < 0.06f && std::abs(pitch - marine.pitch) < 0.08f && distance < 2 * GUN_RANGE;
    const int weapon = best_weapon(marine, distance);
    if (weapon != int(marine.gear.weapon_wanted)) input.weapon = weapon;
    const bool has_errand = supply_near(game, marine).has_value();
    if (distance >= GUN_RANGE || has_errand || weapon == FIST) return;
    // To and fro across its line of fire, and away where it is near.
    const bool is_boss = is_boss_kind(machine.kind);
    input.strafe = std::sin((is_boss ? 0.6f : 2.2f) * time) > 0 ? skill.footwork : -skill.footwork;
    const float near = is_boss ? 330 : 190;
    input.forward = distance < near ? -skill.footwork : 0;
    // The other side is tried with the same step back; if that ground is bad too, the marine
    // stands still.
    if (!is_safe_way(game, marine, input)) input.strafe = -input.strafe;
    if (!is_safe_way(game, marine, input)) input.strafe = input.forward = 0;
}

}  // namespace

// A breadth-first search, so the way has the fewest steps. For each cell reached, next holds the
// neighbour one step nearer the goal; a negative x marks a cell not yet reached.
std::vector<Cell> pilot_way(const Game& game, Cell from, Cell to) {
    constexpr std::array<Cell, 4> SIDES{
        {{1, 0}, {-1, 0}, {0, 1}, {0, -1}}
    };
    const Level& level = game.level;
    if (!world_has_cell(level, from) || !world_has_cell(level, to)) return {};
    // Backward from the goal, so that the way can be read forward.
    std::vector<Cell> next(level.kind.size(), Cell{-1, -1});
    std::deque<Cell> open{to};
    // The goal points to itself, which marks it as reached. It is not tested with is_walkable, so
    // a way may end in a cell through which none could lead.
    next[world_index(level, to)] = to;
    while (!open.empty() && next[world_index(level, from)].x < 0) {
        const Cell cell = open.front();
        open.pop_front();
        for (const Cell side : SIDES) {
            const Cell before = cell + side;
            if (!world_has_cell(level, before) || next[world_index(level, before)].x >= 0) continue;
            // The search goes backward but the marine walks from before to cell, so the rise is
            // taken in that direction: 24 up at most, 60 down.
            const float rise = world_floor_at(level, cell) - world_floor_at(level, before);
            // The start is exempt, because the marine may already stand where is_walkable would
            // refuse.
            const bool free = before == from || is_walkable(game, before);
            if (!free || rise > STEP_UP || rise < -STEP_DOWN) continue;
            next[world_index(level, before)] = cell;
            open.push_back(before);
        }
    }
    std::vector<Cell> way;
    if (next[world_index(level, from)].x < 0) return way;
    // The cell moves on before it is added, which leaves out the start and takes in the goal. If
    // both are the same, the way is empty.
    for (Cell cell = from; cell != to;) way.push_back(cell = next[world_index(level, cell)]);
    return way;
}

LocalInput pilot_input(const Game& game, Cell goal, const PilotSkill& skill) {
    const Player& marine = game.players[game.local_index];
    const Machine* machine = nearest_seen(game, marine);
    // At distance 0 best_weapon passes over the rocket launcher, so a marine with nothing but
    // rockets also makes for the machine instead of the goal.
    const bool boxes = machine && best_weapon(marine, 0) == FIST;
    const Cell there = boxes ? world_cell_at(ground(machine->pos)) : goal;
    // A supply close by goes before both the goal and a machine to be boxed.
    const Cell to = supply_near(game, marine).value_or(there);
    LocalInput input;
    const std::vector<Cell> way = pilot_way(game, world_cell_at(ground(marine.pos)), to);
    // Without a way it heads straight for the target's centre, which also serves when it is
    // already in that cell.
    const Vec2 next = cell_centre(way.empty() ? to : way.front());
    const float heading = std::atan2(next.z - marine.pos.z, next.x - marine.pos.x);
    walk(input, game, marine, heading);
    if (machine) {
        fight(input, game, marine, *machine, skill);
    } else {
        input.yaw_change = turn_toward(marine.yaw, heading, skill.turn * TICK);
        input.pitch_rate = turn_toward(marine.pitch, 0, skill.turn * TICK) / TICK;
    }
    return input;
}
