/*
 * Lets a dead chained body slump as a rope of joints, then breaks it into loose pieces that
 * bounce, roll, lie and sink. snake_body_pieces_update runs the slump until the dying time is
 * over; the first call after that makes the pieces, and from then on the filled list of pieces
 * selects the second stage. The slump leaves its last movement in prev_joints, from which the
 * pieces take their starting speed.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/kinds.h"
#include "enemies/snakes.h"
#include "levels/world.h"

// A dead chained body slumps, falls apart and sinks into the floor.

namespace {

constexpr float GRAVITY = 760;
constexpr float LIES_FOR = 3.2f;  // seconds until the pieces sink
constexpr float SINK_TIME = 1.6f;

float floor_under(const Level& level, Vec3 point) {
    return level_floor_at(level, ground(point));
}

// --- The slump

bool is_held(const Spine& spine, size_t joint, const Level& level) {
    // A joint deeper in the ground than half the thickness is stuck there: it neither falls nor
    // gets pulled.
    const Vec3 at = spine.joints[joint];
    return at.y < floor_under(level, at) - 0.5f * spine.thickness;
}

void joints_fall(Spine& spine, const std::vector<bool>& held, float seconds) {
    const float drag = std::max(1 - 1.8f * seconds, 0.0f);
    for (size_t i = 0; i < spine.joints.size(); ++i) {
        if (held[i]) continue;
        Vec3& velocity = spine.fall_vel[i];
        velocity = (velocity - Vec3{0, GRAVITY * seconds, 0}) * drag;
        spine.joints[i] += velocity * seconds;
    }
}

// Draws neighbours together or apart until each segment has its length.
void joints_tie(Spine& spine, const std::vector<bool>& held) {
    // A pair 12 apart with a length of 10 is moved by 1 at each end; if one end is held, the other
    // moves the whole 2. Mending one pair disturbs the pair before it, which is why body_slump
    // makes several passes.
    for (size_t i = 1; i < spine.joints.size(); ++i) {
        Vec3 &a = spine.joints[i - 1], &b = spine.joints[i];
        const Vec3 way = b - a;
        const float distance = length(way);
        // Two joints in one place give no direction to move in, and would divide by zero.
        if ((held[i - 1] && held[i]) || distance <= 1e-6f) continue;
        const Vec3 error = way * ((distance - spine.segment_lengths[i - 1]) / distance);
        const float share = held[i - 1] ? 0 : held[i] ? 1 : 0.5f;
        a += error * share;
        b -= error * (1 - share);
    }
}

void joints_land(Spine& spine, const std::vector<bool>& held, const Level& level) {
    for (size_t i = 0; i < spine.joints.size(); ++i) {
        Vec3& joint = spine.joints[i];
        const float rest = floor_under(level, joint) + 0.85f * spine.thickness;
        // Joints more than 1.5 thicknesses under their resting height are left alone, so that one
        // beside a much higher floor isn't jerked up onto it.
        if (held[i] || joint.y >= rest || joint.y <= rest - 1.5f * spine.thickness) continue;
        joint.y = rest;
        const Vec3 velocity = spine.fall_vel[i];
        spine.fall_vel[i] = at_height(velocity * 0.9f, std::max(velocity.y, 0.0f) * 0.2f);
    }
}

void body_slump(ChainBody& body, const Level& level, float seconds) {
    Spine& spine = body.spine;
    // Keeps the division below from zero, and a long frame from flinging the joints.
    const float step = clamp(seconds, 1e-4f, 0.05f);
    const size_t joints = spine.joints.size();
    // The first call of the slump: the joints start with the speed of their last movement, so a
    // body killed in motion carries on.
    if (spine.fall_vel.size() != joints) {
        spine.fall_vel.resize(joints);
        for (size_t i = 0; i < joints; ++i)
            spine.fall_vel[i] = (spine.joints[i] - spine.prev_joints[i]) * (1 / step);
    }
    // Must come before the joints move, because body_break reads the last movement from the
    // difference.
    spine.prev_joints = spine.joints;
    std::vector<bool> held(joints);
    for (size_t i = 0; i < joints; ++i) held[i] = is_held(spine, i, level);
    joints_fall(spine, held, step);
    for (int pass = 0; pass < 4; ++pass) {
        joints_tie(spine, held);
        joints_land(spine, held, level);
    }
    for (float& bend : body.rear) bend -= bend * std::min(3 * seconds, 1.0f);
}

// --- The pieces

// One piece for each segment. The same machine always breaks in the same way.
void body_break(const Machine& machine, Spine& spine, float seconds) {
    const Vec3 impulse = machine.kind == MachineKind::serpent
                             ? Vec3{0, 120, 0}
                             : at_height(heading_direction(machine.yaw) * -40, 90);
    // Seeded by the machine's id alone, with the lowest bit set so that the seed is not zero.
    uint32_t random = (machine.id * 906908087u + 147926629u) | 1;
    // From -1 to 1: the highest value, 65535, gives 2 - 1.
    const auto draw = [&] { return float(random_bits(random) & 0xFFFF) / 32767.5f - 1; };
    const auto middle = [](const std::vector<Vec3>& joints, size_t segment) {
        return (joints[segment] + joints[segment + 1]) * 0.5f;
    };
    const std::vector<SegmentFrame> frames = spine_segment_frames(spine, 1);
    const float scatter = std::sqrt(spine.thickness) * 0.25f;
    for (size_t i = 0; i < frames.size(); ++i) {
        // Part of the slump's speed lives on: 2 units in a sixtieth of a second make 120, of which
        // 72 is kept.
        const Vec3 moved = middle(spine.joints, i) - middle(spine.prev_joints, i);
        const Vec3 drift = moved * (0.6f / std::max(seconds, 0.001f));
        // The impulse weakens from the head to the tail, from 1 down to 0.46 with ten pieces.
        const float share = 1 - 0.6f * float(i) / float(frames.size());
        // Drawn in separate steps to fix their order; as arguments of a call they could be
        // evaluated in any order.
        const float x = draw(), y = draw(), z = draw();
        const Vec3 thrown = Vec3{60 * x, 90 * std::abs(y) + 50, 60 * z} * scatter;
        BodyPiece piece{.pos = frames[i].pos,
                        .vel = thrown + impulse * share + drift,
                        .yaw = frames[i].yaw,
                        .pitch = frames[i].pitch,
                        .roll = frames[i].roll,
                        .radius = spine.thickness};
        piece.yaw_rate = 3 * draw();
        piece.pitch_rate = 4 * draw();
        piece.roll_rate = 6 * draw();
        spine.pieces.push_back(piece);
    }
    spine.pieces_time = 0;
}

// It slides to a halt, flat, and rolls as it slides.
void piece_land(BodyPiece& piece, float rest, float seconds) {
    const float drag = std::max(1 - 3.5f * seconds, 0.0f);
    piece.pos.y = rest;
    // A fall faster than 60 bounces with 28 percent of its speed, so 200 comes back as 56; a
    // slower one stops, which ends the bouncing.
    piece.vel = {piece.vel.x * drag, piece.vel.y < -60 ? -0.28f * piece.vel.y : 0,
                 piece.vel.z * drag};
    piece.yaw_rate *= drag;
    piece.pitch_rate = -6 * piece.pitch;
    const Vec2 aside{-sine(piece.yaw), cosine(piece.yaw)};
    // Only the speed across the piece rolls it, like a log: 60 at a radius of 20 gives 3 radians a
    // second.
    piece.roll_rate = dot(aside, ground(piece.vel)) / std::max(piece.radius, 1.0f);
}

void piece_step(BodyPiece& piece, const Level& level, float sunk, float seconds) {
    const auto rest_height = [&] {
        // Starts at one radius above the floor and goes down as it sinks; when sunk is 1, the
        // middle lies 1.4 radii under the floor.
        return floor_under(level, piece.pos) + piece.radius * (1 - 2.4f * sunk);
    };
    if (sunk > 0) {
        // Sinking replaces all other motion. The minimum keeps a piece that already lies lower
        // from being lifted.
        piece.pos.y = std::min(piece.pos.y, rest_height());
        return;
    }
    piece.vel.y -= GRAVITY * seconds;
    const Vec2 next = ground(piece.pos) + ground(piece.vel) * seconds;
    if (world_cell_is_free(level, world_cell_at(next)))
        piece.pos = at_height(next, piece.pos.y);
    else
        piece.vel = at_height(piece.vel * -0.3f, piece.vel.y);
    piece.pos.y += piece.vel.y * seconds;
    piece.yaw += piece.yaw_rate * seconds;
    piece.pitch += piece.pitch_rate * seconds;
    piece.roll += piece.roll_rate * seconds;
    const float rest = rest_height();
    // A piece further below than its radius and 40 keeps falling instead of being set on a higher
    // floor.
    if (piece.pos.y < rest && piece.pos.y > rest - piece.radius - 40)
        piece_land(piece, rest, seconds);
}

}  // namespace

void snake_body_pieces_update(Machine& machine, const Level& level, float seconds) {
    Spine& spine = machine.body->spine;
    if (spine.pieces.empty()) {
        if (machine.death_time < dying_time(machine.kind))
            return body_slump(*machine.body, level, seconds);
        body_break(machine, spine, seconds);
    }
    spine.pieces_time += seconds;
    // Stays 0 for the first 3.2 seconds and reaches 1 after 4.8.
    const float sunk = std::max(spine.pieces_time - LIES_FOR, 0.0f) / SINK_TIME;
    for (BodyPiece& piece : spine.pieces) piece_step(piece, level, sunk, seconds);
}
