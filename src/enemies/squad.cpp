/*
 * Runs the machines of a game for one tick, in the order that machines_update sets. Ids, boss
 * health and targets come first, then the squad's own steps, then the step of each machine.
 * machine_targets links choice and step by index, so game.machines has to keep its order and size
 * in between. What a step wants done comes back as a request and is carried out after the last
 * step, and broods are counted at the end.
 */
#include "enemies/squad.h"

#include <algorithm>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/tactics.h"
#include "game/acting.h"
#include "levels/world.h"

namespace {

// Targets are player indices in a uint8_t, so with fewer than 256 players none of them has this
// value.
constexpr uint8_t NO_TARGET = 255;
constexpr float FARTHEST_SIGHT = 2200;

// Wraps to 1 and not to 0, because 0 marks a machine without an id.
uint8_t next_id(uint8_t id) {
    return id >= LAST_MACHINE_ID ? 1 : id + 1;
}

// More marines face stronger bosses, each at the same share of its health as before.
void boss_scale(Machine& machine, uint8_t marines) {
    if (!has_giant_rig(machine.kind) || machine.marines_counted == marines) return;
    // One marine gives 1, two give 1.6 and four give 2.8. A count of 0 is taken as one.
    const auto factor = [](uint8_t count) {
        return 1 + 0.6f * float(std::max(count, uint8_t{1}) - 1);
    };
    // At least 1, so rounding cannot take the last health of a living boss.
    const auto rounded = [](float health) { return std::max(round_to<int>(health), 1); };
    const int before = std::max(machine.max_health, 1);
    // Dividing by the old factor replaces it instead of piling the new one on top. When a second
    // marine joins, 500 of 1000 becomes 800 of 1600. marines_counted must be updated after this.
    machine.max_health =
        rounded(float(machine.max_health) * factor(marines) / factor(machine.marines_counted));
    if (machine.alive)
        machine.health = rounded(float(machine.health) / float(before) * float(machine.max_health));
    machine.marines_counted = marines;
}

void bosses_scale(Game& game) {
    const auto marines = uint8_t(clamp(game.players.size(), 1, 8));
    for (Machine& machine : game.machines) boss_scale(machine, marines);
}

// The nearest marine; one who bleeds has to be much nearer.
uint8_t target_pick(const Game& game, const Machine& machine) {
    uint8_t target = NO_TARGET;
    float nearest = INFINITY;
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        if (!marine.alive) continue;
        const Vec3 way = marine.pos - machine.pos;
        // Distances are squared, so the factor 4 makes a bleeding marine count as twice as far
        // away: one at 100 loses to another at 190. On a tie the earlier player stays the target.
        const float distance = dot(way, way) * (marine.bleed_out > 0 ? 4 : 1);
        if (distance >= nearest) continue;
        nearest = distance;
        target = uint8_t(i);
    }
    return target;
}

void targets_pick(Game& game) {
    // Built anew with one entry per machine, dead ones included, so that both lists share their
    // indices.
    game.squad.machine_targets.clear();
    for (const Machine& machine : game.machines)
        game.squad.machine_targets.push_back(target_pick(game, machine));
}

// 0 in the dark. Who has just fired is seen as if he stood in full light.
float marine_light(const Game& game, size_t target) {
    const Squad& squad = game.squad;
    if (target < squad.marine_watch.size() && squad.marine_watch[target].fire_memory > 0) return 1;
    const Cell cell = world_cell_at(ground(game.players[target].pos));
    // Outside the level, or without a light value for the cell, the marine counts as fully lit.
    if (!world_has_cell(game.level, cell)) return 1;
    const size_t index = world_index(game.level, cell);
    return index < squad.cell_light.size() ? squad.cell_light[index] : 1;
}

float sight_range(const Game& game, const Machine& machine, size_t target) {
    const Player& marine = game.players[target];
    const float light = marine_light(game, target);
    // From darkness to full light an awake machine sees 420 to 1420 units far, a sleeping one 380
    // to 760.
    const float range = machine.awake ? 1000 * light + 420 : (0.5f * light + 0.5f) * 760;
    // The heavier storm at either end counts. At an exposure of 1 a quarter of the range is left,
    // so 1420 becomes 355.
    const float storm = std::max(world_storm_exposure_at(game.level, ground(marine.pos)).exposure,
                                 world_storm_exposure_at(game.level, ground(machine.pos)).exposure);
    return storm > 0 ? std::min(range, FARTHEST_SIGHT) * (1 - 0.75f * storm) : range;
}

// A blast between the two hides them from each other.
bool blast_hides(const Game& game, Vec2 from, Vec2 to) {
    const Vec2 way = to - from;
    // Leaving early for short ways also keeps the division by the squared length below away from
    // 0.
    if (length(way) <= 200) return false;
    return std::ranges::any_of(game.events, [&](const GameEvent& event) {
        if (event.event_class != EventClass::blast) return false;
        // The share of the way at which the blast lies, 0 at the viewer and 1 at the other end. On
        // a way of 400 it hides from 60 up to 340, if it is less than 50 units off the line.
        // Height does not count.
        const float along = dot(ground(event.pos) - from, way) / dot(way, way);
        return along >= 0.15f && along < 0.85f &&
               length(ground(event.pos) - from - way * along) < 50;
    });
}

