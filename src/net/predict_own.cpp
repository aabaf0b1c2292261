/*
 * Keeps the own marine ahead of the host and puts it right when the two disagree. Each tick
 * own_marine_step steers it and queues the input with its push, the works and the resulting
 * marine. On a snapshot foreseen_confirm must run first: it moves the ticks that the host has seen
 * off the queue and keeps the last as confirmed. marines_apply then rebuilds the players and
 * compares that tick with the told marine. If their motion differs, the marine starts from the
 * told one and the inputs left in the queue are played again.
 */
#include "net/predict_own.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "game/downed.h"
#include "game/ending.h"
#include "game/snapshot_fields.h"
#include "game/vaults.h"
#include "game/wardens.h"
#include "net/courses.h"
#include "net/predict_effects.h"
#include "net/predict_log.h"
#include "net/predict_works.h"
#include "net/snapshot_apply.h"

namespace {

// Limits the queue and thereby the work of a replay, which plays each tick in it.
constexpr size_t MOST_UNCONFIRMED = 120;
constexpr float LONGEST_SILENCE = 0.75f;  // of the host, in seconds
// A larger error is not faded out: the marine is shown at its new place at once.
constexpr float SNAP_DISTANCE = 160;

// What the next step of a marine depends on. It is named alike here and in a snapshot.
void motion_take(Player& marine, const auto& from) {
    // A further field that steers movement has to be added here too, else a replay starts from a
    // stale value and drifts away from the host.
    marine.pos = from.pos;
    marine.velocity = from.velocity;
    marine.jump_buffer = from.jump_buffer;
    marine.hover_left = from.hover_left;
    marine.jump_held = from.jump_held;
    marine.on_ground = from.on_ground;
    marine.pull = from.pull;
}

// Compared exactly, so the smallest difference leads to a replay. error_hide counts and logs only
// those above 0.01.
bool moves_as_foreseen(const Player& foreseen, const SnapMarine& told) {
    return foreseen.pos == told.pos && foreseen.velocity == told.velocity &&
           foreseen.on_ground == told.on_ground && foreseen.pull.active == told.pull.active &&
           foreseen.state == told.state;
}

// Neither dies nor heals by itself: the host counts its health.
template <class Move>
void unharmed(Player& marine, Move move) {
    // Whatever the move does to health is undone, and the marine is alive afterwards in any case,
    // so this may only be called for one that lives.
    const int health = marine.health;
    move();
    marine.alive = true;
    marine.health = health;
}

// Goes through the later inputs once more, past doors, lifts and winds as they were then.
void each_later_tick(Game& game, auto play) {
    const ForeseenTick* before = &game.predict.confirmed;
    // The front goes back by the whole foreseen time, then forward by a tick for each input.
    if (game.level.storm) game.level.storm->front -= foreseen_time(game);
    for (ForeseenTick& tick : game.predict.inputs) {
        // A tick begins with the works as the tick before it left them; for the first one that is
        // the confirmed tick.
        works_restore(game.level, *before);
        if (game.level.storm) game.level.storm->front += TICK;
        play(tick);
        before = &tick;
    }
    // Ends on the newest stored works, so the level stands in the present again. With an empty
    // queue these are the confirmed ones.
    works_restore(game.level, *before);
}

void inputs_replay(Game& game, Player& marine) {
    // The replay turns the marine through old inputs and would advance its steps a second time, so
    // yaw, state and step phase are put back at the end.
    const Player now = marine;
    each_later_tick(game, [&](ForeseenTick& tick) {
        marine.yaw = tick.input.yaw;
        marine.state = tick.marine.state;
        unharmed(marine, [&] {
            player_move(game, marine, tick.input.forward, tick.input.strafe, tick.second);
        });
        player_push_out_of_bodies(game, game.local_index);
        // Shots and works are not played again. What they did to the velocity in that tick was
        // stored as its push and is added here.
        marine.velocity += tick.push;
        if (tick.push.y > 0) marine.on_ground = false;
        // The corrected motion goes back into the stored tick. Otherwise the next snapshot would
        // be compared with the old path and corrected once more.
        motion_take(tick.marine, marine);
    });
    marine.yaw = now.yaw;
    marine.state = now.state;
    marine.step_phase = now.step_phase;
}

void hands_take(Player& marine, const SnapMarine& told) {
    MarineGear& gear = marine.gear;
    gear.weapon = gear.weapon_wanted = told.weapon;
    hands_enter(gear, told.hands);
    // Progress is a share of the action: 0.25 of a length of 0.8 s gives 0.2 s, and when firing a
    // cooldown of 0.6 s. hands_enter comes first, since the length has to be that of the told
    // hands.
    gear.hands_time = told.clip_progress * gear.hands_length;
    // While the hands charge, the same field of the snapshot holds the charge.
    gear.charge = told.hands == ViewmodelState::charge ? told.clip_progress : 0;
    const bool fires = told.hands == ViewmodelState::fire;
    gear.flash_time = fires ? std::max(MUZZLE_FLASH_TIME - gear.hands_time, 0.0f) : 0;
    gear.fire_cooldown = fires ? gear.hands_length - gear.hands_time : 0;
}

// All of a marine as the host has it.
void marine_take(Player& marine, const SnapMarine& told) {
    // Read before marine_fields takes over the told values; the wait worked out from it is stored
    // after that call.
    const bool waits_on = marine.state == told.state;
    if (told.state != IN_PLAY && !waits_on) marine_hold(marine, told.state);
    const float wait =
        waits_on ? clock_follow(marine.state_time, told.state_time, 0.25f) : told.state_time;
    marine_fields(told, marine, into_game);
    marine.state_time = wait;
    hands_take(marine, told);
}

Player marine_new(const SnapMarine& told) {
    return {.id = told.id,
            .pos = told.pos,
            .course = {.told = told.pos},
            .yaw = told.yaw,
            .pitch = told.pitch};
}

void mate_follow(const Game& game, Player& marine, const SnapMarine& told) {
    // The shown position passes through course_hear and is put back last, since marine_take brings
    // in the told one. A mate thus moves by its course and does not jump with each snapshot.
    Vec3 pos = marine.pos;
    const NewsClock& news = game.predict.news;
    course_hear(marine.course, told.pos, news, marines_ahead(news), pos);
    marine_take(marine, told);
    marine.pos = pos;
}

// But for where the own one looks: there the host is always late.
void own_marine_take(const Game& game, Player& marine, const SnapMarine& told) {
    const float yaw = marine.yaw, pitch = marine.pitch;
    marine_take(marine, told);
    // With the ending on screen input_of no longer turns the view, so the host's is taken.
    if (ending_is_shown(game)) return;
    marine.yaw = yaw;
    marine.pitch = pitch;
}

// --- Corrections

// The host heard no change: it had just given the marine another weapon than the chosen one.
bool holds_other_weapon(const MarineGear& foreseen, const SnapMarine& told) {
    const auto is_steady = [](ViewmodelState hands) {
        return hands != ViewmodelState::holster && hands != ViewmodelState::draw;
    };
    // While either side puts a weapon away or draws one, the difference may just be a change under
    // way.
    return told.weapon != foreseen.weapon && is_steady(told.hands) && is_steady(foreseen.hands);
}

void weapon_follow(PredictState& predict, Player& marine, const SnapMarine& told) {
    // The confirmed tick is the moment the host speaks of; the marine of now may rightly hold a
    // later choice.
    if (!holds_other_weapon(predict.confirmed.marine.gear, told)) return;
    hands_take(marine, told);
    hands_take(predict.confirmed.marine, told);
    // The stored ticks need the told hands too, else the next one confirmed would differ again.
    for (ForeseenTick& tick : predict.inputs) hands_take(tick.marine, told);
    predict.weapon = told.weapon;
}

// Rounds and charges that the host counts otherwise, since it hands them out.
void supplies_follow(PredictState& predict, MarineGear& gear, const SnapMarine& told) {
    // Must be a copy: the confirmed gear is itself corrected below, before the stored ticks are
    // corrected by the same difference.
    const MarineGear foreseen = predict.confirmed.marine.gear;
    const float charge = told.shoulder_charge - foreseen.shoulder_charge;
    const float time = told.shoulder_time - foreseen.shoulder_time;
    const bool is_charged_otherwise = std::abs(charge) > 2.0f / 255 || std::abs(time) > 0.02f;
    const auto correct = [&](MarineGear& later) {
        // The difference is added instead of taking the told count, so rounds fired since then
        // stay fired: foreseen 30, told 40 and now 27 gives 37.
        for (size_t pool = 0; pool < AMMO_POOLS; ++pool)
            later.ammo[pool] =
                std::max(later.ammo[pool] + told.ammo[pool] - foreseen.ammo[pool], 0);
        if (!is_charged_otherwise) return;
        later.shoulder_charge = clamp(later.shoulder_charge + charge, 0, 1);
        // While the host's time still runs, the guest's is kept just above zero; only a told zero
        // ends it.
        later.shoulder_time =
            told.shoulder_time > 0 ? std::max(later.shoulder_time + time, 0.0001f) : 0;
    };
    correct(gear);
    correct(predict.confirmed.marine.gear);
    for (ForeseenTick& tick : predict.inputs) correct(tick.marine.gear);
}

// The better weapon is in the marine's hands already.
void weapons_follow(Game& game, Player& marine, const SnapMarine& told, WeaponSet before) {
    const WeaponSet gained = told.owned & ~before;
    if (!gained) return;
    // The highest new bit counts: slots 1 and 2 gained at once give a bit width of 3 and so slot
    // 2.
    const auto slot = size_t(std::bit_width(unsigned(gained)) - 1);
    if (told.weapon == slot) hands_take(marine, told);
    game.predict.weapon = marine.gear.weapon_wanted;
    weapon_acquired_banner(game, slot, marine.gear.weapon == slot);
}

// Only the host counts health.
void vitals_take(Game& game, Player& marine, const SnapMarine& told) {
    // The marine's own steps leave health as it was, so this is the loss since the last snapshot.
    // Healing gives a negative number and shows no pain.
    const int lost = marine.health - int(told.health);
    if (told.alive && lost > 0) pain_show(game, lost, lost);
    if (marine.alive && !told.alive) {
        game.hud.shake = 1;
        if (!marine_is_downed(marine)) fall_death_show(game, told.pos);  // else it was told
    }
    marine.alive = told.alive;
    marine.health = told.health;
    marine.armour = told.armour;
    marine.bleed_out = told.bleed_out;
    marine.revive = told.revive;
    marine.gear.owned = told.owned;
}

// Nothing of the way there is shown.
void own_marine_place(PredictState& predict, const Player& marine) {
    predict.previous_position = marine.pos;
    predict.visual_offset = {};
}

// The host knows by now which buttons were held when the marine began to wait.
void buttons_follow(Game& game, Player& marine, const PlayerInput& seen) {
    const Player now = marine;
    // Steered only for the input that this leaves in the marine; all else it changed is undone by
    // the copy.
    marine_steer(game, game.local_index, seen);
    const MarineInput input = marine.input;
    marine = now;
    marine.input = input;
}

// After a long silence the host hears of the newest inputs alone: the others are lost.
void lost_inputs_drop(std::deque<ForeseenTick>& inputs, uint32_t last_heard) {
    constexpr size_t SENT_AGAIN = 8;
    // With 50 heard and 51 at the front nothing is missing and the queue stays. With 60 at the
    // front there is a gap, and at most the newest eight are kept.
    if (inputs.empty() || last_heard + 1 >= inputs.front().input.sequence) return;
    while (inputs.size() > SENT_AGAIN) inputs.pop_front();
}

// From here on it runs ahead. A button in a later input may have ended its wait.
void own_marine_start(Game& game, Player& marine, const SnapMarine& told, bool is_foreseen) {
    PredictState& predict = game.predict;
    own_marine_take(game, marine, told);
    // Without a confirmed tick for the told number the buttons held then are unknown, so none are
    // assumed.
    if (told.state != IN_PLAY && told.state_time > 0)
        buttons_follow(game, marine, is_foreseen ? predict.confirmed.input : PlayerInput{});
    predict.confirmed.marine = marine;
    predict.confirmed.input.sequence = uint32_t(told.input_seq);
    lost_inputs_drop(predict.inputs, uint32_t(told.input_seq));
    // Steers each input in full, unlike inputs_replay: the states stored with the ticks do not
    // follow from the marine just taken over. The results replace them, so that later snapshots
    // can be compared.
    each_later_tick(game, [&](ForeseenTick& tick) {
        unharmed(marine,
                 [&] { tick.second = marine_steer(game, game.local_index, tick.input).second; });
        if (marine.state != IN_PLAY) marine.state_time += TICK;
        tick.marine = marine;
    });
    predict.weapon = marine.gear.weapon_wanted;
    own_marine_place(predict, marine);
    ++predict.snaps;
}

void state_correct(PredictState& predict, Player& marine, uint8_t state) {
    if (state != IN_PLAY) marine_hold(marine, state);
    marine.state = predict.confirmed.marine.state = state;
    // inputs_replay takes the state from the stored ticks, so this has to come before it.
    for (ForeseenTick& tick : predict.inputs) tick.marine.state = state;
}

// The picture does not jump: what is wrong with it fades.
void error_hide(Game& game, const SnapMarine& told, Vec3 error) {
    PredictState& predict = game.predict;
    const float size = length(error);
    if (size > 0.01f) {
        predict.corrections += 1;
        predict.largest_correction = std::max(predict.largest_correction, size);
        predict.correction_sum += size;
        if (predict.log) predict_log(game, told, size);
    }
    // The offset makes up for the jump, and the previous position moves along so that the step
    // between the two keeps its length. A marine going from 99 to 100 and put back to 97 now goes
    // from 96 to 97, with an offset of 3.
    predict.visual_offset += error;
    predict.previous_position -= error;
}

void own_marine_correct(Game& game, Player& marine, const SnapMarine& told) {
    PredictState& predict = game.predict;
    // Weapon and supplies can differ while the motion agrees, so they are settled before the early
    // return.
    weapon_follow(predict, marine, told);
    supplies_follow(predict, marine.gear, told);
    Player& foreseen = predict.confirmed.marine;
    if (moves_as_foreseen(foreseen, told)) return;
    const Vec3 before = marine.pos;
    if (told.state != foreseen.state) state_correct(predict, marine, told.state);
    motion_take(foreseen, told);
    motion_take(marine, told);
    inputs_replay(game, marine);
    const Vec3 error = before - marine.pos;
    if (length(error) <= SNAP_DISTANCE) return error_hide(game, told, error);
    own_marine_place(predict, marine);
    ++predict.snaps;
}

void own_marine_apply(Game& game, Player& marine, const SnapMarine& told, bool is_foreseen) {
    PredictState& predict = game.predict;
    // Both are read before vitals_take overwrites them: one shows a return to life, the other
    // which weapons are new.
    const bool was_alive = marine.alive;
    const WeaponSet owned = marine.gear.owned;
    predict.since_snapshot = 0;
    vitals_take(game, marine, told);
    if (!was_alive && marine.alive) own_view_start(game);
    // Needs vitals_take first, since own_marine_runs asks whether the marine is alive. The
    // exchange gives what held at the last snapshot and stores what holds now.
    const bool ran = std::exchange(predict.own_position, own_marine_runs(game));
    predict.reconciled += predict.own_position;
    if (!predict.own_position) {
        own_marine_take(game, marine, told);
        own_marine_place(predict, marine);
    } else if (ran && was_alive && is_foreseen) {
        // A correction needs a marine that ran before and a stored tick with exactly the told
        // number. Otherwise there is nothing to compare, and it starts afresh.
        own_marine_correct(game, marine, told);
    } else {
        own_marine_start(game, marine, told, is_foreseen);
    }
    weapons_follow(game, marine, told, owned);
}

void foreseen_keep(Game& game, const PlayerInput& input, bool second, Vec3 push) {
    std::deque<ForeseenTick>& inputs = game.predict.inputs;
    inputs.push_back(
        {.input = input, .second = second, .push = push, .marine = game.players[game.local_index]});
    works_keep(inputs.back(), game.level);
    if (inputs.size() > MOST_UNCONFIRMED) inputs.pop_front();
}

void offset_fade(Vec3& offset) {
    for (float* part : {&offset.x, &offset.y, &offset.z}) {
        *part *= OFFSET_KEPT;
        // A factor alone would never bring the offset to zero.
        if (std::abs(*part) < 0.01f) *part = 0;
    }
}

void own_view_set(Game& game, float yaw, float pitch) {
    if (Player* const marine = local_marine(game)) {
        marine->yaw = yaw;
        marine->pitch = pitch;
    }
    // The stored inputs turn as well, or a replay would steer by the old yaw.
    for (ForeseenTick& tick : game.predict.inputs) {
        tick.input.yaw = yaw;
        tick.input.pitch = pitch;
    }
}

}  // namespace

