#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "enemies/snake_hits.h"
#include "enemies/titan_fight.h"
#include "enemies/zones.h"

// Rays against machines.

namespace {

constexpr float ROOM = 80;  // arms and zones may stand out that far

// The armour of a zone on the far side does not stand in the way of a ray from here.
bool zone_faces_ray(const Machine& machine, Vec3 point, Vec3 direction) {
    const MachineStats& stats = stats_of(machine.kind);
    const float scale = machine_scale(machine);
    const Vec2 side = ground(point) - ground(machine.pos);
    const float distance = length(side);
    const bool low = point.y < machine.pos.y + 0.85f * stats.height * scale;
    if (!low || distance <= 0.45f * stats.radius * scale) return true;
    return dot(side, ground(direction)) / distance <= 0.6f;
}

// The box round a piece of a ray.
struct Box {
    Vec3 low{};
    Vec3 high{};
};
Box box_round(Vec3 a, Vec3 b) {
    constexpr float ROUNDING = 0.5f;  // more than the distance of a face can be wrong
    const Vec3 room{ROUNDING, ROUNDING, ROUNDING};
    return {
        Vec3{std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)}
        - room,
        Vec3{std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}
        + room
    };
}

// The sides of the box beyond which the point lies, a bit for each. A face whose corners all lie
// beyond the same one does not reach the box.
uint8_t sides_beyond(const Box& box, Vec3 p) {
    return uint8_t((p.x < box.low.x) | (p.x > box.high.x) << 1 | (p.y < box.low.y) << 2 |
                   (p.y > box.high.y) << 3 | (p.z < box.low.z) << 4 | (p.z > box.high.z) << 5);
}

// Where the ray meets what is drawn of the machine. It takes long, so few rays get so far.
std::optional<float> outline_hit(const Rig& rig, const Machine& machine, Vec3 origin,
                                 Vec3 direction, float limit) {
    constexpr float STRETCH = 8;  // of a pose beyond the rig at rest
    const float along = clamp(dot(machine.pos - origin, direction), 0, limit);
    if (length(origin + direction * along - machine.pos) > rig.radius + STRETCH) return {};
    const MachineStance stance = machine_stance(&rig, machine);
    const float c = cosine(stance.yaw), s = sine(stance.yaw);
    const auto into_rig = [&](Vec3 way) {
        return Vec3{way.x * c + way.z * s, way.y, way.z * c - way.x * s};
    };
    const Vec3 from = into_rig(origin - machine.pos), ahead = into_rig(direction);
    const std::vector<Vec3> places =
        rig_skin_places(rig, machine_layers(rig, machine), stance.bends);
    const std::vector<uint8_t> hidden = machine_hidden_parts(rig, machine);
    const Box box = box_round(from, from + ahead * limit);
    std::vector<uint8_t> beyond(places.size());
    std::ranges::transform(places, beyond.begin(),
                           [&](Vec3 place) { return sides_beyond(box, place); });
    std::optional<float> nearest;
    for (const auto& [fill, uv, vertex, corner] : rig.faces) {
        if (beyond[vertex[0]] & beyond[vertex[1]] & beyond[vertex[2]]) continue;
        if (hidden[rig.bindings[vertex[0]].a]) continue;
        const Triangle face{
            {places[vertex[0]], places[vertex[1]], places[vertex[2]]}
        };
        const auto distance = triangle_distance(face, from, ahead);
        if (distance && *distance > 0 && *distance < nearest.value_or(limit)) nearest = distance;
    }
    return nearest;
}

// Where a ray comes nearest to the machine's upright axis.
struct Passing {
    float along = 0;
    float miss = 0;
};
Passing passing_of(const Machine& machine, Vec3 origin, Vec3 direction) {
    const float height = stats_of(machine.kind).height * machine_scale(machine);
    const float along = dot(machine_aim_point(machine) - origin, direction);
    const Vec3 nearest = origin + direction * along;
    const float axis_y = clamp(nearest.y, machine.pos.y + 6, machine.pos.y + height - 6);
    return {along, length(nearest - at_height(machine.pos, axis_y))};
}

// Zones of the posed rig where the ray meets one, else the upright cylinder of the body, else
// whatever else is seen of the machine.
std::optional<MachineRayHit> plain_machine_hit(const Game& game, size_t index, Vec3 origin,
                                               Vec3 direction, float limit) {
    const Machine& machine = game.machines[index];
    const float radius = machine_radius(machine) + 4;
    const auto [along, miss] = passing_of(machine, origin, direction);
    if (along < -ROOM || along > limit + radius + ROOM || miss > radius + ROOM) return {};

    const Rig* const rig = machine_rig(game, machine);
    const auto zone = rig ? machine_ray_hit_zones(*rig, machine, origin, direction) : std::nullopt;
    if (zone && zone->distance < limit) return MachineRayHit{zone->zone, index, zone->distance};
    std::optional<float> body;
    if (miss > radius) {
        if (rig) body = outline_hit(*rig, machine, origin, direction, limit);
    } else if (along > 0) {
        // The axis of a giant lies out of a fist's reach: it is struck at its hull.
        const float depth = machine.giant ? std::sqrt(radius * radius - miss * miss) : 0;
        body = std::max(along - depth, 0.0f);
    }
    if (!body || *body >= limit) return {};
    return MachineRayHit{{}, index, *body};
}

}  // namespace

std::optional<ZoneHit> machine_ray_hit_zones(const Rig& rig, const Machine& machine, Vec3 origin,
                                             Vec3 direction) {
    std::optional<ZoneHit> best;
    float best_miss = 2;
    for (const auto& [number, point] : machine_zone_points(&rig, machine)) {
        const MachineZone& zone = machine_zones(machine.kind)[number];
        const Vec3 offset = point - origin;
        const float along = dot(offset, direction);
        const float off = std::sqrt(std::max(dot(offset, offset) - along * along, 0.0f));
        float miss = off / zone.radius;
        if (along <= 0 || miss > 1 || !zone_faces_ray(machine, point, direction)) continue;
        if (zone.zone_class == ZoneClass::weak_spot) miss -= 1;  // wins over all others
        if (miss >= best_miss) continue;
        best_miss = miss;
        best = {number, along};
    }
    return best;
}

bool machine_outline_met(const Game& game, const Machine& machine, Vec3 from, Vec3 to) {
    const float distance = length(to - from);
    if (distance == 0 || length(ground(machine.pos - to)) > machine_radius(machine) + ROOM)
        return false;
    const Rig* const rig = machine_rig(game, machine);
    return rig && outline_hit(*rig, machine, from, unit_vector(to - from), distance);
}

std::vector<MachineRayHit> machine_ray_hits(const Game& game, Vec3 origin, Vec3 direction,
                                            float length) {
    std::vector<MachineRayHit> hits;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        if (machine.body || !machine.alive || machine_is_buried(machine)) continue;
        if (const auto hit = plain_machine_hit(game, i, origin, direction, length))
            hits.push_back(*hit);
    }
    const auto chains = chain_body_ray_hits(game, origin, direction, length);
    hits.insert(hits.end(), chains.begin(), chains.end());
    std::ranges::stable_sort(hits, {}, &MachineRayHit::distance);
    return hits;
}
