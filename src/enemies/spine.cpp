/*
 * Keeps a chain of joints on the way that its head has come. Each spine_follow_head saves the old
 * joints, sets the head, adds to the trail, places the joints from front to back, lets limp ones
 * sag and then trims the trail. The other functions turn joints into segment frames or measure
 * against them, with prev_joints as the tick before for blending and speed. A new spine needs
 * serpent_chain_new for its sizes and then spine_lay_straight for its places before it can follow.
 */
#include "enemies/spine.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/machine.h"
#include "game/game.h"
#include "levels/world.h"

namespace {

// In radians; the most that one segment may turn away from the one in front of it.
constexpr float BEND_LIMIT = 35 * PI / 180;
constexpr float TINY = 1e-6f;
constexpr Vec3 UP{0, 1, 0};

float floor_under(const Level& level, Vec3 point) {
    return level_floor_at(level, ground(point));
}

float body_length(const Spine& spine) {
    return std::accumulate(spine.segment_lengths.begin(), spine.segment_lengths.end(), 0.0f);
}

// The lower bound on the flat length gives an upright segment a pitch of about 90 degrees instead
// of an undefined one. Roll stays 0 here.
SegmentFrame segment_between(Vec3 front, Vec3 back) {
    const Vec3 way = front - back;
    return {.pos = (front + back) * 0.5f,
            .yaw = heading_of(ground(way)),
            .pitch = arc_tangent(way.y, std::max(length(ground(way)), TINY))};
}

// --- The way that the head has come

// Walks back along it, from where the head is now.
struct TrailWalk {
    std::deque<Vec3>::const_iterator next{};  // point of the trail at the end of this piece
    Vec3 from{};                              // and the one at its start
    float passed = 0;                         // length of the pieces before
};

// The place at that distance from the head. None where the trail ends.
std::optional<Vec3> trail_point(const Spine& spine, TrailWalk& walk, float distance) {
    // The walk goes on where the last call stopped, so distances must not shrink from call to
    // call. On a hit it stays at the start of the piece, because the next joint may lie on the
    // same one.
    for (; walk.next != spine.trail.end(); ++walk.next) {
        const Vec3 to = *walk.next;
        const float piece = length(to - walk.from);
        if (walk.passed + piece >= distance) {
            // With 30 passed, a piece of 10 and a distance of 34, the share is 0.4. A piece with
            // next to no length gives its end instead of a division by 0.
            const float share = piece > TINY ? (distance - walk.passed) / piece : 1;
            return mix(walk.from, to, clamp(share, 0, 1));
        }
        walk.passed += piece;
        walk.from = to;
    }
    return {};
}

// Keeps more than the joints can ask for: a body of 100 with a step of 5 keeps 1.3 * 100 + 20 =
// 150 units, up to and including the first point beyond that.
void trail_trim(Spine& spine) {
    const float kept = 1.3f * body_length(spine) + 4 * spine.trail_step;
    float passed = 0;
    Vec3 from = spine.joints[0];
    size_t points = 0;
    for (const Vec3 point : spine.trail) {
        if (passed > kept) break;
        passed += length(point - from);
        from = point;
        ++points;
    }
    // Two points stay if there are that many. The outer minimum stops resize from growing a
    // shorter trail with points at the origin.
    spine.trail.resize(std::min(std::max(points, size_t(2)), spine.trail.size()));
}

// --- Joints

bool is_deep(const Spine& spine, Vec3 joint, const Level& level) {
    return joint.y < floor_under(level, joint) - 2 * spine.thickness;
}

// Toward a target that is hardly ahead a segment keeps its old direction, or it would whirl.
Vec3 segment_direction(Vec3 to_target, float segment_length, std::optional<Vec3> old,
                       Vec3 forward) {
    // Up to a quarter of the segment's length the old direction holds, and from 0.65 of it the new
    // one. In between they blend: a segment of 20 with its target 9 away has (0.45 - 0.25) / 0.4 =
    // 0.5 before smoothing. Without an old direction the new one is taken at once.
    const float distance = length(to_target);
    if (distance <= TINY) return old.value_or(forward);
    const Vec3 straight = to_target * (1 / distance);
    const float trust = smooth(clamp((distance / segment_length - 0.25f) / 0.4f, 0, 1));
    if (trust >= 1 || !old) return straight;
    return direction_or(mix(*old, straight, trust), *old);
}

// Of the two ways to bend as far as it goes, the one that is nearer to how it lay.
Vec3 bend_limited(Vec3 direction, Vec3 forward, float limit, std::optional<Vec3> old) {
    // The second way is the direction mirrored about forward, then clamped too. It has to win by
    // more than 1e-4, so that rounding alone does not flip a segment from side to side. A
    // direction within the limit has no second way.
    const Vec3 bent = spine_bend_clamp(direction, forward, limit);
    if (!old || dot(forward, direction) >= cosine(limit) - 1e-4f) return bent;
    const Vec3 mirrored = 2 * dot(forward, direction) * forward - direction;
    const Vec3 other = spine_bend_clamp(mirrored, forward, limit);
    return dot(other, *old) > dot(bent, *old) + 1e-4f ? other : bent;
}

void joints_follow(Spine& spine, Vec3 heading, const Level& level) {
    std::vector<Vec3>& joints = spine.joints;
    // Starts at the head itself, so the stretch between it and the newest trail point counts as
    // well.
    TrailWalk walk{.next = spine.trail.begin(), .from = joints[0]};
    float behind_head = 0;
    for (size_t i = 0; i < spine.segment_lengths.size(); ++i) {
        const float segment_length = spine.segment_lengths[i];
        behind_head += segment_length;
        // The joint in front has already been moved in this tick, so the bend is limited against
        // the new lie of the segment ahead.
        const Vec3 forward = i == 0 ? heading : direction_or(joints[i - 1] - joints[i], heading);
        // Past the end of the trail the target lies straight behind the segment in front.
        const Vec3 target =
            trail_point(spine, walk, behind_head).value_or(joints[i] - forward * segment_length);
        // Taken from prev_joints, because joints[i] is already new while joints[i + 1] is still
        // old.
        const Vec3 lay = spine.prev_joints[i] - spine.prev_joints[i + 1];
        const auto old = length(lay) > TINY ? std::optional(unit_vector(lay)) : std::nullopt;
        Vec3 direction = segment_direction(joints[i] - target, segment_length, old, forward);
        // Deep underground the bend is not limited, so buried joints can keep to the trail however
        // sharply it turns.
        if (!is_deep(spine, joints[i], level))
            direction = bend_limited(direction, forward, spine.bend_limit, old);
        // Set by length from the joint in front, not put on the trail point, so segments neither
        // stretch nor shrink where the trail curves.
        joints[i + 1] = joints[i] - direction * segment_length;
    }
}

// Limp joints hang on a spring, and sag.
void joint_sag(Spine& spine, size_t joint, float limpness, const Level& level) {
    Vec3& place = spine.joints[joint];
    Vec3& soft = spine.soft_pos[joint];
    Vec3& velocity = spine.soft_vel[joint];
    // Full limpness gives a stiffness of 14, and the pull downward then settles the joint about
    // 456 / 14 = 33 units below its place. The damping is well under critical, so it swings before
    // it rests.
    const float stiffness = mix(400.0f, 14, limpness);
    const float damping = 0.7f * std::sqrt(stiffness);
    const Vec3 pull = (place - soft) * stiffness - velocity * damping;
    velocity += (pull - UP * (456 * limpness)) * TICK;
    soft += velocity * TICK;
    // The soft point is held 0.7 of the thickness above the floor, but not if the joint's own
    // place is more than 0.3 of it below the floor. Otherwise a burrowing body would be lifted
    // out.
    const float rest = floor_under(level, soft) + 0.7f * spine.thickness;
    if (soft.y < rest && rest - spine.thickness < place.y) soft.y = rest;
    place = mix(place, soft, std::min(limpness, 1.0f));
}

void limp_joints_step(Spine& spine, const Level& level) {
    const auto limpness_of = [&](size_t segment) {
        return segment < spine.limpness.size() ? spine.limpness[segment] : 0;
    };
    for (size_t i = 0; i < spine.joints.size(); ++i) {
        // A joint lies between two segments and takes the limper one's value. The first two joints
        // stay firm, so that the head goes exactly where it is steered.
        const float limpness = i < 2 ? 0 : std::max(limpness_of(i - 1), limpness_of(i));
        if (limpness > 0.01f) {
            joint_sag(spine, i, limpness, level);
        } else {
            // The soft point rides along with a firm joint and keeps its speed, so a joint that
            // turns limp swings on from its motion. The speed has to be taken before soft_pos is
            // overwritten.
            spine.soft_vel[i] = (spine.joints[i] - spine.soft_pos[i]) * (1 / TICK);
            spine.soft_pos[i] = spine.joints[i];
        }
    }
}

}  // namespace

