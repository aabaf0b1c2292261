#include "enemies/spine.h"

Spine serpent_chain_new(std::vector<float>, float, float) {
    return {};
}

void spine_lay_straight(Spine&, Vec3, Vec3) {}

void spine_follow_head(Spine&, Vec3, float, const Level&) {}

Vec3 spine_bend_clamp(Vec3, Vec3, float) {
    return {};
}

std::vector<SegmentFrame> spine_frames_from_points(std::span<const Vec3>, std::span<const float>) {
    return {};
}

std::vector<SegmentFrame> spine_segment_frames(const Spine&, float) {
    return {};
}

NearSegment spine_nearest_segment(const Spine&, Vec3) {
    return {};
}

Vec3 spine_point_velocity(const Spine&, size_t, Vec3, Vec3) {
    return {};
}

bool spine_segment_above_floor(const Spine&, size_t, const Level&) {
    return {};
}

void machine_place_on_spine(Machine&, std::span<const Vec3>, const Level&) {}

float segment_radius(MachineKind, SegmentKind) {
    return {};
}
