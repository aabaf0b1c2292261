#include "enemies/titans.h"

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

std::vector<Vec3> titan_part_world_points(const Titan&, std::span<const size_t>,
                                          std::span<const PartMatrix>, std::span<const Vec3>) {
    // not written yet
    return {};
}

Vec3 titan_foot_point(const Titan&, const TitanRig&, std::span<const PartMatrix>, const Rig&) {
    // not written yet
    return {};
}
