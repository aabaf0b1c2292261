#include <algorithm>

#include "base/numbers.h"
#include "rigs/ragdoll_solve.h"

namespace {

PartMatrix body_matrix(const RagdollBody& body, float blend) {
    const Mat3 rotation = rotation_of(blended(body.previous_orientation, body.orientation, blend));
    return {rotation, mix(body.previous_position, body.position, blend) - rotation * body.centre};
}

// The shortest turn from one direction to another, both of length 1.
Mat3 turn_between(Vec3 from, Vec3 to) {
    const Vec3 axis = cross(from, to);
    return rotation_of(normalized({axis.x, axis.y, axis.z, 1 + dot(from, to)}));
}

}  // namespace

std::vector<PartMatrix> ragdoll_bone_matrices(const Ragdoll& ragdoll, float blend) {
    std::vector<PartMatrix> bodies, parts;
    for (const RagdollBody& body : ragdoll.bodies) bodies.push_back(body_matrix(body, blend));
    for (const RagdollPartLink& link : ragdoll.part_links)
        parts.push_back(bodies[link.body] * link.offset);

    // Pistons point from one end to the other, and slide.
    for (const RagdollRod& rod : ragdoll.rods) {
        const PartMatrix& carrier = bodies[ragdoll.part_links[rod.base_part].body];
        const Vec3 start = carrier * rod.base_pivot;
        const Vec3 end = bodies[rod.partner_body] * rod.rod_pivot;
        const Vec3 at_rest = carrier.rotation * (rod.rod_pivot - rod.base_pivot);
        const Mat3 rotation =
            turn_between(unit_vector(at_rest), unit_vector(end - start)) * carrier.rotation;
        parts[rod.base_part] = {rotation, start - rotation * rod.base_pivot};
        parts[rod.rod_part] = {rotation, end - rotation * rod.rod_pivot};
    }
    return parts;
}
