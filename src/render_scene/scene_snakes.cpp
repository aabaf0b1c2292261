/*
 * Draws machines whose body is a chain, one link at a time. For each that is seen, the names of
 * its parts and the frames of its segments are matched by index, and every link is posed by its
 * own rig, moved to its frame and pushed as an instance. A link is left out if its own rig or that
 * of the head is not found, or if the segment is not shown.
 */
#include <algorithm>

#include "base/hashes.h"
#include "enemies/snakes.h"
#include "gfx/gfx_snakes.h"
#include "render_scene/scene_dynamic.h"
#include "rigs/snake.h"

namespace {

std::vector<Bone> link_bones(const Machine& machine, size_t segment, const Rig& link,
                             const SegmentFrame& frame) {
    // Multiplied from the left, so a part is posed within its link first and then carried to the
    // segment.
    const PartMatrix place{segment_turn(frame), frame.pos};
    const auto layers =
        anim_layers_from_actions(link.clips, serpent_segment_actions(machine, segment, link));
    std::vector<Bone> bones;
    for (const PartMatrix& part : rig_pose_evaluate(link, layers, {}))
        bones.push_back(bone_of(place * part));
    // Done after the posing, since the indices must still match the parts of the rig.
    for (const size_t part : link_parts_lost(machine, segment, link))
        bones[part] = bone_collapse_at_point(bones[part], link.parts[part].pivot);
    return bones;
}

// All links wear the skin of the head.
void link_draw(ScenePass& pass, const Machine& machine, size_t segment, size_t rig, size_t head,
               const SegmentFrame& frame) {
    const std::vector<Bone> bones = link_bones(machine, segment, pass.rigs[rig].rig, frame);
    // The bones already hold the frame, so place and yaw stay zero. Giving them here would move
    // the link twice.
    const uint32_t inst = scene_push_instance(pass.out, bones, uint32_t(head), {}, 0);
    machine_inst_colour(pass.out.insts[inst], machine);
    const uint64_t content = stable_hash(
        std::string_view("link"), machine.id, uint64_t(segment), machine.parts.broken_zones,
        machine.body->vents_open, frame.pos.x, frame.pos.y, frame.pos.z, frame.yaw, frame.pitch);
    const float half = 0.5f * machine.body->spine.segment_lengths[segment];
    const float thick = segment_radius(machine.kind, machine.body->segment_kinds[segment]);
    // Half the length plus a margin for thickness: a segment 20 long with a radius of 5 gets 18.
    scene_draw_rig(pass, rig, inst, content, frame.pos, half + 1.6f * thick);
}

}  // namespace

void scene_snakes(ScenePass& pass) {
    for (const Machine& machine : pass.game.machines) {
        if (!chain_is_seen(machine)) continue;
        const auto names = body_segment_part_names(machine.body->rank, machine.kind);
        // The first name is the head's and is read unchecked, so a machine that is seen must have
        // at least one.
        const auto head = rig_index_by_name(pass.rigs, names[0]);
        const auto frames = serpent_segment_points_shaken(machine, pass.view.tick_blend);
        for (size_t i = 0; i < std::min(frames.size(), names.size()); ++i) {
            const auto rig = rig_index_by_name(pass.rigs, names[i]);
            if (head && rig && serpent_segment_shown(pass.game, *machine.body, i))
                link_draw(pass, machine, i, *rig, *head, frames[i]);
        }
    }
}
