/*
 * Lets each fighter run for 3600 ticks against a marine who stands still, and watches the changes
 * of state from outside. Before every update the machine's state is copied into a Moment, and
 * fault_between compares it with the one after. The test fails on a blow without its full warning,
 * on a state that does not end, or on too few blows.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <string>

#include "enemies/enemies.h"
#include "enemies/squad.h"
#include "small_game.h"

namespace {

constexpr const char* HALL =
    "################/#..............#/#..............#/#..............#/#.M............#/"
    "#..............#/#..............#/#..............#/################";

// A machine that has not noticed anybody yet, 280 units away from a marine that stands still.
Game duel(MachineKind kind, uint8_t form) {
    Game game = game_from_map(HALL);
    const Player& marine = game.players[0];
    game.machines.push_back(machine_new(kind, {marine.pos.x + 280, marine.pos.z}, game));
    game.machines[0].form = form;
    game.machines[0].yaw = game.machines[0].move_yaw = PI;
    return game;
}

// A copy of the values, since the update changes the machine in place and the old state would be
// lost.
struct Moment {
    MachineState state;
    float time;
    float length;
};

// Each blow announces itself to its end, and nothing but waiting goes on for ever.
std::string fault_between(const Moment& before, const Moment& now) {
    using enum MachineState;
    // True if the state was due to end in this tick. The extra half tick absorbs rounding: with
    // ticks of 1/60, a windup of 0.6 seconds may end from 0.575 on.
    const bool ended = before.time + 1.5f * TICK >= before.length;
    if (now.state == attack && before.state != attack && !(before.state == windup && ended))
        return "strikes without warning";
    if (now.state == beam && before.state != beam && !(before.state == aim && ended))
        return "burns without warning";
    // These two states wait for a chance and may last. All others get 1.2 seconds beyond their
    // length, for example to finish a move.
    const bool waits = now.state == ready || now.state == hold;
    if (!waits && now.time > now.length + 1.2f) return "is stuck";
    return {};
}

}  // namespace

TEST(MachineDuels, EveryKindStrikesAgainAndAgainAndAnnouncesEachBlow) {
    for (const auto& [kind, form] : fighters()) {
        if (kind == MachineKind::serpent) continue;  // needs a higher hall
        const std::string name = fmt::format("{} {}", stats_of(kind).id, form);
        Game game = duel(kind, form);
        const Machine& machine = game.machines[0];
        const auto moment = [&] {
            return Moment{machine.state, machine.state_time, machine.state_length};
        };
        int blows = 0;
        for (int tick = 0; tick < 3600; ++tick) {
            const Moment before = moment();
            // Healing and clearing the cooldown each tick keeps the marine alive and lets every
            // new hit show as health below 100.
            game.players[0].health = 100;
            game.players[0].hit_cooldown = 0;
            const size_t shots = game.projectiles.size();
            machines_update(game);
            // A tick counts once, however many shots or hits it brings.
            if (game.projectiles.size() > shots || game.players[0].health < 100) ++blows;
            const std::string fault = fault_between(before, moment());
            ASSERT_EQ(fault, "") << name << " in state " << int(before.state) << " at tick "
                                 << tick;
        }
        EXPECT_GT(blows, 5) << name;
    }
}