Vec3 direction_or(Vec3 way, Vec3 otherwise) {
    const float size = length(way);
    return size > TINY ? way * (1 / size) : otherwise;
}

Spine serpent_chain_new(std::vector<float> segment_lengths, float thickness, float trail_step) {
    Spine spine{.trail_step = trail_step, .bend_limit = BEND_LIMIT, .thickness = thickness};
    // Counted before the vector is moved from, since its contents are unspecified afterwards.
    const size_t segments = segment_lengths.size();
    spine.segment_lengths = std::move(segment_lengths);
    for (auto* joints : {&spine.joints, &spine.prev_joints, &spine.soft_pos, &spine.soft_vel})
        joints->resize(segments + 1);
    spine.limpness.resize(segments);
    spine.twist.resize(segments);
    return spine;
}

// The direction must have length 1, or the segments come out with wrong lengths.
void spine_lay_straight(Spine& spine, Vec3 head, Vec3 direction) {
    spine.joints[0] = head;
    for (size_t i = 0; i < spine.segment_lengths.size(); ++i)
        spine.joints[i + 1] = spine.joints[i] - direction * spine.segment_lengths[i];
    spine.trail.clear();
    // Twice the body's length of trail gives every joint a target from the first tick on.
    // trail_step has to be above 0, or the loop would not end.
    const float reach = 2 * body_length(spine);
    for (float behind = spine.trail_step; behind < reach; behind += spine.trail_step)
        spine.trail.push_back(head - direction * behind);
    // With equal old and new joints, nothing blends or gains speed from the place where the body
    // lay before.
    spine.prev_joints = spine.soft_pos = spine.joints;
    std::ranges::fill(spine.soft_vel, Vec3{});
}

