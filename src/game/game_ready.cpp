/*
 * Holds a new sector back until all marines have clicked or a wait has run out, and turns held
 * restart buttons into single presses. ready_up_begin opens the pause; from then on ready_up_step
 * gathers clicks in a bit mask, runs a short countdown and sets the state back to 0. For a
 * restart, restart_presses_step finds new presses by comparing with the holders of the call
 * before, and restart_wait_step remembers one until its delay is over.
 */
#include "game/game_ready.h"

#include <algorithm>

#include "base/lists.h"
#include "game/sectors.h"

namespace {

constexpr float LAST_CLICKS_TIME = 2.5f;  // clicks of the fight before do not count
constexpr float LONGEST_WAIT = 45;
constexpr float RESTART_DELAY = 1;
constexpr uint32_t LAST_SECTOR_WITH_PAUSE = 89;

// The mask has eight bits, so ids wrap: 9 & 7 is 1, and id 9 shares a bit with id 1.
uint8_t marine_bit(uint8_t id) {
    return uint8_t(1 << (id & 7));
}

uint8_t ready_clicks(const Game& game, const LocalInput& local,
                     std::span<const TaggedInput> inputs) {
    uint8_t mask = 0;
    const bool plays = game.local_index < game.players.size();
    if (plays && (local.fire || local.second))
        mask |= marine_bit(game.players[game.local_index].id);
    for (const auto& [seat, input] : inputs) {
        if (input.fire || input.second) mask |= marine_bit(seat);
    }
    return mask;
}

// With no players this is true, so an empty game does not wait.
bool everybody_is_ready(const Game& game) {
    return std::ranges::all_of(game.players, [&](const Player& marine) {
        return game.ready_up.ready_mask & marine_bit(marine.id);
    });
}

}  // namespace

void ready_up_begin(Game& game) {
    ReadyUp& ready = game.ready_up;
    if (!ready.enabled || game.level.index > LAST_SECTOR_WITH_PAUSE) return;
    ready.state = 1;
    ready.timer = 0;
    ready.countdown = -1;
    ready.ready_mask = 0;
    ready.pressed_mask = 0xFF;  // buttons held now are no clicks
}

void ready_up_step(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs) {
    ReadyUp& ready = game.ready_up;
    const uint8_t pressed = ready_clicks(game, local, inputs);
    ready.timer += TICK;
    // A click is a button that was up a tick ago: pressed 0b11 after 0b01 adds 0b10. pressed_mask
    // is kept up to date before this time too, so a button held across it must first be let go.
    if (ready.timer >= LAST_CLICKS_TIME) ready.ready_mask |= pressed & ~ready.pressed_mask;
    ready.pressed_mask = pressed;
    if (ready.countdown < 0) {
        if (everybody_is_ready(game) || ready.timer > LONGEST_WAIT) ready.countdown = 0;
        return;
    }
    ready.countdown += TICK;
    if (ready.countdown >= READY_COUNTDOWN) ready.state = 0;
}

bool restart_presses_step(Game& game, const LocalInput& local,
                          std::span<const TaggedInput> inputs) {
    std::vector<uint8_t> holders;
    for (const auto& [seat, input] : inputs) {
        if (input.restart) holders.push_back(seat);
    }
    if (local.restart) holders.push_back(game.local_id);
    const bool new_press = std::ranges::any_of(
        holders, [&](uint8_t id) { return !list_has(game.restart_holders, id); });
    // The old list is needed for the comparison above, so it is replaced last.
    game.restart_holders = std::move(holders);
    return new_press;
}

void restart_wait_step(Game& game, bool new_press) {
    if (!game.restart_armed) {
        game.restart_armed = true;
        game.restart_armed_time = game.clock;
        game.restart_asked = false;
    }
    game.restart_asked |= new_press;
    // A press within the delay is not lost: restart_asked keeps it until the time has passed.
    if (!game.restart_asked || game.clock - game.restart_armed_time <= RESTART_DELAY) return;
    game.restart_armed = false;
    sector_restart(game);
}