bool machine_sees(const Game& game, const Machine& machine, size_t target) {
    const Player& marine = game.players[target];
    const Vec2 there = ground(marine.pos);
    const float distance = length(there - ground(machine.pos));
    if (distance > FARTHEST_SIGHT) return false;
    // Light and storm do not shorten a boss's sight, but blasts, props and the farthest sight
    // still do.
    if (!is_boss_kind(machine.kind) && distance > sight_range(game, machine, target)) return false;
    if (blast_hides(game, ground(machine.pos), there)) return false;
    return world_line_clear_of_props(game.level, machine_aim_point(machine),
                                     raised(marine.pos, -6));
}

// An attack from behind is announced, and so is a repair; else what the step has asked for.
SquadAlertKind alert_of(const Machine& machine, MachineState before) {
    const SquadAlertKind signal = machine.tactic.squad_signal;
    // True just in the tick in which the state changes to windup or crouch, so an attack is
    // announced once and not all through its windup.
    const bool begins = machine.state != before && (machine.state == MachineState::windup ||
                                                    machine.state == MachineState::crouch);
    if (!begins || signal != SquadAlertKind::none) return signal;
    if (machine.sight.out_of_view_time > 0.3f) return SquadAlertKind::unseen_attack;
    const bool mends = machine_current_attack(machine).kind == AttackKind::mend;
    return mends ? SquadAlertKind::mending : SquadAlertKind::none;
}

MachineStepEvent machine_tick(Game& game, size_t index, size_t target) {
    Machine& machine = game.machines[index];
    const Player& marine = game.players[target];
    const bool sees = machine.alive && !machine.sealed && machine_sees(game, machine, target);
    float& sight_time = machine.sight.time;
    // Grows to 9 seconds at most, and a single tick without sight sets it back to 0.
    sight_time = sees ? std::min(sight_time + TICK, 9.0f) : 0;

    // Read before the step changes it, since alert_of compares the two.
    const MachineState before = machine.state;
    const MachineStepEvent event =
        machine_step(game, machine, raised(marine.pos, -EYE_HEIGHT), sees);
    const SquadAlertKind alert = alert_of(machine, before);
    if (alert != SquadAlertKind::none) squad_post_alert(game, index, alert);
    // Cleared after the alert is posted, or the same signal would go out again in the next tick.
    machine.tactic.squad_signal = SquadAlertKind::none;
    return event;
}

// Without a marine to fight the living stand still, like those that the proving ground holds.
std::vector<MachineRequest> machines_tick(Game& game) {
    std::vector<MachineRequest> requests;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        Machine& machine = game.machines[i];
        const uint8_t target = game.squad.machine_targets[i];
        const bool lives = machine.alive && !machine.sealed;
        if (target == NO_TARGET || (lives && machine.waits)) {
            // The dead and the sealed are stepped even without a target, so that their clocks run
            // on. Whatever event this step returns is dropped.
            if (!lives) machine_step(game, machine, {}, false);
            continue;
        }
        const MachineStepEvent event = machine_tick(game, i, target);
        // Holds indices, which carry_out looks up again, so they have to stay valid until all
        // requests are done.
        if (event.kind != StepEventKind::none) requests.push_back({i, target, event});
    }
    return requests;
}

void request_carry_out(Game& game, const MachineRequest& request) {
    // Kind and scale are copied first, so the lines after the request do not depend on what it
    // does to game.machines.
    const MachineKind kind = game.machines[request.machine].kind;
    const float scale = machine_scale(game.machines[request.machine]);
    const size_t count = game.projectiles.size();
    {
        const Acting acting(game, {.machine = kind});
        run_machine_request(game, request);
    }
    // Projectiles from the old count on are the ones this request has added. That holds as long as
    // a request appends them at the end and removes none.
    for (size_t i = count; i < game.projectiles.size(); ++i) {
        game.projectiles[i].source_kind = kind;
        game.projectiles[i].impact_scale = scale;
    }
}

void broods_count(Game& game) {
    for (Machine& mother : game.machines) {
        if (mother.kind != MachineKind::boss_broodmother) continue;
        // Counted afresh each tick, so children that died or are gone drop out by themselves. They
        // are matched by the mother's id, which is why ids are given first.
        mother.attack.brood_count =
            uint8_t(std::ranges::count_if(game.machines, [&](const Machine& machine) {
                return machine.alive && machine.parent_id == mother.id;
            }));
    }
}

}  // namespace

void machines_update(Game& game) {
    machines_give_ids(game);
    bosses_scale(game);
    game.squad.machines_tick += 1;
    targets_pick(game);
    squad_update(game);
    tactic_request_step(game);
    squad_hear_alerts(game);
    // What the steps ask for waits until all have moved.
    for (const MachineRequest& request : machines_tick(game)) request_carry_out(game, request);
    // After the requests, so that the count includes what they have changed in this tick.
    broods_count(game);
}

void machines_give_ids(Game& game) {
    const auto is_taken = [&](uint8_t id) {
        return std::ranges::find(game.machines, id, &Machine::id) != game.machines.end();
    };
    for (Machine& machine : game.machines) {
        if (machine.id != 0) continue;
        // The search starts after the last id given, so an id that has just become free is not
        // handed out again until the others have had their turn.
        uint8_t id = next_id(game.squad.last_machine_id);
        // The first candidate and up to LAST_MACHINE_ID - 1 further ones cover each id once, so
        // the search ends even when all are taken.
        for (int tries = 1; tries < LAST_MACHINE_ID && is_taken(id); ++tries) id = next_id(id);
        if (is_taken(id)) return;  // all of them are; the next tick tries again
        machine.id = game.squad.last_machine_id = id;
    }
}