void spine_follow_head(Spine& spine, Vec3 head, Vec3 heading, const Level& level) {
    // Has to come before the head moves: segment directions, blending and speeds all compare with
    // this copy.
    spine.prev_joints = spine.joints;
    spine.joints[0] = head;
    // A head that rests or creeps adds no points until it is a whole step from the newest one, so
    // the trail does not fill up with near duplicates.
    if (spine.trail.empty() || length(head - spine.trail.front()) >= spine.trail_step)
        spine.trail.push_front(head);
    joints_follow(spine, direction_or(heading, {1, 0, 0}), level);
    limp_joints_step(spine, level);
    trail_trim(spine);
}

Vec3 spine_bend_clamp(Vec3 direction, Vec3 forward, float limit) {
    // Rounding can push the product of two unit vectors just past 1, where the arc cosine is
    // undefined.
    const float along = clamp(dot(direction, forward), -1, 1);
    if (limit >= arc_cosine(along)) return direction;
    Vec3 aside = direction - forward * along;
    if (length(aside) <= TINY) {  // straight back: any side will do
        // UP would leave almost nothing beside a steep forward, so the x axis takes its place
        // there.
        const Vec3 other = std::abs(forward.y) < 0.9f ? UP : Vec3{1, 0, 0};
        aside = other - forward * dot(other, forward);
    }
    // The two parts are at right angles, so the result has length 1. A direction 90 degrees off
    // with a limit of 35 ends 35 degrees from forward, on the same side.
    return forward * cosine(limit) + direction_or(aside, {0, 0, 1}) * sine(limit);
}

std::vector<SegmentFrame> spine_frames_from_points(std::span<const Vec3> points,
                                                   std::span<const float> twist) {
    std::vector<SegmentFrame> frames;
    Vec3 up = UP;  // carried along, so that the body rolls as little as it can
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        SegmentFrame frame = segment_between(points[i], points[i + 1]);
        // Roll is still 0 here. Transposed, the rows are the segment's own axes: r0 forward, r1
        // up, r2 to the side.
        const Mat3 axes = transposed(segment_turn(frame));
        // Takes out the part of the carried up that points along the segment. If nothing is left,
        // the segment's own up starts afresh.
        up = direction_or(up - axes.r0 * dot(up, axes.r0), axes.r1);
        frame.roll =
            arc_tangent(dot(up, axes.r2), dot(up, axes.r1)) + (i < twist.size() ? twist[i] : 0);
        frames.push_back(frame);
    }
    return frames;
}

