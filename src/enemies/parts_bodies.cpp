/*
 * Turns a dead machine into a ragdoll and moves such bodies about afterwards. The ragdoll starts
 * in the pose and with the walking speed that the machine had; later blows can tear limbs off,
 * pull the bodies or blast them away. `frozen`, `rest_time` and `age` decide whether a body still
 * moves, so the blows that should stir a resting one go through `ragdoll_wake`. The blast also
 * drives loose particles.
 */
#include <algorithm>
#include <set>

#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "enemies/zones.h"
#include "game/combat.h"

// Dead machines as ragdolls.

namespace {

// Not a hard limit: bodies beyond it begin to fade but stay in the list here.
constexpr size_t MAX_RAGDOLLS = 14;

// Limbs hang on the chassis or on the hull, the first two bodies. The owner's id decides which of
// them break, the same way everywhere.
bool limb_breaks(const RagdollJoint& joint, uint8_t owner, float share) {
    if (joint.body_a > 1 || joint.body_b <= 1) return false;
    // A fixed hash in place of a random number. `ragdoll_break_joints` asks twice for each joint
    // and needs the same answer both times. With a share of 0.5 the rolls 0 to 499 break.
    const uint32_t roll = owner * 0x9E3779B1u ^ uint32_t(joint.body_b) * 40503u;
    return float(roll % 1000) < 1000 * share;
}

}  // namespace

std::optional<Ragdoll> machine_ragdoll_from_pose(const Game& game, const Machine& machine,
                                                 const RagdollHit& hit) {
    const Rig* const rig = machine_rig(game, machine);
    if (machine.body || !rig) return {};
    const MachineStance stance = machine_stance(rig, machine);
    const auto pose = rig_pose_evaluate(*rig, machine_layers(*rig, machine), stance.bends);
    const auto hidden = machine_hidden_parts(*rig, machine);
    // A machine that stood still in this tick falls without any speed of its own.
    const Vec2 walk =
        machine.walk.moved ? machine.walk.move_dir * (machine_speed(machine) * game.pace) : Vec2{};
    return ragdoll_build(machine.id, *rig,
                         {.rig_name = machine_rig_name(machine),
                          .pose = pose,
                          .hidden_parts = hidden,
                          .position = machine.pos,
                          .yaw = stance.yaw},
                         at_height(walk, 0), hit);
}

void ragdoll_break_joints(Ragdoll& ragdoll, Vec3 point, float impulse, float share) {
    const auto breaks = [&](const RagdollJoint& joint) {
        return limb_breaks(joint, ragdoll.owner, share);
    };
    // Filled before the joints are erased, as the rods and the kicks below still need to know
    // which bodies came loose.
    std::set<size_t> loose;
    for (const RagdollJoint& joint : ragdoll.joints)
        if (breaks(joint)) loose.insert(joint.body_b);
    std::erase_if(ragdoll.joints, breaks);
    // A rod left between a loose limb and the rest would go on holding them together.
    std::erase_if(ragdoll.rods, [&](const RagdollRod& rod) {
        return loose.contains(rod.partner_body) ||
               loose.contains(ragdoll.part_links[rod.base_part].body);
    });
    if (ragdoll.bodies.empty()) return;

    Vec3 centre;
    for (const RagdollBody& body : ragdoll.bodies) centre += body.position;
    centre *= 1 / float(ragdoll.bodies.size());
    const Vec2 tumble = heading_direction(float(ragdoll.owner) * 2.399963f) * 3.2f;
    for (size_t i = 0; i < ragdoll.bodies.size(); ++i) {
        RagdollBody& body = ragdoll.bodies[i];
        const Vec3 offset = body.position - point;
        // The lift also gives a direction to a body that lies right at the point, where the offset
        // is zero.
        const Vec3 away =
            unit_vector(offset * (1 / std::max(length(offset), 1.0f)) + Vec3{0, 0.9f, 0});
        // The small shift keeps a body at the very centre from giving a zero vector.
        const Vec3 out = unit_vector(body.position - centre + Vec3{0.01f, 0, 0});
        // Torn limbs fly ahead of the rest: an impulse of 100 gives them 100 and the other bodies
        // 45.
        const float kick = loose.contains(i) ? impulse : 0.45f * impulse;
        body.velocity += away * kick;
        body.spin += Vec3{out.z, 0, -out.x} * (0.025f * kick);
        if (i < 2) body.spin += at_height(tumble, 0);
    }
    ragdoll_wake(ragdoll);
    // Waking only lowers the age to 3; a freshly broken body starts over from 0.
    ragdoll.age = 0;
}

