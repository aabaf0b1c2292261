/*
 * Places models in the lists of a frame and moves points as those models are moved. An instance is
 * three rows, each with the turn and scale in x, y and z and the position in w, so a point is put
 * through by three dot products plus offsets. The push functions append to the builder and give
 * back the index of the new instance, by which a caller can still scale or turn it.
 */
#include "render_scene/render_scene.h"

#include <cmath>

#include "base/numbers.h"
#include "base/rotations.h"

namespace {

Vec4 row_of(Vec3 row, float offset) {
    return {row.x, row.y, row.z, offset};
}

// About z first, then x, then y.
Mat3 turned(Vec3 angles) {
    const float cx = std::cos(angles.x), sx = std::sin(angles.x);
    const float cy = std::cos(angles.y), sy = std::sin(angles.y);
    const float cz = std::cos(angles.z), sz = std::sin(angles.z);
    const Mat3 x{
        {1, 0,  0  },
        {0, cx, -sx},
        {0, sx, cx }
    };
    const Mat3 y{
        {cy,  0, sy},
        {0,   1, 0 },
        {-sy, 0, cy}
    };
    const Mat3 z{
        {cz, -sz, 0},
        {sz, cz,  0},
        {0,  0,   1}
    };
    // The rightmost matrix acts on a point first, so the order of the factors matters.
    return y * x * z;
}

Vec3 rows_point(const Vec4& r0, const Vec4& r1, const Vec4& r2, Vec3 p) {
    const auto along = [p](const Vec4& row) {
        return row.x * p.x + row.y * p.y + row.z * p.z + row.w;
    };
    return {along(r0), along(r1), along(r2)};
}

}  // namespace

Vec3 inst_point(const Inst& inst, Vec3 point) {
    return rows_point(inst.r0, inst.r1, inst.r2, point);
}

Vec3 bone_point(const Bone& bone, Vec3 point) {
    return rows_point(bone.r0, bone.r1, bone.r2, point);
}

// Multiplies onto the scale already there: two calls with 2 make the model four times as large.
void inst_scale(Inst& inst, float scale) {
    for (Vec4* row : {&inst.r0, &inst.r1, &inst.r2})
        *row = {row->x * scale, row->y * scale, row->z * scale, row->w};
}

// The axes become the columns, so the model's point {1, 0, 0} lands on x plus the position. This
// replaces any former scale, so inst_scale has to come after it.
void inst_turn(Inst& inst, Vec3 x, Vec3 y, Vec3 z) {
    inst.r0 = {x.x, y.x, z.x, inst.r0.w};
    inst.r1 = {x.y, y.y, z.y, inst.r1.w};
    inst.r2 = {x.z, y.z, z.z, inst.r2.w};
}

uint32_t normal_pack(Vec3 normal) {
    uint32_t packed = 0;
    // Starting with z leaves x in the lowest byte: {0, 1, 0} gives 0x00007F00. The cast to an
    // unsigned byte stops the sign of a negative part from spilling into the others; -1 becomes
    // 0x81.
    for (const float part : {normal.z, normal.y, normal.x}) {
        packed = packed << 8 | uint8_t(round_to<int8_t>(clamp(part, -1, 1) * 127));
    }
    return packed;
}

uint32_t scene_push_instance(SceneBuilder& builder, std::span<const Bone> bones, uint32_t layer,
                             Vec3 position, float yaw) {
    const float c = std::cos(yaw), s = std::sin(yaw);
    builder.insts.push_back({
        .r0 = {c, 0, -s, position.x},
        .r1 = {0, 1, 0,  position.y},
        .r2 = {s, 0, c,  position.z},
        .mats = uint32_t(builder.bones.size()),
        .layer = layer
    });
    // Has to follow the push above, where mats takes the number of bones before these are added: 1
    // in a fresh builder, which holds one bone. The span must not view builder.bones itself, since
    // the insertion may move them.
    builder.bones.insert(builder.bones.end(), bones.begin(), bones.end());
    return uint32_t(builder.insts.size() - 1);
}

uint32_t scene_push_scaled_instance(SceneBuilder& builder, Vec3 position, Vec3 scale, Vec3 angles,
                                    uint32_t rgb) {
    const Mat3 turn = turned(angles);
    // Scaling the columns of the turn stretches the model before it is turned, hence along its own
    // axes.
    const auto scaled = [scale](Vec3 row) {
        return Vec3{row.x * scale.x, row.y * scale.y, row.z * scale.z};
    };
    const Vec3 colour = colour_of(rgb);
    builder.insts.push_back({
        .r0 = row_of(scaled(turn.r0), position.x),
        .r1 = row_of(scaled(turn.r1), position.y),
        .r2 = row_of(scaled(turn.r2), position.z),
        .color = {colour.x, colour.y, colour.z, 1}
    });
    return uint32_t(builder.insts.size() - 1);
}
