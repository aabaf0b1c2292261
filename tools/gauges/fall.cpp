/*
 * Builds a stepped yard, stands a body in it that has just been hit, and measures how badly a body
 * lies. fall_begin reads the floor of a finished level, so fall_ground comes first; moving the
 * body between fall_begin and fall_judge is up to the caller. Each fault is the worst one found,
 * not a sum, and stays 0 if there is none.
 */
#include "fall.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/levels_parse.h"
#include "levels/world.h"

namespace {

constexpr size_t SIDE = 11;  // cells, walls included

float degrees(float angle) {
    return std::abs(angle) * 180 / PI;
}

// How far a hinge is bent beyond its limits, or turned about any other axis than its own.
float hinge_bend(const RagdollJoint& joint, Quat turn) {
    // The angle of a turn about z alone: with z and w equal it is a quarter turn.
    const float angle = 2 * arc_tangent(turn.z, turn.w);
    auto [lowest, highest] = std::pair{joint.limits[0], joint.limits[1]};
    float bend = angle * joint.hinge_sign + joint.hinge_offset;
    // A mirrored hinge takes the bare angle, without sign and offset, and mirrors its range
    // instead. Limits of 10 and 120 allow -10 to 120, or -120 to 10 if the twist axis points up.
    if (joint.kind == RagdollJointKind::mirrored_hinge) {
        if (joint.twist_axis.y > 0.5f) std::swap(lowest, highest);
        lowest = -lowest;
        bend = angle;
    }
    const float within = clamp(angle_wrap(bend) * 180 / PI, lowest, highest);
    // The angle by which the hinge's own axis has tilted. The clamp keeps rounding from handing
    // arc_cosine a value beyond 1.
    const float aside = arc_cosine(clamp((turn * Vec3{0, 0, 1}).z, -1, 1));
    return std::max(std::abs(angle_wrap(bend) * 180 / PI - within), degrees(aside));
}

// How far a limb points beyond the widest limit of its cone.
float cone_bend(const RagdollJoint& joint, Quat turn) {
    // Only the direction of the axis counts; a twist about it goes unnoticed. With limits of 30
    // and 50 degrees, a limb at 60 is bent by 10.
    const float angle = arc_cosine(clamp(dot(turn * joint.twist_axis, joint.twist_axis), -1, 1));
    return std::max(degrees(angle) - *std::ranges::max_element(joint.limits), 0.0f);
}

// Up to the floor, or aside to where there is none so high.
float depth_at(const Level& level, Vec3 point) {
    const float up = level_floor_at(level, ground(point)) - point.y;
    if (up <= 0) return 0;
    // Only the next cell along x is tried, since the yard steps down that way. A point 20 under
    // its floor but 3 from a cell whose floor is no higher than the point counts as 3 deep.
    const float aside = std::ceil(point.x / CELL_SIZE) * CELL_SIZE - point.x;
    return level_floor_at(level, {point.x + CELL_SIZE, point.z}) <= point.y ? std::min(up, aside)
                                                                            : up;
}

}  // namespace

Level fall_ground(float step) {
    Level level;
    level.width = level.height = SIDE;
    level.kind.assign(SIDE * SIDE, CellKind::open);
    level.style.assign(SIDE * SIDE, 0);
    level.liquid.assign(SIDE * SIDE, 0);
    level.ceil.assign(SIDE * SIDE, 1000);
    // Columns 0 to 3 share one height, the landing. With a step of 10 they lie at 70, column 4 at
    // 60 and the last at 0.
    for (size_t i = 0; i < SIDE * SIDE; ++i)
        level.floor.push_back(step * float(SIDE - std::max(i % SIDE, size_t(3)) - 1));
    for (size_t i = 0; i < SIDE; ++i)
        for (const size_t edge : {i, i * SIDE, i * SIDE + SIDE - 1, (SIDE - 1) * SIDE + i})
            level.kind[edge] = CellKind::wall_1;
    level_finish(level);
    return level;
}

std::optional<Ragdoll> fall_begin(const NamedRig& rig, const Level& level) {
    const float floor = level_floor_at(level, FALL_START);
    const Vec3 place = at_height(FALL_START, floor);
    const auto pose = rig_pose_evaluate(rig.rig, {}, {});
    // The push goes along x, down the steps, and a little upwards, at six tenths of the body's
    // height.
    return ragdoll_build(
        1, rig.rig,
        {
            .rig_name = rig.name, .pose = pose, .position = place
    },
        {}, {.point = place + Vec3{0, 0.6f * rig.rig.height, 0}, .impulse = {60, 6, 0}});
}

FallFaults fall_judge(const Rig& rig, const Ragdoll& ragdoll, const Level& level) {
    FallFaults faults;
    for (const RagdollJoint& joint : ragdoll.joints) {
        const RagdollBody &a = ragdoll.bodies[joint.body_a], &b = ragdoll.bodies[joint.body_b];
        // Both anchors are brought into the world, where they coincide if the joint holds.
        const Vec3 gap = a.position + a.orientation * joint.anchor_a - b.position -
                         b.orientation * joint.anchor_b;
        // The turn of one body as the other sees it, so that it doesn't matter how the whole
        // figure lies.
        const Quat turn = inverse(a.orientation) * b.orientation;
        const float bend =
            joint.kind == RagdollJointKind::cone ? cone_bend(joint, turn) : hinge_bend(joint, turn);
        faults.gap = std::max(faults.gap, length(gap));
        faults.bend = std::max(faults.bend, bend);
    }
    const auto pose = ragdoll_bone_matrices(ragdoll, 1);
    for (size_t i = 0; i < rig.positions.size(); ++i)
        faults.depth =
            std::max(faults.depth, depth_at(level, pose[rig.bindings[i].a] * rig.positions[i]));
    return faults;
}
