#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "levels/levels.h"
#include "rigs/rig.h"

// A dead body: a few rigid bodies on limited joints. Places on a body are told in rest space, which
// is rig space times the ragdoll's scale, about the body's centre.

enum class RagdollJointKind : uint8_t { ball, hinge, mirrored_hinge, cone };

// What a body has around it while it stays near the centre. Where all is open, a point between
// floor and ceiling touches nothing.
struct Clearing {
    Vec3 centre{};
    float slack = -1;  // none yet
    float floor = -1e9f;
    float ceiling = 1e9f;
    bool is_open = false;
};

struct RagdollBody {
    std::vector<Vec3> probe_points{};  // kept out of walls and floors
    size_t part = 0;
    Quat orientation{};
    Quat substep_orientation{};   // at the start of the substep
    Quat previous_orientation{};  // at the start of the tick, for drawing
    Vec3 centre{};                // in rest space
    Vec3 position{};              // of the centre, in the world
    Vec3 velocity{};
    Vec3 spin{};  // radians a second about the axes of the world
    Vec3 substep_position{};
    Vec3 previous_position{};
    float inverse_mass = 1;
    Vec3 inverse_inertia{};
    Vec3 capsule_start{};
    Vec3 capsule_end{};
    float radius = 0;
    float reach = 0;        // of the capsule from the centre
    float probe_reach = 0;  // of the probe points
    Clearing clearing{};    // of this tick
};

struct RagdollJoint {
    RagdollJointKind kind = RagdollJointKind::ball;
    std::array<float, 5> limits{};  // degrees
    size_t body_a = 0;
    size_t body_b = 0;
    Vec3 anchor_a{};
    Vec3 anchor_b{};
    Vec3 twist_axis{};
    Vec3 swing_axis{};
    float hinge_offset = 0;  // the bend at rest
    float hinge_sign = 1;    // the side to which it bends
    Vec3 stop{};  // the axis about which it was turned back in this substep, 0 when it was free
};

// Every part of the rig rides on one of the bodies.
struct RagdollPartLink {
    size_t body = 0;
    PartMatrix offset{};
};

// A piston between two bodies, aimed anew when it is drawn.
struct RagdollRod {
    size_t base_part = 0;
    size_t rod_part = 0;
    size_t partner_body = 0;
    Vec3 base_pivot{};
    Vec3 rod_pivot{};
};

// The blow that killed.
struct RagdollHit {
    Vec3 point{};
    Vec3 impulse{};
};

struct Ragdoll {
    std::vector<RagdollBody> bodies{};  // body 0 is the chassis
    std::vector<RagdollJoint> joints{};
    std::vector<std::pair<size_t, size_t>> contact_pairs{};
    std::vector<RagdollPartLink> part_links{};
    std::vector<RagdollRod> rods{};
    std::vector<uint8_t> hidden_parts{};  // 1 for each part that broke off
    std::string_view rig_name{};          // of the catalogue
    float scale = 1;
    uint32_t impact_flag = 0;  // 1 when a body has struck the world hard
    Vec3 impact_point{};
    float impact_strength = 0;
    float rest_time = 0;
    float age = 0;
    uint32_t step_count = 0;
    float fade = 0;
    float impact_cooldown = 0;
    bool frozen = false;
    uint8_t owner = 0;
};

// How a body stands at the moment of its death.
struct RagdollStart {
    std::string_view rig_name{};
    std::span<const PartMatrix> pose{};  // moved by `scale` times its length
    std::span<const uint8_t> hidden_parts{};
    Vec3 position{};
    float yaw = 0;
    float scale = 1;
};

// None for rigs that have no ragdoll.
std::optional<Ragdoll> ragdoll_build(uint8_t owner, const Rig& rig, const RagdollStart& start,
                                     Vec3 velocity, const RagdollHit& hit);

// Lets the body fall for so many seconds. It lies still for good once it has rested, at the latest
// after 7 seconds.
void ragdoll_step(Ragdoll& ragdoll, float seconds, const Level& level);

// Where its rig's parts lie in the world: at the start of the last step for a blend of 0, now for
// 1.
std::vector<PartMatrix> ragdoll_bone_matrices(const Ragdoll& ragdoll, float blend);
