#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <expected>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/rotations.h"
#include "base/vectors.h"

// A rig is what marines, machines, weapons and props are made of: a skeleton of parts, the skin
// that hangs on it, and clips that move it. Rig space is world units, y up; machines look along +x.
// Colours are 0x00RRGGBB, those that glow have this bit besides.
constexpr uint32_t GLOW_BIT = 0x01000000;

struct RigPart {
    std::optional<size_t> parent{};  // always an earlier part
    std::string name{};
    Vec3 pivot{};  // the joint that it turns about, at rest
};

// What moves a vertex: its part, or a mixture of two.
struct RigBinding {
    uint8_t a = 0;
    uint8_t b = 0;
    float weight = 0;  // share of `b`
};

struct TexelSpot {
    float u = 0;
    float v = 0;
};

struct RigFace {
    std::optional<uint32_t> fill{};  // colour of a flat face; a textured one has none
    std::array<TexelSpot, 3> uv{};
    std::array<uint16_t, 3> vertex{};
    std::array<uint16_t, 3> corner{};
};

// Faces that run into each other smoothly share their corners.
struct RigCorner {
    Vec3 normal{};
    uint16_t vertex = 0;
};

struct RigKey {
    Quat rotation{};
    Vec3 translation{};
};

struct RigTrack {
    std::vector<RigKey> keys{};  // one for the whole clip, or one for each frame
    size_t part = 0;
};

struct RigEvent {
    float time = 0;
    std::string name{};  // "step", "fire", "hit" ...
};

struct RigClip {
    std::string name{};
    std::vector<RigTrack> tracks{};
    std::vector<RigEvent> events{};
    size_t frames = 1;
    float fps = 1;
    float stride = 0;  // ground covered in one round of a walk, 0 when it does not walk
    bool looping = false;
};

struct RigRopeEnd {
    size_t part = 0;
    Vec3 point{};
};

struct RigRope {
    std::optional<RigRopeEnd> end{};  // without one it hangs free
    size_t part = 0;
    size_t links = 1;
    Vec3 anchor{};
    float length = 1;
    float thickness = 1;
    uint32_t colour = 0;
    bool chain = false;  // else a cable
};

struct Rig {
    std::optional<size_t> body_part{};
    std::optional<size_t> head_part{};
    std::vector<RigPart> parts{};
    std::vector<Vec3> positions{};       // of the vertices
    std::vector<RigBinding> bindings{};  // of the vertices
    std::vector<RigFace> faces{};
    std::vector<RigCorner> corners{};
    std::vector<uint32_t> texels{};  // `tex_size` rows of `tex_size` colours
    std::vector<RigClip> clips{};
    std::vector<Vec3> part_centres{};  // middle of a part's own vertices
    std::vector<size_t> plates{};      // the parts "plate0", "plate1" ...
    std::vector<RigRope> ropes{};
    size_t tex_size = 0;
    float radius = 0;  // about the origin
    float height = 0;
};

// A clip at a moment, mixed into what the layers before it gave.
struct ClipLayer {
    size_t clip = 0;
    float time = 0;
    float weight = 1;
};

// How a part differs from rest, seen from its parent.
struct LocalTransform {
    Quat rotation{};
    Vec3 translation{};
};

// Carries a point of the rest pose to its place in the pose, both in rig space.
struct PartMatrix {
    Mat3 rotation{};
    Vec3 translation{};
};
constexpr Vec3 operator*(const PartMatrix& m, Vec3 point) {
    return m.rotation * point + m.translation;
}
// `b` first, then `a`.
constexpr PartMatrix operator*(const PartMatrix& a, const PartMatrix& b) {
    return {a.rotation * b.rotation, a * b.translation};
}

// Turns of body and head toward what they aim at, in radians.
struct PartBends {
    float body_yaw = 0;
    float body_pitch = 0;
    float head_yaw = 0;
    float head_pitch = 0;
};

