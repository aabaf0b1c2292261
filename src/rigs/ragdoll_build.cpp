/*
 * Makes a ragdoll from a posed rig at the moment of death. The members listed for the rig become
 * bodies, the skin is dealt out among them, and from its share each gets mass, capsule and probe
 * points before it is placed in the world. Joints must follow the shapes, whose centres they use,
 * and come before contact pairs and rods, which search them. Rods also need the part links. The
 * blow comes last, when masses, places and joints are settled. A rig without members, or without
 * the part that a member names, gives no ragdoll.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "rigs/ragdoll_solve.h"
#include "rigs/ragdoll_species.h"

namespace {

using Members = std::vector<RagdollMember>;
using Points = std::vector<Vec3>;

// Where the surface of a body is felt.
constexpr float D = 0.57735f;
// The six axes and the eight diagonals of a cube; D is 1 / sqrt(3), which gives the diagonals
// length 1.
constexpr auto PROBE_DIRECTIONS = std::to_array<Vec3>({
    {-1, 0,  0 },
    {0,  -1, 0 },
    {0,  0,  -1},
    {-D, -D, D },
    {-D, -D, -D},
    {-D, D,  D },
    {-D, D,  -D},
    {1,  0,  0 },
    {0,  1,  0 },
    {0,  0,  1 },
    {D,  -D, D },
    {D,  -D, -D},
    {D,  D,  D },
    {D,  D,  -D},
});

float mass_of(const RagdollBody& body) {
    return 1 / body.inverse_mass;
}

// --- Which part rides on which body

// Parts that are no body of their own ride on that of their parent.
std::vector<size_t> part_bodies(const Rig& rig, const std::vector<RagdollBody>& bodies) {
    std::vector<size_t> body_of;
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        const auto own = std::ranges::find(bodies, i, &RagdollBody::part);
        const auto parent = rig.parts[i].parent;
        // Reads the parent's entry from the list being filled, so a rig must list parents before
        // their children. A part with neither body nor parent rides on body 0.
        body_of.push_back(own != bodies.end() ? size_t(own - bodies.begin())
                          : parent            ? body_of[*parent]
                                              : 0);
    }
    return body_of;
}

// The skin that each body carries. One without any is as large as the joints that it holds.
std::vector<Points> body_points(const Rig& rig, const RagdollStart& start, const Members& members,
                                const Ragdoll& ragdoll, const std::vector<size_t>& body_of) {
    std::vector<Points> points(ragdoll.bodies.size());
    for (size_t i = 0; i < rig.bindings.size(); ++i) {
        const size_t part = rig.bindings[i].a;
        // The list may be shorter than the rig; parts beyond its end count as visible.
        const bool is_hidden = part < start.hidden_parts.size() && start.hidden_parts[part];
        if (!is_hidden) points[body_of[part]].push_back(rig.positions[i] * start.scale);
    }
    for (size_t body = 0; body < points.size(); ++body) {
        if (!points[body].empty()) continue;
        // Starts at 1 because body 0 hangs on no joint. A body without skin or children stays
        // empty here and gets the bare shape later.
        for (size_t i = 1; i < members.size(); ++i)
            if (members[i].parent == body)
                points[body].push_back(rig.parts[ragdoll.bodies[i].part].pivot * start.scale);
    }
    return points;
}

// --- Shape and weight

Vec3 farthest(const Points& points, Vec3 direction) {
    // Needs at least one point. Of equally far points the last one wins.
    Vec3 best = points[0];
    for (const Vec3 point : points)
        if (dot(point, direction) >= dot(best, direction)) best = point;
    return best;
}

// As heavy as a box of that size that is mostly hollow.
void body_weigh(RagdollBody& body, Vec3 size) {
    constexpr float LEAST_SPREAD = 26;  // keeps thin bodies from whirling
    // A cube of side 10 weighs 1, one of side 20 about 3.5, as 8 to the power of 0.6. The limits
    // keep the heaviest body within 15 times the lightest.
    const float mass = clamp(power(size.x * size.y * size.z / 1000, 0.6f), 0.8f, 12);
    const Vec3 square{size.x * size.x, size.y * size.y, size.z * size.z};
    // The inverse of a solid box's inertia, mass * (a + b) / 12, with the spread added to the
    // squared sides. For the cube of side 10 that is 12 / 226, about 0.053.
    const auto inertia = [&](float a, float b) { return 12 / (mass * (a + b + LEAST_SPREAD)); };
    body.inverse_mass = 1 / mass;
    body.inverse_inertia = {inertia(square.y, square.z), inertia(square.x, square.z),
                            inertia(square.x, square.y)};
}

// Along the longest side of the box, well within it.
void body_fit_capsule(RagdollBody& body, Vec3 size, Vec3 middle) {
    // On a tie z goes before y, and y before x.
    const Vec3 axis = size.z >= std::max(size.x, size.y) ? Vec3{0, 0, 1}
                      : size.y >= size.x                 ? Vec3{0, 1, 0}
                                                         : Vec3{1, 0, 0};
    // A box of 10 by 4 by 20 gets a radius of 1.68 and a half length of 8.32, so the round ends
    // just reach the ends of the box. Where the radius takes up the whole length, the capsule
    // becomes a ball.
    body.radius = std::max(0.42f * std::min({size.x, size.y, size.z}), 1.0f);
    const float half = std::max(0.5f * dot(size, axis) - body.radius, 0.0f);
    // The centre is the mean of the skin and may lie off the middle of the box. The capsule is
    // shifted to that middle along its axis only; across it, it stays on the centre.
    const float along = dot(middle - body.centre, axis);
    body.capsule_start = axis * (along - half);
    body.capsule_end = axis * (along + half);
    body.reach = std::abs(along) + half + body.radius;
}

// Corners of the body, so that it feels the ground on all sides. Large bodies need more of them, or
// they would sink in between.
std::vector<Vec3> body_probes(const Points& points, Vec3 centre) {
    constexpr float CLOSEST = 1.5f;
    constexpr float MOST_SUNK = 3;
    constexpr int FURTHER_DIRECTIONS = 100;  // spread evenly over a sphere
    std::vector<Vec3> probes;
    for (const Vec3 direction : PROBE_DIRECTIONS) {
        const Vec3 probe = farthest(points, direction) - centre;
        // A corner often wins several directions; one probe is enough for it and for what lies
        // within 1.5 of it.
        const auto is_close = [&](Vec3 other) { return length(probe - other) <= CLOSEST; };
        if (std::ranges::none_of(probes, is_close)) probes.push_back(probe);
    }
    for (int i = 0; i < FURTHER_DIRECTIONS; ++i) {
        // Runs in equal steps from 0.99 down to -0.99, and equal steps in height cut equal areas
        // from a sphere. The golden angle below, in radians, keeps successive directions from
        // lining up.
        const float y = 1 - (2 * float(i) + 1) / FURTHER_DIRECTIONS;
        const Vec2 round = heading_direction(2.399963f * float(i)) * std::sqrt(1 - y * y);
        const Vec3 direction = at_height(round, y);
        const Vec3 probe = farthest(points, direction) - centre;
        // Adds a probe only where the skin stands out more than 3 beyond all probes so far. There
        // is at least one to compare with, since the first loop keeps its first find.
        if (dot(probe, direction) > dot(farthest(probes, direction), direction) + MOST_SUNK)
            probes.push_back(probe);
    }
    return probes;
}

// Needs at least one point. The centre has to be set before the capsule and the probes, which are
// measured from it.
void body_shape(RagdollBody& body, const Points& points) {
    constexpr float LEAST_SIZE = 2;
    Vec3 low = points[0], high = low, sum;
    for (const Vec3 p : points) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        sum += p;
    }
    // A flat or single-point body still gets some thickness, so that its volume and capsule do not
    // shrink to nothing.
    const Vec3 size{std::max(high.x - low.x, LEAST_SIZE), std::max(high.y - low.y, LEAST_SIZE),
                    std::max(high.z - low.z, LEAST_SIZE)};
    body.centre = sum * (1 / float(points.size()));
    body_weigh(body, size);
    body_fit_capsule(body, size, (low + high) * 0.5f);
    body.probe_points = body_probes(points, body.centre);
    for (const Vec3 point : body.probe_points)
        body.probe_reach = std::max(body.probe_reach, length(point));
}

// A body that carries nothing at all.
void body_shape_bare(RagdollBody& body, Vec3 pivot) {
    // Keeps the default mass of 1 and gets no probe points. Its capsule is a ball of radius 1
    // about the pivot.
    body.centre = pivot;
    body.inverse_inertia = {0.1f, 0.1f, 0.1f};
    body.radius = body.reach = 1;
}

// What everything hangs on is never lighter than the trunk.
void chassis_weigh(std::vector<RagdollBody>& bodies) {
    // Needs at least two bodies, of which body 1 is the trunk.
    RagdollBody& chassis = bodies[0];
    const RagdollBody& trunk = bodies[1];
    // Inverse values: the smaller one is the heavier. The limit of 1.5 leaves the chassis at least
    // two thirds of the trunk's inertia about each axis.
    const Vec3 own = chassis.inverse_inertia, most = trunk.inverse_inertia * 1.5f;
    chassis.inverse_mass = std::min(chassis.inverse_mass, trunk.inverse_mass);
    chassis.inverse_inertia = {std::min(own.x, most.x), std::min(own.y, most.y),
                               std::min(own.z, most.z)};
}

// Exactly where the posed rig has the body's own part.
void body_place(RagdollBody& body, const RagdollStart& start) {
    const auto [x, z] = heading_direction(start.yaw);
    const PartMatrix stand{
        {{x, 0, -z}, {0, 1, 0}, {z, 0, x}},
        start.position
    };
    const PartMatrix placed = stand * start.pose[body.part];
    // The start of the substep and of the tick are set to the same place, or the first step would
    // see a movement that never happened.
    body.position = body.substep_position = body.previous_position = placed * body.centre;
    body.orientation = body.substep_orientation = body.previous_orientation =
        quat_of(placed.rotation);
}

// --- What holds the bodies together and apart

RagdollJoint joint_new(const Rig& rig, const Ragdoll& ragdoll, const RagdollMember& member,
                       size_t child) {
    const RagdollBody& a = ragdoll.bodies[member.parent];
    const RagdollBody& b = ragdoll.bodies[child];
    // The joint sits at the pivot of the child's part. Both anchors name this one point, each from
    // its own body's centre.
    const Vec3 point = rig.parts[b.part].pivot * ragdoll.scale;
    RagdollJoint joint{.kind = member.socket.kind,
                       .limits = member.socket.limits,
                       .body_a = member.parent,
                       .body_b = child,
                       .anchor_a = point - a.centre,
                       .anchor_b = point - b.centre};

    const Vec3 out = joint.twist_axis = unit_vector(b.centre - point);
    // Any axis at right angles to the limb would do, but this product fades as the limb nears the
    // z axis. Below 0.2, about 12 degrees, the x axis takes over, less its share along the limb.
    Vec3 across = cross(out, {0, 0, 1});
    if (length(across) < 0.2f) across = Vec3{1, 0, 0} - out * out.x;
    // Joints on the side of negative z get the opposite axis, so that left and right mirror each
    // other.
    joint.swing_axis = unit_vector(across) * (point.z < -0.5f ? -1.0f : 1.0f);

    // The limb above comes in along `in`. Knees and elbows bend further the way they are bent.
    const Vec3 in = unit_vector(point - rig.parts[a.part].pivot * ragdoll.scale);
    // The signed angle from `in` to `out` about the z axis. With `in` at (0, -1) and `out` at
    // (0.5, -0.87) it is about 30 degrees, and the sign is 1.
    const float bend = arc_tangent(out.y * in.x - out.x * in.y, out.x * in.x + out.y * in.y);
    joint.hinge_offset = std::abs(bend);
    // A limb that is straight, or bent back by less than 0.05 radians, counts as bending forwards.
    joint.hinge_sign = bend < -0.05f ? -1 : 1;
    return joint;
}

bool are_joined(const Ragdoll& ragdoll, size_t a, size_t b) {
    return std::ranges::any_of(ragdoll.joints, [&](const RagdollJoint& joint) {
        // Sorted on both sides, so the order of the two bodies does not matter.
        return std::minmax(joint.body_a, joint.body_b) == std::minmax(a, b);
    });
}

// Neighbours may lie in each other, and so may what hangs on the same body as the trunk.
bool are_near(const Ragdoll& ragdoll, size_t a, size_t b) {
    if (are_joined(ragdoll, a, b)) return true;
    // The caller passes the lower index as `a`, so only chassis and trunk get past this. If 1, 2
    // and 3 all hang on 0, the pair 1 and 2 is near, but 2 and 3 are not.
    if (a > 1) return false;
    for (size_t i = 0; i < ragdoll.bodies.size(); ++i)
        if (are_joined(ragdoll, i, a) && are_joined(ragdoll, i, b)) return true;
    return false;
}

// Bodies that already touch at rest never push each other.
bool are_apart_at_rest(const RagdollBody& a, const RagdollBody& b) {
    // Measured in rest space, so the pose at death has no say in which pairs may collide.
    const auto [on_a, on_b] =
        closest_points(lanes_of(a.centre + a.capsule_start), lanes_of(a.centre + a.capsule_end),
                       lanes_of(b.centre + b.capsule_start), lanes_of(b.centre + b.capsule_end));
    // With radii of 3 and 2 the capsules' axes must be more than 4 apart, which allows for a
    // slight overlap.
    return length(on_a - on_b) > 0.8f * (a.radius + b.radius);
}

void contact_pairs_find(Ragdoll& ragdoll) {
    const auto& bodies = ragdoll.bodies;
    // Lists each pair once, lower index first, as are_near expects.
    for (size_t a = 0; a < bodies.size(); ++a)
        for (size_t b = a + 1; b < bodies.size(); ++b)
            if (!are_near(ragdoll, a, b) && are_apart_at_rest(bodies[a], bodies[b]))
                ragdoll.contact_pairs.emplace_back(a, b);
}

// --- What is drawn on it

PartMatrix inverse(const PartMatrix& matrix) {
    // The transpose undoes a pure rotation, so the matrix must hold no scale.
    const Mat3 back = transposed(matrix.rotation);
    return {back, back * -matrix.translation};
}

void part_links_add(Ragdoll& ragdoll, const RagdollStart& start,
                    const std::vector<size_t>& body_of) {
    for (size_t i = 0; i < body_of.size(); ++i) {
        const PartMatrix& carrier = start.pose[ragdoll.bodies[body_of[i]].part];
        // The part as seen from its body's own part, in the pose at death. Parts without a body
        // stay fixed that way while the body falls.
        ragdoll.part_links.push_back({body_of[i], inverse(carrier) * start.pose[i]});
    }
}

// The far end of a piston hangs on the body beyond the joint that is nearest to it.
std::optional<size_t> rod_partner(const Ragdoll& ragdoll, size_t body, Vec3 rod_pivot) {
    std::optional<size_t> partner;
    float nearest = 0;
    for (const RagdollJoint& joint : ragdoll.joints) {
        if (joint.body_a != body && joint.body_b != body) continue;
        // Back from the anchor to rest space, where the rod's pivot is given too.
        const Vec3 point = ragdoll.bodies[joint.body_a].centre + joint.anchor_a;
        const float distance = length(point - rod_pivot);
        if (partner && distance >= nearest) continue;
        // The body on the other side of the joint, whichever of the two was asked for.
        partner = joint.body_a == body ? joint.body_b : joint.body_a;
        nearest = distance;
    }
    return partner;
}

void rods_add(Ragdoll& ragdoll, const Rig& rig) {
    constexpr std::string_view ENDING = "_rod";
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        std::string_view name = rig.parts[i].name;
        // A part named knee_rod is the rod of the part knee. Names that begin with slide_ are left
        // out.
        if (!name.ends_with(ENDING) || name.starts_with("slide_")) continue;
        name.remove_suffix(ENDING.size());
        const auto base = rig_part(rig, name);
        const Vec3 pivot = rig.parts[i].pivot * ragdoll.scale;
        const auto partner = rod_partner(ragdoll, ragdoll.part_links[i].body, pivot);
        // Without a base or a joint nearby it gets no entry, and merely rides on its body by its
        // part link.
        if (!base || !partner) continue;
        ragdoll.rods.push_back({.base_part = *base,
                                .rod_part = i,
                                .partner_body = *partner,
                                .base_pivot = rig.parts[*base].pivot * ragdoll.scale,
                                .rod_pivot = pivot});
    }
}

// --- How it starts to fall

// The body that was hit gets its share at the point where it was hit, and turns.
void hit_strike(RagdollBody& body, const RagdollHit& hit, float total_mass) {
    constexpr float LONGEST_LEVER = 9;
    // Bounded by the body's own mass, so that a light one gains at most three times the impulse as
    // speed. With a total of 20, a body of 1 takes 3, and one of 4 takes 7 and gains 1.75 times
    // the impulse.
    const float share = std::min(0.35f * total_mass, 3 * mass_of(body));
    Vec3 lever = hit.point - body.position;
    // A hit far from the centre turns the body no more than one at 9. The tiny minimum avoids a
    // division by zero for a hit right at the centre.
    lever *= std::min(LONGEST_LEVER / std::max(length(lever), 1e-6f), 1.0f);
    body.velocity += hit.impulse * (share * body.inverse_mass);
    body.spin +=
        vec3_of(twist_response(body, cross(lanes_of(lever), lanes_of(hit.impulse * share))));
}

void bodies_launch(Ragdoll& ragdoll, Vec3 velocity, const RagdollHit& hit, float total_mass) {
    auto& bodies = ragdoll.bodies;
    // All bodies start with the same speed, so the joints are not torn at once; the blow's extra
    // share goes only to the body whose centre is nearest to the hit.
    for (RagdollBody& body : bodies) body.velocity = velocity + hit.impulse * 0.45f;
    hit_strike(
        *std::ranges::min_element(
            bodies, {}, [&](const RagdollBody& body) { return length(body.position - hit.point); }),
        hit, total_mass);

    // Knees give way, and the trunk sinks to one side.
    for (const RagdollJoint& joint : ragdoll.joints) {
        if (joint.kind != RagdollJointKind::hinge) continue;
        RagdollBody& limb = bodies[joint.body_b];
        // About the limb's own z axis, towards the side to which its hinge bends, and on top of
        // any spin from the blow.
        limb.spin += limb.orientation * Vec3{0, 0, 5 * joint.hinge_sign};
    }
    // Depends on the owner alone, so the same owner always sinks to the same side.
    const float side = ragdoll.owner % 2 == 0 ? 1.4f : -1.4f;
    const Vec3 sink = bodies[0].orientation * Vec3{side, 0, -0.5f};
    // Chassis and trunk get the same spin and so start to turn together.
    bodies[0].spin += sink;
    bodies[1].spin += sink;
}

}  // namespace

std::optional<Ragdoll> ragdoll_build(uint8_t owner, const Rig& rig, const RagdollStart& start,
                                     Vec3 velocity, const RagdollHit& hit) {
    const Members members = ragdoll_members(start.rig_name);
    if (members.empty()) return {};
    Ragdoll ragdoll{
        .hidden_parts = {start.hidden_parts.begin(), start.hidden_parts.end()},
        .rig_name = start.rig_name,
        .scale = start.scale,
        .owner = owner
    };
    // Body i is member i from here on; the parent indices of the members and the joints rely on
    // it.
    for (const RagdollMember& member : members) {
        const auto part = rig_part(rig, member.part);
        if (!part) return {};
        ragdoll.bodies.push_back({.part = *part});
    }

    const std::vector<size_t> body_of = part_bodies(rig, ragdoll.bodies);
    const std::vector<Points> points = body_points(rig, start, members, ragdoll, body_of);
    float total_mass = 0;
    for (size_t i = 0; i < members.size(); ++i) {
        RagdollBody& body = ragdoll.bodies[i];
        if (points[i].empty())
            body_shape_bare(body, rig.parts[body.part].pivot * start.scale);
        else
            body_shape(body, points[i]);
        body_place(body, start);
        total_mass += mass_of(body);
    }
    // Comes after the sum, so the total that measures the blow holds the chassis's own weight, not
    // the raised one.
    chassis_weigh(ragdoll.bodies);

    // Member 0 has no joint. Each of the others is tied to its parent, so there is one joint fewer
    // than there are bodies.
    for (size_t i = 1; i < members.size(); ++i)
        ragdoll.joints.push_back(joint_new(rig, ragdoll, members[i], i));
    contact_pairs_find(ragdoll);
    part_links_add(ragdoll, start, body_of);
    rods_add(ragdoll, rig);
    bodies_launch(ragdoll, velocity, hit, total_mass);
    return ragdoll;
}
