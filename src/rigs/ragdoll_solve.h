#pragma once

#include <algorithm>
#include <utility>

#include "rigs/ragdoll.h"

// How the bodies of a ragdoll are kept together and out of the ground: each rule moves and turns
// them by itself, one after the other, and their speeds follow from where they end up. Offsets are
// from a body's centre; they, pushes and turns are told along the axes of the world.

// A turn as its axis, as long as the angle, and back.
Vec3 rotation_vector(Quat turn);
Quat rotation_by(Vec3 vector);

// Turned about an axis of the world.
Quat rotate_by_vector(Quat orientation, Vec3 vector);

// How far a twist turns the body.
Vec3 twist_response(const RagdollBody& body, Vec3 twist);

// How far a push of 1 in that direction, which has length 1, moves the point it is applied to.
float push_response(const RagdollBody& body, Vec3 offset, Vec3 direction);

// Pushes the body at that point.
void correct_at_point(RagdollBody& body, Vec3 offset, Vec3 push);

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
