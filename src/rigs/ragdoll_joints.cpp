#include <array>

#include "base/numbers.h"
#include "base/trig.h"
#include "rigs/ragdoll_solve.h"

namespace {

constexpr float radians(float degrees) {
    return degrees * (PI / 180);
}

// The angle by which `turn` goes about an axis of length 1.
float twist_about(Lanes turn, Lanes axis) {
    return 2 * arc_tangent(dot(turn, axis), turn[3]);
}

// Held between two angles. Outside of them the nearer end counts, also across the half turn.
float angle_hold(float angle, float lowest, float highest) {
    const float middle = (lowest + highest) / 2;
    return clamp(angle_wrap(angle - middle), lowest - middle, highest - middle) + middle;
}

// --- How far a joint may be turned. All get the turn of the limb as seen from the trunk, where 0
// --- is the rest pose, and give the nearest one that the joint allows.

Lanes hinge_hold(const RagdollJoint& joint, Lanes turn) {
    const float bend = twist_about(turn, Lanes{0, 0, 1, 0}) * joint.hinge_sign + joint.hinge_offset;
    const float held = angle_hold(bend, radians(joint.limits[0]), radians(joint.limits[1]));
    return rotation_by(Lanes{0, 0, (held - joint.hinge_offset) * joint.hinge_sign, 0});
}

Lanes mirrored_hinge_hold(const RagdollJoint& joint, Lanes turn) {
    float down = joint.limits[0], up = joint.limits[1];
    if (joint.twist_axis.y > 0.5f) std::swap(down, up);  // a limb that points upward
    const float bend = twist_about(turn, Lanes{0, 0, 1, 0});
    return rotation_by(Lanes{0, 0, angle_hold(bend, -radians(down), radians(up)), 0});
}

// The limb's direction stays within an oval, then it twists a little about itself.
Lanes cone_hold(const RagdollJoint& joint, Lanes turn) {
    const auto [forward, back, outward, inward, most_twist] = joint.limits;
    const Lanes along = lanes_of(joint.twist_axis), side_axis = lanes_of(joint.swing_axis);
    Lanes fore_axis = cross(side_axis, along);  // z for limbs that do not point to the side
    if (fore_axis[2] < 0) fore_axis = -fore_axis;
    Lanes twist = along * dot(turn, along);
    twist[3] = turn[3];
    const Lanes swing = rotation_vector(turns_joined(turn, turn_reversed(turn_normalized(twist))));

    const float ahead = dot(swing, fore_axis), aside = dot(swing, side_axis);
    const bool points_up = along[1] > 0.35f;
    const float reach = radians((ahead > 0) != points_up ? forward : back);
    const float reach_aside = radians(aside > 0 ? outward : inward);
    const float excess = std::max(length(Vec2{ahead / reach, aside / reach_aside}), 1.0f);

    const float limit = radians(most_twist);
    const float own_twist = twist_about(turn, along);
    const float held_twist = clamp(own_twist, -limit, limit);
    if (excess <= 1 && held_twist == own_twist) return turn;
    return turns_joined(rotation_by(swing * (1 / excess)), rotation_by(along * held_twist));
}

Lanes joint_hold(const RagdollJoint& joint, Lanes turn) {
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
void correct_rotation(RagdollBody& a, RagdollBody& b, Lanes axis, float angle) {
    const Lanes response_a = twist_response(a, axis), response_b = twist_response(b, axis);
    const float response = std::max(dot(axis, response_a) + dot(axis, response_b), 1e-9f);
    const float twist = std::min(0.35f * angle, 0.05f) / response;
    a.orientation = rotate_by_vector(a.orientation, response_a * -twist);
    b.orientation = rotate_by_vector(b.orientation, response_b * twist);
}

// Moves two points together, or apart by a negative distance, each body as far as it gives way.
void correct_distance(RagdollBody& a, Lanes offset_a, RagdollBody& b, Lanes offset_b,
                      Lanes direction, float distance) {
    const float response =
        push_response(a, offset_a, direction) + push_response(b, offset_b, direction);
    const Lanes push = direction * (distance / std::max(response, 1e-9f));
    correct_at_point(a, offset_a, push);
    correct_at_point(b, offset_b, -push);
}

constexpr size_t MOST_BODIES = 40;  // of a ragdoll

// The middle line of a body's capsule, in the world.
struct CapsuleAxis {
    Lanes start;
    Lanes end;
};

CapsuleAxis capsule_axis(const RagdollBody& body) {
    const Lanes position = lanes_of(body.position);
    return {position + offset_of(body, body.capsule_start),
            position + offset_of(body, body.capsule_end)};
}

// Whether they lay in each other.
bool capsules_part(RagdollBody& a, const CapsuleAxis& axis_a, RagdollBody& b,
                   const CapsuleAxis& axis_b) {
    const auto [on_a, on_b] = closest_points(axis_a.start, axis_a.end, axis_b.start, axis_b.end);
    const float distance = length(on_a - on_b);
    const float overlap = 0.85f * (a.radius + b.radius) - distance;
    if (overlap <= 0 || distance <= 1e-4f) return false;
    correct_distance(a, on_a - lanes_of(a.position), b, on_b - lanes_of(b.position),
                     (on_a - on_b) * (1 / distance), std::min(0.2f * overlap, 0.16f));
    return true;
}

}  // namespace

ClosestPoints closest_points(Lanes start_a, Lanes end_a, Lanes start_b, Lanes end_b) {
    const Lanes a = end_a - start_a, b = end_b - start_b, between = start_a - start_b;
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
    const Lanes trunk = lanes_of(a.orientation), limb = lanes_of(b.orientation);
    const Lanes turn = short_way(turns_joined(turn_reversed(trunk), limb));
    const Lanes back = rotation_vector(turns_joined(joint_hold(joint, turn), turn_reversed(turn)));
    const float angle = length(back);
    const bool is_beyond = angle > 1e-5f;
    const Lanes stop = is_beyond ? turned(trunk, back) * (1 / angle) : Lanes{};
    joint.stop = vec3_of(stop);
    if (is_beyond) correct_rotation(a, b, stop, angle);
    joint_close(ragdoll, joint);
}

void joint_close(Ragdoll& ragdoll, const RagdollJoint& joint) {
    RagdollBody& a = ragdoll.bodies[joint.body_a];
    RagdollBody& b = ragdoll.bodies[joint.body_b];
    const Lanes offset_a = offset_of(a, joint.anchor_a), offset_b = offset_of(b, joint.anchor_b);
    const Lanes gap = lanes_of(b.position) + offset_b - (lanes_of(a.position) + offset_a);
    const float distance = length(gap);
    if (distance <= 1e-6f) return;
    correct_distance(a, offset_a, b, offset_b, gap * (1 / distance), distance);
}

void solve_contact_pairs(Ragdoll& ragdoll) {
    // Found once for each body, not for each of its pairs. Only as many as there are bodies are
    // set.
    std::array<CapsuleAxis, MOST_BODIES> axes;
    for (size_t i = 0; i < ragdoll.bodies.size(); ++i) axes[i] = capsule_axis(ragdoll.bodies[i]);
    for (const auto& [first, second] : ragdoll.contact_pairs) {
        RagdollBody& a = ragdoll.bodies[first];
        RagdollBody& b = ragdoll.bodies[second];
        const Vec3 way = a.position - b.position;
        const float reach = a.reach + b.reach;
        if (dot(way, way) > reach * reach) continue;
        if (!capsules_part(a, axes[first], b, axes[second])) continue;
        axes[first] = capsule_axis(a);
        axes[second] = capsule_axis(b);
    }
}
