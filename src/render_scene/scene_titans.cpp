/*
 * Draws the titans of the fight from poses that are already worked out. List and poses are paired
 * by index, a titan without a pose is skipped, and the kind gives the name of the model. The
 * instance is pushed first, then given its glow, mark and darkness, and drawn. Ropes come last and
 * only near the eye.
 */
#include <algorithm>

#include "base/hashes.h"
#include "base/numbers.h"
#include "enemies/titans.h"
#include "gfx/dead_looks.h"
#include "levels/world.h"
#include "render_scene/scene_dynamic.h"

namespace {

constexpr float ROPE_SIGHT = 2600;

// Brighter while it gathers and fires, and for a moment when its core is hit.
float titan_glow(const Titan& titan) {
    // A hit adds 0.8 at once and fades evenly: 0.4 is left after 0.15 seconds and nothing from 0.3
    // on, where the maximum keeps it from turning negative.
    const float hit = 0.8f * std::max(1 - titan.since_hurt / 0.3f, 0.0f);
    switch (titan.phase) {
        case TitanPhase::charge:
        case TitanPhase::open:
            // Climbs from 0.15 to 0.75 within 1.5 seconds and then holds, so firing at 0.95 still
            // stands out.
            return hit + 0.15f + 0.6f * std::min(titan.phase_time / 1.5f, 1.0f);
        case TitanPhase::fire:
        case TitanPhase::salvo:
            return hit + 0.95f;
        default:
            return hit + 0.15f;
    }
}

void titan_draw(ScenePass& pass, size_t number, size_t rig, std::span<const PartMatrix> pose) {
    const Titan& titan = pass.game.titan.list[number];
    const Rig& form = pass.rigs[rig].rig;
    std::vector<Bone> bones;
    for (const PartMatrix& matrix : pose) bones.push_back(bone_of(matrix));
    const uint32_t inst = scene_push_instance(pass.out, bones, uint32_t(rig), titan.pos, titan.yaw);
    scene_spare_eye(pass, rig, inst);
    pass.out.insts[inst].glow = titan_glow(titan);
    pass.out.insts[inst].mark = titan.alive ? MACHINE_MARK : 0;
    if (!titan.alive) inst_darken(pass.out.insts[inst], titan_darkness(titan));
    // Time counts in twelfths of a second, so 1.3 gives 15, while a change of phase or a death
    // alters the hash at once.
    const uint64_t content =
        stable_hash(std::string_view("titan"), uint64_t(number), uint8_t(titan.phase),
                    truncate_to<uint32_t>(12 * pass.game.clock), titan.alive);
    scene_draw_rig(pass, rig, inst, content, titan.pos + Vec3{0, 0.5f * form.height, 0},
                   0.9f * std::max(form.height, form.radius));
    // Measured along the ground, so height does not count. Ropes out of range are not updated, and
    // after more than 10 frames they start again from rest.
    if (length(ground(titan.pos - pass.view.eye)) < ROPE_SIGHT)
        scene_hang_ropes(pass, RopeOwner::titan, titan.id, rig, inst,
                         level_floor_at(pass.game.level, ground(titan.pos)));
}

}  // namespace

void scene_titans(ScenePass& pass) {
    const TitanFight& fight = pass.game.titan;
    for (size_t i = 0; i < std::min(fight.list.size(), fight.poses.size()); ++i) {
        if (fight.poses[i].empty()) continue;
        const auto rig =
            rig_index_by_name(pass.rigs, TITAN_STATS[size_t(fight.list[i].kind)].model);
        if (rig) titan_draw(pass, i, *rig, fight.poses[i]);
    }
}
