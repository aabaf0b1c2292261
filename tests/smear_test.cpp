/*
 * Runs a fight between a brute and a marine, builds the scene each tick and keeps the strongest
 * trail values found among its bones. The test compares them with the smear setting.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "enemies/machine.h"
#include "render_scene/scene_dynamic.h"
#include "small_game.h"

namespace {

// The strongest trails of a brute's parts while it strikes and while it does anything else.
struct Trails {
    float arm = 0;
    float foot = 0;
    // A flag: 1 once a trail appears outside the attack state.
    float otherwise = 0;
};

Trails trails_of_a_brute(float smear) {
    Game game = game_from_map("########/#......#/#.Mb...#/#......#/########");
    const Rig& rig = *rig_find_loaded(rigs_shared(), "brute");
    SceneCache cache;
    Trails most;
    for (int tick = 0; tick < 300; ++tick) {
        // Refilled each tick so that the marine lasts and the brute keeps a target.
        game.players[0].health = 100;
        game_step(game, {}, {});
        SceneBuilder out;
        scene_build_dynamic(game, rigs_shared(), out, {}, {.smear = smear}, TICK, cache);
        const auto inst = std::ranges::max_element(out.insts, {}, &Inst::smear);
        if (inst->smear == 0) continue;
        const auto strength = [&](std::string_view part) {
            // Three entries a part, counted from inst->smear: part 4 is read at 14 past it. A
            // smear of 0 means no trail, hence the check above.
            return out.bones[inst->smear + 3 * *rig_part(rig, part) + 2].r1.w;
        };
        if (game.machines[0].state != MachineState::attack) most.otherwise = 1;
        most.arm = std::max(most.arm, std::max(strength("fore1"), strength("fore-1")));
        most.foot = std::max(most.foot, strength("leg1_foot"));
    }
    return most;
}

}  // namespace

TEST(Smear, FollowsOnlyTheFastLimbsOfWhoStrikes) {
    const Trails trails = trails_of_a_brute(0.9f);
    EXPECT_GT(trails.arm, 0.5f);
    EXPECT_LE(trails.arm, 0.9f);
    EXPECT_EQ(trails.foot, 0);
    EXPECT_EQ(trails.otherwise, 0);
    EXPECT_EQ(trails_of_a_brute(0).arm, 0) << "switched off";
}
