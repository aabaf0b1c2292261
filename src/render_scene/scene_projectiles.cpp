/*
 * Draws the shots in flight. Thrown loads go to a tumbling grenade, the others to a model laid
 * along their flight, and a shot whose look is not a model, or that still waits in the sky, draws
 * nothing. Both ways push an idle-posed instance first, then overwrite its turn and scale, and
 * last hand it over to be drawn.
 */
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "render_scene/drawn.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"
#include "render_scene/shot_looks.h"

namespace {

constexpr float SHOT_MARK = 1.25f;

// Along its flight, turned about it by `roll`.
void inst_fly(Inst& inst, Vec3 forward, float roll, float scale) {
    // Within about 18 degrees of straight up or down, the cross product with y gets so short that
    // dividing by its length would blow up, so x helps out there.
    const Vec3 above = std::abs(forward.y) > 0.95f ? Vec3{1, 0, 0} : Vec3{0, 1, 0};
    Vec3 side = cross(forward, above);
    side *= 1 / length(side);
    const Vec3 up = cross(side, forward);
    const float c = std::cos(roll), s = std::sin(roll);
    inst_turn(inst, forward * scale, (up * c + side * s) * scale, (side * c - up * s) * scale);
}

// A thrown load tumbles end over end.
void load_draw(ScenePass& pass, size_t number, const Projectile& shot) {
    const auto rig = rig_index_by_name(pass.rigs, "proj_grenade");
    if (!rig) return;
    const Vec3 place = shot.pos;
    const float clock = pass.game.clock;
    const uint32_t inst = scene_push_idle_rig(pass.out, pass.rigs[*rig].rig, uint32_t(*rig),
                                              clock + float(number), place, 0, 1);
    // The small addition gives a load that flies straight up or down a heading to tumble along:
    // (0, 1, 0) ends as (0, 0, 1).
    const Vec3 along = unit({shot.dir.x, 0, shot.dir.z + 1e-5f});
    // Seven radians a second make a full turn in about 0.9 seconds, and the number keeps loads
    // thrown together out of step.
    const float angle = 7 * clock + float(number), scale = 1.15f;
    const float c = std::cos(angle) * scale, s = std::sin(angle) * scale;
    inst_turn(pass.out.insts[inst], along * c + Vec3{0, s, 0}, along * -s + Vec3{0, c, 0},
              cross(along, {0, 1, 0}) * scale);
    scene_draw_rig(pass, *rig, inst, stable_hash(uint64_t(number), place.x, place.y, place.z),
                   place, 18);
}

// A rocket fits the tube that it leaves, and does not hide what the marine aims at.
float shot_scale(const Projectile& shot, const ShotLook& look, float distance) {
    constexpr float FULL_SIZE = 80;
    // A marine's shot 40 away is drawn at half its rig scale, one nearer than 16 at a fifth, and
    // one from 80 on at full scale.
    return shot.from_marine ? look.rig_scale * clamp(distance / FULL_SIZE, 0.2f, 1)
                            : look.rig_scale;
}

void shot_draw(ScenePass& pass, const ShotStarts& starts, size_t number, const Projectile& shot) {
    const ShotLook& look = shot_look(shot.type);
    if (look.form != ShotForm::model || shot_waits_in_sky(pass.game.level, shot)) return;
    const auto rig = rig_index_by_name(pass.rigs, look.rig);
    if (!rig) return;
    const auto [place, way] = shot_place(starts, shot);
    const uint32_t inst = scene_push_idle_rig(pass.out, pass.rigs[*rig].rig, uint32_t(*rig),
                                              float(number) + pass.game.clock, place, 0, 1);
    inst_fly(pass.out.insts[inst], way, shot.from_marine ? 0 : shot_roll(shot),
             shot_scale(shot, look, length(place - pass.view.eye)));
    pass.out.insts[inst].mark = SHOT_MARK;
    scene_draw_rig(pass, *rig, inst, stable_hash(uint64_t(number), place.x, place.y, place.z),
                   place, 16);
}

}  // namespace

void scene_projectiles(ScenePass& pass) {
    const auto& shots = pass.game.projectiles;
    // Worked out once and shared by the whole list. It reads the muzzle from the result of the
    // pass, which must be up to date by now.
    const ShotStarts starts = shot_starts(pass.game, pass.view, pass.result.muzzle);
    for (size_t i = 0; i < shots.size(); ++i) {
        if (shots[i].type == ProjectileType::thrown_load)
            load_draw(pass, i, shots[i]);
        else
            shot_draw(pass, starts, i, shots[i]);
    }
}
