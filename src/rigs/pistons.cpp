/*
 * Aims both halves of a piston along the line between its ends, each moved so that its own pivot
 * stays on its end.
 */
#include "rigs/pistons.h"

Mat3 turn_between(Vec3 from, Vec3 to) {
    const Vec3 axis = cross(from, to);
    // Cross product and 1 + cosine, normalized, are the quaternion of the turn.
    return rotation_of(normalized({axis.x, axis.y, axis.z, 1 + dot(from, to)}));
}

PistonPose piston_pose(const PartMatrix& carrier, Vec3 cylinder_pivot, Vec3 rod_pivot, Vec3 end) {
    const Vec3 start = carrier * cylinder_pivot;
    const Vec3 at_rest = carrier.rotation * (rod_pivot - cylinder_pivot);
    const Mat3 rotation =
        turn_between(unit_vector(at_rest), unit_vector(end - start)) * carrier.rotation;
    return {
        {rotation, start - rotation * cylinder_pivot},
        {rotation, end - rotation * rod_pivot       }
    };
}
