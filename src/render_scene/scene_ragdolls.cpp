/*
 * Draws the bodies of dead machines as their ragdolls lie. For each ragdoll whose rig is found,
 * the blended pose becomes bones, the body sinks and darkens, and its ropes are hung from the
 * pushed instance. If the dead machine still has a weapon, that is attached to the same pose and
 * drawn with the same sinking, darkness and ball.
 */
#include <algorithm>

#include "base/hashes.h"
#include "enemies/zones.h"
#include "gfx/dead_looks.h"
#include "levels/world.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"

namespace {

constexpr float SINK = 24;  // how deep a body has gone into the floor when it has faded

// A hidden part keeps its slot and shrinks to its pivot, because bones and parts are matched by
// index and leaving one out would shift all that follow.
std::vector<Bone> ragdoll_bones(const Ragdoll& ragdoll, const Rig& rig,
                                std::span<const PartMatrix> pose) {
    std::vector<Bone> bones;
    for (size_t i = 0; i < std::min(pose.size(), ragdoll.hidden_parts.size()); ++i) {
        bones.push_back(bone_of(pose[i]));
        if (ragdoll.hidden_parts[i])
            bones[i] = bone_collapse_at_point(bones[i], rig.parts[i].pivot);
    }
    return bones;
}

// Whether anything is left of the machine's weapons. Some kinds have none that could break.
bool keeps_weapon(const Machine& machine) {
    const auto zones = machine_zones(machine.kind);
    bool has_lost = false;
    for (size_t i = 0; i < zones.size(); ++i) {
        if (zones[i].zone_class != ZoneClass::weapon) continue;
        // Bit i stands for zone i. With weapon zones 1 and 3, a mask of 0b0010 leaves zone 3 whole
        // and gives true, while 0b1010 gives false.
        if (!(machine.parts.broken_zones >> i & 1)) return true;
        has_lost = true;
    }
    return !has_lost;
}

// The rig of what the dead machine still carries on its shoulder.
std::optional<size_t> weapon_left(const ScenePass& pass, const Ragdoll& ragdoll) {
    // The owner must still be in the list and be dead. Otherwise the body is drawn without a
    // weapon.
    const auto dead = std::ranges::find_if(pass.game.machines, [&](const Machine& machine) {
        return machine.id == ragdoll.owner && !machine.alive;
    });
    if (dead == pass.game.machines.end() || !keeps_weapon(*dead)) return {};
    return scene_shoulder_rig(pass, *dead);
}

void ragdoll_draw(ScenePass& pass, const Ragdoll& ragdoll, size_t rig_index) {
    const Rig& rig = pass.rigs[rig_index].rig;
    const auto pose = ragdoll_bone_matrices(ragdoll, pass.view.tick_blend);
    const auto [centre, radius] = ragdoll_ball(ragdoll);
    // The pose is already in world space, so the instance only adds the sinking: a fade of 0.5
    // lowers the body by 12.
    const Vec3 place{0, -SINK * ragdoll.fade, 0};
    const uint64_t content =
        stable_hash(ragdoll.owner, std::string_view("wreck"), ragdoll.step_count, ragdoll.fade);
    const uint32_t body = scene_push_instance(pass.out, ragdoll_bones(ragdoll, rig, pose),
                                              uint32_t(rig_index), place, 0);
    const float darkness = wreck_darkness(pass.game, ragdoll);
    inst_darken(pass.out.insts[body], darkness);
    scene_draw_rig(pass, rig_index, body, content, centre, radius);
    scene_hang_ropes(pass, RopeOwner::machine, ragdoll.owner, rig_index, body,
                     level_floor_at(pass.game.level, ground(centre)));

    const auto weapon = weapon_left(pass, ragdoll);
    if (!weapon) return;
    std::vector<Bone> bones;
    for (const PartMatrix& matrix : weapon_attach_bones(pass.rigs[*weapon].rig, rig.parts, pose))
        bones.push_back(bone_of(matrix));
    if (bones.empty()) return;
    const uint32_t gun = scene_push_instance(pass.out, bones, uint32_t(*weapon), place, 0);
    inst_darken(pass.out.insts[gun], darkness);
    // Built on the body's hash, so it changes whenever that does and still differs from it.
    scene_draw_rig(pass, *weapon, gun, stable_hash(content, std::string_view("shoulder")), centre,
                   radius);
}

}  // namespace

// The centre is the mean of the body positions, and the radius reaches the far side of the
// outermost one: two bodies at x 0 and 10, each with a reach of 3, give centre 5 and radius 8.
// With no bodies the default ball comes back, which avoids a division by zero.
SceneBall ragdoll_ball(const Ragdoll& ragdoll) {
    SceneBall ball;
    if (ragdoll.bodies.empty()) return ball;
    for (const RagdollBody& body : ragdoll.bodies) ball.centre += body.position;
    ball.centre *= 1 / float(ragdoll.bodies.size());
    for (const RagdollBody& body : ragdoll.bodies)
        ball.radius = std::max(ball.radius, length(body.position - ball.centre) + body.reach);
    return ball;
}

void scene_ragdolls(ScenePass& pass) {
    for (const Ragdoll& ragdoll : pass.game.ragdolls)
        if (const auto rig = rig_index_by_name(pass.rigs, ragdoll.rig_name))
            ragdoll_draw(pass, ragdoll, *rig);
}