// A part matrix as the shader reads it: rows of rotation and translation, 48 bytes.
struct Bone {
    Vec4 r0{1, 0, 0, 0};
    Vec4 r1{0, 1, 0, 0};
    Vec4 r2{0, 0, 1, 0};
};
static_assert(sizeof(Bone) == 48);

// One drawn model as the shader reads it, 112 bytes.
struct Inst {
    Vec4 r0{1, 0, 0, 0};  // rows that place the model in the world
    Vec4 r1{0, 1, 0, 0};
    Vec4 r2{0, 0, 1, 0};
    Vec3 tint{};  // added on lit edges when it is hit
    float light = 1;
    uint32_t mats = 0;   // its first bone
    uint32_t layer = 0;  // of the skin textures
    float glow = 0;
    float size = 2;  // grain of plain faces in cells a unit
    Vec4 color{1, 1, 1, 1};
    uint32_t smear = 0;  // its first smear bone, 0 none
    float mark = 0;      // for the accent colour of the grade
    std::array<uint32_t, 2> pad{};
};
static_assert(sizeof(Inst) == 112);

struct NamedRig {
    std::string_view name{};
    Rig rig{};
};

// The rig that a text describes, or what is wrong with it: "line 12: part head: part needs ..."
std::expected<Rig, std::string> rig_read(std::string_view text);

// The part of that name.
std::optional<size_t> rig_part(const Rig& rig, std::string_view name);

// Whether the part is the carrier or hangs on it.
bool rig_part_hangs_on(const Rig& rig, size_t part, size_t carrier);

// The text of a rig as the forge made it, empty when there is none of that name.
std::string_view rig_text_by_name(std::string_view name);

// Reads a rig anew: by the name of its text; "..._giant", 1.8 times as large; "coil" and "serpent",
// joined from their links, with a rank behind the name if they have one. None without a text. Ask
// `rigs_shared` instead wherever that serves.
std::optional<Rig> rig_load(std::string_view name);

// Every rig of the game, read once in a process: all that have a text, by name, then the giants of
// the bosses. Never changes, so each `Game` looks at the same ones.
std::span<const NamedRig> rigs_shared();

// The rig of that name, or null.
const Rig* rig_find_loaded(std::span<const NamedRig> rigs, std::string_view name);

// Where a pose puts each part. Bends turn the body part and the head part after the clips.
std::vector<PartMatrix> rig_pose_evaluate(const Rig& rig, std::span<const ClipLayer> layers,
                                          const PartBends& bends);

// Its two steps. With a mask, only parts whose byte is not 0 follow the layers.
void rig_blend_layers(const Rig& rig, std::span<LocalTransform> locals,
                      std::span<const ClipLayer> layers, std::span<const uint8_t> mask = {});
std::vector<PartMatrix> rig_part_matrices(const Rig& rig, std::span<const LocalTransform> locals,
                                          const PartBends& bends);

// The centres of some parts in a pose.
std::vector<Vec3> rig_part_points(const Rig& rig, std::span<const ClipLayer> layers,
                                  const PartBends& bends, std::span<const size_t> parts);

// The joint of a part in a pose.
Vec3 rig_part_model_point(const Rig& rig, std::span<const ClipLayer> layers, const PartBends& bends,
                          size_t part);

// The rig's skin in a pose: a place for each vertex, a normal for each corner.
void rig_skin_vertices(const Rig& rig, std::span<const ClipLayer> layers, const PartBends& bends,
                       std::vector<Vec3>& positions, std::vector<Vec3>& normals);

// The places alone.
std::vector<Vec3> rig_skin_places(const Rig& rig, std::span<const ClipLayer> layers,
                                  const PartBends& bends);

Bone bone_of(const PartMatrix& matrix);

// Draws all that hangs on the bone as this one point.
Bone bone_collapse_at_point(const Bone& bone, Vec3 point);
