/*
 * Places new marines and turns each tick's input into movement, shots and use. Both input paths
 * take the weapon choice and the buttons, move the marine, push it out of bodies and then call
 * marine_act; a local input brings changes of view, a remote one absolute angles. Fire, second and
 * use pass through a latch, which swallows presses from before the marine entered play.
 */
#include "game/player.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "game/downed.h"
#include "game/game.h"
#include "game/hides.h"
#include "game/shoulder.h"
#include "game/weapons.h"
#include "levels/world.h"

namespace {

constexpr float ENTRY_COOLDOWN = 0.25f;  // no shot right after the arrival

// The pads of the first sector, a seat each.
constexpr auto DOCK_PADS = std::to_array<Vec2>({
    {224, 1120},
    {288, 1120},
    {224, 1184},
    {288, 1184},
});

// Marines arrive side by side.
Vec2 spawn_point(const Level& level, Vec2 base, uint8_t id) {
    // Seats that differ by 4 share a spot, on the pads and elsewhere.
    if (level.index == 0 && level.name.empty()) return DOCK_PADS[id & 3];
    return base + Vec2{id & 1 ? 20.0f : -20.0f, id & 2 ? 20.0f : -20.0f};
}

void marine_enter_play(Player& marine) {
    marine.state = IN_PLAY;
    // A dead marine counts as in play too, but its hands and cooldown stay as they are.
    if (!marine.alive) return;
    MarineGear& gear = marine.gear;
    // Drops a weapon choice made while waiting.
    gear.weapon_wanted = gear.weapon;
    hands_enter(gear, ViewmodelState::idle);
    gear.fire_cooldown = std::max(gear.fire_cooldown, ENTRY_COOLDOWN);
}

// A new press brings a waiting marine into play; that press does nothing else, until all buttons
// are up again.
MarineAction buttons_take(Player& marine, const MarineAction& held) {
    const auto bits = uint8_t(held.fire | held.second << 1 | held.use << 2);
    // Newly set bits alone: fire held before (1), now with use (5), gives 4.
    const uint8_t pressed = bits & ~marine.input.buttons;
    marine.input.buttons = bits;
    if (marine.state != IN_PLAY) {
        if (pressed) marine_enter_play(marine);
        // Set in each waiting tick, so a button still held when marines_entry_step ends the wait
        // does nothing.
        marine.input.button_latch = bits != 0;
        return {};
    }
    if (bits == 0) marine.input.button_latch = false;
    return marine.input.button_latch ? MarineAction{} : held;
}

// What the buttons do in this tick.
MarineAction action_of(Player& marine, const auto& input) {
    MarineAction action = buttons_take(marine, {input.fire, input.second, input.use});
    // Shoulder bypasses the latch and is judged after buttons_take, so it can count in the tick of
    // entry.
    action.shoulder = input.shoulder && marine.state == IN_PLAY && !marine_is_downed(marine);
    return action;
}

void weapon_choose(Player& marine, size_t slot) {
    if (slot < WEAPONS && marine_owns(marine, slot) && !marine_is_downed(marine))
        marine.gear.weapon_wanted = slot;
}

}  // namespace

Player player_reset_spawn(const Game& game, uint8_t id) {
    const Level& level = game.level;
    const RespawnPoint base =
        game.crew.respawn_point.value_or(RespawnPoint{level.start, level.start_yaw});
    const Vec2 spot = spawn_point(level, base.pos, id);
    Player marine;
    marine.id = id;
    // The spot is also the first safe ground, for a marine put back before it has touched any
    // other.
    marine.pos.x = marine.safe.x = spot.x;
    marine.pos.z = marine.safe.z = spot.z;
    marine.pos.y = level_floor_at(level, spot) + EYE_HEIGHT;
    marine.yaw = base.yaw;
    return marine;
}

void marine_choose_weapon(Player& marine, const LocalInput& input) {
    if (input.weapon >= 0) weapon_choose(marine, size_t(input.weapon));
    if (input.wheel != 0) player_cycle_weapon(marine, input.wheel);
}

void marine_input_step(Game& game, size_t index, const LocalInput& input) {
    Player& marine = game.players[index];
    marine_choose_weapon(marine, input);
    const MarineAction action = action_of(marine, input);

    // Kept from before the move, so that the fall shows once and not for a marine already dead.
    const bool was_alive = marine.alive;
    player_step_view_and_move(game, marine, input.forward, input.strafe, input.yaw_change,
                              input.pitch_rate, action.second);
    player_push_out_of_bodies(game, index);
    if (was_alive && !marine.alive) fall_death_show(game, marine.pos);
    marine_act(game, index, action, ++game.predict.input_counter);
}

void marine_input_step(Game& game, size_t index, const PlayerInput& input) {
    // Buttons keep their last state too, so one held across the gap is no new press afterwards.
    if (!input.present) return;
    const MarineAction action = marine_steer(game, index, input);
    marine_act(game, index, action, input.sequence);
}

MarineAction marine_steer(Game& game, size_t index, const PlayerInput& input) {
    Player& marine = game.players[index];
    const MarineAction action = action_of(marine, input);
    marine.yaw = input.yaw;
    marine.pitch = clamp(input.pitch, pitch_lowest(marine), PITCH_HIGHEST);
    // Only a change counts: the host may have given the marine another weapon meanwhile.
    if (input.weapon != marine.input.requested_slot) {
        // Noted even if weapon_choose refuses the slot, which is then not tried again until the
        // input changes.
        marine.input.requested_slot = input.weapon;
        weapon_choose(marine, input.weapon);
    }
    player_step_view_and_move(game, marine, input.forward, input.strafe, 0, 0, action.second);
    player_push_out_of_bodies(game, index);
    return action;
}

void marine_act(Game& game, size_t index, const MarineAction& action, uint32_t sequence) {
    // Set before the weapons act; the low 16 bits remain, so 65537 becomes 1.
    game.harm.actor_input_seq = uint16_t(sequence);
    player_weapon_step(game, index, action.fire);
    shoulder_weapon_step(game, index, action.shoulder);
    bool& latch = game.crew.use_latches[std::min(index, game.crew.use_latches.size() - 1)];
    const bool pressed = action.use && !latch;
    latch = action.use;
    if (pressed) lifts_and_gates_step(game, index);
}

void marines_entry_step(Game& game) {
    for (Player& marine : game.players) {
        // Must come before the lookup: ARRIVALS has rows for the two waiting states only.
        if (marine.state == IN_PLAY) continue;
        marine.state_time += TICK;
        if (marine.state_time >= ARRIVALS[marine.state].length) marine_enter_play(marine);
    }
}
