/*
 * Moves the whole game on by one tick. game_tick_update saves the old positions, then asks in turn
 * whether a pause, the ending or a finished sector takes this tick, and returns early if so.
 * Otherwise marines act first, then the works of the sector, machines, guards and shots, and the
 * tail cleans up and checks for the end. The steps share nothing but the Game, so a later one sees
 * what the earlier ones did in the same tick. With is_predicted set, some steps that decide things
 * are left out.
 */
#include "game/game_tick.h"

#include <algorithm>

#include "enemies/dying.h"
#include "enemies/lash.h"
#include "enemies/parts.h"
#include "enemies/squad.h"
#include "enemies/titan_fight.h"
#include "game/downed.h"
#include "game/drains.h"
#include "game/ending.h"
#include "game/game_messages.h"
#include "game/game_ready.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "game/hides.h"
#include "game/loot.h"
#include "game/pools.h"
#include "game/shots.h"
#include "game/vaults.h"
#include "game/wardens.h"

namespace {

constexpr float SHAKE_FALL = 2.2f;  // a second

void input_sequences_note(Game& game, std::span<const TaggedInput> inputs) {
    for (const auto& [seat, input] : inputs) {
        // 0 stands for an input without a number and must not overwrite the last one noted.
        if (input.sequence == 0) continue;
        const auto marine = std::ranges::find(game.players, seat, &Player::id);
        if (marine != game.players.end()) marine->input.seq = int(input.sequence);
    }
}

void hit_marks_step(std::vector<MachineHitMark>& marks) {
    for (MachineHitMark& mark : marks) mark.age += TICK;
    std::erase_if(marks, [](const MachineHitMark& mark) { return mark.age >= HIT_MARK_LIFE; });
}

void squad_alerts_step(std::vector<SquadAlert>& alerts) {
    for (SquadAlert& alert : alerts) {
        alert.age += TICK;
        // The marks are cleared before the machines act, so an alert marked fresh later in this
        // tick keeps its mark until the next one.
        alert.fresh = false;
    }
    std::erase_if(alerts, [](const SquadAlert& alert) { return alert.age >= ALERT_LIFE; });
}

// What passes by itself, also while everybody is down.
void timed_lists_step(Game& game) {
    beams_step(game.beams);
    hit_marks_step(game.machine_hits);
    squad_alerts_step(game.squad.alerts);
    screen_step(game);
}

void play_clocks_step(Game& game) {
    // This runs in ticks of play alone, so the next stop arms the restart anew and its delay
    // begins from there.
    game.restart_armed = false;
    game.all_down_grace = std::max(game.all_down_grace - TICK, 0.0f);
    game.run.time += TICK;
    for (Player& marine : game.players) {
        if (!marine.alive) marine.dead_time += TICK;
    }
}

void marines_step(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs) {
    Player& own = game.players[game.local_index];
    own.no_harm = game.cheat.no_harm;
    own.door_pass = game.cheat.door_pass;
    // A marine alone cannot be downed. It is worked out each tick because marines come and go.
    for (Player& marine : game.players) marine.can_be_downed = game.players.size() > 1;

    marine_input_step(game, game.local_index, local);
    for (const auto& [seat, input] : inputs) {
        const auto marine = std::ranges::find(game.players, seat, &Player::id);
        // An input whose seat has no marine is dropped.
        if (marine == game.players.end()) continue;
        marine_input_step(game, size_t(marine - game.players.begin()), input);
    }
    marines_entry_step(game);
}

void sector_works_step(Game& game) {
    doors_step(game);
    lifts_step(game);
    if (!game.is_predicted) closets_step(game);
    lifts_call_step(game);
    pools_step(game);
    pools_contact_step(game);
    pools_steam_step(game, TICK);
    sandstorm_step(game);
    drop_loads_step(game);
    drop_loads_land(game);
    meteor_shower_step(game);
    pickups_step(game);
    vaults_step(game);
}

void machines_step(Game& game) {
    machines_update(game);
    titan_fight_tick(game);
    machines_contact_step(game);
    machines_dying_step(game);
}

void fallen_step(Game& game) {
    if (game.is_predicted) return;
    // The indices are fetched once, before the loop, so nothing in it may remove a machine. The
    // dead leave the list later, in tick_tail_step. A kill is credited where the damage call
    // returns true.
    for (const size_t machine : machines_fallen(game))
        if (machine_apply_damage(game.machines[machine], 99999))
            machine_credit_kill(game, machine, {});
}

// What the citadel and the gates do.
void guards_step(Game& game) {
    wardens_step(game);
    eyes_step(game);
    sections_step(game);
    fallen_step(game);
    seals_step(game);
    cell_sets_step(game);
}

}  // namespace

void beams_step(std::vector<Beam>& beams) {
    for (Beam& beam : beams) {
        beam.time_left -= TICK;
        // Falls in a straight line: with 0.5 left of a duration of 2 the strength is 0.25. A beam
        // without a duration keeps the strength it was given.
        if (beam.time_left > 0 && beam.duration > 0) beam.strength = beam.time_left / beam.duration;
    }
    std::erase_if(beams, [](const Beam& beam) { return beam.time_left <= 0; });
}

void screen_step(Game& game) {
    HudState& hud = game.hud;
    hud.banner.time -= TICK;
    messages_step(game);
    hud.shake = std::max(hud.shake - SHAKE_FALL * TICK, 0.0f);
    // The shake above falls by a fixed amount a tick, the flash by a share of what is left, so it
    // fades ever more slowly. The lower bound matters when fade * TICK is above 1.
    hud.flash.strength =
        std::max(hud.flash.strength - hud.flash.strength * hud.flash.fade * TICK, 0.0f);
}

void local_dead_time_step(Game& game) {
    const bool is_dead =
        game.local_index < game.players.size() && !game.players[game.local_index].alive;
    game.crew.local_dead_time = is_dead ? game.crew.local_dead_time + TICK : 0;
}

void game_tick_update(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs) {
    // Comes before anything moves, and before the returns below: frames drawn in a pause then find
    // equal places on both sides and stand still.
    game_save_previous_positions(game);
    game.clock += TICK;
    // Noted ahead of the returns, so inputs are acknowledged in a pause as well.
    input_sequences_note(game, inputs);
    if (game.ready_up.state == 1) return ready_up_step(game, local, inputs);

    timed_lists_step(game);
    // Needed in ticks of play too, though the result goes unused there. It keeps the list of
    // holders fresh, so a button already held when the sector ends is no new press.
    const bool restart_pressed = restart_presses_step(game, local, inputs);
    if (ending_step(game, local)) return;
    if (game.end_state != EndState::running) return restart_wait_step(game, restart_pressed);

    play_clocks_step(game);
    respawn_step(game, local, inputs);
    if (!game.is_predicted) downed_step(game);
    local_dead_time_step(game);
    message_log_step(game);
    // marines_step takes the local marine from the list by index and cannot do with an empty one.
    // The clocks and messages above still run without marines.
    if (game.players.empty()) return;

    marines_step(game, local, inputs);
    sector_works_step(game);
    machines_step(game);
    guards_step(game);
    projectiles_step(game);
    lashes_step(game);
    burning_pools_step(game);
    // Last, so that deaths from all the steps above count in this same tick.
    tick_tail_step(game);
}
