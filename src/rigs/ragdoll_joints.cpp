
#include "base/numbers.h"
#include "base/trig.h"
#include "rigs/ragdoll_solve.h"

namespace {

constexpr float radians(float degrees) {
    return degrees * (PI / 180);
}

// The angle by which `turn` goes about an axis of length 1.
float twist_about(Quat turn, Vec3 axis) {
    return 2 * arc_tangent(dot({turn.x, turn.y, turn.z}, axis), turn.w);
}

// Held between two angles. Outside of them the nearer end counts, also across the half turn.
float angle_hold(float angle, float lowest, float highest) {
    const float middle = (lowest + highest) / 2;
    return clamp(angle_wrap(angle - middle), lowest - middle, highest - middle) + middle;
}

// --- How far a joint may be turned. All get the turn of the limb as seen from the trunk, where 0
// --- is the rest pose, and give the nearest one that the joint allows.

Quat hinge_hold(const RagdollJoint& joint, Quat turn) {
    const float bend = twist_about(turn, {0, 0, 1}) * joint.hinge_sign + joint.hinge_offset;
    const float held = angle_hold(bend, radians(joint.limits[0]), radians(joint.limits[1]));
    return rotation_by({0, 0, (held - joint.hinge_offset) * joint.hinge_sign});
}

Quat mirrored_hinge_hold(const RagdollJoint& joint, Quat turn) {
    float down = joint.limits[0], up = joint.limits[1];
    if (joint.twist_axis.y > 0.5f) std::swap(down, up);  // a limb that points upward
    return rotation_by(
        {0, 0, angle_hold(twist_about(turn, {0, 0, 1}), -radians(down), radians(up))});
}

// The limb's direction stays within an oval, then it twists a little about itself.
Quat cone_hold(const RagdollJoint& joint, Quat turn) {
    const auto [forward, back, outward, inward, most_twist] = joint.limits;
    const Vec3 along = joint.twist_axis, side_axis = joint.swing_axis;
    Vec3 fore_axis = cross(side_axis, along);  // z for limbs that do not point to the side
    if (fore_axis.z < 0) fore_axis = -fore_axis;
    const float share = dot({turn.x, turn.y, turn.z}, along);
    const Quat twist = normalized({along.x * share, along.y * share, along.z * share, turn.w});
    const Vec3 swing = rotation_vector(turn * inverse(twist));

    const float ahead = dot(swing, fore_axis), aside = dot(swing, side_axis);
    const bool points_up = along.y > 0.35f;
    const float reach = radians((ahead > 0) != points_up ? forward : back);
    const float reach_aside = radians(aside > 0 ? outward : inward);
    const float excess = std::max(length(Vec2{ahead / reach, aside / reach_aside}), 1.0f);

    const float limit = radians(most_twist);
    const float own_twist = twist_about(turn, along);
    const float held_twist = clamp(own_twist, -limit, limit);
    if (excess <= 1 && held_twist == own_twist) return turn;
    return rotation_by(swing * (1 / excess)) * rotation_by(along * held_twist);
}

Quat joint_hold(const RagdollJoint& joint, Quat turn) {
    switch (joint.kind) {
        case RagdollJointKind::ball:
            return turn;
        case RagdollJointKind::hinge:
            return hinge_hold(joint, turn);
        case RagdollJointKind::mirrored_hinge:
            return mirrored_hinge_hold(joint, turn);
        case RagdollJointKind::cone:
            return cone_hold(joint, turn);
    }
    return turn;
}

// A third of the way, and slowly: joints that snap back would make the body twitch.
void correct_rotation(RagdollBody& a, RagdollBody& b, Vec3 axis, float angle) {
    const Vec3 response_a = twist_response(a, axis), response_b = twist_response(b, axis);
    const float response = std::max(dot(axis, response_a) + dot(axis, response_b), 1e-9f);
    const float twist = std::min(0.35f * angle, 0.05f) / response;
    a.orientation = rotate_by_vector(a.orientation, response_a * -twist);
    b.orientation = rotate_by_vector(b.orientation, response_b * twist);
}

// Moves two points together, or apart by a negative distance, each body as far as it gives way.
void correct_distance(RagdollBody& a, Vec3 offset_a, RagdollBody& b, Vec3 offset_b, Vec3 direction,
                      float distance) {
    const float response =
        push_response(a, offset_a, direction) + push_response(b, offset_b, direction);
    const Vec3 push = direction * (distance / std::max(response, 1e-9f));
    correct_at_point(a, offset_a, push);
    correct_at_point(b, offset_b, -push);
}

}  // namespace

ClosestPoints closest_points(Vec3 start_a, Vec3 end_a, Vec3 start_b, Vec3 end_b) {
    const Vec3 a = end_a - start_a, b = end_b - start_b, between = start_a - start_b;
    const float aa = std::max(dot(a, a), 1e-9f), bb = std::max(dot(b, b), 1e-9f);
    const float ab = dot(a, b), along_a = dot(a, between), along_b = dot(b, between);
    const float crossing = aa * bb - ab * ab;  // 0 for parallel lines
    float s = crossing > 1e-6f ? clamp((ab * along_b - along_a * bb) / crossing, 0, 1) : 0;
    const float t = clamp((ab * s + along_b) / bb, 0, 1);
    s = clamp((ab * t - along_a) / aa, 0, 1);
    return {start_a + a * s, start_b + b * t};
}

void solve_joint(Ragdoll& ragdoll, RagdollJoint& joint) {
    RagdollBody& a = ragdoll.bodies[joint.body_a];
    RagdollBody& b = ragdoll.bodies[joint.body_b];
    const Quat turn = short_way(inverse(a.orientation) * b.orientation);
    const Vec3 back = rotation_vector(joint_hold(joint, turn) * inverse(turn));
    const float angle = length(back);
    const bool is_beyond = angle > 1e-5f;
    joint.stop = is_beyond ? a.orientation * back * (1 / angle) : Vec3{};
    if (is_beyond) correct_rotation(a, b, joint.stop, angle);
    joint_close(ragdoll, joint);
}

void joint_close(Ragdoll& ragdoll, const RagdollJoint& joint) {
    RagdollBody& a = ragdoll.bodies[joint.body_a];
    RagdollBody& b = ragdoll.bodies[joint.body_b];
    const Vec3 offset_a = a.orientation * joint.anchor_a, offset_b = b.orientation * joint.anchor_b;
    const Vec3 gap = b.position + offset_b - (a.position + offset_a);
    const float distance = length(gap);
    if (distance <= 1e-6f) return;
    correct_distance(a, offset_a, b, offset_b, gap * (1 / distance), distance);
}

void solve_contact_pair(Ragdoll& ragdoll, std::pair<size_t, size_t> pair) {
    RagdollBody& a = ragdoll.bodies[pair.first];
    RagdollBody& b = ragdoll.bodies[pair.second];
    const Vec3 way = a.position - b.position;
    const float reach = a.reach + b.reach;
    if (dot(way, way) > reach * reach) return;
    const auto end = [](const RagdollBody& body, Vec3 point) {
        return body.position + body.orientation * point;
    };
    const auto [on_a, on_b] = closest_points(end(a, a.capsule_start), end(a, a.capsule_end),
                                             end(b, b.capsule_start), end(b, b.capsule_end));
    const float distance = length(on_a - on_b);
    const float overlap = 0.85f * (a.radius + b.radius) - distance;
    if (overlap <= 0 || distance <= 1e-4f) return;
    correct_distance(a, on_a - a.position, b, on_b - b.position, (on_a - on_b) * (1 / distance),
                     std::min(0.2f * overlap, 0.16f));
}
