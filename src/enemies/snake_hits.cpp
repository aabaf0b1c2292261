/*
 * Finds where shots meet coils and serpents and decides what each hit does. chain_body_ray_hits
 * gives at most one hit per machine, nearest first, and chain_body_take_hit turns a hit into a
 * ChainHit and hands it to the rules for coils or serpents. Coils take damage anywhere, apart from
 * one armour plate, while a serpent is hurt only through open vents or its open mouth. Both halves
 * rely on the same target points from the snake body code, so the ray test and the damage test
 * have to agree on their sizes.
 */
#include "enemies/snake_hits.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include <fmt/format.h>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/damage.h"
#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "enemies/snakes.h"
#include "game/combat.h"
#include "game/game_events.h"
#include "game/game_messages.h"

namespace {

// Where the ray enters a capsule between two joints.
std::optional<float> segment_hit(Vec3 a, Vec3 b, float radius, Vec3 origin, Vec3 direction,
                                 float length_limit) {
    // Finds the point of the axis nearest to the ray's line and then treats the capsule as a ball
    // around it. This needs a direction of length 1.
    const Vec3 axis = b - a;
    const Vec3 offset = origin - a;
    const float slope = dot(axis, direction);
    const float across = dot(axis, axis) - slope * slope;
    // When the ray runs along the axis no point is nearest, so the first joint is taken.
    const float share =
        std::abs(across) > 1e-6f
            ? clamp((dot(offset, axis) - dot(offset, direction) * slope) / across, 0, 1)
            : 0;
    const Vec3 centre = a + axis * share;
    const float along = dot(centre - origin, direction);
    // A centre behind the origin is measured from the origin itself, so the ray does not reach
    // backwards.
    const float off = length(centre - origin - direction * std::max(along, 0.0f));
    if (off > radius) return {};
    // A centre 20 ahead on the ray with radius 3 gives 17. From an origin already inside, with the
    // centre 2 ahead, it gives -1, which is returned as 0.
    const float entry = along - std::sqrt(std::max(radius * radius - off * off, 0.0f));
    if (entry <= -radius || entry > length_limit) return {};
    return std::max(entry, 0.0f);
}

std::optional<float> nearest_segment_hit(const ChainBody& body, Vec3 origin, Vec3 direction,
                                         float length) {
    const float margin = body.kind == MachineKind::serpent ? 2 : 3;
    const std::vector<Vec3>& joints = body.spine.joints;
    std::optional<float> best;
    for (size_t i = 0; i + 1 < joints.size(); ++i) {
        // The margin makes bodies a little thicker for shots than their segments are. One radius
        // is read per link, so segment_kinds needs an entry for each pair of joints.
        const float radius = segment_radius(body.kind, body.segment_kinds[i]) + margin;
        const auto hit = segment_hit(joints[i], joints[i + 1], radius, origin, direction, length);
        if (hit && (!best || *hit < *best)) best = hit;
    }
    return best;
}

// Weak points win over the hull, unless they lie far behind it.
std::optional<MachineRayHit> chain_hit(const Game& game, size_t index, Vec3 origin, Vec3 direction,
                                       float length) {
    const ChainBody& body = *game.machines[index].body;
    const auto hull = nearest_segment_hit(body, origin, direction, length);
    std::optional<float> weak;
    for (const TargetPoint& target : snake_target_points(game, index)) {
        const Vec3 offset = target.point - origin;
        const float along = dot(offset, direction);
        const float off = std::sqrt(std::max(dot(offset, offset) - along * along, 0.0f));
        // Here along is the distance to the ray's closest approach, not to a surface. The hit
        // point therefore lies within radius + 4 of the target, inside the radius + 16 that
        // vent_near and mouth_is_hit allow, and for a coil's eye of radius 4 within the 10 that
        // coil_take_hit allows.
        if (along <= 0 || along >= length || off >= target.radius + 4) continue;
        // A vent of radius 20 still counts up to 50 behind the point where the ray enters the
        // hull; farther back, the body in front shields it.
        if (hull && along > 2.5f * target.radius + *hull) continue;
        if (!weak || along < *weak) weak = along;
    }
    const auto distance = weak ? weak : hull;
    if (!distance) return {};
    return MachineRayHit{{}, index, *distance};
}

Vec3 segment_middle(const Spine& spine, size_t segment) {
    return (spine.joints[segment] + spine.joints[segment + 1]) * 0.5f;
}

struct ChainHit {
    Vec3 point;
    Vec3 back;  // toward the source
    size_t segment;
    int damage;
    Vec2 source;
    Vec2 push;
};

// Used for hits on a coil's eye and on a serpent's vents or mouth. A damage of 50 gives strength
// 0.5 and 19 sparks; small hits still get 12.
void chain_body_hit_effects(Game& game, size_t index, int damage, Vec3 point, Vec3 direction) {
    const float strength = clamp(float(damage) / 100, 0.12f, 1);
    machine_mark_hit(game, game.machines[index], point, direction, strength);
    const size_t sparks = truncate_to<size_t>(18 * strength) + 10;
    particles_burst(game, point, sparks, 0xFFD070, 300, 1.6f);
    particles_burst(game, point, sparks / 2, 0xFF5020, 220, 2.2f);
    game_push_sound_event(game, point, direction, EventKind::spark_burst);
    immune_pings_hush(game);
}

void coil_take_hit(Game& game, size_t index, ChainHit hit) {
    Machine& machine = game.machines[index];
    const auto heads = snake_target_points(game, index);
    // For a coil the only target point is its eye, so a hit there gets past the plate.
    const bool at_head = !heads.empty() && length(hit.point - heads[0].point) < 10;
    const bool plated = machine.rank == MachineRank::armoured && !(machine.parts.plates_lost & 1);
    // The plate swallows one whole hit on the first segment, whatever its damage, and is then
    // gone: the bit set here makes the next such hit count.
    if (plated && !at_head && hit.segment == 0) {
        machine.parts.plates_lost |= 1;
        machine_alert_toward(machine, hit.source);
        game_push_sound_event(game, hit.point, hit.back, EventKind::part_spark);
        return particles_gib_burst(game, machine.giant, machine.kind, hit.point, hit.source);
    }
    if (at_head) {
        chain_body_hit_effects(game, index, hit.damage, hit.point, hit.back);
        // Doubled after the effects, which therefore show the plain damage. The hit is a copy, so
        // the caller's stays as it was.
        hit.damage *= 2;
    }
    machine_alert_toward(machine, hit.source);
    if (machine_apply_damage(machine, hit.damage))
        machine_credit_kill(game, index, {hit.point, at_height(hit.push, 0)});
}

// The open vent nearest to the point.
std::optional<size_t> vent_near(std::span<const WeakPoint> points, Vec3 at) {
    std::optional<size_t> best;
    float best_distance = std::numeric_limits<float>::infinity();
    for (const WeakPoint& point : points) {
        const float distance = length(point.point - at);
        // Skips the mouth, whose number 255 is past the vents. On equal distances the earlier vent
        // stays.
        if (point.vent >= SERPENT_VENTS || distance > point.radius + 16 ||
            distance >= best_distance)
            continue;
        best = point.vent;
        best_distance = distance;
    }
    return best;
}

// The mouth is also hit by what strikes the head from the front.
bool mouth_is_hit(const ChainBody& body, std::span<const WeakPoint> points, const ChainHit& hit) {
    // The mouth is listed only once it is fully open, so a shut one cannot be hit by either test
    // below.
    const auto mouth = std::ranges::find(points, 255, &WeakPoint::vent);
    if (mouth == points.end()) return false;
    if (length(mouth->point - hit.point) <= mouth->radius + 16) return true;
    if (hit.segment != 0) return false;
    const float yaw = spine_segment_frames(body.spine, 1)[0].yaw;
    const Vec2 way = way_to(ground(segment_middle(body.spine, 0)), hit.source);
    // More than 0.5 means that the source lies within 60 degrees of where the head faces, seen
    // from above.
    return dot(way, heading_direction(yaw)) > 0.5f;
}

void serpent_vent_destroyed(Game& game, size_t index, size_t vent) {
    const Machine& machine = game.machines[index];
    const size_t segment = vent_segment(vent);
    const float radius = segment_radius(machine.kind, machine.body->segment_kinds[segment]);
    const Vec3 point = segment_middle(machine.body->spine, segment) + Vec3{0, 0.8f * radius, 0};
    particles_burst(game, point, 30, 0xFFC860, 360, 1.8f);
    particles_burst(game, point, 12, 0x505A60, 260, 7);
    if (game.particles.size() < MAX_PARTICLES)
        game.particles.push_back({
            .pos = point, .vel = {60, 260, -40},
                 .size = 5, .life = 12, .colour = 0x463C34
        });
    game_append_event(game, EventClass::blast, EventKind::burst, point, {0, 1, 0}, 1.1f, 0.45f);

    // Counts the five vent bits, so the bit of this vent has to be set before the call:
    // broken_zones of 5 has two bits set and leaves 3.
    const int left = int(SERPENT_VENTS) - std::popcount(uint8_t(machine.parts.broken_zones & 31));
    const std::string text = left == 0 ? "LAST VENT DOWN - ONLY THE FURNACE IS LEFT"
                             : left == 1
                                 ? "VENT DESTROYED - ONE LEFT - IT GROWS FASTER"
                                 : fmt::format("VENT DESTROYED - {} LEFT - IT GROWS FASTER", left);
    game_post_hud_message(game, EVERYBODY, text, 2.6f);
}

void vent_take_hit(Game& game, size_t index, size_t vent, const ChainHit& hit) {
    Machine& machine = game.machines[index];
    ChainBody& body = *machine.body;
    chain_body_hit_effects(game, index, hit.damage, hit.point, hit.back);
    machine_alert_toward(machine, hit.source);
    // A vent keeps its own health, and the same damage is also taken from the machine in either
    // branch below.
    body.vent_health[vent] -= hit.damage;
    const auto bit = uint8_t(1 << vent);
    // Breaking happens once per vent, since its bit is then set. With 30 health left, a hit of 40
    // breaks it and wounds the machine for 180. The bits change before the effects, which count
    // them, and before the wound, which may kill.
    if (body.vent_health[vent] < 1 && !(machine.parts.broken_zones & bit)) {
        machine.parts.broken_zones |= bit;
        body.vents_open &= uint8_t(~bit);
        machine_hurt_reaction(machine, 0.5f);
        serpent_vent_destroyed(game, index, vent);
        chain_body_wound(game, index, hit.damage + 140, hit.source, hit.point);
    } else if (machine_apply_damage(machine, hit.damage)) {
        machine_credit_kill(game, index, {.point = hit.point});
    }
}

void serpent_take_hit(Game& game, size_t index, const ChainHit& hit) {
    const std::vector<WeakPoint> points = serpent_segment_points(game, index);
    // Vents go before the mouth, so a hit near both counts for the vent and is not doubled.
    if (const auto vent = vent_near(points, hit.point))
        return vent_take_hit(game, index, *vent, hit);
    Machine& machine = game.machines[index];
    if (mouth_is_hit(*machine.body, points, hit)) {
        chain_body_hit_effects(game, index, hit.damage, hit.point, hit.back);
        return chain_body_wound(game, index, 2 * hit.damage, hit.source, hit.point);
    }
    // Anything else strikes the closed hull: the serpent notices the source but loses no health.
    machine_alert_toward(machine, hit.source);
    immune_ping(game, hit.point, hit.back);
}

}  // namespace

