/*
 * Moves the head of a chained body over the floor and then shapes the rest of its chain to follow.
 * serpent_move changes only the head's place, heading and slither phase; spine_update then lays
 * the joints behind that head, adds the rearing and the tail's swing, and clamps the sum.
 * spine_update also measures the head's speed from its last place, and body_turn_toward limits
 * later turns by that speed. Joint 0 is the head, and a chain has one joint more than it has
 * segments.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/snakes.h"
#include "levels/world.h"

// How a chained body moves: its head goes over the floor, the rest follows.

namespace {

constexpr float LEASH = 1150;       // from the home of a serpent
constexpr float LOWEST_ROOF = 255;  // that it goes under
constexpr Vec3 UP{0, 1, 0};

// About an axis of length 1, right-handed.
Vec3 turned(Vec3 way, Vec3 axis, float angle) {
    // Rodrigues' rotation. A quarter turn of (1, 0, 0) about UP gives (0, 0, -1); an axis of
    // another length would also stretch the result.
    const float cos = cosine(angle);
    return way * cos + cross(axis, way) * sine(angle) + axis * (dot(axis, way) * (1 - cos));
}

// Turns the joints as one rigid piece, so the distances among them and to the pivot, and with them
// the segment lengths, stay the same.
void joints_turn(std::span<Vec3> joints, Vec3 about, Vec3 axis, float angle) {
    for (Vec3& joint : joints) joint = about + turned(joint - about, axis, angle);
}

void head_turn(ChainBody& body, float angle) {
    body.head_heading = angle_wrap(body.head_heading + angle);
}

// Wrapping the difference makes it turn the shorter way round: from 3.0 to -3.0 the difference of
// -6.0 becomes about 0.28, of which at most `most` is taken in one call.
void head_turn_to(ChainBody& body, float yaw, float most) {
    head_turn(body, clamp(angle_wrap(yaw - body.head_heading), -most, most));
}

float move_radius(const ChainBody& body) {
    return 0.8f * segment_radius(body.kind, body.segment_kinds[0]);
}

// Whether it shies away from the place ahead of it, and turns.
bool head_shies(const Machine& machine, ChainBody& body, const Level& level, Vec2 ahead) {
    // Only the heading changes here; serpent_move leaves the head where it is for as long as this
    // returns true.
    const Cell cell = world_cell_at(ahead);
    const Vec2 home = machine.home;
    const float to_home = length(ahead - home);
    const bool serpent = body.kind == MachineKind::serpent;
    // Both conditions are needed. A serpent 1200 from home with 1180 ahead of it is beyond the
    // leash but on its way back, so it may go on.
    const bool strays =
        serpent && to_home > LEASH && to_home > length(ground(body.head_point) - home);
    const bool low = world_ceiling_at(level, cell) - world_floor_at(level, cell) < LOWEST_ROOF;
    // Straying comes first and turns it homeward. Before low roofs and water it turns toward its
    // side instead, so that repeated calls go on turning one way until the place ahead is clear.
    if (strays)
        head_turn_to(body, heading_of(home - ground(body.head_point)), 2.5f * TICK);
    else if ((serpent && low) || world_cell_is_wet(level, cell))
        head_turn(body, body.side * 2.5f * TICK);
    else
        return false;
    return true;
}

// Keeps x and z apart, so that it slides along walls.
Vec2 head_slide(const ChainBody& body, const Level& level, float step) {
    const Vec2 from = ground(body.head_point);
    const Vec2 way = heading_direction(body.head_heading) * step;
    const float floor = level_floor_at(level, from), radius = move_radius(body);
    Vec2 to = from;
    if (world_circle_fits(level, {from.x + way.x, from.z}, radius, floor, false)) to.x += way.x;
    // Tests z from the x already taken, not from the start, so that the two half steps can't cut
    // through a corner together.
    if (world_circle_fits(level, {to.x, from.z + way.z}, radius, floor, false)) to.z += way.z;
    return to;
}

// Drops into pits at once, else goes up and down gently.
void head_keep_height(ChainBody& body, const Level& level) {
    constexpr float CLIMB = 260 * TICK;
    Vec3& head = body.head_point;
    const float height = level_floor_at(level, ground(head)) + body.spine.thickness;
    // The jump works both ways: a head more than 80 below its height is lifted at once too.
    // Smaller differences close at 260 a second.
    head.y = std::abs(height - head.y) > 80 ? height : approach(head.y, height, CLIMB);
}

// Curls the front upward, and bends the head itself back down.
void front_rear(ChainBody& body) {
    const auto [curl, head_back] = body.rear;
    if (std::abs(curl) < 1e-4f && std::abs(head_back) < 1e-4f) return;
    std::vector<Vec3>& joints = body.spine.joints;
    const size_t bent = std::min<size_t>(body.segment_kinds.size() - 1, 4);
    // Goes from the back to the front, and each joint turns all those before it, so the bends add
    // up toward the head. With a curl of 0.9, a head_back of 0.7 and four joints, each bends by
    // 0.225 but the foremost by -0.475, which leaves the head raised by 0.2.
    for (size_t k = bent; k > 0; --k) {
        const float angle = curl / float(bent) - (k == 1 ? head_back : 0);
        const Vec3 axis = cross(direction_or(joints[k - 1] - joints[k], {1, 0, 0}), UP);
        // A segment that points straight up or down has no sideways axis to bend about.
        if (length(axis) <= 1e-6f) continue;
        joints_turn(std::span(joints).first(k), joints[k], unit_vector(axis), angle);
    }
}

void tail_swing(ChainBody& body) {
    const auto [yaw, pitch] = body.tail_whip;
    if (std::abs(yaw) < 1e-4f && std::abs(pitch) < 1e-4f) return;
    std::vector<Vec3>& joints = body.spine.joints;
    const size_t segments = body.segment_kinds.size();
    const size_t bent = std::min<size_t>(segments - 1, 5);
    // Goes from front to back, turning everything behind each joint, so that the last segment gets
    // the whole yaw and pitch and those before it a part.
    for (size_t i = segments - bent; i < segments; ++i) {
        const Vec3 back = direction_or(joints[i + 1] - joints[i], {-1, 0, 0});
        const Vec3 side = direction_or(cross(back, UP), {0, 0, 1});
        const auto behind = std::span(joints).subspan(i + 1);
        joints_turn(behind, joints[i], UP, yaw / float(bent));
        joints_turn(behind, joints[i], side, pitch / float(bent));
    }
}

// Rearing and swinging add up with the bends of the way; no joint may go beyond its limit.
void bends_hold(ChainBody& body, const Level& level) {
    const float posed = std::abs(body.rear[0]) + std::abs(body.rear[1]) +
                        std::abs(body.tail_whip[0]) + std::abs(body.tail_whip[1]);
    if (posed <= 0.001f) return;
    Spine& spine = body.spine;
    std::vector<Vec3>& joints = spine.joints;
    // Starts behind the head's segment, which stays as posed, and works backward: each joint is
    // placed from the one just corrected.
    for (size_t i = 1; i < spine.segment_lengths.size(); ++i) {
        // Limp segments, such as those at broken vents, may hang beyond the limit.
        if (std::max(spine.limpness[i], spine.limpness[i - 1]) > 0.01f) continue;
        const Vec3 forward = direction_or(joints[i - 1] - joints[i], {1, 0, 0});
        Vec3 direction = direction_or(joints[i] - joints[i + 1], forward);
        const float floor = level_floor_at(level, ground(joints[i]));
        if (joints[i].y >= floor - 2 * spine.thickness)  // deep in the ground it bends freely
            direction = spine_bend_clamp(direction, forward, spine.bend_limit);
        joints[i + 1] = joints[i] - direction * spine.segment_lengths[i];
    }
}

// Must run once a tick, since the factor 60 turns the way of one call into a speed. A slower speed
// counts at once, a faster one by a fifth per call: from 0 toward 300 it goes 60, 108 and on. So
// the turning limit drops promptly when the head is stopped.
void head_speed_step(ChainBody& body) {
    const float way = length(ground(body.head_point) - ground(body.prev_head));
    const float speed = std::min(way * 60, 2000.0f);
    body.prev_head = body.head_point;
    body.head_speed = speed < body.head_speed ? speed : mix(body.head_speed, speed, 0.2f);
}

}  // namespace

void serpent_move(Machine& machine, const Level& level, float step) {
    ChainBody& body = *machine.body;
    const Vec2 from = ground(body.head_point);
    const Vec2 ahead = heading_direction(body.head_heading) * (2 * move_radius(body) + step);
    if (head_shies(machine, body, level, from + ahead)) return;

    const bool serpent = body.kind == MachineKind::serpent;
    const Vec2 to = head_slide(body, level, step);
    const float moved = length(to - from);
    // After sliding along a wall the head turns to the way it really went. Shorter moves are too
    // small to give a direction.
    if (moved > 0.1f * step) {
        const float yaw = heading_of(to - from);
        if (std::abs(angle_wrap(yaw - body.head_heading)) > 0.2f)
            head_turn_to(body, yaw, serpent ? 2.5f * TICK : PI);
    }
    body.head_point = at_height(to, body.head_point.y);
    head_keep_height(body, level);
    body.slither_phase += moved / (serpent ? 260 : 18);
    machine.walk.moved = moved > 0.01f;
    // Nearly blocked, it turns aside to get free. A step of 0 doesn't count as blocked, so a body
    // that stands still on purpose isn't turned here.
    if (moved < 0.4f * step) head_turn(body, body.side * 3 * TICK);
}

void spine_update(ChainBody& body, const Level& level) {
    head_speed_step(body);
    Spine& spine = body.spine;
    spine_follow_head(spine, body.head_point, view_direction(body.head_heading, body.head_pitch),
                      level);
    // The bends are added to the laid chain, and bends_hold comes last because it limits their
    // sum.
    front_rear(body);
    tail_swing(body);
    bends_hold(body, level);
    const float wave = body.kind == MachineKind::serpent ? 0.12f : 0.25f;
    for (size_t i = 0; i < spine.twist.size(); ++i)
        spine.twist[i] = wave * sine(body.slither_phase - 0.55f * float(i));
}

// A segment counts as below when its higher end is more than its radius under the lower of the two
// floors. dive_step waits for this before it closes the serpent.
bool body_all_below_floor(const ChainBody& body, const Level& level) {
    const std::vector<Vec3>& joints = body.spine.joints;
    for (size_t i = 0; i < body.segment_kinds.size(); ++i) {
        const Vec3 a = joints[i], b = joints[i + 1];
        const float floor =
            std::min(level_floor_at(level, ground(a)), level_floor_at(level, ground(b)));
        if (std::max(a.y, b.y) >= floor - segment_radius(body.kind, body.segment_kinds[i]))
            return false;
    }
    return true;
}

void body_turn_toward(ChainBody& body, float yaw, float rate) {
    const Spine& spine = body.spine;
    // Faster than its joints can follow, it would break.
    float longest = 0;
    for (size_t i = 1; i < spine.segment_lengths.size(); ++i)
        longest = std::max(longest, spine.segment_lengths[i - 1] + spine.segment_lengths[i]);
    const float at_rest = body.kind == MachineKind::serpent ? 0.1f : 0.4f;
    // The allowed rate grows with speed and shrinks with the longest pair of neighbouring
    // segments. At speed 200, a limit of 0.3 and a pair of 130 it is 0.71 + 0.1 = 0.81 radians a
    // second, even if 1.9 is asked for.
    const float followed = body.head_speed * 2 * spine.bend_limit / (1.3f * longest) + at_rest;
    head_turn_to(body, yaw, std::min(rate, followed) * TICK);
}

bool serpent_surface_ok(const Game& game, const ChainBody& body, Vec2 home, Vec2 point) {
    const Level& level = game.level;
    const Cell cell = world_cell_at(point);
    // The list also holds the holes it dived into, so it doesn't come up where it just went down.
    const bool used = std::ranges::any_of(body.recent_surfacings, [&](const Surfacing& surfacing) {
        return length(ground(surfacing.point) - point) < 160;
    });
    const float floor = world_floor_at(level, cell);
    if (used || world_cell_is_wet(level, cell) || length(point - home) >= LEASH ||
        world_ceiling_at(level, cell) - floor < 300 ||
        !world_circle_fits(level, point, 70, floor, false))
        return false;
    // Eight places around the point, 45 degrees apart, must be free and dry too.
    for (int i = 0; i < 8; ++i) {
        const Cell beside = world_cell_at(point + heading_direction(float(i) * PI / 4) * 120);
        if (!world_cell_is_free(level, beside) || world_cell_is_wet(level, beside)) return false;
    }
    return true;
}
