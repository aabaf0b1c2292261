/*
 * Draws the level's kits as instances of their rigs, in the idle pose of the moment. scene_kits
 * finds the rig by the kit's name and passes over kits whose rig is missing. kit_draw then pushes
 * the instance, hangs its ropes and draws it under a key that changes with the kit's motion.
 */
#include <algorithm>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/kit_clips.h"
#include "levels/world.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"
#include "rigs/anim.h"

namespace {

constexpr float SHADOW_SIGHT = 1400;  // beyond it their shadows stand still

// Machines that stand in stock have never been switched on: their lights are out, nothing moves.
bool is_machine(const Rig& rig) {
    // A clip named "death" is what tells the rig of a machine from that of a common kit.
    return std::ranges::find(rig.clips, "death", &RigClip::name) != rig.clips.end();
}

void kit_draw(ScenePass& pass, size_t number, const Kit& kit, size_t rig) {
    const Rig& form = pass.rigs[rig].rig;
    const auto idle = std::ranges::find(form.clips, "idle", &RigClip::name);
    const bool is_stock = is_machine(form);
    const bool moves = idle != form.clips.end() && !is_stock;
    float time = 0;
    if (moves) time = pass.game.clock + kit_clip_shift(number) * clip_length(*idle);

    const Vec3 place = kit.pos;
    const uint32_t inst =
        scene_push_idle_rig(pass.out, form, uint32_t(rig), time, place, kit.yaw, kit.scale);
    if (is_stock) inst_darken(pass.out.insts[inst], 1);
    const float distance = length(ground(place - pass.view.eye));
    const bool is_near = distance < form.radius * kit.scale + SHADOW_SIGHT;
    // Part of the key below: 30 steps for each unit of the clock, so a clock of 2.5 gives 75. For
    // a kit that is far off or does not move it stays 0, and the key stays the same with it.
    const uint32_t step = moves && is_near ? truncate_to<uint32_t>(30 * pass.game.clock) : 0;
    scene_hang_ropes(pass, RopeOwner::kit, number, rig, inst,
                     level_floor_at(pass.game.level, ground(kit.pos)));
    scene_draw_rig(pass, rig, inst, stable_hash(std::string_view("kit"), uint64_t(number), step),
                   place + Vec3{0, 0.5f * kit.scale * form.height, 0}, kit.scale * form.radius);
}

}  // namespace

void scene_kits(ScenePass& pass) {
    const auto& kits = pass.game.level.kits;
    for (size_t i = 0; i < kits.size(); ++i)
        if (const auto rig = rig_index_by_name(pass.rigs, kits[i].name))
            kit_draw(pass, i, kits[i], *rig);
}
