#include "enemies/titans.h"

#include <algorithm>

#include "base/trig.h"

#include "base/tables.h"

static_assert(TITAN_KINDS == ENUM_SIZE<TitanKind>);

void titan_rigs_ensure(Game&) {
    // not written yet
}

std::vector<float> clip_event_times(const Rig&, std::optional<size_t>, std::vector<float>,
                                    std::string_view) {
    // not written yet
    return {};
}

std::vector<Vec3> titan_part_world_points(const Titan& titan, std::span<const size_t> parts,
                                          std::span<const PartMatrix> pose,
                                          std::span<const Vec3> part_centres) {
    const Vec2 ahead = heading_direction(titan.yaw), right{-ahead.z, ahead.x};
    std::vector<Vec3> points;
    for (const size_t part : parts) {
        if (part >= pose.size() || part >= part_centres.size()) continue;
        const Vec3 centre = part_centres[part], at = pose[part] * centre;
        const Vec2 away = ahead * at.x + right * at.z;
        // Of feet the sole counts.
        points.push_back(titan.pos + at_height(away, at.y - std::min(centre.y, 20.0f)));
    }
    return points;
}

Vec3 titan_foot_point(const Titan&, const TitanRig&, std::span<const PartMatrix>, const Rig&) {
    // not written yet
    return {};
}