void ragdoll_wake(Ragdoll& ragdoll) {
    ragdoll.frozen = false;
    ragdoll.rest_time = 0;
    ragdoll.age = std::min(ragdoll.age, 3.0f);  // old bodies would stop at once
}

void ragdolls_add(std::vector<Ragdoll>& ragdolls, Ragdoll ragdoll) {
    std::erase_if(ragdolls, [&](const Ragdoll& old) { return old.owner == ragdoll.owner; });
    ragdolls.push_back(std::move(ragdoll));
    // Marks the front of the list, where the oldest are: of 16 the entries 0 and 1. The sum avoids
    // an unsigned difference below zero, and the maximum keeps a fade already under way.
    for (size_t i = 0; i + MAX_RAGDOLLS < ragdolls.size(); ++i)
        ragdolls[i].fade = std::max(ragdolls[i].fade, 0.001f);
}

void ragdoll_pull(Ragdoll& ragdoll, Vec3 point, float radius, float strength, float speed_cap) {
    // Unlike a blast, a pull leaves resting bodies alone.
    if (ragdoll.frozen) return;
    for (RagdollBody& body : ragdoll.bodies) {
        const Vec3 offset = point - body.position;
        const float distance = length(offset);
        if (distance >= radius || distance <= 4) continue;
        const Vec3 way = offset * (1 / distance);
        // Only the speed still missing to the cap is added. At half the radius a strength of 100
        // would give 50, but a body already coming at 60 under a cap of 80 gets 20.
        const float room = std::max(speed_cap - dot(way, body.velocity), 0.0f);
        const float pull = std::min((1 - distance / radius) * strength, room);
        body.velocity += unit_vector(way + Vec3{0, 0.25f, 0}) * pull;
        ragdoll.rest_time = 0;
    }
}

void debris_blow(Game& game, Vec3 centre, float reach, float debris_speed, float body_speed) {
    for (Particle& particle : game.particles) {
        const Vec3 offset = particle.pos - centre;
        const float distance = std::max(length(offset), 1.0f);
        if (distance > reach) continue;
        const Vec3 way = offset * (1 / distance);
        // Falls from nearly 1 at the centre to 0 at the edge, and scales push, lift and spin
        // alike.
        const float near = 1 - distance / reach;
        particle.vel += way * (debris_speed * near) + Vec3{0, 70 * near, 0};
        particle.spins.x += 9 * near * way.z;
        particle.spins.z -= 9 * near * way.x;
        particle.resting = false;
    }
    for (Ragdoll& ragdoll : game.ragdolls) {
        for (RagdollBody& body : ragdoll.bodies) {
            const Vec3 offset = body.position - centre;
            const float distance = length(offset);
            if (distance >= reach) continue;
            // With a reach of 200 and a body speed of 400, a body at 50 gets 300.
            const float speed = body_speed * (1 - distance / reach);
            const Vec3 way =
                unit_vector(offset * (1 / std::max(distance, 1.0f)) + Vec3{0, 0.55f, 0});
            body.velocity += way * speed;
            body.spin += Vec3{way.z, 0, -way.x} * (0.03f * speed);
            // One body within reach wakes the whole ragdoll; without this a frozen one would get
            // speed but stay marked as frozen.
            ragdoll_wake(ragdoll);
        }
    }
}
