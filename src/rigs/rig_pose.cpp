/*
 * Turns a rig and weighted clips into one matrix for each part, and from those into skinned
 * vertices, normals or single points. Control runs in two steps: the layers are blended into local
 * transforms, then a pass from the first part to the last joins each to its parent and adds the
 * bends. Callers that need just a few points stop that pass early. Nothing is kept between calls,
 * so a pose depends on the arguments alone.
 */
#include <algorithm>

#include "base/numbers.h"
#include "base/trig.h"
#include "rigs/rig.h"

namespace {

// A looping clip blends its last key back into its first, while any other holds its last key. With
// 4 keys at 2 fps, time 1.75 is frame 3.5: looping, that lies halfway from key 3 to key 0;
// otherwise the frame stops at 3 and key 3 stands alone. Times below zero count as zero.
LocalTransform track_at(const RigClip& clip, const RigTrack& track, float time) {
    const size_t count = track.keys.size();
    if (count == 0) return {};
    if (count == 1) return {track.keys[0].rotation, track.keys[0].translation};
    float frame = std::max(time * clip.fps, 0.0f);
    size_t first = 0, second = 0;
    if (clip.looping) {
        frame = std::fmod(frame, float(count));
        first = truncate_to<size_t>(frame) % count;
        second = (first + 1) % count;
    } else {
        frame = std::min(frame, float(count - 1));
        first = truncate_to<size_t>(frame);
        second = std::min(first + 1, count - 1);
    }
    const float share = frame - std::trunc(frame);
    const RigKey &from = track.keys[first], &to = track.keys[second];
    return {blended(from.rotation, to.rotation, share),
            mix(from.translation, to.translation, share)};
}

// First pitch, which raises what looks ahead, then yaw.
Mat3 bend_of(float yaw, float pitch) {
    // Positive yaw turns +x toward +z, positive pitch turns +x toward +y.
    const float c = cosine(yaw), s = sine(yaw);
    const float d = cosine(pitch), t = sine(pitch);
    const Mat3 turn{
        {c, 0, -s},
        {0, 1, 0 },
        {s, 0, c }
    };
    const Mat3 lift{
        {d, -t, 0},
        {t, d,  0},
        {0, 0,  1}
    };
    return turn * lift;
}

// How far a part is turned beyond its clips, if it is.
std::optional<Mat3> part_bend(const Rig& rig, size_t part, const PartBends& bends) {
    if (part == rig.body_part) {
        if (bends.body_yaw == 0 && bends.body_pitch == 0) return {};
        return bend_of(bends.body_yaw, bends.body_pitch);
    }
    if (part != rig.head_part || (bends.head_yaw == 0 && bends.head_pitch == 0)) return {};
    // Parts are posed in order, so a body that comes after the head has passed no lean on to it.
    if (!rig.body_part || *rig.body_part > part) return bend_of(bends.head_yaw, bends.head_pitch);
    // The head already leans with the body; its own bend is told from the upright one.
    return bend_of(bends.body_yaw + bends.head_yaw, bends.body_pitch + bends.head_pitch) *
           transposed(bend_of(bends.body_yaw, bends.body_pitch));
}

}  // namespace

// Each layer pulls `locals` toward its own pose, so order matters and `locals` must already hold
// the pose to start from. A shift of 4 under a layer with shift 0 and weight 0.25 becomes 3.
void rig_blend_layers(const Rig& rig, std::span<LocalTransform> locals,
                      std::span<const ClipLayer> layers, std::span<const uint8_t> mask) {
    std::vector<LocalTransform> pose;
    for (const ClipLayer& layer : layers) {
        const float weight = std::min(layer.weight, 1.0f);
        // The negated test skips a NaN weight as well as zero and negative ones.
        if (layer.clip >= rig.clips.size() || !(weight > 0)) continue;
        const RigClip& clip = rig.clips[layer.clip];
        // Filled anew for each layer, so that a part without a track gets the default transform
        // and not what the previous clip left behind.
        pose.assign(rig.parts.size(), {});
        for (const RigTrack& track : clip.tracks)
            if (track.part < locals.size()) pose[track.part] = track_at(clip, track, layer.time);
        for (size_t i = 0; i < std::min(locals.size(), pose.size()); ++i) {
            // A mask that is not empty needs a byte for each part blended here.
            if (!mask.empty() && mask[i] == 0) continue;
            LocalTransform& local = locals[i];
            if (weight >= 1)
                local = pose[i];
            else
                local = {blended(local.rotation, pose[i].rotation, weight),
                         mix(local.translation, pose[i].translation, weight)};
        }
    }
}

