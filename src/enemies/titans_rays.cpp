/*
 * Finds the first thing a ray meets on the titans and tells whether it is bare core or body.
 * titans_ray_hit asks one titan after another, and titan_ray_hit goes from a rough sphere through
 * the boxes to the triangles, then weighs the hull against a ball about the core. Hull tests run
 * in the space of the titan or its part, the core test in the world. The poses must have been
 * filled by titan_rigs_pose first, since a titan without one is passed over. Separate functions
 * give the place, facing and openness of the core.
 */
#include <algorithm>
#include <cmath>

#include "base/lists.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/kinds.h"
#include "enemies/titan_fight.h"

// Where the core of a titan is, when it is bare, and what a ray meets.

namespace {

// What shots are aimed at. THE HERALD hides its core until it splits; until then it is its eye.
struct CoreSpot {
    size_t part = 0;
    // Centre and normal are in the space of the part, and take its pose and the turn of the titan
    // later.
    Vec3 centre{};
    float radius = 0;
    Vec3 normal{};
    bool is_eye = false;
};

CoreSpot core_spot(const Titan& titan, const TitanRig& form) {
    // The eye is the emitter, with a radius of at least 10, so a small one can still be hit.
    if (titan.kind == TitanKind::herald && titan.splits == 0 && form.emitter_part)
        return {
            *form.emitter_part,
            form.emitter_centre,
            std::max(form.emitter_radius, 10.0f),
            {1, 0, 0},
            true
        };
    return {form.core_part, form.core_centre, form.core_radius, form.core_normal};
}

// Takes the yaw of the titan out of a direction. At a quarter turn the world's {0, 0, 1} becomes
// {1, 0, 0}. Lengths stay the same, so distances along a ray hold in both spaces.
Vec3 unturned(const Titan& titan, Vec3 way) {
    const float cos = cosine(titan.yaw), sin = sine(titan.yaw);
    return {way.x * cos + way.z * sin, way.y, way.z * cos - way.x * sin};
}

// The direction must have length 1, as the tests use dot products with it as distances.
struct Ray {
    Vec3 origin{};
    Vec3 direction{};
};

bool sphere_in_reach(const Titan& titan, const TitanRig& form, const Ray& ray, float limit) {
    const Vec3 centre = titan.pos + Vec3{0, 0.5f * form.rig_height, 0};
    // Kept wide, because a pose may reach beyond the resting rig: a height of 400 and a radius of
    // 200 give 360 about a centre 200 up.
    const float radius = 0.75f * std::max(form.rig_height, form.rig_radius) + 60;
    const Vec3 way = centre - ray.origin;
    const float along = dot(way, ray.direction);
    // A centre slightly behind the origin still counts, since the ray may start inside the sphere.
    // The second line compares the squared distance of the centre from the ray.
    return along >= -radius && along <= radius + limit &&
           dot(way, way) - along * along <= radius * radius;
}

bool box_in_reach(const TitanHitBox& box, const Ray& ray, float limit) {
    // Holds the stretch of the ray that lies between the sides on each axis so far. Starting at 0
    // rejects boxes behind the origin and accepts one that the ray starts in.
    float near = 0, far = limit;
    for (const auto axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
        const float origin = ray.origin.*axis, direction = ray.direction.*axis;
        // A ray along the sides never crosses them, and dividing by its direction would blow up.
        // It passes if it already runs between them.
        if (std::abs(direction) < 1e-8f) {
            if (origin < box.min.*axis || origin > box.max.*axis) return false;
            continue;
        }
        const float a = (box.min.*axis - origin) / direction;
        const float b = (box.max.*axis - origin) / direction;
        near = std::max(near, std::min(a, b));
        far = std::min(far, std::max(a, b));
        // If x allows 2 to 5 and y allows 6 to 8, near is 6 and far is 5: the ray leaves one pair
        // of sides before it enters the other.
        if (near > far) return false;
    }
    return true;
}

Vec3 triangle_normal(const Triangle& triangle, Vec3 ray_direction) {
    const auto& [a, b, c] = triangle.corners;
    const Vec3 normal = cross(b - a, c - a);
    const float size = length(normal);
    // A triangle with no area has no normal, so straight up stands in for it.
    const Vec3 unit = size > 1e-6f ? normal * (1 / size) : Vec3{0, 1, 0};
    // Turned against the ray, so the normal does not depend on the order of the corners.
    return dot(unit, ray_direction) > 0 ? -unit : unit;
}

struct HullHit {
    float distance = 0;
    size_t part = 0;
    Vec3 normal{};  // before the titan is turned
};

std::optional<HullHit> hull_hit(const TitanRig& form, std::span<const PartMatrix> pose,
                                const Ray& ray, float limit) {
    std::optional<HullHit> best;
    for (const TitanHitBox& box : form.hit_boxes) {
        if (box.part >= pose.size()) continue;
        const PartMatrix& part = pose[box.part];
        // For a rotation the transpose is the inverse, and it keeps lengths, so distances from
        // different parts can be compared.
        const Mat3 back = transposed(part.rotation);
        const Ray local{back * (ray.origin - part.translation), back * ray.direction};
        // The nearest hit so far becomes the limit, and boxes behind it are skipped without a look
        // at their triangles.
        if (!box_in_reach(box, local, best ? best->distance : limit)) continue;
        for (const Triangle& triangle : box.triangles) {
            const auto distance = triangle_distance(triangle, local.origin, local.direction);
            // The triangle test also finds hits behind the origin; those are dropped here. Of two
            // equal distances the first stays.
            if (!distance || *distance <= 0 || *distance >= (best ? best->distance : limit))
                continue;
            best = {*distance, box.part,
                    part.rotation * triangle_normal(triangle, local.direction)};
        }
    }
    return best;
}

// Where the ray enters the ball about the core, armour or not.
std::optional<float> core_entry(Vec3 core, float radius, const Ray& ray, float limit) {
    const Vec3 way = core - ray.origin;
    const float along = dot(way, ray.direction);
    const float off = std::sqrt(std::max(dot(way, way) - along * along, 0.0f));
    // The nearest point of the ray less half the chord: with radius 26, 100 along and 10 off, it
    // is 100 - 24 = 76. It is negative if the ray starts inside the ball, and the caller has to
    // allow for that.
    const float entry = along - std::sqrt(std::max(radius * radius - off * off, 0.0f));
    if (along <= 0 || off >= radius || entry >= limit) return {};
    return entry;
}

bool has_pose(const Game& game, size_t titan) {
    // The poses may be fewer than the titans when one has joined the list since they were last
    // made.
    return titan < game.titan.poses.size() && !game.titan.poses[titan].empty();
}

TitanRayHit titan_ray_hit(const Titan& titan, const TitanRig& form,
                          std::span<const PartMatrix> pose, Vec3 origin, Vec3 direction,
                          float limit) {
    constexpr float ARMOUR_DEPTH = 8;  // so much of it may lie before the core
    constexpr float MARGIN = 6;        // about the core
    const Ray ray{origin, direction};
    if (!sphere_in_reach(titan, form, ray, limit)) return {};
    const Ray own{unturned(titan, origin - titan.pos), unturned(titan, direction)};
    const auto hull = hull_hit(form, pose, own, limit);
    const CoreSpot core = core_spot(titan, form);
    // A hit on a part of the core is never taken as cover. For the eye that is its own part,
    // otherwise any listed core part.
    const bool at_core =
        hull && (core.is_eye ? hull->part == core.part : list_has(form.core_parts, hull->part));

    const auto entry =
        core_entry(titan_core_point(titan, form, pose), core.radius + MARGIN, ray, limit);
    // With armour at 50, a core entered at 57 can still be hit, and one entered at 59 is covered.
    // A hull hit behind the core covers nothing.
    const bool is_covered = hull && !at_core && entry && *entry > hull->distance + ARMOUR_DEPTH;
    const TitanStats& stats = TITAN_STATS[size_t(titan.kind)];
    const Vec3 normal = titan_core_normal(titan, form, pose);
    // Being in line is not enough: the core must be open, and the shot must come from its front
    // and not too steeply from below.
    const bool is_bare = titan.alive && titan_core_is_open(titan, form) &&
                         -dot(direction, normal) >= stats.core_facing_min &&
                         direction.y <= stats.core_rise_max;
    // On a part of the core the hit lies on its surface, else where the ray enters the ball. A
    // core that is shut or covered gives way to the body, and if the hull was missed too, the ray
    // goes on.
    if (entry && !is_covered && is_bare)
        return {at_core ? hull->distance : std::max(*entry, 0.0f), normal, TitanRayKind::core};
    if (!hull) return {};
    return {hull->distance, titan_turned(titan, hull->normal), TitanRayKind::body};
}

}  // namespace