std::vector<MachineRayHit> chain_body_ray_hits(const Game& game, Vec3 origin, Vec3 direction,
                                               float length) {
    std::vector<MachineRayHit> hits;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        if (!game.machines[i].body || !machine_can_be_hit(game.machines[i])) continue;
        if (const auto hit = chain_hit(game, i, origin, direction, length)) hits.push_back(*hit);
    }
    // Stable, so machines at equal distances stay in the order of their indices.
    std::ranges::stable_sort(hits, {}, &MachineRayHit::distance);
    return hits;
}

void chain_body_take_hit(Game& game, size_t index, std::optional<Vec3> point, int damage,
                         Vec2 source, Vec2 push) {
    Machine& machine = game.machines[index];
    if (!machine.body || !machine_can_be_hit(machine)) return;
    const Spine& spine = machine.body->spine;
    const Vec3 level_source = at_height(source, spine.joints[0].y);
    // A hit without a point is placed at the middle of the segment nearest to its source, with the
    // source raised to the height of the head joint because it has only ground coordinates.
    const Vec3 at =
        point ? *point : segment_middle(spine, spine_nearest_segment(spine, level_source).segment);
    const Vec2 back = way_to(ground(at), source);
    const ChainHit hit{
        at, at_height(back, 0), spine_nearest_segment(spine, at).segment, damage, source, push};
    if (machine.kind == MachineKind::coil) return coil_take_hit(game, index, hit);
    serpent_take_hit(game, index, hit);
}

// Takes health directly, past plates and hull, and does not ask whether the machine can be hit;
// callers settle that first.
void chain_body_wound(Game& game, size_t index, int damage, Vec2 source, Vec3 point) {
    Machine& machine = game.machines[index];
    machine_alert_toward(machine, source);
    if (machine_apply_damage(machine, damage)) machine_credit_kill(game, index, {.point = point});
}
