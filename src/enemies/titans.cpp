#include "enemies/titans.h"

void titan_rigs_ensure(Game&) {}

std::vector<float> clip_event_times(const Rig&, std::optional<size_t>, std::vector<float>,
                                    std::string_view) {
    return {};
}

std::vector<Vec3> titan_part_world_points(const Titan&, std::span<const size_t>,
                                          std::span<const PartMatrix>, std::span<const Vec3>) {
    return {};
}

Vec3 titan_foot_point(const Titan&, const TitanRig&, std::span<const PartMatrix>, const Rig&) {
    return {};
}
