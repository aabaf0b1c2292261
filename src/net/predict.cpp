/*
 * Runs the client's game between the host's snapshots. A tick first lets the told world go on,
 * then turns the local keys into an input, then hands that to the own marine's step, which stores
 * it beside the state it led to. A snapshot takes the stored inputs that the host has seen off the
 * queue, takes over the host's world, and only then settles marines, shots, beams and events.
 * PredictState carries the input counter, the age of the news and the confirmed tick between the
 * two paths.
 */
#include "net/predict.h"

#include <algorithm>

#include "base/numbers.h"
#include "game/ending.h"
#include "game/fog.h"
#include "game/game_tick.h"
#include "net/courses.h"
#include "net/predict_effects.h"
#include "net/predict_own.h"
#include "net/predict_works.h"
#include "net/snapshot_apply.h"

namespace {

void pause_clocks_step(Game& game) {
    if (game.ready_up.state == 1) game.ready_up.timer += TICK;
    if (!game.ending) return;
    game.ending->timer += TICK;
    // A negative fade is left alone: only one that has been set to zero or more runs on.
    if (game.ending->fade >= 0) game.ending->fade += TICK;
}

void mates_step(Game& game) {
    const float ahead = marines_ahead(game.predict.news);
    for (Player& marine : game.players) {
        if (!marine.alive) marine.dead_time += TICK;
        // The own marine is moved by its input in own_marine_step; a course would pull it off that
        // path.
        if (marine.id == game.local_id) continue;
        marine.pos = course_step(marine.course, ahead);
        marine_footsteps(marine);
    }
}

// What goes on by itself until the host tells more.
void world_step(Game& game) {
    game_save_previous_positions(game);
    game.clock += TICK;
    // Counted before told_shots_step, which holds it against its limit.
    game.predict.since_snapshot += TICK;
    ++game.predict.news.age;
    beams_step(game.beams);
    screen_step(game);
    local_dead_time_step(game);
    pause_clocks_step(game);
    mates_step(game);
    told_machines_step(game);
    told_titans_step(game);
    told_beams_step(game);
    told_shots_step(game);
    told_works_step(game);
    particles_step(game);
    ragdolls_step(game);
    ragdoll_thuds_note(game);
    told_events_step(game);
    fog_step(game);
}

// As the host will read it.
float stick_held(float value) {
    // The stick goes through the same 8-bit steps as on its way to the host, so both sides move
    // the marine alike: 0.3 becomes 38.1, is rounded to 38 and comes back as 0.299.
    return float(round_to<int8_t>(clamp(value, -1, 1) * 127)) / 127;
}

void view_turn(Player& marine, const LocalInput& local) {
    if (marine.state != IN_PLAY) return;
    marine.yaw += local.yaw_change;
    marine.pitch =
        clamp(marine.pitch + local.pitch_rate * TICK, pitch_lowest(marine), PITCH_HIGHEST);
}

PlayerInput input_of(Game& game, const LocalInput& local) {
    PredictState& predict = game.predict;
    Player& marine = game.players[game.local_index];
    const bool is_shown = ending_is_shown(game);
    // While the marine does not run ahead, each snapshot overwrites weapon_wanted with the weapon
    // the host tells. The player's choice outlives that in predict.weapon and is put back before
    // the keys are read.
    if (!own_marine_runs(game)) marine.gear.weapon_wanted = predict.weapon;
    if (!is_shown) {
        marine_choose_weapon(marine, local);
        view_turn(marine, local);
    }
    predict.weapon = marine.gear.weapon_wanted;
    // Each input takes a fresh number, by which the host's input_seq is matched later.
    return {.yaw = marine.yaw,
            .pitch = marine.pitch,
            .forward = is_shown ? 0 : stick_held(local.forward),
            .strafe = is_shown ? 0 : stick_held(local.strafe),
            .sequence = ++predict.input_counter,
            .weapon = uint8_t(predict.weapon),
            .fire = local.fire,
            .second = local.second,
            .restart = local.restart,
            .use = local.use,
            .present = true,
            .shoulder = local.shoulder && !is_shown};
}

}  // namespace

PlayerInput predict_step(Game& game, const LocalInput& keys) {
    // Nobody has seen the marine yet whom they would move.
    const LocalInput local = game.predict.has_state ? keys : LocalInput{};
    world_step(game);
    if (game.players.empty()) return {.weapon = 1, .present = true};
    // The list may have shrunk: index 3 with two marines left becomes 1.
    game.local_index = std::min(game.local_index, game.players.size() - 1);
    const PlayerInput input = input_of(game, local);
    own_marine_step(game, input);
    return input;
}

std::vector<PlayerInput> predict_pending_inputs(const Game& game) {
    std::vector<PlayerInput> inputs;
    for (const ForeseenTick& tick : game.predict.inputs) inputs.push_back(tick.input);
    return inputs;
}

void predict_apply_snapshot(Game& game, const Snapshot& snap) {
    PredictState& predict = game.predict;
    const bool is_joining = !predict.level_from_snapshot;
    const bool is_new_sector = snapshot_apply_sector(game, snap);
    if (is_new_sector) works_forget(game);
    // Copied before foreseen_confirm puts a later tick in the place of the confirmed one.
    const std::vector<float> last_lifts = predict.confirmed.lifts;
    const auto own = std::ranges::find(snap.marines, game.local_id, &SnapMarine::id);
    const bool is_foreseen =
        own != snap.marines.end() && foreseen_confirm(predict, uint32_t(own->input_seq));
    news_hear(predict, snap.number);

    const EndState last_end = game.end_state;
    snapshot_apply_counters(game, snap);
    snapshot_apply_works(game, snap, is_new_sector);
    own_works_apply(game, snap, last_lifts);
    snapshot_apply_pickups(game, snap);
    snapshot_apply_titans(game, snap, is_new_sector);
    snapshot_apply_machines(game, snap);
    snapshot_apply_messages(game, snap);
    // The view is set before marines_apply, which may play the stored inputs again with the yaw
    // written into them here.
    if (is_joining && own != snap.marines.end())
        own_view_take(game, *own);
    else if (is_new_sector)
        own_view_start(game);
    marines_apply(game, snap, is_foreseen);
    // Needs marines_apply first: that decides own_position, by which own shots and beams are kept
    // or dropped.
    shots_apply(game, snap, predict.own_position);
    beams_apply(game, snap, predict.own_position);
    events_apply(game, snap);
    if (game.end_state != last_end) snapshot_tell_end(game);
    predict.has_state = true;
}
