/*
 * Checks that the feet of the shared rigs that have legs stand on uneven floor. The floor becomes
 * a stair, each rig is posed and turned to three yaws, and feet_plant then adjusts the pose in
 * place. Afterwards sole_height measures each foot in that same pose against the floor under it.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "levels/world.h"
#include "rigs/footing_layout.h"
#include "small_game.h"

namespace {

// How far the sole of a foot stands above the floor of the level.
float sole_height(const Level& level, const Rig& rig, const Leg& leg,
                  const std::vector<PartMatrix>& pose, const Standing& at) {
    // A foot without any bound point would keep this huge value and fail the test.
    float lowest = 1e9f;
    for (size_t i = 0; i < rig.positions.size(); ++i) {
        if (rig.bindings[i].a != leg.foot) continue;
        const Vec3 point = pose[leg.foot] * rig.positions[i];
        lowest = std::min(lowest, point.y);
    }
    const Vec3 centre = pose[leg.foot] * rig.part_centres[leg.foot];
    const float c = std::cos(at.yaw), s = std::sin(at.yaw);
    // The pose is in the rig's own space, so the foot's centre is turned by the yaw before the
    // place is added. At yaw 1.5 a centre at x 10, z 0 comes to about x 0.7, z 10.
    const Vec2 under{centre.x * c - centre.z * s, centre.x * s + centre.z * c};
    return at.position.y + lowest - level_floor_at(level, ground(at.position) + under);
}

}  // namespace

TEST(Feet, StandOnTheStepsUnderThem) {
    Game game = game_from_map("#######/#.....#/#.....#/#.....#/#.....#/#######");
    Level& level = game.level;
    // Each column is 16 higher than the one before, so column 3 is raised by 48. The tolerance of
    // 4 below is a quarter of a step, so a foot on the wrong step fails.
    for (size_t i = 0; i < level.floor.size(); ++i) level.floor[i] += 16 * float(i % level.width);
    for (const NamedRig& entry : rigs_shared()) {
        const LegLayout layout = leg_layout_of(entry.rig);
        if (layout.legs.empty()) continue;
        for (const float yaw : {0.0f, 1.5f, 3.0f}) {
            std::vector<PartMatrix> pose = rig_pose_evaluate(entry.rig, {}, {});
            const Vec2 place{190, 160};
            const Standing at{.machine = 1,
                              .position = at_height(place, level_floor_at(level, place)),
                              .yaw = yaw};
            FootCache cache;
            feet_plant(cache, entry.name, entry.rig, pose, level, at);
            for (const Leg& leg : layout.legs) {
                const float height = sole_height(level, entry.rig, leg, pose, at);
                EXPECT_NEAR(height, 0, 4)
                    << entry.name << " " << entry.rig.parts[leg.foot].name << " " << yaw;
            }
        }
    }
}
