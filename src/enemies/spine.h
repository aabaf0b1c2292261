#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <vector>

#include "base/rotations.h"
#include "base/vectors.h"
#include "game/records.h"
#include "levels/levels.h"

struct Machine;

enum class SegmentKind : uint8_t { head, plain, vent, tail };

// A piece of a dead chained body.
struct BodyPiece {
    Vec3 pos{};
    Vec3 vel{};
    float yaw = 0;
    float pitch = 0;
    float roll = 0;
    float yaw_rate = 0;
    float pitch_rate = 0;
    float roll_rate = 0;
    float radius = 0;
};

// How a segment lies: its middle, and the way from its tail to its head end.
struct SegmentFrame {
    Vec3 pos{};
    float yaw = 0;
    float pitch = 0;
    float roll = 0;
};

// A chain of joints that follows its head.
struct Spine {
    std::vector<float> segment_lengths{};
    std::vector<Vec3> joints{};  // one more than the segments, like the next three
    std::vector<Vec3> prev_joints{};
    std::vector<Vec3> soft_pos{};
    std::vector<Vec3> soft_vel{};
    std::deque<Vec3> trail{};
    std::vector<float> limpness{};
    std::vector<float> twist{};
    std::vector<Vec3> fall_vel{};
    std::vector<BodyPiece> pieces{};
    float trail_step = 0;
    float bend_limit = 0;
    float thickness = 0;
    float pieces_time = 0;
};

struct Surfacing {
    Vec3 point{};
    float age = 0;
};

// The body of a coil or a serpent.
struct ChainBody {
    Spine spine{};
    std::vector<SegmentKind> segment_kinds{};
    std::vector<Course> courses{};  // clients only, of the joints
    std::vector<Surfacing> recent_surfacings{};
    std::vector<uint8_t> struck{};
    std::optional<Vec3> surface_point{};
    std::array<float, 2> tail_whip{};
    std::array<float, 2> rear{};
    Vec3 head_point{};
    Vec3 prev_head{};
    Vec3 lunge_point{};
    float head_heading = 0;
    float head_pitch = 0;
    float head_speed = 0;
    float slither_phase = 0;
    float side = 1;
    float rest_time = 0;
    float surface_time = 0;
    float body_clock = 0;
    float mouth_time = 0;
    std::array<float, 5> vent_change_time{9, 9, 9, 9, 9};
    std::array<int, 5> vent_health{120, 120, 120, 120, 120};
    std::array<float, 5> vent_exposure{};
    std::array<float, 4> contact_clocks{};  // per marine
    MachineRank rank = MachineRank::common;
    MachineKind kind = MachineKind::none;
    uint8_t vents_open = 0;
};

// Length 1, or the other one for next to nothing.
Vec3 direction_or(Vec3 way, Vec3 otherwise);

// The chain of joints. Directions are unit vectors.
Spine serpent_chain_new(std::vector<float> segment_lengths, float thickness, float trail_step);
void spine_lay_straight(Spine& spine, Vec3 head, Vec3 direction);

// A tick: the head goes there, the joints follow on its trail. `heading` may have any length.
void spine_follow_head(Spine& spine, Vec3 head, Vec3 heading, const Level& level);

// The direction, bent toward `forward` until no more than the limit lies between them.
Vec3 spine_bend_clamp(Vec3 direction, Vec3 forward, float limit);
std::vector<SegmentFrame> spine_frames_from_points(std::span<const Vec3> points,
                                                   std::span<const float> twist);

// Between the last two ticks: `blend` 0..1.
std::vector<SegmentFrame> spine_segment_frames(const Spine& spine, float blend);

// From a segment into the world. Its x axis runs forward, y up.
Mat3 segment_turn(const SegmentFrame& frame);
Vec3 segment_point(const SegmentFrame& frame, Vec3 local);

struct NearSegment {
    size_t segment = 0;
    float distance = 0;
};
NearSegment spine_nearest_segment(const Spine& spine, Vec3 point);

// In units a second, of a point of a segment that is `world_now` in the world.
Vec3 spine_point_velocity(const Spine& spine, size_t segment, Vec3 local, Vec3 world_now);
bool spine_segment_above_floor(const Spine& spine, size_t segment, const Level& level);

// Puts the machine itself, its feet and its yaw, under the first segment.
void machine_place_on_spine(Machine& machine, std::span<const Vec3> joints, const Level& level);
float segment_radius(MachineKind kind, SegmentKind segment);
