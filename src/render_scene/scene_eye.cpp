#include <algorithm>
#include <limits>

#include "render_scene/scene_dynamic.h"

// Bodies that come so near that the eye is in them.

namespace {

// A large part hides everything even from so far before it.
constexpr float NEAREST = 14, SHARE = 0.12f;  // at most, and of the height of the body

// Empty ones lie nowhere.
std::vector<PartBox> part_boxes(const Rig& rig) {
    constexpr float FAR = std::numeric_limits<float>::max();
    std::vector<PartBox> boxes(rig.parts.size(), {
                                                     {FAR,  FAR,  FAR },
                                                     {-FAR, -FAR, -FAR}
    });
    for (size_t i = 0; i < std::min(rig.positions.size(), rig.bindings.size()); ++i) {
        auto& [low, high] = boxes[rig.bindings[i].a];
        const Vec3 point = rig.positions[i];
        low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
    }
    return boxes;
}

// The point that the rows carry there. They turn and move, but do not stretch.
Vec3 point_before(const auto& rows, Vec3 there) {
    const Vec3 way = there - Vec3{rows.r0.w, rows.r1.w, rows.r2.w};
    return Vec3{rows.r0.x, rows.r0.y, rows.r0.z} * way.x +
           Vec3{rows.r1.x, rows.r1.y, rows.r1.z} * way.y +
           Vec3{rows.r2.x, rows.r2.y, rows.r2.z} * way.z;
}

bool is_within(const PartBox& box, Vec3 point, float margin) {
    const auto between = [margin](float low, float value, float high) {
        return low - margin < value && value < high + margin;
    };
    return between(box.low.x, point.x, box.high.x) && between(box.low.y, point.y, box.high.y) &&
           between(box.low.z, point.z, box.high.z);
}

}  // namespace

void scene_spare_eye(ScenePass& pass, size_t rig_index, uint32_t inst) {
    const Rig& rig = pass.rigs[rig_index].rig;
    const Inst& placed = pass.out.insts[inst];
    const Vec3 eye = point_before(placed, pass.view.eye);
    const float reach = 2 * std::max(rig.radius, rig.height);
    if (dot(eye, eye) > reach * reach) return;
    const auto [boxes, is_first] = pass.cache.machines.part_boxes.try_emplace(rig_index);
    if (is_first) boxes->second = part_boxes(rig);
    const float margin = std::min(NEAREST, SHARE * rig.height);
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        Bone& bone = pass.out.bones[placed.mats + i];
        if (!bone_is_collapsed(bone) &&
            is_within(boxes->second[i], point_before(bone, eye), margin))
            bone = bone_collapse_at_point(bone, rig.part_centres[i]);
    }
}
