/*
 * Builds in each tick the picture that the machines share and derives their permissions from it.
 * The marines' habits are measured first, then copied into each living machine's sight along with
 * whether its target looks at it, and the turns to shoot are given out on that basis. Roles,
 * spotting and mending follow at longer intervals, while the push that keeps machines apart is
 * spread over four ticks. Targets and the tick counter are only read here, so they must be set
 * before.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/squad.h"
#include "enemies/squad_roles.h"
#include "levels/world.h"

// What the machines know together: how the marines fight, who may shoot, who keeps out of whose
// way, who calls for help.

namespace {

// The marine that the machine hunts; none when all are dead.
const Player* target_of(const Game& game, size_t machine) {
    const uint8_t target = game.squad.machine_targets[machine];
    return target < game.players.size() ? &game.players[target] : nullptr;
}

// --- The marines' habits

const Machine* nearest_hunter(const Game& game, size_t target) {
    const Machine* nearest = nullptr;
    float least = INFINITY;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        // A machine that has not seen its target for 5 no longer counts as hunting it.
        if (!machine.alive || !machine.awake || machine.sight.unseen_time >= 5) continue;
        if (game.squad.machine_targets[i] != target) continue;
        const float distance = length(ground(machine.pos) - ground(game.players[target].pos));
        if (distance >= least) continue;
        least = distance;
        nearest = &machine;
    }
    return nearest;
}

void marine_watch_step(const Game& game, size_t target, MarineWatch& watch) {
    const Player& marine = game.players[target];
    // Stands at 0.7 while the gun flashes and then runs down. It comes before the early return, so
    // it also fades when nobody hunts the marine.
    watch.fire_memory =
        marine.gear.flash_time > 0 ? 0.7f : std::max(watch.fire_memory - TICK, 0.0f);
    const Machine* hunter = nearest_hunter(game, target);
    if (!hunter || !marine.alive) {
        watch.anchor_time = watch.approach = 0;
        watch.camping = watch.rushing = watch.retreating = false;
        return;
    }
    const Vec2 way = ground(hunter->pos) - ground(marine.pos);
    // The part of the marine's velocity that points at the hunter, as a share of running speed: 1
    // is a straight run at it, -1 straight away. The lower bound of 1 prevents a division by zero
    // when both stand on one spot.
    const float speed =
        dot(ground(marine.velocity), way) / std::max(length(way), 1.0f) / (game.pace * RUN_SPEED);
    // Each call closes 1/180 of the gap, so a brief dodge hardly counts. At a steady speed of 1 it
    // takes about 108 calls from 0 to pass the 0.45 for rushing.
    watch.approach += (speed - watch.approach) / 180;
    // Moving about within 95 of the anchor still counts as staying; one step beyond sets a new
    // anchor and starts the time again.
    if (length(ground(marine.pos) - watch.anchor) <= 95) {
        watch.anchor_time += TICK;
    } else {
        watch.anchor = ground(marine.pos);
        watch.anchor_time = 0;
    }
    watch.camping = watch.anchor_time > 4;
    watch.rushing = watch.approach > 0.45f;
    watch.retreating = watch.approach < -0.35f;
}

void marines_watch(Game& game) {
    auto& watches = game.squad.marine_watch;
    for (size_t i = 0; i < std::min(game.players.size(), watches.size()); ++i)
        marine_watch_step(game, i, watches[i]);
}

// --- What a machine knows of its target

void view_step(Machine& machine, const Player& marine) {
    MachineSight& sight = machine.sight;
    const Vec2 way = ground(machine.pos) - ground(marine.pos);
    // How far the marine would have to turn to face the machine, in radians; 0.78 is about 45
    // degrees to either side.
    const float off = std::abs(angle_wrap(heading_of(way) - marine.yaw));
    const bool sees = sight.time > 0;
    machine.in_view = sees && off < 0.78f;
    sight.out_of_view_time = machine.in_view ? 0 : std::min(sight.out_of_view_time + TICK, 9.0f);
    // The angle that counts as aiming shrinks with distance: for a radius of 20 it is 0.13 at 280
    // and about 0.06 at 1000. The added 0.03 keeps far machines from becoming impossible to aim
    // at.
    const float width = stats_of(machine.kind).radius * 1.4f / std::max(length(way), 1.0f) + 0.03f;
    const bool aimed_at = sees && off < width;
    sight.aimed_at_time = aimed_at ? std::min(sight.aimed_at_time + TICK, 2.0f)
                                   : std::max(sight.aimed_at_time - 1.0f / 24, 0.0f);
}

void machines_view(Game& game) {
    constexpr std::array<float, 3> SKILL_BY_RANK{0.2f, 0.45f, 1};
    for (size_t i = 0; i < game.machines.size(); ++i) {
        Machine& machine = game.machines[i];
        if (!machine.alive) continue;
        machine.sight.aim_skill = SKILL_BY_RANK[size_t(machine.rank)];
        const Player* marine = target_of(game, i);
        if (marine) view_step(machine, *marine);
        const uint8_t target = game.squad.machine_targets[i];
        const auto& watches = game.squad.marine_watch;
        // A target without an entry gets a default watch, so habits of an earlier target do not
        // stay behind.
        const MarineWatch watch = target < watches.size() ? watches[target] : MarineWatch{};
        machine.sight.target_camping = watch.camping;
        machine.sight.target_rushing = watch.rushing;
    }
}

// --- Who may shoot

bool is_shooting(const Machine& machine) {
    using enum AttackKind;
    const bool busy =
        machine.state == MachineState::windup || machine.state == MachineState::attack;
    if (!machine.alive || !has_trait(machine.kind, Trait::shoots_in_turn) || !busy) return false;
    const AttackKind kind = machine_current_attack(machine).kind;
    return kind == shot || kind == throw_ || kind == lob || kind == pods || kind == rail ||
           kind == arc;
}

// A few shoot at a time, and only one of them from where the marine does not look. Shots that fall
// together lead their target by different shares, so that no single step avoids them all.
void tokens_hand_out(Game& game) {
    constexpr std::array<float, 3> LEADS{1, 0.1f, 0.55f};
    std::vector<Machine>& machines = game.machines;
    const int budget = squad_allowance(game, {2, 2, 3, 4, 5, 4});
    const auto busy = int(std::ranges::count_if(machines, is_shooting));
    bool hidden = std::ranges::any_of(
        machines, [](const Machine& machine) { return is_shooting(machine) && !machine.in_view; });
    // More may be shooting than the budget allows, for example after a marine has died and lowered
    // it.
    int free = std::max(budget - busy, 0);
    for (size_t i = 0; i < machines.size(); ++i) {
        // The start moves on by one with each tick, so the front of the list is not served first
        // every time.
        Machine& machine = machines[(game.squad.machines_tick + i) % machines.size()];
        if (!machine.alive || !has_trait(machine.kind, Trait::shoots_in_turn)) continue;
        const MachineSight& sight = machine.sight;
        const bool ready = machine.awake && machine.attack.ready_in <= 0 &&
                           sight.unseen_time < 4.5f && machine.state == MachineState::ready;
        // From outside the marine's view a machine gets a turn only after a sight time above 1 and
        // while no other hidden one shoots. A sight time of exactly 0 passes without that
        // condition.
        const bool wanted = machine.in_view || sight.time == 0 || (sight.time > 1 && !hidden);
        const bool granted = ready && wanted && free > 0;
        // A token lasts one tick unless it is used: whoever is already shooting keeps it, all
        // others must be granted it anew.
        machine.tactic.has_token = granted || is_shooting(machine);
        if (!granted) continue;
        if (budget >= 2 && busy > 0)
            machine.sight.lead_factor = LEADS[size_t(busy + budget - free) % LEADS.size()];
        free -= 1;
        hidden |= !machine.in_view;
    }
}

// --- Room between machines

void crowd_push_step(const Game& game, Machine& machine) {
    constexpr float ROOM = 58;
    machine.walk.crowd_push = {};
    machine.sight.look_point.reset();
    for (const Machine& other : game.machines) {
        if (&other == &machine || !other.alive) continue;
        const Vec2 way = ground(machine.pos) - ground(other.pos);
        const float distance = length(way);
        // Takes the first moving neighbour within 260 in list order, which need not be the
        // nearest.
        if (!machine.sight.look_point && distance < 260 && other.walk.moved)
            machine.sight.look_point = ground(other.pos);
        // A buried machine does not push one that stands above it, but is itself pushed by those
        // above.
        const bool is_below = machine_is_buried(other) && !machine_is_buried(machine);
        if (distance <= 0.01f || distance >= ROOM || is_below) continue;
        // Dividing by the distance gives the direction, and the rest its strength: at 29, half of
        // ROOM, the push is 0.5. Several neighbours add up. The test for 0.01 above keeps this
        // from dividing by zero.
        machine.walk.crowd_push += way * ((1 - distance / ROOM) / distance);
    }
}

// A quarter of them in each tick.
void crowd_push(Game& game) {
    // In between, a machine keeps the push from its last turn, up to three ticks old.
    for (size_t i = game.squad.machines_tick % 4; i < game.machines.size(); i += 4)
        crowd_push_step(game, game.machines[i]);
}

// --- Whom a warlock mends: the one that is worst off, in reach and in sight

void mend_target_step(const Game& game, Machine& warlock) {
    warlock.attack.mend_target = 0;
    // Starts as the limit and then becomes the lowest share found, so only machines below 65
    // percent are considered and the worst off wins.
    float lowest = 0.65f;
    for (const Machine& ally : game.machines) {
        if (ally.id == warlock.id || !ally.alive || ally.sealed || ally.closed) continue;
        const float health = float(ally.health) / float(ally.max_health);
        if (health >= lowest || length(ground(ally.pos) - ground(warlock.pos)) >= 470) continue;
        if (!world_line_clear_of_props(game.level, machine_aim_point(warlock),
                                       machine_aim_point(ally)))
            continue;
        lowest = health;
        warlock.attack.mend_target = ally.id;
    }
}

void mend_targets_step(Game& game) {
    for (Machine& machine : game.machines)
        if (has_trait(machine.kind, Trait::mends) && machine.alive && machine.awake)
            mend_target_step(game, machine);
}

}  // namespace

// The order matters: machines_view reads the habits from marines_watch, and both the tokens and
// the rush scores read the view. The mending targets are renewed every 15 ticks, so machine_mend
// must cope with one that has died since.
void squad_update(Game& game) {
    const uint32_t tick = game.squad.machines_tick;
    marines_watch(game);
    machines_view(game);
    tokens_hand_out(game);
    if (tick % 6 == 0) squad_rush_step(game);
    crowd_push(game);
    if (tick % 60 == 0) squad_spotter_step(game);
    if (tick % 15 == 0) mend_targets_step(game);
}
