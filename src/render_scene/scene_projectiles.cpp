#include <algorithm>
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"

namespace {

constexpr float SHOT_MARK = 1.25f;
constexpr float FALL_SPEED = 720;

struct ShotForm {
    std::string_view rig{};  // empty: no body, only light
    float scale = 1;
};

ShotForm shot_form(ProjectileType type) {
    switch (type) {
        case ProjectileType::rocket:
        case ProjectileType::seeker:
            return {"proj_missile", 1};
        case ProjectileType::mine:
            return {"proj_mine", 1};
        case ProjectileType::siege_shell:
            return {"proj_missile", 1.6f};
        case ProjectileType::pod:
            return {"proj_missile", 0.62f};
        case ProjectileType::splitter:
            return {"proj_missile", 1.15f};
        case ProjectileType::falling_shell:
            return {"proj_missile", 1.1f};
        case ProjectileType::machine_rocket:
            return {"proj_missile", 0.85f};
        default:
            return {};
    }
}

Vec3 direction_of(const Projectile& shot) {
    const Vec3 way{shot.dx, shot.dy, shot.dz};
    const float size = length(way);
    return size > 0 ? way * (1 / size) : Vec3{1, 0, 0};
}

// Strikes from above hang in the sky until shortly before they land.
bool waits_in_sky(const Level& level, const Projectile& shot) {
    if (shot.type != ProjectileType::falling_shell && shot.type != ProjectileType::falling_acid)
        return false;
    const float height = shot.y - level_floor_at(level, shot.x, shot.z);
    return height / FALL_SPEED + 0.08f < 1.3f - shot.age;
}

// Along its flight, turned about it by `roll`.
void inst_fly(Inst& inst, Vec3 forward, float roll, float scale) {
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
    const Vec3 place{shot.x, shot.y, shot.z};
    const float clock = pass.game.clock;
    const uint32_t inst = scene_push_idle_rig(pass.out, pass.rigs[*rig].rig, uint32_t(*rig),
                                              clock + float(number), place, 0, 1);
    const Vec3 along = direction_of({.dx = shot.dx, .dz = shot.dz});
    const float angle = 7 * clock + float(number), scale = 1.15f;
    const float c = std::cos(angle) * scale, s = std::sin(angle) * scale;
    inst_turn(pass.out.insts[inst], along * c + Vec3{0, s, 0}, along * -s + Vec3{0, c, 0},
              cross(along, {0, 1, 0}) * scale);
    scene_draw_rig(pass, *rig, inst, stable_hash(uint64_t(number), place.x, place.y, place.z),
                   place, 18);
}

void shot_draw(ScenePass& pass, size_t number, const Projectile& shot) {
    const ShotForm form = shot_form(shot.type);
    const auto rig = rig_index_by_name(pass.rigs, form.rig);
    if (!rig || waits_in_sky(pass.game.level, shot)) return;
    const Vec3 place = Vec3{shot.x, shot.y, shot.z} + shot.draw_offset;
    const uint32_t inst = scene_push_idle_rig(pass.out, pass.rigs[*rig].rig, uint32_t(*rig),
                                              float(number) + pass.game.clock, place, 0, 1);
    const float roll = shot.from_marine ? 0 : TAU * 1.5f * shot.age + 0.6f;
    inst_fly(pass.out.insts[inst], direction_of(shot), roll, form.scale);
    pass.out.insts[inst].mark = SHOT_MARK;
    scene_draw_rig(pass, *rig, inst, stable_hash(uint64_t(number), place.x, place.y, place.z),
                   place, 16);
}

}  // namespace

void scene_projectiles(ScenePass& pass) {
    const auto& shots = pass.game.projectiles;
    for (size_t i = 0; i < shots.size(); ++i) {
        if (shots[i].type == ProjectileType::thrown_load)
            load_draw(pass, i, shots[i]);
        else
            shot_draw(pass, i, shots[i]);
    }
}
