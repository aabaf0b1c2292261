/*
 * Draws each vault whose look names a rig in pass.rigs, the weapon that rises out of it, and the
 * guns lying in the level that the local player does not own yet. A vault goes first, because its
 * pose gives the point from which its weapon starts to rise. Every model is pushed as an instance
 * into pass.out, adjusted there through its index, and then passed to scene_draw_rig with a hash
 * of what it shows.
 */
#include <algorithm>
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/vaults.h"
#include "gfx/weapon_looks.h"
#include "render_scene/scene_dynamic.h"
#include "rigs/anim.h"

namespace {

// How far the weapon has risen out of it, 0 to 1.
float weapon_rise(const Vault& vault) {
    // Starts at 0.6, where the opening state ends, so the weapon does not jump between the two.
    // With the timer at 0.45 it gives 0.6 + 0.4 * 0.5 = 0.8, and from 0.9 on it stays at 1.
    if (vault.state == VaultState::open) return 0.6f + 0.4f * std::min(vault.timer / 0.9f, 1.0f);
    if (vault.state != VaultState::opening) return 0;
    // The weapon stays down for the first 80 percent of the opening. At 90 percent this gives 0.6
    // * 0.5 = 0.3.
    return 0.6f * clamp((vault.timer / VAULT_OPENING_TIME - 0.8f) / 0.2f, 0, 1);
}

// Poses the vault without the gun that its rig carries, and gives the gun's place.
Vec3 push_vault(ScenePass& pass, const Vault& vault, size_t number, size_t rig) {
    const Rig& form = pass.rigs[rig].rig;
    const ActionRequest action = vault_action(vault);
    std::vector<Bone> bones;
    for (const PartMatrix& matrix :
         rig_pose_evaluate(form, anim_layers_from_actions(form.clips, {&action, 1}), {}))
        bones.push_back(bone_of(matrix));

    const Vec3 place = vault.pos;
    const auto gun = rig_part(form, "gun");
    // A rig without a gun part still needs a start for the floating weapon, so a fixed point above
    // its origin stands in.
    const Vec3 gun_point = gun ? bone_point(bones[*gun], form.part_centres[*gun]) : Vec3{0, 46, 0};
    // A part cannot be left out, since bones are matched to parts by index. It is shrunk to its
    // centre instead, where it covers no area.
    for (size_t i = 0; gun && i < bones.size(); ++i)
        if (rig_part_hangs_on(form, i, *gun))
            bones[i] = bone_collapse_at_point(bones[i], form.part_centres[i]);

    const uint32_t inst = scene_push_instance(pass.out, bones, uint32_t(rig), place, vault.yaw);
    pass.out.insts[inst].mark = 1;
    // The phase enters the hash in whole steps of 1/240, so 0.5 counts as 120 and a change within
    // one step leaves the hash as it was.
    scene_draw_rig(
        pass, rig, inst,
        stable_hash(action.action, uint64_t(number), truncate_to<uint32_t>(240 * action.phase)),
        place + Vec3{0, 45, 0}, 70);
    return inst_point(pass.out.insts[inst], gun_point);
}

bool is_hand(std::string_view part) {
    return (part.size() > 3 && part.starts_with("hand")) || part == "index";
}

// A weapon that floats, without the hands of its rig.
uint32_t push_loose_weapon(ScenePass& pass, size_t rig, Vec3 place, float yaw, float scale) {
    const Rig& form = pass.rigs[rig].rig;
    std::vector<Bone> bones;
    for (const PartMatrix& matrix : rig_pose_evaluate(form, {}, {}))
        bones.push_back(bone_of(matrix));
    // The hands belong to the view of a marine and would hang in the air here, so they collapse to
    // points.
    for (size_t i = 0; i < bones.size(); ++i)
        if (is_hand(form.parts[i].name))
            bones[i] = bone_collapse_at_point(bones[i], form.part_centres[i]);
    const uint32_t inst = scene_push_instance(pass.out, bones, uint32_t(rig), place, yaw);
    inst_scale(pass.out.insts[inst], scale);
    pass.out.insts[inst].mark = 1;
    return inst;
}

uint64_t loose_content(const ScenePass& pass, std::string_view what, size_t number) {
    // The clock counts in thirtieths: 2.05 gives 61. The name keeps a vault's weapon and a lying
    // gun of the same number apart.
    return stable_hash(what, uint64_t(number), truncate_to<uint32_t>(30 * pass.game.clock));
}

void vault_weapon_draw(ScenePass& pass, const Vault& vault, size_t number, Vec3 from) {
    const float rise = weapon_rise(vault);
    const auto rig = rig_index_by_name(pass.rigs, WEAPON_LOOKS[vault.weapon].rig);
    if (rise <= 0 || !rig) return;
    const float clock = pass.game.clock;
    // One eased value drives height, size and glow together. At 1 the size is 1.55 and the glow is
    // the plain pulse, the same as gun_draw uses.
    const float eased = smooth(rise);
    const Vec3 goal{vault.pos.x, vault.pos.y + 70 + 3.5f * std::sin(1.7f * clock) * eased,
                    vault.pos.z};
    const Vec3 place = mix(from, goal, eased);
    const uint32_t inst =
        push_loose_weapon(pass, *rig, place, 1.1f * clock + float(number), 1.3f * eased + 0.25f);
    pass.out.insts[inst].glow = 1.2f * (1 - eased) + 0.25f + 0.15f * std::sin(2.3f * clock);
    scene_draw_rig(pass, *rig, inst, loose_content(pass, "gun", number), place, 30);
}

void gun_draw(ScenePass& pass, const GunSpot& gun, size_t number) {
    const Game& game = pass.game;
    // The index is checked first, so without a local player nothing counts as owned and the guns
    // are shown.
    const bool has_it = game.local_index < game.players.size() &&
                        marine_owns(game.players[game.local_index], gun.weapon);
    const auto rig = rig_index_by_name(pass.rigs, WEAPON_LOOKS[gun.weapon].rig);
    if (has_it || !rig) return;
    // The number shifts bob and turn, so that neighbouring guns do not move in step.
    const auto turn = float(number);
    const Vec3 place{gun.pos.x, gun.pos.y + 40 + 3.5f * std::sin(1.7f * game.clock + turn),
                     gun.pos.z};
    const uint32_t inst =
        push_loose_weapon(pass, *rig, place, 2.3f * turn + 1.1f * game.clock, 1.55f);
    pass.out.insts[inst].glow = 0.25f + 0.15f * std::sin(2.3f * game.clock);
    scene_draw_rig(pass, *rig, inst, loose_content(pass, "spare", number), place, 30);
}

}  // namespace

void scene_vaults(ScenePass& pass) {
    const Level& level = pass.game.level;
    for (size_t i = 0; i < level.vaults.size(); ++i) {
        const auto rig = rig_index_by_name(pass.rigs, WEAPON_LOOKS[level.vaults[i].weapon].vault);
        // Without the vault's rig there is no start point either, so its weapon is left out too.
        if (!rig) continue;
        vault_weapon_draw(pass, level.vaults[i], i, push_vault(pass, level.vaults[i], i, *rig));
    }
    for (size_t i = 0; i < level.guns.size(); ++i) gun_draw(pass, level.guns[i], i);
}
