/*
 * Moves a rope as a row of points whose speed is the way from `previous` to `points`; a shift of
 * `points` alone therefore adds speed. rope_state_new makes a rope at rest, and rope_integrate
 * carries it with its anchor, then runs substeps: swing, pin the held points, fit the links, hang
 * a free rope, lay it on the floor. The order counts: links are fitted to ends already pinned, and
 * the floor has the last word.
 */
#include "rigs/ropes.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace {

constexpr float SUBSTEP = 1.0f / 60;  // seconds
constexpr uint64_t MOST_SUBSTEPS = 6;
constexpr float GRAVITY = 700;
constexpr float TOP_SPEED = 1200;
constexpr float DRAG = 0.97f;          // of the speed, what is left after 1/60 s
constexpr float CATCH_UP_SPEED = 600;  // of what holds the rope, against the rope
constexpr int LENGTH_ROUNDS = 4;

// How many points move: all between the anchor and what holds the far end.
size_t loose_end(const RopeState& rope, const RopeHold& hold) {
    // One past the last point that moves, while point 0 is the anchor: of 5 points, 1 to 3 move
    // with a held end and 1 to 4 without.
    return rope.points.size() - (hold.end ? 1 : 0);
}

void points_pin(RopeState& rope, Vec3 anchor, std::optional<Vec3> end) {
    rope.points.front() = rope.previous.front() = anchor;
    if (end) rope.points.back() = rope.previous.back() = *end;
}

// The whole rope goes with its anchor, but for a part of the way that makes it swing.
void rope_carry(RopeState& rope, Vec3 anchor, float seconds) {
    const Vec3 way = anchor - rope.anchor;
    const Vec3 lag = way * 0.6f;
    // Limits what stays behind to 600 a second. In 1/60 s an anchor that moves 10 leaves 6 behind;
    // one that moves 100 would leave 60, but share is 1/6, so 90 is carried and 10 left for the
    // substeps.
    const float share = std::min(CATCH_UP_SPEED * seconds / std::max(length(lag), 1e-6f), 1.0f);
    const Vec3 carried = way - lag * share;
    for (Vec3& point : rope.points) point += carried;
    for (Vec3& point : rope.previous) point += carried;
    rope.anchor += carried;
    if (rope.end) *rope.end += carried;
}

void points_swing(RopeState& rope, size_t end, float keep, float seconds) {
    const float farthest = TOP_SPEED * seconds;
    for (size_t i = 1; i < end; ++i) {
        Vec3 way = (rope.points[i] - rope.previous[i]) * keep;
        if (const float distance = length(way); distance > farthest) way *= farthest / distance;
        rope.previous[i] = rope.points[i];
        rope.points[i] += way - Vec3{0, GRAVITY * seconds * seconds, 0};
    }
}

// Draws two neighbours together or apart. What is held stays.
void link_fit(RopeState& rope, size_t i, size_t end, float rest) {
    const float a = i == 0 ? 0 : 1, b = i + 1 < end ? 1 : 0;
    const Vec3 link = rope.points[i + 1] - rope.points[i];
    const float size = length(link);
    if (a + b == 0 || size < 1e-6f) return;
    // With rest 10 and size 12, two loose points move 1 each; beside a held one, the loose point
    // moves the whole 2.
    const Vec3 surplus = link * ((size - rest) / ((a + b) * size));
    rope.points[i] += surplus * a;
    rope.points[i + 1] -= surplus * b;
}

void links_fit(RopeState& rope, size_t end, float rest) {
    const size_t links = rope.points.size() - 1;
    // Each fit disturbs the link beside it, so the rounds start in turn at the anchor and at the
    // far end.
    for (int round = 0; round < LENGTH_ROUNDS; ++round)
        for (size_t i = 0; i < links; ++i)
            link_fit(rope, round % 2 == 0 ? i : links - 1 - i, end, rest);
}

// A free rope is never longer than its links, and always hangs.
void points_hang(RopeState& rope, float rest) {
    // Outwards from the anchor, as each point is measured from one already put right.
    for (size_t i = 1; i < rope.points.size(); ++i) {
        const Vec3 link = rope.points[i] - rope.points[i - 1];
        const float size = length(link);
        if (size > rest) rope.points[i] = rope.points[i - 1] + link * (rest / size);
    }
    for (size_t i = 1; i < rope.points.size(); ++i) {
        const float highest = rope.points[0].y - 0.25f * rest * float(i);
        if (rope.points[i].y <= highest) continue;
        rope.points[i].y = highest;
        // Otherwise a point that came from below would keep its upward speed.
        rope.previous[i].y = std::max(rope.previous[i].y, highest);
    }
}

// What lies on the floor slides to a halt.
void points_lie(RopeState& rope, size_t end, float lowest) {
    for (size_t i = 1; i < end; ++i) {
        Vec3 &point = rope.points[i], &before = rope.previous[i];
        if (point.y >= lowest) continue;
        point.y = lowest;
        before = at_height(mix(before, point, 0.5f), lowest);
    }
}

}  // namespace

RopeState rope_state_new(std::vector<Vec3> points, const RopeHold& hold, Vec2 push) {
    RopeState rope{.points = std::move(points), .end = hold.end};
    const float size = length(push);
    const Vec2 away = size > 1e-6f ? push * (1 / size) : Vec2{1, 0};
    const size_t end = loose_end(rope, hold);
    for (size_t i = 1; i < end; ++i) {
        const float depth = hold.floor + hold.radius - rope.points[i].y;
        if (depth > 0) rope.points[i] += at_height(away, 1) * depth;
    }
    // Copied after the push out of the floor, which would otherwise count as speed.
    rope.previous = rope.points;
    rope.anchor = rope.points.front();
    return rope;
}

void rope_integrate(RopeState& rope, const RopeHold& hold, float seconds) {
    if (seconds > 0) {
        rope_carry(rope, hold.anchor, seconds);
        // 0.04 s make 3 steps of 0.0133 s. Beyond 0.1 s the steps grow longer, not more.
        const uint64_t steps = clamp(ceil_to<uint64_t>(seconds / SUBSTEP), 1, MOST_SUBSTEPS);
        const float step = seconds / float(steps);
        const size_t end = loose_end(rope, hold);
        // Read after rope_carry, which has moved `rope.end` too. An end that was not held before
        // has no earlier place, so it starts where it is held now.
        const std::optional<Vec3> end_before = rope.end ? rope.end : hold.end;
        for (uint64_t i = 1; i <= steps; ++i) {
            const float share = float(i) / float(steps);
            // The last way was covered in `last_dt`, so it is scaled to this step: half the time,
            // half the way. The limit of 2 keeps a long step after a very short one from flinging
            // the rope.
            const float keep = std::pow(DRAG, step / SUBSTEP) * std::min(step / rope.last_dt, 2.0f);
            points_swing(rope, end, keep, step);
            points_pin(rope, mix(rope.anchor, hold.anchor, share),
                       hold.end ? std::optional(mix(*end_before, *hold.end, share)) : std::nullopt);
            links_fit(rope, end, hold.rest);
            if (!hold.end) points_hang(rope, hold.rest);
            points_lie(rope, end, hold.floor + hold.radius);
            rope.last_dt = step;
        }
    }
    points_pin(rope, hold.anchor, hold.end);
    rope.anchor = hold.anchor;
    rope.end = hold.end;
}
