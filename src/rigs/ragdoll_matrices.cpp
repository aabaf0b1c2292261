
/*
 * Gives every rig part its matrix for a moment between two steps: bodies are blended first, parts
 * follow their body by a fixed offset, and rods then replace the matrices of their two parts.
 */
#include "base/numbers.h"
#include "rigs/pistons.h"
#include "rigs/ragdoll_solve.h"

namespace {

PartMatrix body_matrix(const RagdollBody& body, float blend) {
    const Mat3 rotation = rotation_of(blended(body.previous_orientation, body.orientation, blend));
    // Taking off the turned centre makes the matrix carry the body's centre exactly onto the
    // blended position.
    return {rotation, mix(body.previous_position, body.position, blend) - rotation * body.centre};
}

}  // namespace

std::vector<PartMatrix> ragdoll_bone_matrices(const Ragdoll& ragdoll, float blend) {
    std::vector<PartMatrix> bodies, parts;
    for (const RagdollBody& body : ragdoll.bodies) bodies.push_back(body_matrix(body, blend));
    for (const RagdollPartLink& link : ragdoll.part_links)
        parts.push_back(bodies[link.body] * link.offset);

    // Has to come after the parts, whose matrices it overwrites.
    for (const RagdollRod& rod : ragdoll.rods) {
        const PistonPose piston =
            piston_pose(bodies[ragdoll.part_links[rod.base_part].body], rod.base_pivot,
                        rod.rod_pivot, bodies[rod.partner_body] * rod.rod_pivot);
        parts[rod.base_part] = piston.cylinder;
        parts[rod.rod_part] = piston.rod;
    }
    return parts;
}
