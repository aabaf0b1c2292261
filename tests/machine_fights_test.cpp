/*
 * Lets nearly every kind fight a marine for 3600 ticks and counts the blows that the machine
 * reports in its step_event. Since the marine cannot be harmed, the events are the measure here
 * and not health. Along the way it checks that states end in time and that a windup lasts its full
 * length before the attack.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "enemies/enemies.h"
#include "enemies/squad.h"
#include "small_game.h"

namespace {

constexpr const char* YARD =
    "############/#..........#/#..........#/#..........#/#...g...M..#/#..........#/"
    "#..........#/#..........#/############";

bool is_blow(const MachineStepEvent& event) {
    using enum StepEventKind;
    return event.kind == attack || event.kind == sweep || event.kind == impact ||
           (event.kind == glow && event.a >= 1);
}

bool may_last(MachineState state) {
    return state == MachineState::ready || state == MachineState::hold;
}

}  // namespace

TEST(MachineFights, EveryKindStrikesAMarineWhoStandsStill) {
    for (size_t i = 0; i < MACHINE_KINDS; ++i) {
        const auto kind = MachineKind(i);
        if (kind == MachineKind::coil || kind == MachineKind::serpent) continue;
        Game game = game_from_map(YARD);
        // Every cell gets the same high ceiling, so that no kind is held back for want of height.
        game.level.ceil.assign(game.level.ceil.size(), 400);
        game.players[0].no_harm = true;
        // The new machine replaces the one from the map at the same spot, so it keeps index 0.
        game.machines[0] = machine_new(kind, ground(game.machines[0].pos), game);
        int blows = 0;
        for (int tick = 0; tick < 60 * 60; ++tick) {
            const MachineState before = game.machines[0].state;
            // Taken before the update, because a change of state starts the time anew. The added
            // TICK is the step about to be made.
            const float lasted = game.machines[0].state_time + TICK;
            machines_update(game);
            const Machine& machine = game.machines[0];
            blows += is_blow(machine.step_event);
            if (!may_last(machine.state)) {
                EXPECT_LT(machine.state_time, machine.state_length + 1.2f)
                    << stats_of(kind).id << " is stuck in " << int(machine.state);
            }
            if (before == MachineState::windup && machine.state == MachineState::attack) {
                EXPECT_GT(lasted, machine_current_attack(machine).windup_time - 0.01f)
                    << stats_of(kind).id << " strikes without warning";
            }
        }
        EXPECT_GT(blows, 5) << stats_of(kind).id;
    }
}
