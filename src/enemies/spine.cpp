#include "enemies/spine.h"

Spine serpent_chain_new(std::vector<float>, float, float) {
    // not written yet
    return {};
}

void spine_lay_straight(Spine&, Vec3, Vec3) {
    // not written yet
}

void spine_follow_head(Spine&, Vec3, float, const Level&) {
    // not written yet
}

Vec3 spine_bend_clamp(Vec3, Vec3, float) {
    // not written yet
    return {};
}

std::vector<SegmentFrame> spine_frames_from_points(std::span<const Vec3>, std::span<const float>) {
    // not written yet
    return {};
}

std::vector<SegmentFrame> spine_segment_frames(const Spine&, float) {
    // not written yet
    return {};
}

NearSegment spine_nearest_segment(const Spine&, Vec3) {
    // not written yet
    return {};
}

Vec3 spine_point_velocity(const Spine&, size_t, Vec3, Vec3) {
    // not written yet
    return {};
}

bool spine_segment_above_floor(const Spine&, size_t, const Level&) {
    // not written yet
    return {};
}

void machine_place_on_spine(Machine&, std::span<const Vec3>, const Level&) {
    // not written yet
}

float segment_radius(MachineKind, SegmentKind) {
    // not written yet
    return {};
}
