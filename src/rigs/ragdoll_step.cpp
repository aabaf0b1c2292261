#include <ranges>

#include "base/numbers.h"
#include "levels/world.h"
#include "rigs/ragdoll_solve.h"

namespace {

constexpr int SUBSTEPS = 8;
constexpr float GRAVITY = 640;
constexpr float MOST_SPEED = 900;
constexpr float MOST_SPIN = 22;
constexpr float SLOW = 90;    // bodies below that speed are braked more and more
constexpr float LONGEST = 7;  // seconds until even a rolling body stops
constexpr float REST_TIME = 0.6f;

// What is lost of a speed in one substep, as factors of what is left.
struct Drags {
    float liquid = 1;
    float spin = 1;
    float late_spin = 1;
    float late_speed = 1;
    float joint = 0;  // how much of their difference in spin two joined bodies lose
};

// A body that has been falling for long comes to rest sooner.
Drags drags_at(float age, float substep) {
    const float late = clamp(age - 1.1f, 0, 7);
    return {.liquid = 1 - std::min(5 * substep, 0.5f),
            .spin = 1 - 0.9f * substep,
            .late_spin = 1 - std::min(9 * late * substep, 0.6f),
            .late_speed = 1 - std::min(4 * late * substep, 0.5f),
            .joint = std::min(4.5f * substep, 0.5f)};
}

bool is_submerged(const Level& level, Vec3 point) {
    const auto [kind, surface] = world_liquid_at(level, ground(point));
    return (kind == LiquidKind::acid || kind == LiquidKind::melt) && surface > point.y;
}

void hold_to(Vec3& speed, float most) {
    const float size = length(speed);
    if (size > most) speed *= most / size;
}

void body_move(RagdollBody& body, const Level& level, const Drags& drags, float seconds) {
    body.substep_position = body.position;
    body.substep_orientation = body.orientation;
    if (is_submerged(level, body.position)) {
        body.velocity.y -= GRAVITY / 4 * seconds;
        body.velocity *= drags.liquid;
    } else {
        body.velocity.y -= GRAVITY * seconds;
    }
    body.spin *= drags.spin;
    hold_to(body.velocity, MOST_SPEED);
    hold_to(body.spin, MOST_SPIN);
    body.position += body.velocity * seconds;
    body.orientation = rotate_by_vector(body.orientation, lanes_of(body.spin * seconds));
}

// The speed with which it came to where it was put.
void body_take_speed(RagdollBody& body, float seconds) {
    body.velocity = (body.position - body.substep_position) * (1 / seconds);
    const Lanes before = turn_reversed(lanes_of(body.substep_orientation));
    body.spin =
        vec3_of(rotation_vector(turns_joined(lanes_of(body.orientation), before)) * (1 / seconds));
}

// Joints are stiff: what they join turns more and more alike. Stops do not bounce.
void joint_share_spin(Ragdoll& ragdoll, const RagdollJoint& joint, float stiffness) {
    constexpr float AT_STOP = 0.6f;
    RagdollBody& a = ragdoll.bodies[joint.body_a];
    RagdollBody& b = ragdoll.bodies[joint.body_b];
    const float light_a = a.inverse_inertia.y, light_b = b.inverse_inertia.y;
    const Vec3 difference = a.spin - b.spin;
    const Vec3 at_stop = joint.stop * dot(difference, joint.stop);
    const Vec3 change = (difference * stiffness + at_stop * AT_STOP) * (1 / (light_a + light_b));
    a.spin -= change * light_a;
    b.spin += change * light_b;
}

void ragdoll_substep(Ragdoll& ragdoll, const Level& level, const Drags& drags, float seconds) {
    for (RagdollBody& body : ragdoll.bodies) body_move(body, level, drags, seconds);
    for (RagdollJoint& joint : ragdoll.joints) solve_joint(ragdoll, joint);
    // Each joint pulls at its neighbours. Light parts between heavy ones would start to swing if
    // the way back did not close most of their gaps.
    for (const RagdollJoint& joint : std::views::reverse(ragdoll.joints))
        joint_close(ragdoll, joint);
    solve_contact_pairs(ragdoll);
    // Last, so that nothing pushes a body back into the ground.
    for (RagdollBody& body : ragdoll.bodies) solve_probe_points(ragdoll, level, body);

    for (RagdollBody& body : ragdoll.bodies) body_take_speed(body, seconds);
    for (const RagdollJoint& joint : ragdoll.joints) joint_share_spin(ragdoll, joint, drags.joint);
    for (RagdollBody& body : ragdoll.bodies) {
        body.spin *= drags.late_spin;
        if (length(body.velocity) < SLOW) body.velocity *= drags.late_speed;
    }
}

bool is_calm(const RagdollBody& body) {
    return dot(body.velocity, body.velocity) <= 160 && dot(body.spin, body.spin) <= 0.8f;
}

}  // namespace

void ragdoll_step(Ragdoll& ragdoll, float seconds, const Level& level) {
    ragdoll.age += seconds;
    ragdoll.impact_flag = 0;
    ragdoll.impact_cooldown -= seconds;
    for (RagdollBody& body : ragdoll.bodies) {
        body.previous_position = body.position;
        body.previous_orientation = body.orientation;
        body.clearing = {};
    }
    if (ragdoll.frozen) return;

    ++ragdoll.step_count;
    const float substep = seconds / SUBSTEPS;
    const Drags drags = drags_at(ragdoll.age, substep);
    for (int i = 0; i < SUBSTEPS; ++i) ragdoll_substep(ragdoll, level, drags, substep);
    ragdoll.rest_time =
        std::ranges::all_of(ragdoll.bodies, is_calm) ? ragdoll.rest_time + seconds : 0;
    ragdoll.frozen = ragdoll.age > LONGEST || ragdoll.rest_time > REST_TIME;
}
