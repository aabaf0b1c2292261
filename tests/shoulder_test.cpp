#include "game/shoulder.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "game/shots.h"
#include "small_game.h"

namespace {

constexpr const char* RANGE = "##################/#M....g..g..g..g.#/##################";

// The marine holds the trigger for that many seconds; dies meanwhile, if it has to.
void shoulder_hold(Game& game, float seconds, float death = 100) {
    for (int tick = 0; tick < int(seconds * 60); ++tick) {
        game.players[0].alive = float(tick) * TICK < death;
        shoulder_weapon_step(game, 0, true);
        projectiles_step(game);
    }
}

Game game_in_cycle(uint32_t cycle) {
    Game game = game_from_map(RANGE);
    game.cycle = cycle;
    for (Machine& machine : game.machines) machine.health = machine.max_health = 10'000;
    return game;
}

uint32_t counter(const Game& game, size_t number) {
    return game.stats.run.empty() ? 0 : game.stats.run[0].counters[number];
}

}  // namespace

TEST(Shoulder, EachCycleHasAWeaponThatChargesByItselfAndStrikesInItsOwnWay) {
    struct Case {
        uint32_t cycle;
        uint32_t shots;  // in 9 seconds on the trigger
        size_t struck;   // of the machines in a row
    };
    for (const auto& [cycle, shots, struck] : {
             Case{1, 0, 0},
             Case{2, 4, 1}, // two rockets, twice
             Case{3, 1, 4}, // a slug goes through all
             Case{4, 2, 4}, // a discharge leaps on
             Case{5, 4, 1},
    }) {
        Game game = game_in_cycle(cycle);
        game.players[0].pitch = -0.016f;  // at their bodies: whoever loses the head falls
        shoulder_hold(game, 9);
        EXPECT_EQ(counter(game, MarineStats::shots), shots) << cycle;
        const auto is_hurt = [](const Machine& machine) { return machine.health < 10'000; };
        EXPECT_EQ(std::ranges::count_if(game.machines, is_hurt), struck) << cycle;
        EXPECT_EQ(counter(game, MarineStats::damage),
                  counter(game, size_t(MarineStats::weapon_damage) + SHOULDER_WEAPON))
            << cycle;
    }
}

TEST(Shoulder, ADischargeEndsWithTheMarine) {
    for (const auto& [death, shots] : {
             std::pair{0.2f, 0u},
             {0.4f, 1u},
             {0.5f, 2u}
    }) {
        Game game = game_in_cycle(2);
        shoulder_hold(game, 1, death);
        EXPECT_EQ(counter(game, MarineStats::shots), shots) << death;
    }
}

TEST(Shoulder, ADischargeLeapsFromMachineToMachineAndWeakens) {
    Game game = game_in_cycle(4);
    shoulder_hold(game, 1);
    const int lost[] = {46, 58, 72, 90};  // the farthest stands nearest to the middle of the view
    for (size_t i = 0; i < game.machines.size(); ++i)
        EXPECT_EQ(10'000 - game.machines[i].health, lost[i]) << i;
}
