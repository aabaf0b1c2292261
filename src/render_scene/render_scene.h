#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "base/matrix.h"
#include "base/vectors.h"
#include "gfx/view.h"
#include "rigs/mesh.h"
#include "rigs/rig.h"

// The models of a frame as lists for the graphics card. Who fills them reads the game; who draws
// them knows no game.

// A corner of a model's triangle, 32 bytes.
struct ModelVertex {
    Vec3 p{};
    uint32_t n = 0;  // three signed bytes
    float u = 0;     // texels of the skin
    float v = 0;
    uint32_t bind = 0;   // part a, part b, weight of b x 255, a byte each
    uint32_t color = 0;  // 0xRRGGBB with GLOW_BIT, or SKIN_BIT
};
static_assert(sizeof(ModelVertex) == 32);
constexpr uint32_t SKIN_BIT = 0x02000000;  // the colour comes from the skin

enum class MeshKind : uint8_t {
    box,      // -1 to 1 along each axis, white
    rig,      // by its place in the renderer's list
    dynamic,  // vertices `first` to `first` + `count` of the frame's own
};

struct MeshKey {
    MeshKind kind = MeshKind::box;
    size_t index = 0;
    uint32_t first = 0;
    uint32_t count = 0;

    bool operator==(const MeshKey&) const = default;
};

// One mesh drawn once.
struct DrawItem {
    MeshKey mesh{};
    uint64_t content = 0;  // the same from frame to frame exactly while the item looks the same
    uint32_t inst = 0;
    Vec3 centre{};         // of a ball around it
    float radius = 0;      // 0 casts no shadow
    bool in_hand = false;  // the first-person weapon, in front of everything
    bool in_sight = true;  // else only its shadow may be
};

// Filled anew by each frame. Bone 0 leaves everything in its place.
struct SceneBuilder {
    std::vector<Inst> insts{};
    std::vector<Bone> bones{Bone{}};
    std::vector<DrawItem> draws{};
    std::vector<ModelVertex> vertices{};
};

// The camera of the frame.
struct SceneView {
    Mat4 view_proj{};
    Mat4 inv_view_proj{};
    Vec3 eye{};
    Vec3 right{};
    Vec3 up{};
    Vec3 forward{};
    bool own_eyes = true;  // of the local marine
    float tick_blend = 1;
    std::span<const uint8_t> visibility{};     // per cell
    std::span<const MarineAimRay> aim_rays{};  // as the marines were last drawn
};

// A direction as three signed bytes.
uint32_t normal_pack(Vec3 normal);

// Places a model that these bones pose: +x turns toward +z as the yaw grows. Gives the number of
// its instance.
uint32_t scene_push_instance(SceneBuilder& builder, std::span<const Bone> bones, uint32_t layer,
                             Vec3 position, float yaw);

// Places an unposed model of one colour, scaled along its own axes; here +x turns toward -z.
uint32_t scene_push_scaled_instance(SceneBuilder& builder, Vec3 position, Vec3 scale, Vec3 angles,
                                    uint32_t rgb);

// Where the rows put a point of the model.
Vec3 inst_point(const Inst& inst, Vec3 point);
Vec3 bone_point(const Bone& bone, Vec3 point);

// Nothing is seen of its part.
constexpr bool bone_is_collapsed(const Bone& bone) {
    return bone.r0.x == 0 && bone.r0.y == 0 && bone.r0.z == 0;
}

// Enlarges the model about its place.
void inst_scale(Inst& inst, float scale);

// Lays the model's own axes along these, and leaves it in its place.
void inst_turn(Inst& inst, Vec3 x, Vec3 y, Vec3 z);
