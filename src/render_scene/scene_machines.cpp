
/*
 * Draws the machines that are upright and not buried, together with their shoulder weapons.
 * scene_machines finds the rig, and machine_draw takes the machine's entry from the pose cache,
 * lets entry_update refresh it if need be and pushes instances made of its bones. Poses may be
 * held for several frames, so the entry also keeps the position, yaw and glow points that belong
 * to the held pose. The colour helpers at the end give wrecks their darkness, and other scene code
 * can use them too.
 */
#include "base/hashes.h"
#include "base/numbers.h"
#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/zones.h"
#include "gfx/dead_looks.h"
#include "gfx/gfx_snakes.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"

namespace {

constexpr Vec3 HIT_TINT{0.55f, 0.24f, 0.08f};

bool is_drawn(const Game& game, const Machine& machine) {
    return !machine.body && !machine_is_buried(machine) && machine_is_upright(game, machine);
}

// Weak spots that can be hit now, seen from the machine's feet.
std::vector<Vec3> glow_points(const ScenePass& pass, const Rig& rig, const Machine& machine) {
    // The dead, the sealed and those away from visible cells have no glowing spots.
    if (!machine.alive || machine.sealed ||
        !near_visible_cell(pass.view.visibility, pass.game.level, ground(machine.pos)))
        return {};
    const auto zones = machine_zones(machine.kind);
    std::vector<Vec3> points;
    for (const ZonePoint& spot : machine_zone_points(&rig, machine))
        if (zones[spot.zone].zone_class == ZoneClass::weak_spot)
            points.push_back(spot.point - machine.pos);
    return points;
}

// How firmly a siege walker stands on the pads that it lets down to shoot.
float brace_of(const Machine& machine) {
    if (machine.kind != MachineKind::siege) return 0;
    const float progress = machine_progress(machine);
    switch (machine.state) {
        case MachineState::deploy:
            // Rises from 0 at a progress of 0.05 to 1 at 0.35; a progress of 0.2 gives 0.5.
            return clamp((progress - 0.05f) / 0.3f, 0, 1);
        case MachineState::hold:
        case MachineState::aim:
        case MachineState::beam:
            return 1;
        case MachineState::undeploy:
            // Stays at 1 until a progress of 0.35 and reaches 0 at 0.6.
            return clamp(1 - 4 * (progress - 0.35f), 0, 1);
        default:
            return 0;
    }
}

void feet_follow_floor(const ScenePass& pass, const Machine& machine, const Rig& rig, float yaw,
                       std::vector<PartMatrix>& pose) {
    const bool is_off_floor =
        machine.state == MachineState::roll || machine.state == MachineState::leap;
    // Dead machines and those in a roll or leap keep the pose of their clips; planting would pull
    // their feet to the floor.
    if (!machine.alive || is_off_floor) return;
    feet_plant(pass.cache.feet, machine_rig_name(machine), rig, pose, pass.game.level,
               {.machine = machine.id,
                .position = machine.pos,
                .yaw = yaw,
                .clock = pass.game.clock,
                .brace = brace_of(machine)});
}

void entry_pose(const ScenePass& pass, const Machine& machine, const Rig& rig,
                std::optional<size_t> weapon, MachineDrawEntry& entry) {
    const MachineStance stance = machine_stance(&rig, machine);
    const auto layers = anim_layers_from_actions(rig.clips, machine_action_requests(machine));
    std::vector<PartMatrix> pose = rig_pose_evaluate(rig, layers, stance.bends);
    feet_follow_floor(pass, machine, rig, stance.yaw, pose);
    // Must come before the bones are cleared: here the entry still holds the old pose.
    smear_note_pose(pass.look, entry);
    entry.bones.clear();
    for (const PartMatrix& matrix : pose) entry.bones.push_back(bone_of(matrix));
    entry.weapon_bones.clear();
    if (weapon)
        for (const PartMatrix& matrix :
             weapon_attach_bones(pass.rigs[*weapon].rig, rig.parts, pose))
            entry.weapon_bones.push_back(bone_of(matrix));

    // The weapon can stand in for parts of the body, so it calls for this check even on an
    // undamaged machine. Hidden parts shrink to a point and are not removed, because bones are
    // found by the index of their part. This must follow the filling of entry.bones.
    if (machine.parts.broken_zones || machine.parts.plates_lost || weapon) {
        const std::vector<uint8_t> hidden = machine_hidden_parts(rig, machine);
        for (size_t i = 0; i < hidden.size(); ++i)
            if (hidden[i])
                entry.bones[i] = bone_collapse_at_point(entry.bones[i], rig.part_centres[i]);
    }
    entry.glow_points = glow_points(pass, rig, machine);
    entry.yaw = stance.yaw;
    entry.position = machine.pos;
    entry.alive = machine.alive;
    // Comes last, when the entry describes the new pose in full.
    smear_forget(pass.look, entry, pass.game.clock);
}

// Poses the machine anew when its step, its damage or its life has changed.
void entry_update(const ScenePass& pass, const Machine& machine, const Rig& rig,
                  std::optional<size_t> weapon, MachineDrawEntry& entry) {
    // With steps on, the pose changes only when this number does. The share of the id spreads the
    // changes over frames: at a phase of 10.5, machine 1 is at step 10 (10.87) and machine 2
    // already at 11 (11.24). With steps off, a thousandth of the clock is one step, so the pose is
    // new in nearly every frame.
    const int64_t step =
        pass.look.steps
            ? floor_to<int64_t>(0.37f * float(machine.id) + pass.cache.machines.step_phase)
            : truncate_to<int64_t>(pass.game.clock * 1000);
    // Broken zones fill the low eight bits and lost plates lie above them: plates 3 and zones 5
    // make 773. The zones must fit into eight bits, or they would mix with the plates.
    const uint32_t damage_key =
        uint32_t(machine.parts.plates_lost) << 8 | machine.parts.broken_zones;
    if (step != entry.step || damage_key != entry.damage_key || machine.alive != entry.alive)
        entry_pose(pass, machine, rig, weapon, entry);
    entry.step = step;
    entry.damage_key = damage_key;
    entry.last_seen = pass.game.clock;
}

// The weapon on the shoulder glows before and while it fires.
float shoulder_glow(const Machine& machine) {
    const float progress = machine_progress(machine);
    // Grows from 0.3 to 1, slowly at first: halfway through the windup it is 0.475.
    if (machine.state == MachineState::windup) return 0.3f + 0.7f * progress * progress;
    return machine.state == MachineState::attack && progress < 0.25f ? 1.0f : 0.3f;
}

// Where the rope of a lasher leaves its back.
void winch_note(ScenePass& pass, size_t index, size_t rig, const MachineDrawEntry& entry,
                const Inst& inst) {
    const Machine& machine = pass.game.machines[index];
    const LashState lash = machine.attack.lash_state;
    // A lash that has caught someone counts as out only while the machine holds; in the other
    // states apart from idle it always does.
    const bool is_out = lash != LashState::idle &&
                        (lash != LashState::caught || machine.state == MachineState::hold);
    const auto winch = rig_part(pass.rigs[rig].rig, "winch");
    if (!machine.alive || !is_out || !winch || *winch >= entry.bones.size()) return;
    // A point in the frame of the winch part goes through the bone into the model and through the
    // instance into the world.
    const Vec3 point = bone_point(entry.bones[*winch], {8, 36, 16});
    pass.winches.push_back({index, rig, inst_point(inst, point)});
}

void machine_draw(ScenePass& pass, size_t index, size_t rig) {
    const Machine& machine = pass.game.machines[index];
    const auto weapon = scene_shoulder_rig(pass, machine);
    // The kind is part of the key, so a machine whose kind changes does not go on with the bones
    // of another rig.
    MachineDrawEntry& entry = pass.cache.machines.poses[{machine.id, machine.kind}];
    entry_update(pass, machine, pass.rigs[rig].rig, weapon, entry);

    const Vec3 place = machine.pos + machine_death_shake(machine);
    const float hold = pass.look.steps ? pass.look.steps_place : 0;
    // A `hold` of 1 leaves the machine where its pose was made, 0 puts it where it is now. With x
    // at 100 then and 110 now, 0.5 draws it at 105.
    const Vec3 drawn = mix(place, entry.position, hold);
    for (const Vec3 point : entry.glow_points) pass.result.glow_points.push_back(drawn + point);

    const float height = machine_scale(machine) * stats_of(machine.kind).height;
    // Body and weapon share place, yaw and colouring; they differ in rig, bones and key.
    const auto push = [&](size_t number, std::span<const Bone> bones, uint64_t content) {
        const uint32_t inst =
            scene_push_instance(pass.out, bones, uint32_t(number), drawn, entry.yaw);
        machine_inst_colour(pass.out.insts[inst], machine);
        scene_draw_rig(pass, number, inst, content, drawn + Vec3{0, 0.5f * height, 0},
                       0.85f * height);
        return inst;
    };
    // The drawn place is in the key, so a machine that slides along in a held pose still gets a
    // new one.
    const uint64_t content = stable_hash(uint64_t(index), entry.step, machine.parts.broken_zones,
                                         machine.parts.plates_lost, drawn.x, drawn.y, drawn.z);
    const uint32_t body = push(rig, entry.bones, content);
    scene_spare_eye(pass, rig, body);
    smear_draw(pass, machine, rig, entry, body);
    winch_note(pass, index, rig, entry, pass.out.insts[body]);
    scene_hang_ropes(pass, RopeOwner::machine, machine.id, rig, body,
                     level_floor_at(pass.game.level, ground(drawn)));

    if (!weapon || entry.weapon_bones.empty()) return;
    const uint32_t gun =
        push(*weapon, entry.weapon_bones, stable_hash(content, std::string_view("shoulder")));
    // Set after the push, since the colouring in there may write the glow as well. A dead machine
    // keeps what inst_darken gave it.
    if (machine.alive) pass.out.insts[gun].glow = shoulder_glow(machine);
}

}  // namespace

