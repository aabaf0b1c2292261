#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "render_scene/scene_dynamic.h"

namespace {

constexpr float TRAIL = 0.06f;       // seconds from one end to the other
constexpr size_t MOST_POSES = 12;    // that are kept
constexpr float WIDEST_TURN = 2.9f;  // radians; beyond it nobody can tell which way it went
constexpr float TRAVEL = 7;          // of a part, for a machine 60 high; less leaves no trail
constexpr float SMALLEST_RADIUS = 2;

// What the shader reads for each part. `way` holds the part's middle and radius, then whence it
// came and the strength of its trail.
struct SmearBones {
    Bone half_way{};
    Bone old{};
    Bone way{};
};

// About the middle of each part.
std::vector<float> part_radii(const Rig& rig) {
    std::vector<float> radii(rig.parts.size(), SMALLEST_RADIUS);
    for (size_t i = 0; i < std::min(rig.positions.size(), rig.bindings.size()); ++i) {
        const size_t part = rig.bindings[i].a;
        radii[part] = std::max(radii[part], length(rig.positions[i] - rig.part_centres[part]));
    }
    return radii;
}

Vec3 axis_of(const Vec4& row) {
    return {row.x, row.y, row.z};
}

PartMatrix matrix_of(const Bone& bone) {
    return {
        {axis_of(bone.r0), axis_of(bone.r1), axis_of(bone.r2)},
        {bone.r0.w,        bone.r1.w,        bone.r2.w       }
    };
}

// The middle of the way between two places of a body: half the turn, and half the way along the
// screw that leads from one to the other.
PartMatrix half_way(const PartMatrix& from, const PartMatrix& to) {
    const Mat3 turn = to.rotation * transposed(from.rotation);
    const Vec3 way = to.translation - turn * from.translation;
    const Quat half = blended({}, quat_of(turn), 0.5f);
    const Vec3 axis = Vec3{half.x, half.y, half.z} * (1 / half.w);
    return PartMatrix{rotation_of(half), (way - cross(axis, way)) * 0.5f} * from;
}

float turn_angle(const PartMatrix& a, const PartMatrix& b) {
    const float trace = dot(a.rotation.r0, b.rotation.r0) + dot(a.rotation.r1, b.rotation.r1) +
                        dot(a.rotation.r2, b.rotation.r2);
    return std::acos(clamp((trace - 1) / 2, -1, 1));
}

// None for a part that moves slowly, has turned too far or is gone.
std::optional<SmearBones> part_smear(const Bone& now, const Bone& old, Vec3 centre, float radius,
                                     float travel, float strength) {
    if (bone_is_collapsed(now) || bone_is_collapsed(old)) return {};
    const PartMatrix to = matrix_of(now), from = matrix_of(old);
    const Vec3 here = to * centre, way = here - from * centre;
    const float distance = length(way);
    if (distance < travel || turn_angle(to, from) > WIDEST_TURN) return {};
    const Vec3 direction = way * (1 / distance);
    const float power = std::min((distance - travel) / travel, 1.0f) * strength;
    return SmearBones{
        .half_way = bone_of(half_way(to, from)),
        .old = old,
        .way = {
                {here.x, here.y, here.z, radius}, {direction.x, direction.y, direction.z, power}, {}}
    };
}

bool strikes(const Machine& machine) {
    if (!machine.alive || machine.state != MachineState::attack) return false;
    const AttackKind kind = machine_current_attack(machine).kind;
    return kind == AttackKind::melee || kind == AttackKind::sweep || kind == AttackKind::spear;
}

}  // namespace

void smear_note_pose(const SceneLook& look, MachineDrawEntry& entry) {
    if (look.smear > 0 && !entry.bones.empty())
        entry.past_poses.push_back({entry.last_seen, std::move(entry.bones)});
}

void smear_forget(const SceneLook& look, MachineDrawEntry& entry, float clock) {
    std::deque<PastPose>& past = entry.past_poses;
    const size_t most = look.steps ? 1 : MOST_POSES;
    while (past.size() > most) past.pop_front();
    while (past.size() > 1 && clock - past[1].time >= TRAIL) past.pop_front();
}

void smear_draw(ScenePass& pass, const Machine& machine, size_t rig_index,
                const MachineDrawEntry& entry, uint32_t inst) {
    const size_t parts = entry.bones.size();
    if (pass.look.smear <= 0 || !strikes(machine) || entry.past_poses.empty()) return;
    const std::vector<Bone>& old = entry.past_poses.front().bones;
    if (old.size() != parts) return;

    const Rig& rig = pass.rigs[rig_index].rig;
    const auto [radii, is_first] = pass.cache.machines.part_radii.try_emplace(rig_index);
    if (is_first) radii->second = part_radii(rig);
    const float travel = TRAVEL * clamp(rig.height / 60, 0.7f, 2);
    std::vector<Bone> bones;
    bool is_seen = false;
    for (size_t i = 0; i < parts; ++i) {
        const auto smear = part_smear(entry.bones[i], old[i], rig.part_centres[i], radii->second[i],
                                      travel, pass.look.smear);
        is_seen |= smear.has_value();
        const SmearBones still{
            entry.bones[i], entry.bones[i], {{}, {}, {}}
        };
        const auto& [middle, end, way] = smear.value_or(still);
        bones.insert(bones.end(), {middle, end, way});
    }
    if (!is_seen) return;
    pass.out.insts[inst].smear = uint32_t(pass.out.bones.size());
    pass.out.bones.insert(pass.out.bones.end(), bones.begin(), bones.end());
}
