/*
 * Poses rigs and adds them to the frame's lists, and works out how a weapon sits on its holder. An
 * idle rig takes the same path as any posed one and is scaled afterwards, while the attachment
 * only returns matrices and pushes nothing.
 */
#include "render_scene/render_scene_rigs.h"

#include <algorithm>

namespace {

constexpr float HELD_SCALE = 1.7f;

constexpr Mat3 scaling(float scale) {
    return {
        {scale, 0,     0    },
        {0,     scale, 0    },
        {0,     0,     scale}
    };
}

std::optional<size_t> part_named(std::span<const RigPart> parts, std::string_view name) {
    const auto found = std::ranges::find(parts, name, &RigPart::name);
    if (found == parts.end()) return {};
    return size_t(found - parts.begin());
}

}  // namespace

uint32_t scene_push_posed_rig(SceneBuilder& builder, const Rig& rig, uint32_t layer,
                              std::span<const ClipLayer> layers, Vec3 position, float yaw,
                              const PartBends& bends) {
    std::vector<Bone> bones;
    for (const PartMatrix& matrix : rig_pose_evaluate(rig, layers, bends))
        bones.push_back(bone_of(matrix));
    return scene_push_instance(builder, bones, layer, position, yaw);
}

uint32_t scene_push_idle_rig(SceneBuilder& builder, const Rig& rig, uint32_t layer, float time,
                             Vec3 position, float yaw, float scale) {
    std::vector<ClipLayer> layers;
    const auto idle = std::ranges::find(rig.clips, "idle", &RigClip::name);
    // A rig without an idle clip is still pushed, posed from no clips at all.
    if (idle != rig.clips.end()) layers.push_back({size_t(idle - rig.clips.begin()), time, 1});
    const uint32_t number = scene_push_posed_rig(builder, rig, layer, layers, position, yaw, {});
    inst_scale(builder.insts[number], scale);
    return number;
}

std::vector<PartMatrix> weapon_attach_bones(const Rig& weapon, std::span<const RigPart> holder,
                                            std::span<const PartMatrix> pose) {
    // The weapon follows the slide where the holder has one, else the gun. `pose` must be in the
    // order of `holder`, as the same index serves both.
    auto hand = part_named(holder, "slide");
    if (!hand) hand = part_named(holder, "gun");
    const auto muzzle = part_named(holder, "muzzle");
    const auto own_muzzle = rig_part(weapon, "muzzle"), gun = rig_part(weapon, "gun");
    if (!hand || !muzzle || !own_muzzle || !gun) return {};

    // Muzzle on muzzle.
    const Vec3 seat = holder[*muzzle].pivot - weapon.parts[*own_muzzle].pivot * HELD_SCALE;
    // A weapon muzzle at p goes to 1.7p + (h - 1.7p) = h, the holder's muzzle pivot; only then
    // does the hand's pose move it.
    const PartMatrix held = pose[*hand] * PartMatrix{scaling(HELD_SCALE), seat};
    std::vector<PartMatrix> matrices = rig_pose_evaluate(weapon, {}, {});
    for (size_t i = 0; i < matrices.size(); ++i) {
        matrices[i] = held * matrices[i];
        // A hidden part keeps its matrix, so that the indices still match the weapon's parts. The
        // zero scale sends all its points to its posed pivot.
        if (!rig_part_hangs_on(weapon, i, *gun))
            matrices[i] = {scaling(0), matrices[i] * weapon.parts[i].pivot};
    }
    return matrices;
}