void machine_inst_colour(Inst& inst, const Machine& machine) {
    // A wreck gets neither the mark of living machines nor the tint of a hit.
    if (!machine.alive) return inst_darken(inst, machine_darkness(machine));
    inst.mark = MACHINE_MARK;
    if (machine.hurt.stun_time > 0) inst.tint = HIT_TINT;
}

void inst_darken(Inst& inst, float darkness) {
    // The fourth component of the colour holds the brightness: a darkness of 0.3 is stored as 0.7,
    // and inst_darkness reads it back. Change both together.
    inst.color.w = 1 - darkness;
    inst.glow = lights_are_out(darkness) ? -0.5f : 0;
    if (lights_are_out(darkness)) inst.mark = WRECK_MARK;
}

float inst_darkness(const Inst& inst) {
    return 1 - inst.color.w;
}

std::optional<size_t> scene_shoulder_rig(const ScenePass& pass, const Machine& machine) {
    // Forms outside 4 to 6 carry no shoulder weapon; the check also guards the index into the
    // table below.
    if (machine.form < 4 || machine.form > 6) return {};
    return rig_index_by_name(pass.rigs, SHOULDER_RIGS[machine.form - FIRST_SHOULDER_FORM]);
}

void scene_machines(ScenePass& pass) {
    const auto& machines = pass.game.machines;
    for (size_t i = 0; i < machines.size(); ++i) {
        if (!is_drawn(pass.game, machines[i])) continue;
        if (const auto rig = rig_index_by_name(pass.rigs, machine_rig_name(machines[i])))
            machine_draw(pass, i, *rig);
    }
}
