#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/trig.h"
#include "rigs/ragdoll.h"

// How the bodies of a ragdoll are kept together and out of the ground: each rule moves and turns
// them by itself, one after the other, and their speeds follow from where they end up. Offsets are
// from a body's centre; they, pushes and turns are told along the axes of the world.

// The small steps are inline: a fight with wrecks takes them a million times a second.

// The same turn with a real part of 0 or more: the short way round.
inline Quat short_way(Quat q) {
    return q.w < 0 ? -q : q;
}

// A turn as its axis, as long as the angle, and back. Most turns of a substep are small: three
// terms of a series give them to the last bit, and in a quarter of the time.
inline Vec3 rotation_vector(Quat turn) {
    const auto [x, y, z, w] = short_way(turn);
    const Vec3 axis{x, y, z};
    const float square = dot(axis, axis) / std::max(w * w, 1e-9f);
    if (square < 0.002f) return axis * (2 / w * (1 - square * (1 / 3.0f - square / 5)));
    const float size = length(axis);
    return axis * (2 * arc_tangent(size, w) / size);
}

inline Quat rotation_by(Vec3 vector) {
    const float square = dot(vector, vector);
    if (square < 0.01f) {
        const Vec3 axis = vector * (0.5f - square * (1 / 48.0f - square / 3840));
        return {axis.x, axis.y, axis.z, 1 - square * (1 / 8.0f - square / 384)};
    }
    const float angle = std::sqrt(square);
    const auto [c, s] = heading_direction(angle / 2);
    const Vec3 axis = vector * (s / angle);
    return {axis.x, axis.y, axis.z, c};
}

// Turned about an axis of the world.
inline Quat rotate_by_vector(Quat orientation, Vec3 vector) {
    return normalized(rotation_by(vector) * orientation);
}

// How far a twist turns the body.
inline Vec3 twist_response(const RagdollBody& body, Vec3 twist) {
    const Vec3 own = inverse(body.orientation) * twist;
    const auto [x, y, z] = body.inverse_inertia;
    return body.orientation * Vec3{own.x * x, own.y * y, own.z * z};
}

// How far a push of 1 in that direction, which has length 1, moves the point it is applied to.
inline float push_response(const RagdollBody& body, Vec3 offset, Vec3 direction) {
    const Vec3 twist = cross(offset, direction);
    return body.inverse_mass + dot(twist, twist_response(body, twist));
}

// Pushes the body at that point.
inline void correct_at_point(RagdollBody& body, Vec3 offset, Vec3 push) {
    body.position += push * body.inverse_mass;
    body.orientation =
        rotate_by_vector(body.orientation, twist_response(body, cross(offset, push)));
}

struct ClosestPoints {
    Vec3 on_a{};
    Vec3 on_b{};
};
// Of two lines, each from its start to its end.
ClosestPoints closest_points(Vec3 start_a, Vec3 end_a, Vec3 start_b, Vec3 end_b);

// Bends the joint back toward its limits, then joins its ends.
void solve_joint(Ragdoll& ragdoll, RagdollJoint& joint);
void joint_close(Ragdoll& ragdoll, const RagdollJoint& joint);  // the second half of it

// Eases two bodies apart that lie in each other.
void solve_contact_pair(Ragdoll& ragdoll, std::pair<size_t, size_t> pair);

// Pushes a point of the body out of floor, ceiling or wall, where it then hardly slides. A hard
// blow is noted in the ragdoll.
void solve_probe_point(Ragdoll& ragdoll, const Level& level, RagdollBody& body, Vec3 point);