std::vector<SegmentFrame> spine_segment_frames(const Spine& spine, float blend) {
    // A body in pieces is no longer a chain, so their own places count and blend has no effect.
    if (!spine.pieces.empty()) {
        std::vector<SegmentFrame> frames;
        for (const BodyPiece& piece : spine.pieces)
            frames.push_back({piece.pos, piece.yaw, piece.pitch, piece.roll});
        return frames;
    }
    std::vector<Vec3> points = spine.joints;
    if (spine.prev_joints.size() == points.size())
        for (size_t i = 0; i < points.size(); ++i)
            points[i] = mix(spine.prev_joints[i], points[i], clamp(blend, 0, 1));
    return spine_frames_from_points(points, spine.twist);
}

// Up is the view direction pitched 90 degrees further, and roll turns up toward side. The
// transpose makes the axes columns, so that a product with a local point gives world directions.
Mat3 segment_turn(const SegmentFrame& frame) {
    const Vec3 forward = view_direction(frame.yaw, frame.pitch);
    const Vec3 up = view_direction(frame.yaw, frame.pitch + PI / 2);
    const Vec3 side = cross(forward, up);
    const float cos = cosine(frame.roll), sin = sine(frame.roll);
    return transposed({forward, up * cos + side * sin, side * cos - up * sin});
}

Vec3 segment_point(const SegmentFrame& frame, Vec3 local) {
    return frame.pos + segment_turn(frame) * local;
}

NearSegment spine_nearest_segment(const Spine& spine, Vec3 point) {
    NearSegment best{.distance = std::numeric_limits<float>::infinity()};
    for (size_t i = 0; i + 1 < spine.joints.size(); ++i) {
        const Vec3 start = spine.joints[i], way = spine.joints[i + 1] - start;
        // The share is held to the segment's ends, and the small bound covers a segment without
        // length. On a tie the segment nearer the head wins; with fewer than two joints the
        // distance stays infinite.
        const float share = clamp(dot(point - start, way) / std::max(dot(way, way), 1e-9f), 0, 1);
        const float distance = length(point - (start + way * share));
        if (distance < best.distance) best = {i, distance};
    }
    return best;
}

Vec3 spine_point_velocity(const Spine& spine, size_t segment, Vec3 local, Vec3 world_now) {
    if (spine.prev_joints.size() != spine.joints.size()) return {};
    const SegmentFrame before =
        segment_between(spine.prev_joints[segment], spine.prev_joints[segment + 1]);
    // Compares with where the same local point was one tick ago, at 60 ticks a second: 2 units of
    // movement make 120 a second.
    return (world_now - segment_point(before, local)) * 60;
}

bool spine_segment_above_floor(const Spine& spine, size_t segment, const Level& level) {
    const Vec3 middle = (spine.joints[segment] + spine.joints[segment + 1]) * 0.5f;
    return middle.y > floor_under(level, middle) + 0.2f * spine.thickness;
}

void machine_place_on_spine(Machine& machine, std::span<const Vec3> joints, const Level& level) {
    const SegmentFrame head = segment_between(joints[0], joints[1]);
    // Takes the middle of the first segment and drops it to the floor there, even when the head is
    // raised or buried. Needs two joints.
    machine.pos = at_height(head.pos, floor_under(level, head.pos));
    machine.yaw = machine.move_yaw = head.yaw;
    machine.pitch = head.pitch;
}

float segment_radius(MachineKind kind, SegmentKind segment) {
    const bool serpent = kind == MachineKind::serpent;
    switch (segment) {
        case SegmentKind::head:
            return serpent ? 66 : 6;
        case SegmentKind::plain:
        case SegmentKind::vent:
            return serpent ? 58 : 5.5f;
        case SegmentKind::tail:
            return serpent ? 44 : 3.5f;
    }
    return 0;
}
