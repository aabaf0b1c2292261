/*
 * Finds the world point a machine's shot starts from. It tries named parts of the posed rig first
 * and falls back on the measures of the machine's kind; `machine_muzzle_point` then keeps the
 * result out of walls.
 */
#include <array>
#include <string_view>

#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/zones.h"
#include "levels/world.h"

// Where the shots of a machine come from.

namespace {

// The parts that may be the muzzle, the best one first.
std::array<std::string_view, 3> muzzle_names(AttackKind kind, bool left) {
    // The plain right muzzle has no suffix, so it also serves as the last resort for the left.
    const std::string_view plain = left ? "muzzle_l" : "muzzle";
    switch (kind) {
        case AttackKind::volley:
        case AttackKind::pods:
            return {left ? "muzzle_pod_l" : "muzzle_pod_r", plain, "muzzle"};
        case AttackKind::beam:
        case AttackKind::rail:
            return {"muzzle_beam", plain, "muzzle"};
        default:
            // The name is repeated only to fill the three places.
            return {plain, plain, "muzzle"};
    }
}

Vec3 muzzle_point(const Game& game, const Machine& machine, AttackKind kind, float side) {
    if (const Rig* const rig = machine_rig(game, machine))
        for (const std::string_view name : muzzle_names(kind, side < 0))
            if (const auto point = pose_named_point(*rig, machine, name)) return *point;
    return machine_default_muzzle_point(machine, side);
}

}  // namespace

Vec3 machine_muzzle_point(const Game& game, size_t index, float side) {
    const Machine& machine = game.machines[index];
    // A machine with a body shoots from the first joint of its spine, and neither the shoulder
    // offset nor the wall test below applies.
    if (machine.body) return machine.body->spine.joints[0];
    const AttackKind kind = machine_current_attack(machine).kind;
    Vec3 point = muzzle_point(game, machine, kind, side);
    if (machine.form == 4 && kind == AttackKind::pods) {
        // A rocket warrior has two tubes on one shoulder.
        const float aside = 2.754f * side * machine_scale(machine);
        const Vec2 facing = heading_direction(machine.yaw);
        // Sideways to the facing: at scale 1 the two tubes are about 5.5 apart.
        point += Vec3{-facing.z, 0, facing.x} * aside;
    }
    return machine_point_before_walls(game, machine, point);
}

Vec3 machine_point_before_walls(const Game& game, const Machine& machine, Vec3 point) {
    // Only the cell of the point itself is tested, not the way to it from the machine.
    const bool free = world_cell_is_free(game.level, world_cell_at(ground(point)));
    return free ? point : machine_aim_point(machine);
}

Vec3 machine_default_muzzle_point(const Machine& machine, float side) {
    if (machine.body) return machine.body->spine.joints[0];
    const MachineStats& stats = stats_of(machine.kind);
    const float scale = machine_scale(machine);
    // The gun pitches about the middle of the body.
    const float middle = 0.5f * stats.height;
    const Vec2 pitch = heading_direction(machine.pitch);
    const float above = stats.muzzle_height - middle;
    // Turns the muzzle's offset from the middle by the pitch. With pitch direction (1, 0) it stays
    // `muzzle_forward` ahead at `muzzle_height`; with (0, 1) the forward part points straight up.
    const float ahead = stats.muzzle_forward * pitch.x - above * pitch.z;
    const float up = middle + stats.muzzle_forward * pitch.z + above * pitch.x;
    const Vec2 facing = heading_direction(machine.yaw);
    const Vec2 aside = Vec2{-facing.z, facing.x} * (side * stats.muzzle_side);
    // The measures are for scale 1, so the whole offset is scaled at the end.
    return machine.pos + Vec3{facing.x * ahead + aside.x, up, facing.z * ahead + aside.z} * scale;
}

std::optional<Vec3> pose_named_point(const Rig& rig, const Machine& machine,
                                     std::string_view name) {
    const auto part = rig_part(rig, name);
    // None lets `muzzle_point` go on to the next name.
    if (!part) return {};
    const MachineStance stance = machine_stance(&rig, machine);
    const Vec3 point = rig_part_model_point(rig, machine_layers(rig, machine), stance.bends, *part);
    const Vec2 facing = heading_direction(stance.yaw);
    // In the model x is ahead and z is aside. Both are turned by the yaw of the stance, while the
    // height is simply added.
    return Vec3{machine.pos.x + facing.x * point.x - facing.z * point.z, machine.pos.y + point.y,
                machine.pos.z + facing.z * point.x + facing.x * point.z};
}
