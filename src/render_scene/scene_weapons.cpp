/*
 * Places what the local player carries before the eye: the weapon in hand and, while its timer is
 * above zero, the shoulder weapon. Each is first described in the camera's frame, then posed by
 * its clips, and last given its axes and origin in the world. Only the weapon in hand is turned
 * towards the middle of the view, and only its muzzle is stored in pass.result.
 */
#include <algorithm>
#include <cmath>

#include "base/few.h"
#include "base/numbers.h"
#include "game/shoulder.h"
#include "gfx/weapon_looks.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"
#include "rigs/anim.h"

namespace {

// SHOULDER_RIGS is indexed by the kind, so a new kind needs its rig name there.
static_assert(SHOULDER_RIGS.size() == SHOULDER_KINDS);

constexpr float AIM_DISTANCE = 900;  // where the muzzle line meets the middle of the view
constexpr float HAND_MARK = 0.25f;
constexpr float HAND_GRAIN = 4;  // tells the shader to light it by the suit

// A weapon in the frame of the camera: x to the right, y up, z forward.
struct ViewWeaponRequest {
    // Room for two, so that one action can fade into another.
    Few<ActionRequest, 2> actions{};
    Vec3 offset{};
    // Angles are in radians. Positive pitch lifts the front, positive yaw turns it to the right,
    // and positive roll leans the top to the right.
    float pitch = 0;
    float yaw = 0;
    float roll = 0;
    float scale = 1;
    float glow = 0;
};

struct AimTurn {
    float yaw = 0;
    float pitch = 0;
};

// Turns the weapon so that its shots leave along its barrel and still meet the crosshair.
AimTurn aim_turn(const Rig& rig, const ViewWeaponRequest& weapon) {
    const auto muzzle = rig_part(rig, "muzzle");
    const auto idle = std::ranges::find(rig.clips, "idle", &RigClip::name);
    // Without a muzzle or an idle clip there is nothing to measure, and the weapon keeps the
    // angles of its request.
    if (!muzzle || idle == rig.clips.end()) return {};
    // The idle pose is measured whatever is playing. Measuring the current pose would cancel out
    // the muzzle's movement in the other clips.
    const ClipLayer layer{.clip = size_t(idle - rig.clips.begin())};
    const PartMatrix matrix = rig_pose_evaluate(rig, {&layer, 1}, {})[*muzzle];
    const Vec3 m = matrix * rig.parts[*muzzle].pivot * weapon.scale;
    // These are the angles at which the muzzle part's own x axis already lies in the rig. They are
    // taken off again at the end.
    const float yaw = std::atan2(matrix.rotation.r2.x, matrix.rotation.r0.x);
    // Rounding can push the entry slightly past 1, where asin gives no number.
    const float pitch = std::asin(clamp(matrix.rotation.r1.x, -1, 1));
    const float c = std::cos(yaw), s = std::sin(yaw);
    // The muzzle's place once its own yaw is undone, seen from the camera: how far it still is
    // from the meeting point, and how far to the right. With the muzzle at the rig's origin and an
    // offset of 5.6 and 13.6, that is 886.4 and 5.6, so the yaw becomes about -0.0063.
    const float ahead = AIM_DISTANCE - (weapon.offset.z + c * m.x + s * m.z);
    const float side = weapon.offset.x + c * m.z - s * m.x;
    return {std::atan2(-side, ahead) - yaw, std::atan2(-(weapon.offset.y + m.y), ahead) - pitch};
}

// The axes and the origin of the weapon in the world.
void inst_place(Inst& inst, const SceneView& view, const ViewWeaponRequest& weapon, AimTurn aim) {
    const float pitch = aim.pitch + weapon.pitch, yaw = aim.yaw + weapon.yaw;
    const float cp = std::cos(pitch), sp = std::sin(pitch);
    const float cy = std::cos(yaw), sy = std::sin(yaw);
    const float cr = std::cos(weapon.roll), sr = std::sin(weapon.roll);
    const Vec3 forward = view.right * (cp * sy) + view.up * sp + view.forward * (cp * cy);
    const Vec3 up = view.right * (-sp * sy) + view.up * cp - view.forward * (sp * cy);
    const Vec3 side = view.right * cy - view.forward * sy;
    // The scale goes into the axes, so the offset below stays in units of the world.
    inst_turn(inst, forward * weapon.scale, (up * cr + side * sr) * weapon.scale,
              (side * cr - up * sr) * weapon.scale);
    // The offset follows the axes of the view and not those of the turned weapon, so aiming turns
    // the weapon about its origin without moving it.
    const Vec3 at = view.eye + view.right * weapon.offset.x + view.up * weapon.offset.y +
                    view.forward * weapon.offset.z;
    inst.r0.w = at.x;
    inst.r1.w = at.y;
    inst.r2.w = at.z;
}

// Gives the muzzle in the world, if the rig has one.
std::optional<Vec3> scene_push_view_weapon(ScenePass& pass, size_t number,
                                           const ViewWeaponRequest& weapon, AimTurn aim) {
    const Rig& rig = pass.rigs[number].rig;
    const auto layers = anim_layers_from_actions(rig.clips, weapon.actions);
    // Place and yaw are only placeholders here: inst_place overwrites them.
    const uint32_t inst_number =
        scene_push_posed_rig(pass.out, rig, uint32_t(number), layers, {}, 0, {});
    Inst& inst = pass.out.insts[inst_number];
    inst_place(inst, pass.view, weapon, aim);
    inst.glow = weapon.glow;
    inst.size = HAND_GRAIN;
    inst.mark = HAND_MARK;
    pass.out.draws.push_back({
        .mesh = {.kind = MeshKind::rig, .index = number},
        .inst = inst_number,
        .centre = pass.view.eye,
        .in_hand = true
    });
    const auto muzzle = rig_part(rig, "muzzle");
    if (!muzzle) return {};
    // Uses the layers that are playing, unlike aim_turn, so the point follows the muzzle through
    // the animation.
    return inst_point(inst, rig_part_model_point(rig, layers, {}, *muzzle));
}

ViewWeaponRequest weapon_in_hand(const Player& marine, const WeaponSway& sway) {
    // Entries 0 to 2 shift the weapon to the right, up and forward; 3, 4 and 5 are yaw, pitch and
    // roll.
    const auto& a = sway.offset;
    const float k = sway.share;
    const float speed =
        std::min(std::hypot(marine.velocity.x, marine.velocity.z) / RUN_SPEED, 1.0f);
    const float step = std::sin(0.5f * marine.step_phase);
    // Bobbing grows with speed up to RUN_SPEED and drops to a fifth in the air.
    const float bob = speed * (marine.on_ground ? 1.0f : 0.2f) * k;
    const float bob_x = 0.42f * step * bob;
    // The absolute value makes the weapon dip at both ends of its sideways swing, so it sinks
    // twice while it goes left and right once.
    const float bob_y = 0.34f * std::abs(step) * bob;
    return {
        .actions = anim_fade(marine.anim),
        .offset = {5.6f + bob_x + k * a[0], -6.6f - bob_y + k * a[1], 13.6f + k * a[2]},
        .pitch = k * a[4],
        .yaw = k * a[3],
        .roll = 0.03f * bob_x + k * a[5],
        .scale = 0.4f,
        .glow =
            std::max(clamp(marine.gear.flash_time / MUZZLE_FLASH_TIME, 0, 1), marine.gear.charge),
    };
}

ViewWeaponRequest shoulder_weapon(const Player& marine, const WeaponSway& sway, ShoulderKind kind) {
    const auto& a = sway.offset;
    const float k = sway.share;
    const float time = marine.gear.shoulder_time;
    const bool second_rocket =
        kind == ShoulderKind::rockets && std::abs(time - SHOULDER_SECOND_SHOT) < 0.04f;
    // It takes only a small part of the sway and none of it forwards. The phase stops at 1 once
    // the firing time has passed.
    return {
        .actions = {{.action = "idle", .phase = std::min(time / SHOULDER_FIRING_TIME, 1.0f)}},
        .offset = { 4.3f + 0.15f * k * a[0], -2.5f + 0.15f * k * a[1], 3.8f},
        .pitch = 0.25f * k * a[4],
        .yaw = 0.25f * k * a[3],
        .roll = 0.25f * k * a[5],
        .scale = 0.36f,
        .glow = std::max(time - SHOULDER_FIRST_SHOT, 0.0f) < MUZZLE_FLASH_TIME || second_rocket
                    ? 1.0f
                    : 0.0f,
    };
}

}  // namespace

void scene_weapons(ScenePass& pass) {
    const Game& game = pass.game;
    // Through any other camera the weapon would hang in front of a view that is not the marine's.
    if (game.local_index >= game.players.size() || !pass.view.own_eyes) return;
    const Player& marine = game.players[game.local_index];
    if (!marine.alive) return;

    const WeaponSway& sway = pass.cache.sway;
    if (const auto rig = rig_index_by_name(pass.rigs, WEAPON_LOOKS[marine.gear.weapon].rig)) {
        const ViewWeaponRequest weapon = weapon_in_hand(marine, sway);
        const AimTurn aim = aim_turn(pass.rigs[*rig].rig, weapon);
        pass.result.muzzle = scene_push_view_weapon(pass, *rig, weapon, aim);
    }
    const auto kind = shoulder_kind(game);
    if (!kind || marine.gear.shoulder_time <= 0) return;
    if (const auto rig = rig_index_by_name(pass.rigs, SHOULDER_RIGS[size_t(*kind)]))
        scene_push_view_weapon(pass, *rig, shoulder_weapon(marine, sway, *kind), {});
}