// Solves for the distance and for u and v, the shares of the two edges, by cross products
// (Möller-Trumbore). Either side of the triangle counts. The distance may be negative, which the
// caller must check.
std::optional<float> triangle_distance(const Triangle& triangle, Vec3 origin, Vec3 direction) {
    const auto& [a, b, c] = triangle.corners;
    const Vec3 ab = b - a, ac = c - a;
    const Vec3 p = cross(direction, ac);
    const float det = dot(ab, p);
    // The ray runs along the plane, or the triangle has no area.
    if (std::abs(det) < 1e-7f) return {};
    const Vec3 s = origin - a, q = cross(s, ab);
    const float u = dot(s, p) / det, v = dot(direction, q) / det;
    if (u < 0 || u > 1 || v < 0 || u + v > 1) return {};
    return dot(ac, q) / det;
}

bool titan_core_is_open(const Titan& titan, const TitanRig& form) {
    using enum TitanPhase;
    const float time = titan.phase_time;
    // Open from late in the charge, through fire, to 0.35 seconds into recover.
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
            // With an opening event at 2 seconds the core can be hit from 1.1 on, and with a
            // closing of 2 seconds until 0.8.
            return (titan.phase == open && time >= 0.55f * form.open_event_time) ||
                   titan.phase == salvo || (titan.phase == close && time < 0.4f * form.close_len);
        case TitanCore::herald:
            // Shut during a split, which matches titan_take_damage refusing damage then.
            if (titan.phase == split) return false;
            return titan.splits != 0 || around_shot(0.3f);
    }
    return false;
}