bool own_marine_runs(const Game& game) {
    const PredictState& predict = game.predict;
    const Player* const marine = local_marine(game);
    const bool is_joined = predict.level_from_snapshot && predict.seat_confirmed;
    // local_index falls back to 0 when a snapshot lacks the own marine, so the id is compared as
    // well, lest another's marine be steered.
    const bool is_shown = ending_is_shown(game);
    return game.is_predicted && predict.enabled && is_joined && game.ready_up.state != 1 &&
           game.end_state == EndState::running && !is_shown && marine && marine->alive &&
           marine->id == game.local_id;
}

void own_view_start(Game& game) {
    const auto gate = won_gate_spot(game);
    own_view_set(game, gate ? gate->yaw : game.level.start_yaw, 0);
}

void own_view_take(Game& game, const SnapMarine& told) {
    own_view_set(game, told.yaw, told.pitch);
}

// In the order of the host's tick.
void own_marine_step(Game& game, const PlayerInput& input) {
    PredictState& predict = game.predict;
    Player& marine = game.players[game.local_index];
    const bool runs = own_marine_runs(game) && predict.since_snapshot < LONGEST_SILENCE;
    predict.previous_position = marine.pos;
    MarineAction action;
    if (runs) unharmed(marine, [&] { action = marine_steer(game, game.local_index, input); });
    // Read after steering, so that the push holds only what came later in the tick. A replay moves
    // the marine by its input anyway; with that in the push, it would count twice.
    const Vec3 velocity = marine.velocity;
    if (runs) marine_act(game, game.local_index, action, input.sequence);
    marines_entry_step(game);
    own_works_step(game);
    if (runs) own_shots_step(game);
    // Stored even if the marine does not run, so that the input stays among the pending ones and
    // own_marine_start can play it later.
    foreseen_keep(game, input, action.second, marine.velocity - velocity);
    offset_fade(predict.visual_offset);
}

