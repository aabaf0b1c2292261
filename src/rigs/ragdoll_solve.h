#pragma once

#include <algorithm>
#include <cmath>

#include "base/lanes.h"
#include "base/trig.h"
#include "rigs/ragdoll.h"

// How the bodies of a ragdoll are kept together and out of the ground: each rule moves and turns
// them by itself, one after the other, and their speeds follow from where they end up. Offsets are
// from a body's centre; they, pushes and turns are told along the axes of the world.

// The small steps are inline: a fight with wrecks takes them a million times a second.

// The same turn with a real part of 0 or more: the short way round.
inline Lanes short_way(Lanes turn) {
    return turn[3] < 0 ? -turn : turn;
}

// A turn as its axis, as long as the angle, and back. Most turns of a substep are small: three
// terms of a series give them to the last bit, and in a quarter of the time.
inline Lanes rotation_vector(Lanes turn) {
    const Lanes axis = short_way(turn);
    const float w = axis[3];
    const float square = dot(axis, axis) / std::max(w * w, 1e-9f);
    if (square < 0.002f) return axis * (2 / w * (1 - square * (1 / 3.0f - square / 5)));
    const float size = length(axis);
    return axis * (2 * arc_tangent(size, w) / size);
}

inline Lanes rotation_by(Lanes vector) {
    const float square = dot(vector, vector);
    if (square < 0.01f) {
        Lanes turn = vector * (0.5f - square * (1 / 48.0f - square / 3840));
        turn[3] = 1 - square * (1 / 8.0f - square / 384);
        return turn;
    }
    const float angle = std::sqrt(square);
    const auto [c, s] = heading_direction(angle / 2);
    Lanes turn = vector * (s / angle);
    turn[3] = c;
    return turn;
}

// Turned about an axis of the world.
inline Quat rotate_by_vector(Quat orientation, Lanes vector) {
    return quat_of(turn_normalized(turns_joined(rotation_by(vector), lanes_of(orientation))));
}

// How far a twist turns the body.
inline Lanes twist_response(const RagdollBody& body, Lanes twist) {
    const Lanes orientation = lanes_of(body.orientation);
    return turned(orientation, turned_back(orientation, twist) * lanes_of(body.inverse_inertia));
}

// How far a push of 1 in that direction, which has length 1, moves the point it is applied to.
inline float push_response(const RagdollBody& body, Lanes offset, Lanes direction) {
    const Lanes twist = cross(offset, direction);
    return body.inverse_mass + dot(twist, twist_response(body, twist));
}

// Pushes the body at that point.
inline void correct_at_point(RagdollBody& body, Lanes offset, Lanes push) {
    body.position += vec3_of(push * body.inverse_mass);
    body.orientation =
        rotate_by_vector(body.orientation, twist_response(body, cross(offset, push)));
}

// Where a point of the body lies, from its centre.
inline Lanes offset_of(const RagdollBody& body, Vec3 point) {
    return turned(lanes_of(body.orientation), lanes_of(point));
}

struct ClosestPoints {
    Lanes on_a{};
    Lanes on_b{};
};
// Of two lines, each from its start to its end.
ClosestPoints closest_points(Lanes start_a, Lanes end_a, Lanes start_b, Lanes end_b);

// Bends the joint back toward its limits, then joins its ends.
void solve_joint(Ragdoll& ragdoll, RagdollJoint& joint);
void joint_close(Ragdoll& ragdoll, const RagdollJoint& joint);  // the second half of it

// Eases bodies apart that lie in each other.
void solve_contact_pairs(Ragdoll& ragdoll);

// Pushes the body's probe points out of floor, ceiling or wall, where they then hardly slide. A
// hard blow is noted in the ragdoll.
void solve_probe_points(Ragdoll& ragdoll, const Level& level, RagdollBody& body);
