
/*
 * Turns a machine's call into something the others react to a moment later. Posting notes the call
 * in a short list of recent alerts and, for the kinds that tell where a marine is, also queues a
 * position with a countdown. Once per call the hearing step runs the countdowns, and a position
 * that has run out goes to every machine that would listen and stands in earshot. The spotter step
 * in squad_roles.cpp feeds the same queue.
 */
#include "enemies/enemies.h"
#include "enemies/squad.h"
#include "levels/world.h"

// What machines call out to each other, and how the others hear it a moment later.

namespace {

bool tells_where(SquadAlertKind kind) {
    return kind == SquadAlertKind::target_spotted || kind == SquadAlertKind::falling_back;
}

bool is_in_earshot(const Level& level, const Machine& machine, Vec3 source) {
    const float distance = length(ground(machine.pos) - ground(source));
    if (distance <= 1 || distance >= 430) return false;  // the caller itself stands at the source
    // Below 215 props do not matter; from there up to 430 the line must be clear, so a machine at
    // 300 behind a prop hears nothing.
    return distance < 215 ||
           world_line_clear_of_props(level, source + Vec3{0, 40, 0}, machine_aim_point(machine));
}

// Not while it sleeps behind pylons, lies shut, or sees somebody itself.
bool would_listen(const Machine& machine, bool wakes_sleepers) {
    const bool shut = machine.closed && machine.kind != MachineKind::driller;
    const bool busy = machine.awake && machine.sight.unseen_time < 1.4f;
    return machine.alive && !machine.sealed && !shut && !busy && (machine.awake || wakes_sleepers);
}

void machine_hear(Machine& machine, const AlertPosition& alert) {
    MachineSight& sight = machine.sight;
    sight.noise_point = ground(alert.source);
    sight.noise_look_time = 2.6f;
    // This test needs the old awake flag, so it must come before the machine is marked awake.
    if (!machine.awake && !machine.closed && machine.state == MachineState::ready)
        machine_enter_state(machine, MachineState::alert, timings_of(machine.kind).alert_length);
    machine.awake = machine.ever_awake = true;
    sight.notice = 0;
    sight.last_seen = alert.point;
    // Exactly the limit in would_listen: at 1.4 the machine no longer counts as busy and can hear
    // the next alert too.
    sight.unseen_time = 1.4f;
    machine.walk.chase_point.reset();
    machine.walk.replan_time = 0;
}

}  // namespace

void squad_post_alert(Game& game, size_t machine, SquadAlertKind kind) {
    Squad& squad = game.squad;
    const Machine& caller = game.machines[machine];
    squad.alert_seq += 1;
    if (squad.alerts.size() >= MAX_ALERTS) squad.alerts.erase(squad.alerts.begin());
    squad.alerts.push_back(
        {.seq = squad.alert_seq, .machine = caller.id, .kind = kind, .fresh = true});
    if (!tells_where(kind) || !caller.sight.last_seen) return;
    squad.alert_positions.push_back({.point = *caller.sight.last_seen,
                                     .source = caller.pos,
                                     .time = 0.7f,
                                     .wakes_sleepers = true});
}

void squad_hear_alerts(Game& game) {
    std::vector<AlertPosition>& alerts = game.squad.alert_positions;
    for (size_t i = 0; i < alerts.size();) {
        alerts[i].time -= TICK;
        if (alerts[i].time > 0) {
            ++i;
            continue;
        }
        // Copied first, because the last entry now takes this slot. The index stays, so the entry
        // moved here still gets its countdown in this call.
        const AlertPosition alert = alerts[i];
        alerts[i] = alerts.back();
        alerts.pop_back();
        for (Machine& machine : game.machines)
            if (would_listen(machine, alert.wakes_sleepers) &&
                is_in_earshot(game.level, machine, alert.source))
                machine_hear(machine, alert);
    }
}