std::vector<PartMatrix> rig_part_matrices(const Rig& rig, std::span<const LocalTransform> locals,
                                          const PartBends& bends) {
    const size_t count = std::min(locals.size(), rig.parts.size());
    std::vector<PartMatrix> matrices;
    matrices.reserve(count);
    for (size_t i = 0; i < count; ++i) {
        const RigPart& part = rig.parts[i];
        const Mat3 rotation = rotation_of(locals[i].rotation);
        // Turns about the pivot instead of the origin: a point p goes to R(p - pivot) + pivot +
        // translation, so the pivot itself is moved by the translation alone.
        PartMatrix matrix{rotation, part.pivot + locals[i].translation - rotation * part.pivot};
        // The parent's matrix is finished, bend included, because a parent is an earlier part;
        // thus children follow its bend.
        if (part.parent) matrix = matrices[*part.parent] * matrix;
        if (const auto bend = part_bend(rig, i, bends)) {
            // The bend acts in rig space about the joint where the pose has put it, so the joint
            // stays in place.
            const Vec3 joint = matrix * part.pivot;
            matrix = {*bend * matrix.rotation, *bend * (matrix.translation - joint) + joint};
        }
        matrices.push_back(matrix);
    }
    return matrices;
}

namespace {

// Of the first parts alone: a part depends only on those before it.
std::vector<PartMatrix> first_parts_pose(const Rig& rig, std::span<const ClipLayer> layers,
                                         const PartBends& bends, size_t count) {
    std::vector<LocalTransform> locals(count);
    rig_blend_layers(rig, locals, layers);
    return rig_part_matrices(rig, locals, bends);
}

}  // namespace

std::vector<PartMatrix> rig_pose_evaluate(const Rig& rig, std::span<const ClipLayer> layers,
                                          const PartBends& bends) {
    return first_parts_pose(rig, layers, bends, rig.parts.size());
}

std::vector<Vec3> rig_part_points(const Rig& rig, std::span<const ClipLayer> layers,
                                  const PartBends& bends, std::span<const size_t> parts) {
    std::vector<Vec3> points;
    // The maximum of an empty range is undefined, so this must come first.
    if (parts.empty()) return points;
    // For parts 2 and 5 the first six are posed. The indices must be parts of the rig, as they are
    // not checked.
    const std::vector<PartMatrix> matrices =
        first_parts_pose(rig, layers, bends, std::ranges::max(parts) + 1);
    for (const size_t part : parts) points.push_back(matrices[part] * rig.part_centres[part]);
    return points;
}

Vec3 rig_part_model_point(const Rig& rig, std::span<const ClipLayer> layers, const PartBends& bends,
                          size_t part) {
    if (part >= rig.parts.size()) return {};
    return first_parts_pose(rig, layers, bends, part + 1)[part] * rig.parts[part].pivot;
}

namespace {

void places_skin(const Rig& rig, std::span<const PartMatrix> matrices, std::vector<Vec3>& places) {
    places.resize(rig.positions.size());
    const auto place_of = [&](Vec3 position, const RigBinding& binding) {
        const Vec3 place = matrices[binding.a] * position;
        // Without a share of `b` its matrix need not be applied.
        if (!(binding.weight > 0)) return place;
        return mix(place, matrices[binding.b] * position, binding.weight);
    };
    std::ranges::transform(rig.positions, rig.bindings, places.begin(), place_of);
}

}  // namespace

std::vector<Vec3> rig_skin_places(const Rig& rig, std::span<const ClipLayer> layers,
                                  const PartBends& bends) {
    std::vector<Vec3> places;
    places.reserve(rig.positions.size());
    places_skin(rig, rig_pose_evaluate(rig, layers, bends), places);
    return places;
}

void rig_skin_vertices(const Rig& rig, std::span<const ClipLayer> layers, const PartBends& bends,
                       std::vector<Vec3>& positions, std::vector<Vec3>& normals) {
    const std::vector<PartMatrix> matrices = rig_pose_evaluate(rig, layers, bends);
    places_skin(rig, matrices, positions);
    normals.clear();
    for (const RigCorner& corner : rig.corners) {
        const auto [a, b, weight] = rig.bindings[corner.vertex];
        Vec3 normal = matrices[a].rotation * corner.normal;
        // A mixture of two unit normals is shorter than one: at right angles, half and half gives
        // about 0.71. It is brought back to length 1, unless the two nearly cancel, when the
        // normal of `a` stands.
        if (weight > 0) {
            const Vec3 between = mix(normal, matrices[b].rotation * corner.normal, weight);
            const float size = length(between);
            if (size > 1e-6f) normal = between * (1 / size);
        }
        normals.push_back(normal);
    }
}

Bone bone_of(const PartMatrix& matrix) {
    const auto& [rotation, move] = matrix;
    const auto [r0, r1, r2] = rotation;
    return {
        {r0.x, r0.y, r0.z, move.x},
        {r1.x, r1.y, r1.z, move.y},
        {r2.x, r2.y, r2.z, move.z}
    };
}

Bone bone_collapse_at_point(const Bone& bone, Vec3 p) {
    // The zeroed rows ignore the vertex, so what remains is the place to which the bone carries
    // `p`, whatever vertex the shader feeds in.
    auto moved = [&](Vec4 row) { return row.x * p.x + row.y * p.y + row.z * p.z + row.w; };
    return {
        {0, 0, 0, moved(bone.r0)},
        {0, 0, 0, moved(bone.r1)},
        {0, 0, 0, moved(bone.r2)}
    };
}
