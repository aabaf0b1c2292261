#include "enemies/titan_fight.h"

#include <algorithm>

#include "base/trig.h"

void titan_fight_tick(Game&) {
    // not written yet
}

void titan_take_damage(Game&, size_t, bool, Vec3, Vec3, int) {
    // not written yet
}

void titan_drop_supplies(Game&, size_t, size_t, int) {
    // not written yet
}

void titan_rigs_pose(Game&) {
    // not written yet
}

std::vector<PartMatrix> titan_pose_clips(const Titan&, const TitanRig&, const Rig&) {
    // not written yet
    return {};
}

std::optional<ClipLayer> titan_phase_layer(const Titan&, const TitanRig&, TitanPhase, float) {
    // not written yet
    return {};
}

Vec3 titan_falling_foot_point(const Titan&, const TitanRig&, const Rig&, float) {
    // not written yet
    return {};
}

std::vector<Vec3> titan_foot_points_at(const Titan&, const TitanRig&, const Rig&, float) {
    // not written yet
    return {};
}

bool titan_core_is_open(const Titan& titan, const TitanRig& form) {
    using enum TitanPhase;
    const float time = titan.phase_time;
    const auto around_shot = [&](float charged) {
        return (titan.phase == charge && time > charged) || titan.phase == fire ||
               (titan.phase == recover && time < 0.35f);
    };
    switch (TITAN_STATS[size_t(titan.kind)].core_class) {
        case TitanCore::always:
            return true;
        case TitanCore::around_beam:
            return around_shot(0.525f);
        case TitanCore::while_open:
            return (titan.phase == open && time >= 0.55f * form.open_event_time) ||
                   titan.phase == salvo || (titan.phase == close && time < 0.4f * form.close_len);
        case TitanCore::herald:
            if (titan.phase == split) return false;
            return titan.splits != 0 || around_shot(0.3f);
    }
    return false;
}

bool titan_armour_holds(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose,
                        Vec3 point, float margin) {
    const Vec3 way = point - titan.pos;
    const float cos = cosine(titan.yaw), sin = sine(titan.yaw);
    const Vec3 unturned{way.x * cos + way.z * sin, way.y, way.z * cos - way.x * sin};
    return std::ranges::any_of(form.hit_boxes, [&](const TitanHitBox& box) {
        if (box.part >= pose.size()) return false;
        const PartMatrix& part = pose[box.part];
        const Vec3 at = transposed(part.rotation) * (unturned - part.translation);
        const auto within = [&](float value, float low, float high) {
            return low - margin <= value && value <= high + margin;
        };
        return within(at.x, box.min.x, box.max.x) && within(at.y, box.min.y, box.max.y) &&
               within(at.z, box.min.z, box.max.z);
    });
}

float titan_core_exposure(const Titan&, const TitanRig&) {
    // not written yet
    return {};
}

Vec3 titan_core_point(const Titan&, const TitanRig&, std::span<const PartMatrix>) {
    // not written yet
    return {};
}

Vec3 titan_core_normal(const Titan&, const TitanRig&, std::span<const PartMatrix>) {
    // not written yet
    return {};
}

Vec3 titan_emitter_point(const Titan&, const TitanRig&, std::span<const PartMatrix>,
                         std::span<const Vec3>) {
    // not written yet
    return {};
}

Vec3 titan_emitter_point_of(const Game&, size_t) {
    // not written yet
    return {};
}

Vec3 titan_volley_muzzle(const Game&, size_t, VolleyKind, Vec2) {
    // not written yet
    return {};
}

TitanRayHit titan_ray_hit(const Titan&, const TitanRig&, std::span<const PartMatrix>, Vec3, Vec3,
                          float) {
    // not written yet
    return {};
}

TitansRayHit titans_ray_hit(const Game& game, Vec3 origin, Vec3 direction, float limit,
                            std::optional<size_t> without) {
    const TitanFight& fight = game.titan;
    TitansRayHit best{.hit = {.distance = limit}};
    for (size_t i = 0; i < fight.list.size(); ++i) {
        const auto kind = size_t(fight.list[i].kind);
        const bool is_made = kind < fight.rigs.size() && fight.rigs[kind];
        if (i == without || !is_made || i >= fight.poses.size() || fight.poses[i].empty()) continue;
        const TitanRayHit hit = titan_ray_hit(fight.list[i], *fight.rigs[kind], fight.poses[i],
                                              origin, direction, best.hit.distance);
        if (hit.kind != TitanRayKind::nothing) best = {i, hit};
    }
    return best;
}

std::string_view sector_giant_display_name(const Game&) {
    // not written yet
    return {};
}

void titan_enter_phase(Titan&, TitanPhase) {
    // not written yet
}

void titan_move_step(Game&, Titan&, float, float, const TitanTarget&, uint32_t) {
    // not written yet
}

void titan_turn_toward(Titan&, Vec2, float) {
    // not written yet
}

Vec3 titan_aim_direction(float, TitanKind, Vec3) {
    // not written yet
    return {};
}

void titan_volley_step(Game&, Titan&, const TitanRig&, const Rig&, const TitanTarget&, bool, float,
                       std::vector<FightEvent>&) {
    // not written yet
}

void titan_volley_shot(Game&, size_t, uint8_t, VolleyKind) {
    // not written yet
}

void titan_volley_lines(Game&) {
    // not written yet
}

void titan_drop_shell(Game&, Vec2) {
    // not written yet
}
