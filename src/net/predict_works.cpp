/*
 * Keeps door openness and lift travel for each input the host has yet to confirm, and mends these
 * records when a snapshot disagrees with the confirmed tick. A door's error is added to all kept
 * ticks, while a lift travels anew from the told place. Either way the live level ends at the
 * present tick.
 */
#include "net/predict_works.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "game/hides.h"

namespace {

// What came otherwise holds for all later ticks too.
void door_correct(PredictState& predict, Door& door, size_t number, float told) {
    // The error is taken first, because the confirmed value is shifted too. Confirmed at 0.5 and
    // told as 0.6, a door that now stands at 0.95 ends at 1, not 1.05.
    const float error = told - predict.confirmed.doors[number];
    const auto shift = [&](float& openness) { openness = clamp(openness + error, 0, 1); };
    for (ForeseenTick& tick : predict.inputs) shift(tick.doors[number]);
    shift(predict.confirmed.doors[number]);
    shift(door.openness);
}

// Somebody else has called it, or stopped it: it travels the same way in the ticks to come.
void lift_correct(PredictState& predict, MovingFloor& lift, size_t number, float told, float last) {
    lift.t = predict.confirmed.lifts[number] = told;
    lift.moving = told != last;
    lift.ridden = true;  // it does not start by itself again under who stands on it
    if (lift.moving) lift.to_top = told > last;
    // One travel for each waiting input brings the lift from the told place to the present tick,
    // and each kept tick is overwritten on the way.
    for (ForeseenTick& tick : predict.inputs) {
        lift_travel(lift);
        tick.lifts[number] = lift.t;
    }
}

}  // namespace

void works_keep(ForeseenTick& tick, const Level& level) {
    tick.doors.clear();
    tick.lifts.clear();
    for (const Door& door : level.doors) tick.doors.push_back(door.openness);
    for (const MovingFloor& lift : level.lifts) tick.lifts.push_back(lift.t);
}

void works_restore(Level& level, const ForeseenTick& tick) {
    for (size_t i = 0; i < std::min(level.doors.size(), tick.doors.size()); ++i)
        level.doors[i].openness = tick.doors[i];
    for (size_t i = 0; i < std::min(level.lifts.size(), tick.lifts.size()); ++i)
        level.lifts[i].t = tick.lifts[i];
}

void works_forget(Game& game) {
    works_keep(game.predict.confirmed, game.level);
    for (ForeseenTick& tick : game.predict.inputs) works_keep(tick, game.level);
}

void own_works_step(Game& game) {
    if (game.ready_up.state == 1 || game.end_state != EndState::running || game.ending) return;
    doors_step(game);
    lifts_step(game);
    lifts_call_step(game);
}

void own_works_apply(Game& game, const Snapshot& snap, const std::vector<float>& last_lifts) {
    PredictState& predict = game.predict;
    std::vector<Door>& doors = game.level.doors;
    for (size_t i = 0; i < std::min(doors.size(), snap.door_states.size()); ++i) {
        // The low seven bits are the openness, the top bit the lock: 191 is 128 + 63, a locked
        // door about half open. A difference of one step, 1/127, is still let pass, since rounding
        // alone can cause it.
        const float told = float(snap.door_states[i] & 127) / 127;
        doors[i].locked = snap.door_states[i] >> 7;
        if (std::abs(told - predict.confirmed.doors[i]) > 1.0f / 127)
            door_correct(predict, doors[i], i, told);
    }
    std::vector<MovingFloor>& lifts = game.level.lifts;
    for (size_t i = 0; i < std::min(lifts.size(), snap.floor_states.size()); ++i) {
        const float told = float(snap.floor_states[i]) / 255;
        // With no earlier value, last equals told, so the lift counts as standing.
        const float last = i < last_lifts.size() ? last_lifts[i] : told;
        if (std::abs(told - predict.confirmed.lifts[i]) > 1.0f / 255)
            lift_correct(predict, lifts[i], i, told, last);
    }
}
