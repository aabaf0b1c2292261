#include <gtest/gtest.h>

#include <algorithm>

#include "gfx/weapon_looks.h"
#include "render_scene/scene_dynamic.h"
#include "small_game.h"

namespace {

// How high the weapon in hand reaches into a picture, as shares of its height above the crosshair.
float reach_of(const SceneBuilder& lists, const SceneView& view) {
    constexpr float HALF_HEIGHT = 0.474f;  // of the picture, one unit ahead
    const auto item = std::ranges::find(lists.draws, true, &DrawItem::in_hand);
    const Rig& rig = rigs_shared()[item->mesh.index].rig;
    const Inst& inst = lists.insts[item->inst];
    float highest = -1;
    for (size_t i = 0; i < rig.positions.size(); ++i) {
        const Bone& bone = lists.bones[inst.mats + rig.bindings[i].a];
        const Vec3 point = inst_point(inst, bone_point(bone, rig.positions[i])) - view.eye;
        const float ahead = dot(point, view.forward);
        if (ahead > 1) highest = std::max(highest, point.y / ahead / (2 * HALF_HEIGHT));
    }
    return highest;
}

}  // namespace

TEST(Hands, LeaveTheMiddleOfThePictureToWhoAttacks) {
    Game game = game_from_map("M......");
    Player& marine = game.players[0];
    const SceneView view{
        .eye = marine.pos, .right = Vec3(0, 0, 1), .up = Vec3(0, 1), .forward = Vec3(1)};
    for (size_t slot = 0; slot < WEAPONS; ++slot) {
        ASSERT_TRUE(rig_find_loaded(rigs_shared(), WEAPON_LOOKS[slot].rig))
            << "no rig " << WEAPON_LOOKS[slot].rig;
        marine.gear.weapon = slot;
        SceneCache cache;
        SceneBuilder lists;
        scene_build_dynamic(game, rigs_shared(), lists, view, {}, 0, cache);
        EXPECT_LT(reach_of(lists, view), -0.125f) << WEAPON_LOOKS[slot].rig;
    }
}

// A machine of the next sector may have the number and the kind of one that carried a weapon there.
TEST(Hands, NoMachineInheritsAWeaponFromAnotherSector) {
    Game game = game_from_map("M....w");
    SceneCache cache;
    const auto draws = [&](uint8_t form) {
        game.machines[0].form = form;
        SceneBuilder lists;
        scene_build_dynamic(game, rigs_shared(), lists, {}, {}, 0, cache);
        return lists.draws.size();
    };
    const size_t bare = draws(0);
    ++game.visit.entry;
    EXPECT_EQ(draws(4), bare + 1);
    ++game.visit.entry;
    EXPECT_EQ(draws(0), bare);
}
