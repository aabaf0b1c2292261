/*
 * Answers the requests that machines leave in tactic.request, at most one in a tick, so that the
 * costly searches are spread out. The chosen machine's surroundings are gathered into a
 * TacticContext, the search that fits its request runs on it, and the result is claimed and
 * started as a tactic. Success and failure both clear the request, through machine_start_tactic or
 * request_fail. Claims are how machines keep apart: each context lists the points that living
 * others hold.
 */
#include <algorithm>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/tactics.h"
#include "levels/world.h"

// Machines ask for a place to fight from. One of them is served in each tick.

namespace {

template <class T, size_t N>
void add_if_room(Few<T, N>& list, const T& entry) {
    // Entries past the capacity are dropped, so is_taken does not see claims beyond the first N.
    if (list.count < N) list.entries[list.count++] = entry;
}

bool is_waiting(const Machine& machine) {
    return machine.tactic.request != TacticRequest::none && machine_can_be_hit(machine);
}

// The search starts at machines_tick and runs round, so low indexes have no lasting priority as
// that counter moves. With 5 machines and a tick of 7 the order is 2, 3, 4, 0, 1. With no machines
// the loop is skipped and the remainder by zero with it.
Machine* next_request(Game& game) {
    const size_t count = game.machines.size();
    for (size_t i = 0; i < count; ++i) {
        Machine& machine = game.machines[(game.squad.machines_tick + i) % count];
        if (is_waiting(machine)) return &machine;
    }
    return nullptr;
}

TacticContext context_of(const Game& game, const Machine& machine, Vec2 last_seen) {
    // The context refers to the squad's points and to the game without owning them, so it must not
    // outlive this step. Reach is speed times pace times 8 within limits: 40 at pace 1 gives 320,
    // and anything below 30 is raised to 240. At 33 of 100 health a machine counts as hurt, at 34
    // not.
    TacticContext context{
        .points = game.squad.cover_points,
        .game = game,
        .me = machine.pos,
        .target = at_height(last_seen, level_floor_at(game.level, last_seen)),
        .reach = clamp(machine_speed(machine) * game.pace * 8, 240, 460),
        .hurt = 3 * machine.health < machine.max_health,
    };
    for (const Machine& other : game.machines) {
        // Its own claim is left out, so it may choose the place it already holds. The dead are
        // skipped, which frees their places.
        if (&other == &machine || !other.alive) continue;
        if (other.tactic.claimed_point) add_if_room(context.claimed, *other.tactic.claimed_point);
        if (other.awake) add_if_room(context.allies, ground(other.pos));
    }
    // The index comes from the address, so the machine must be the element in game.machines and
    // not a copy.
    const size_t target = game.squad.machine_targets[size_t(&machine - game.machines.data())];
    // An index past the players means no target; velocity stays zero and retreating false.
    if (target >= game.players.size()) return context;
    const Player& marine = game.players[target];
    context.target_velocity = ground(marine.velocity);
    const auto& watches = game.squad.marine_watch;
    context.retreating = target < watches.size() && watches[target].retreating &&
                         length(context.target_velocity) > 60;
    return context;
}

// The nearest healthy ally that is closer to the enemy than itself; best a warlock, who can help.
const Machine* refuge_find(const Game& game, const Machine& machine, Vec2 last_seen) {
    const Machine* refuge = nullptr;
    float least = INFINITY;
    for (const Machine& ally : game.machines) {
        if (ally.id == machine.id || !ally.alive || ally.sealed || ally.closed) continue;
        // A refuge needs more than half its health, and must not be regrouping itself, or two
        // machines could run to each other.
        if (2 * ally.health <= ally.max_health || ally.tactic.mode == TacticMode::regroup) continue;
        const float distance = length(ground(ally.pos) - ground(machine.pos));
        if (distance < 120 || distance >= 900) continue;
        if (length(ground(ally.pos) - last_seen) >= length(ground(machine.pos) - last_seen))
            continue;
        // A mender 700 away scores 200 and beats another ally at 250.
        const float score = distance - (has_trait(ally.kind, Trait::mends) ? 500.0f : 0);
        if (score >= least) continue;
        least = score;
        refuge = &ally;
    }
    return refuge;
}

bool regroup_begin(const Game& game, Machine& machine, Vec2 last_seen) {
    const Machine* refuge = refuge_find(game, machine, last_seen);
    if (!refuge) return false;
    // The goal is an ally and not a cover point, so the old place is given back. The ally's
    // position is copied once and does not follow it.
    machine.tactic.claimed_point.reset();
    machine.tactic.point = ground(refuge->pos);
    machine_start_tactic(machine, TacticMode::regroup, 6);
    machine.tactic.squad_signal = SquadAlertKind::falling_back;
    return true;
}

void claim(Machine& machine, const TacticContext& context, size_t point) {
    machine.tactic.claimed_point = point;
    // The index must come from a search on this same context.
    machine.tactic.point = ground(context.points[point].pos);
}

bool point_begin(Machine& machine, const TacticContext& context, std::optional<size_t> point) {
    if (!point) return false;
    claim(machine, context, *point);
    machine_start_tactic(machine, TacticMode::to_point, 9);
    return true;
}

bool cover_begin(Machine& machine, const TacticContext& context, std::optional<PeekSpot> cover) {
    if (!cover) return false;
    claim(machine, context, cover->point);
    machine.tactic.peek_spot = cover->spot;
    machine.tactic.hold_seen_time = 0;
    machine_start_tactic(machine, TacticMode::to_cover, 5);
    return true;
}

bool flank_begin(const Game& game, Machine& machine, const TacticContext& context) {
    // The flank is measured from the first other living spotter, or from the machine itself if
    // there is none.
    const auto spotter = std::ranges::find_if(game.machines, [&](const Machine& other) {
        return &other != &machine && other.alive && other.tactic.spotter;
    });
    const Vec2 anchor = ground((spotter == game.machines.end() ? machine : *spotter).pos);
    if (!point_begin(machine, context, tactic_flank_point(context, anchor))) return false;
    machine.tactic.squad_signal = SquadAlertKind::flanking;
    return true;
}

bool request_serve(const Game& game, Machine& machine) {
    // Without a last sighting there is nothing to search around, and the request fails.
    if (!machine.sight.last_seen) return false;
    const Vec2 last_seen = *machine.sight.last_seen;
    const TacticContext context = context_of(game, machine, last_seen);
    switch (machine.tactic.request) {
        case TacticRequest::fall_back:
            return regroup_begin(game, machine, last_seen);
        case TacticRequest::firing_point:
            return point_begin(machine, context, tactic_firing_point(context));
        case TacticRequest::flank_point:
            return flank_begin(game, machine, context);
        case TacticRequest::peek_cover:
            // If no peek cover is found, the fallback search gets a try; it ranks by other scores
            // and stops after fewer tests.
            if (cover_begin(machine, context, tactic_peek_cover(context))) return true;
            [[fallthrough]];
        case TacticRequest::cover:
        // Not reached from next_request, which passes over machines without a request.
        case TacticRequest::none:
            return cover_begin(machine, context, tactic_fallback_cover(context));
    }
    return false;
}

void request_fail(MachineTactic& tactic) {
    // Left set, the request would make next_request find this machine again.
    tactic.request = TacticRequest::none;
    tactic.mode = TacticMode::none;
    tactic.claimed_point.reset();
    tactic.hold_cycles = 0;
    tactic.cooldown = 3;
    tactic.time = tactic.length = 0;
}

// A shot that has begun may end on the way, but not while the machine gives up its place.
bool stops_for(const Machine& machine, TacticMode mode) {
    if (machine.state == MachineState::crouch) return true;
    if (machine.state != MachineState::windup) return false;
    const bool shoots = machine_current_attack(machine).kind == AttackKind::shot;
    // Depends on the order of TacticMode: regroup and the modes after it cut off a shot too.
    return !shoots || mode >= TacticMode::regroup;
}

}  // namespace

void tactic_request_step(Game& game) {
    Machine* machine = next_request(game);
    if (machine && !request_serve(game, *machine)) request_fail(machine->tactic);
}

// The begin functions set tactic.point first, then call this to restart the clock.
void machine_start_tactic(Machine& machine, TacticMode mode, float seconds) {
    machine.tactic.request = TacticRequest::none;
    machine.tactic.mode = mode;
    machine.tactic.time = 0;
    machine.tactic.length = seconds;
    if (stops_for(machine, mode)) machine_enter_state(machine, MachineState::ready, 0);
    machine.crouched = false;
    machine.walk.replan_time = 0;
}