// With 5, 6 and 7 stored, a told 6 makes 6 the confirmed tick and leaves 7. The result is true
// only if the confirmed tick has exactly the told number, as it still has when the same number is
// told again.
bool foreseen_confirm(PredictState& predict, uint32_t sequence) {
    while (!predict.inputs.empty() && predict.inputs.front().input.sequence <= sequence) {
        predict.confirmed = std::move(predict.inputs.front());
        predict.inputs.pop_front();
    }
    return predict.confirmed.input.sequence == sequence;
}

void marines_apply(Game& game, const Snapshot& snap, bool is_foreseen) {
    const std::vector<Player> before = std::exchange(game.players, {});
    for (const SnapMarine& told : snap.marines) {
        const auto old = std::ranges::find(before, told.id, &Player::id);
        game.players.push_back(old == before.end() ? marine_new(told) : *old);
        // The own marine waits until the list is complete: it is passed on by reference, which a
        // later push_back could leave dangling.
        if (told.id != game.local_id) mate_follow(game, game.players.back(), told);
    }
    const auto own = std::ranges::find(snap.marines, game.local_id, &SnapMarine::id);
    const bool is_here = own != snap.marines.end();
    // The players were added in the snapshot's order, so a place in one list is good for the
    // other.
    game.local_index = is_here ? size_t(own - snap.marines.begin()) : 0;
    if (is_here)
        own_marine_apply(game, game.players[game.local_index], *own, is_foreseen);
    else
        game.predict.own_position = false;
}