float titan_core_exposure(const Titan& titan, const TitanRig& form) {
    using enum TitanPhase;
    const float time = titan.phase_time;
    // How far bare from 0 to 1, where titan_core_is_open says only yes or no. The two agree at
    // half: the beam core gives (0.525 - 0.3) / 0.45 = 0.5 just when it can first be hit.
    const auto around_beam = [&](float charged) -> float {
        if (titan.phase == charge) return clamp(charged, 0, 1);
        if (titan.phase == recover) return clamp(1 - 2 * time, 0, 1);
        return titan.phase == fire ? 1 : 0;
    };
    if (!titan.alive) return 0;
    switch (TITAN_STATS[size_t(titan.kind)].core_class) {
        case TitanCore::always:
            return 1;
        case TitanCore::around_beam:
            return around_beam((time - 0.3f) / 0.45f);
        case TitanCore::while_open: {
            const float bare = form.open_event_time;
            if (titan.phase == open)
                return clamp((time - 0.45f * bare) / (0.2f * bare + 0.01f), 0, 1);
            if (titan.phase == close) return clamp(1 - time / (0.6f * form.close_len), 0, 1);
            return titan.phase == salvo ? 1 : 0;
        }
        case TitanCore::herald:
            if (titan.splits == 0) return around_beam(time / 0.6f);
            // The core comes into view near the end of the first split, though it cannot be hit
            // until the phase is over. In the second split it stays in view.
            if (titan.splits == 1 && titan.phase == split)
                return clamp((time - 0.8f * form.stage_event_times[0]) / 0.6f, 0, 1);
            return 1;
    }
    return 0;
}

Vec3 titan_core_point(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose) {
    const CoreSpot core = core_spot(titan, form);
    // Without a pose for the part the resting centre is used, so there is a point in any case.
    return titan_world_point(titan,
                             core.part < pose.size() ? pose[core.part] * core.centre : core.centre);
}

float titan_core_radius(const Titan& titan, const TitanRig& form) {
    return core_spot(titan, form).radius;
}

Vec3 titan_core_normal(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose) {
    const CoreSpot core = core_spot(titan, form);
    // A direction takes the rotation of the part but not its translation.
    return titan_turned(
        titan, core.part < pose.size() ? pose[core.part].rotation * core.normal : core.normal);
}

Vec3 titan_emitter_point(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose,
                         std::span<const Vec3> part_centres) {
    const auto part = form.emitter_part;
    // Needs the part in both lists. Otherwise the point is a guess from the size: a radius of 200
    // and a height of 400 give 100 forward and 340 up.
    const bool has_part = part && *part < pose.size() && *part < part_centres.size();
    return titan_world_point(titan, has_part
                                        ? pose[*part] * part_centres[*part]
                                        : Vec3{0.5f * form.rig_radius, 0.85f * form.rig_height, 0});
}

Vec3 titan_emitter_point_of(const Game& game, size_t index) {
    const Titan& titan = game.titan.list[index];
    const TitanForm form = titan_form(game, titan);
    if (!form.rig || !has_pose(game, index)) return raised(titan.pos, 300);
    return titan_emitter_point(titan, *form.form, game.titan.poses[index], form.rig->part_centres);
}

bool titan_armour_holds(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose,
                        Vec3 point, float margin) {
    const Vec3 seen = unturned(titan, point - titan.pos);
    // Tests the boxes, grown by the margin on each side, and not the triangles, so a point in an
    // empty corner of a box counts as held.
    return std::ranges::any_of(form.hit_boxes, [&](const TitanHitBox& box) {
        if (box.part >= pose.size()) return false;
        const PartMatrix& part = pose[box.part];
        const Vec3 at = transposed(part.rotation) * (seen - part.translation);
        const auto within = [&](float value, float low, float high) {
            return low - margin <= value && value <= high + margin;
        };
        return within(at.x, box.min.x, box.max.x) && within(at.y, box.min.y, box.max.y) &&
               within(at.z, box.min.z, box.max.z);
    });
}

TitansRayHit titans_ray_hit(const Game& game, Vec3 origin, Vec3 direction, float limit,
                            std::optional<size_t> without) {
    // The best distance starts at the limit and shrinks with each hit, so a later titan must be
    // nearer to replace it. With no hit the distance stays at the limit.
    TitansRayHit best{.hit = {.distance = limit}};
    for (size_t i = 0; i < game.titan.list.size(); ++i) {
        const TitanForm form = titan_form(game, game.titan.list[i]);
        // An empty without is equal to no index, so then no titan is left out.
        if (i == without || !form.rig || !has_pose(game, i)) continue;
        const TitanRayHit hit = titan_ray_hit(game.titan.list[i], *form.form, game.titan.poses[i],
                                              origin, direction, best.hit.distance);
        if (hit.kind != TitanRayKind::nothing) best = {i, hit};
    }
    return best;
}
