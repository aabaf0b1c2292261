/*
 * Turns a pose into a turn and a move for each part of a rig. A placement is worked out when first
 * asked for and then kept, so parts may ask for each other in whatever order the rig lists them.
 * The three parts of a limb are solved together from the hip and the wanted end; other parts
 * follow their own channels and their carrier. The carriers, parents and frames asked on the way
 * must not lead back to the limb that asks, or the calls would not end.
 */
#include "limbs.h"

#include <algorithm>
#include <optional>

#include "parts.h"

namespace {

// Parts ask for each other: a limb needs the part that it hangs on and the frame that carries its
// end.
struct Placing {
    const Rig& rig;
    const Pose& pose;
    // Empty until worked out. It keeps its size, because placement_of holds a reference into it
    // while it calls itself.
    std::vector<std::optional<Placement>> placements;
};

// Nod acts first, then roll, then yaw: the rightmost matrix meets the vector first.
Mat3 turn_of(const Channels& channels) {
    const Mat3 nodded = turn_about({0, 0, 1}, channels.nod);
    return turn_about({0, 1, 0}, -channels.yaw) * (turn_about({1, 0, 0}, channels.roll) * nodded);
}

Vec moved(const Part& part, const Channels& channels) {
    return part.pivot + Vec{channels.x, channels.y, channels.z};
}

// Two directions and the third at right angles to them, as columns.
Mat3 frame_of(Vec along, Vec toward) {
    // b loses its share along a, which makes the columns perpendicular, so that transposing the
    // matrix undoes the turn.
    const Vec a = unit(along), b = unit(toward - a * dot(toward, a));
    return transposed({a, b, cross(a, b)});
}

// How far a turned part reaches below its pivot.
float reach_below(const Rig& rig, int number, const Mat3& turn) {
    const Part& part = rig.parts[size_t(number)];
    const int drawn = part.left ? part.twin : number;
    // Starting at 0, the result is never above the pivot. With -2 for the default turn and -5 for
    // a tipped foot, end_in_room lifts the target by 3.
    float lowest = 0;
    for (const Vertex& vertex : rig.vertices) {
        if (vertex.part != drawn) continue;
        const Vec place = part.left ? mirrored(vertex.place) : vertex.place;
        lowest = std::min(lowest, (turn * (place - part.pivot)).y);
    }
    return lowest;
}

Placement placement_of(Placing& placing, int number);

struct LimbEnd {
    Vec target{};
    Mat3 turn{};
};

// On the floor, or with the body as far as the pose lets it ride.
LimbEnd end_in_room(Placing& placing, const Limb& limb, const Channels& channels) {
    const Vec wanted = moved(placing.rig.parts[size_t(limb.end)], channels);
    const Mat3 own = turn_of(channels);
    const Placement root = placement_of(placing, 0);
    const float ride = clamp(placing.pose[0].ride, 0, 1);
    LimbEnd end{mix(wanted, root * wanted, ride),
                ride > 0 ? turn_share(root.turn, ride) * own : own};
    // A foot tips over its own edge.
    end.target.y +=
        reach_below(placing.rig, limb.end, {}) - reach_below(placing.rig, limb.end, end.turn);
    return end;
}

LimbEnd end_on_frame(Placing& placing, const Limb& limb, const Channels& channels) {
    const Vec wanted = moved(placing.rig.parts[size_t(limb.end)], channels);
    const Mat3 own = turn_of(channels);
    const Placement frame = placement_of(placing, limb.frame);
    const float free = clamp(channels.ride, 0, 1);
    const Vec move{channels.x, channels.y, channels.z};
    // A fixed end starts from the grip, and the pose's move fades as the end comes free; at 1 the
    // mix below takes the place in the room alone.
    const Vec held = frame * (limb.fixed ? limb.grip + move * (1 - free) : wanted);
    // The turn does not blend as the place does: it changes from the frame's to its own at one
    // half.
    const bool carried = !limb.level && free < 0.5f;
    return {mix(held, wanted, free), carried ? frame.turn * own : own};
}

void part_put(Placing& placing, int number, const Mat3& turn, Vec pivot) {
    const Vec rest = placing.rig.parts[size_t(number)].pivot;
    // The move cancels turn * rest, so the part's rest pivot lands exactly on the given one.
    placing.placements[size_t(number)] = Placement{turn, pivot - turn * rest};
}

// Finds the joint from two bone lengths and the distance from hip to target. The upper part's move
// shifts the hip, its roll and yaw swing the joint; the lower part's channels are not read.
void limb_place(Placing& placing, const Limb& limb) {
    const auto& parts = placing.rig.parts;
    const Part &upper = parts[size_t(limb.upper)], &lower = parts[size_t(limb.lower)];
    const Part& end = parts[size_t(limb.end)];
    const Channels& swing = placing.pose[size_t(limb.upper)];
    const Channels& aim = placing.pose[size_t(limb.end)];
    const Placement carrier = placement_of(placing, upper.parent);
    const Vec hip = carrier * moved(upper, swing);
    const LimbEnd wanted =
        limb.frame < 0 ? end_in_room(placing, limb, aim) : end_on_frame(placing, limb, aim);

    const float a = length(lower.pivot - upper.pivot), b = length(end.pivot - lower.pivot);
    // Keeps the limb short of fully stretched or folded, and the divisor below above zero. Bones
    // of 10 and 8 allow 2.3 to about 17.96; a target beyond that is only pointed at.
    const float far = clamp(length(wanted.target - hip), std::abs(a - b) + 0.3f, (a + b) * 0.998f);
    const Vec line = unit(wanted.target - hip);

    // The joint bends to the side on which it lies at rest.
    const Vec rest_line = unit(end.pivot - upper.pivot);
    // The joint must lie off the straight line from hip to end at rest, since what remains here
    // tells the side.
    Vec rest_side = lower.pivot - upper.pivot;
    rest_side = rest_side - rest_line * dot(rest_side, rest_line);
    Vec side = carrier.turn * rest_side;
    if (swing.roll != 0 || swing.yaw != 0) side = turn_about(line, swing.roll + swing.yaw) * side;
    // The rest side is square to the rest line, not to the present one, so it is squared again.
    side = unit(side - line * dot(side, line));

    // By the law of cosines, bones of 10 and 8 at a distance of 12 put the joint 7.5 along the
    // line and about 6.6 aside. Rounding must not take the root below zero.
    const float along = (a * a + far * far - b * b) / (2 * far);
    const float aside = std::sqrt(std::max(a * a - along * along, 0.0f));
    const Vec knee = hip + line * along + side * aside, foot = hip + line * far;

    // Both bones turn in one plane. Told by their side instead, a tightly folded shin flips over.
    const Vec hinge = cross(line, side), rest_hinge = cross(rest_line, rest_side);
    auto bone = [&](Vec now, Vec rest) {
        return frame_of(now, hinge) * transposed(frame_of(rest, rest_hinge));
    };
    part_put(placing, limb.upper, bone(knee - hip, lower.pivot - upper.pivot), hip);
    part_put(placing, limb.lower, bone(foot - knee, end.pivot - lower.pivot), knee);
    part_put(placing, limb.end, wanted.turn, foot);
}

Placement placement_of(Placing& placing, int number) {
    std::optional<Placement>& known = placing.placements[size_t(number)];
    if (known) return *known;
    for (const Limb& limb : placing.rig.limbs) {
        if (number != limb.upper && number != limb.lower && number != limb.end) continue;
        limb_place(placing, limb);
        // limb_place has filled all three parts, this one included.
        return *known;
    }
    const Part& part = placing.rig.parts[size_t(number)];
    const Channels& channels = placing.pose[size_t(number)];
    const Mat3 turn = turn_of(channels);
    known = Placement{turn, moved(part, channels) - turn * part.pivot};
    if (part.carrier >= 0) {
        const Placement carrier = placement_of(placing, part.carrier);
        // The carrier acts after the part's own turn, and takes the part's move along as a place.
        known = Placement{carrier.turn * turn, carrier * known->move};
    }
    return *known;
}

}  // namespace

std::vector<Placement> parts_place(const Rig& rig, const Pose& pose) {
    Placing placing{rig, pose, std::vector<std::optional<Placement>>(rig.parts.size())};
    std::vector<Placement> placements;
    for (size_t i = 0; i < rig.parts.size(); ++i)
        placements.push_back(placement_of(placing, int(i)));
    return placements;
}

float lowest_point(const Rig& rig, const std::vector<Placement>& placements) {
    float lowest = 1e9f;
    for (const Vertex& vertex : rig.vertices) {
        lowest = std::min(lowest, (placements[size_t(vertex.part)] * vertex.place).y);
        // Vertices are stored for one of a pair, so the twin's mirrored copy has to be tested too.
        const int twin = rig.parts[size_t(vertex.part)].twin;
        if (twin >= 0)
            lowest = std::min(lowest, (placements[size_t(twin)] * mirrored(vertex.place)).y);
    }
    return lowest;
}
