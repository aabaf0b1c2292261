#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "enemies/snake_hits.h"
#include "enemies/zones.h"

// Rays against machines.

namespace {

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

// Zones of the posed rig where the ray meets one, else the upright cylinder of the body.
std::optional<MachineRayHit> plain_machine_hit(const Game& game, size_t index, Vec3 origin,
                                               Vec3 direction, float length) {
    constexpr float ROOM = 40;  // zones may stand out that far
    const Machine& machine = game.machines[index];
    const float scale = machine_scale(machine);
    const float height = stats_of(machine.kind).height * scale;
    const float radius = stats_of(machine.kind).radius * scale + 4;
    const float along = dot(machine_aim_point(machine) - origin, direction);
    if (along < -ROOM || along > length + ROOM) return {};
    const Vec3 nearest = origin + direction * along;
    const float axis_y = clamp(nearest.y, machine.pos.y + 6, machine.pos.y + height - 6);
    const Vec3 off = nearest - at_height(machine.pos, axis_y);
    if (dot(off, off) > (radius + ROOM) * (radius + ROOM)) return {};

    if (const Rig* const rig = machine_rig(game, machine)) {
        const auto zone = machine_ray_hit_zones(*rig, machine, origin, direction);
        if (zone && zone->distance < length)
            return MachineRayHit{zone->zone, index, zone->distance};
    }
    if (along <= 0 || along >= length || dot(off, off) > radius * radius) return {};
    return MachineRayHit{{}, index, along};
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

std::vector<MachineRayHit> machine_ray_hits(const Game& game, Vec3 origin, Vec3 direction,
                                            float length) {
    std::vector<MachineRayHit> hits;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        if (game.machines[i].body || !machine_can_be_hit(game.machines[i])) continue;
        if (const auto hit = plain_machine_hit(game, i, origin, direction, length))
            hits.push_back(*hit);
    }
    const auto chains = chain_body_ray_hits(game, origin, direction, length);
    hits.insert(hits.end(), chains.begin(), chains.end());
    std::ranges::stable_sort(hits, {}, &MachineRayHit::distance);
    return hits;
}
