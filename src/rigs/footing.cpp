/*
 * Fits a posed machine to uneven floor by shifting and tilting its body and bending its legs. The
 * legs are measured in the incoming pose, then a smoothed state for that machine is moved towards
 * the floor heights, and only then are the body, pads, legs and pistons moved, in this order,
 * because the pistons read the matrices that the others have changed. Layouts are kept by rig name
 * and states by machine id, both in the caller's cache. Floor heights are offsets from the
 * machine's own height, not heights in the level.
 */
#include "rigs/footing.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "levels/world.h"
#include "rigs/footing_layout.h"
#include "rigs/pistons.h"

namespace {

constexpr float LONGEST_ABSENCE = 0.3f;  // seconds, then the machine stands there at once
constexpr float LONGEST_FRAME = 0.1f;
constexpr float HIGHEST_STEP = 34;  // a larger one was no step
constexpr float FOOT_SPEED = 150;

// What a body part or foot moves by, smoothed: `rate` is that of the approach in one second.
float approached(float value, float goal, float rate, float seconds) {
    // The exponential makes the result independent of the frame rate: two half steps towards a
    // fixed goal end where one whole step does. At a rate of 13, 0.1 seconds closes about 73% of
    // the gap.
    return value + (goal - value) * (1 - std::exp(-rate * seconds));
}

// The joints of a leg as it is posed.
struct LegJoints {
    Vec3 hip{};
    Vec3 knee{};
    Vec3 foot{};
    float thigh = 0;  // lengths
    float shin = 0;
};

LegJoints joints_of(const Leg& leg, const Rig& rig, const std::vector<PartMatrix>& pose) {
    const auto joint = [&](size_t part) { return pose[part] * rig.parts[part].pivot; };
    LegJoints joints{joint(leg.upper), joint(leg.shin), joint(leg.foot)};
    // Kept above zero so that leg_reach stays positive and leg_bent can divide by it.
    joints.thigh = std::max(length(joints.knee - joints.hip), 1e-6f);
    joints.shin = std::max(length(joints.foot - joints.knee), 1e-6f);
    return joints;
}

// How far the floor under a point of the pose lies from the machine's own height.
float floor_under(const Level& level, const Standing& at, Vec3 point, float ahead = 0) {
    // In the pose x points forward and z sideways; the yaw turns both into the level. `ahead`
    // therefore runs along the machine's heading.
    const float c = std::cos(at.yaw), s = std::sin(at.yaw), forward = point.x + ahead;
    return world_foot_floor_offset(level, at.position.y, at.position.x + forward * c - point.z * s,
                                   at.position.z + forward * s + point.z * c);
}

// --- Where the feet and the body want to be

struct FootGoal {
    float offset = 0;
    bool lifted = false;
};

// A lifted foot looks ahead for the step that it is about to reach.
FootGoal foot_goal(const Level& level, const Standing& at, const Leg& leg, const Rig& rig,
                   const std::vector<PartMatrix>& pose) {
    const Vec3 foot = pose[leg.foot] * rig.part_centres[leg.foot];
    const float below = floor_under(level, at, foot);
    // Without `lift` this would measure the centre of the foot; the sole has to be more than 1.5
    // above the pose's ground to count as lifted.
    if (foot.y - leg.lift <= 1.5f) return {below, false};
    const float ahead = floor_under(level, at, foot, 0.45f * rig.parts[leg.upper].pivot.y);
    // The higher floor wins, so a foot rises early for a step up but does not sink early for a
    // step down.
    return {std::max(below, ahead), true};
}

// As high as the legs can reach, by their middle and their lowest foot.
float body_goal(const LegLayout& layout, std::span<const LegJoints> legs, const FootState& state) {
    // Needs at least one leg, for the first offset and for the mean; feet_plant returns earlier
    // when there is none.
    float sum = 0, lowest = state.offsets[0], reach = -1e9f, highest = 1e9f;
    for (size_t i = 0; i < legs.size(); ++i) {
        const auto& [hip, knee, foot, thigh, shin] = legs[i];
        const float offset = state.offsets[i];
        const float leg = std::min(0.66f * (thigh + shin), length(foot - hip));
        const Vec2 aside = ground(foot - hip);
        const float rise = std::sqrt(std::max(leg * leg - dot(aside, aside), 0.0f));
        // The body offset at which this leg has the length `leg`; the largest one keeps the legs
        // from folding much. With the hip at 40, the foot straight below at 0, a whole length of
        // 50 and floor 10 higher, `leg` is 33 and the offset 10 + 33 - 40 = 3. The same leg nearly
        // straight allows up to 10 + 49.25 - 40 = 19.25.
        reach = std::max(reach, foot.y + offset + rise - hip.y);
        const float straight = 0.985f * (thigh + shin);
        const float longest = std::sqrt(std::max(straight * straight - dot(aside, aside), 0.0f));
        highest = std::min(highest, foot.y + offset + longest - hip.y);
        sum += offset;
        lowest = std::min(lowest, offset);
    }
    const float mean = sum / float(legs.size());
    // A body that pitches can sit at the mean of its feet; one that stays level keeps closer to
    // its lowest foot.
    const float base = layout.span > 0 ? mean : mix(lowest, mean, 0.25f);
    // No higher than its lowest foot can follow.
    return std::min(std::max(clamp(base, -13, 13), std::min(reach, 23.8f)), highest);
}

float pitch_goal(const LegLayout& layout, const Rig& rig, const FootState& state, float brace) {
    if (layout.span <= 0) return 0;
    const auto mean_of = [&](float side) {
        float sum = 0, count = 0;
        for (size_t i = 0; i < layout.legs.size(); ++i) {
            // Hips near the middle belong to neither end: with a span of 60, those within 12 of x
            // = 0 are passed over.
            if (side * rig.parts[layout.legs[i].upper].pivot.x <= 0.2f * layout.span) continue;
            sum += state.offsets[i];
            ++count;
        }
        return count > 0 ? sum / count : 0;
    };
    // Front feet at 6 and back feet at -6 over a span of 40 give about 0.29 radians, of which 0.85
    // is used, about 0.25. Full brace keeps the body level.
    const float slope = std::atan((mean_of(1) - mean_of(-1)) / layout.span);
    return 0.85f * clamp(slope, -0.45f, 0.45f) * (1 - clamp(brace, 0, 1));
}

// Follows the floor softly, from what the state was when the machine was posed last.
void state_follow(FootState& state, const LegLayout& layout, std::span<const LegJoints> legs,
                  const Rig& rig, const std::vector<PartMatrix>& pose, const Level& level,
                  const Standing& at) {
    const float since = at.clock - state.clock;
    // True for a new state, whose clock lies far in the past, and when the clock has run
    // backwards. Everything then jumps to its goal instead of easing there.
    const bool is_fresh = !(since >= 0 && since <= LONGEST_ABSENCE);
    const float seconds = std::min(since, LONGEST_FRAME);
    if (is_fresh) state = {.base_y = at.position.y};

    // Floors keep their height while the machine rises or sinks.
    const float risen = clamp(at.position.y - state.base_y, -HIGHEST_STEP, HIGHEST_STEP);
    // The stored values are relative to the machine, so they take up its change of height. When it
    // steps up by 16, a body at 0 goes to -16: it is still drawn where it was and rises from
    // there.
    state.body -= risen;
    for (size_t i = 0; i < legs.size(); ++i) {
        float& offset = state.offsets[i];
        offset -= risen;
        const FootGoal goal = foot_goal(level, at, layout.legs[i], rig, pose);
        // Upwards is faster than downwards, so that a foot does not linger inside a step.
        const float rate = goal.lifted || goal.offset > offset ? 13 : 8;
        const float step = approached(offset, goal.offset, rate, seconds) - offset;
        // Limits the speed of a foot on top of the smoothing: in 0.02 seconds it moves at most 3.
        const float most = FOOT_SPEED * seconds;
        offset = is_fresh ? goal.offset : offset + clamp(step, -most, most);
    }
    // Both goals read the offsets just smoothed, so they come after the loop and the body follows
    // the feet as they are drawn.
    const float body = body_goal(layout, legs, state);
    const float pitch = pitch_goal(layout, rig, state, at.brace);
    state.body = is_fresh ? body : approached(state.body, body, 13, seconds);
    state.pitch = is_fresh ? pitch : approached(state.pitch, pitch, 8, seconds);
    state.base_y = at.position.y;
    state.clock = at.clock;
}

bool stands_level(const FootState& state) {
    return std::abs(state.body) < 0.05f && std::abs(state.pitch) < 0.002f &&
           std::ranges::all_of(state.offsets,
                               [](float offset) { return std::abs(offset) < 0.05f; });
}

// --- The pose

// Turns about a point and carries that point to another.
PartMatrix turned_about(const Mat3& turn, Vec3 from, Vec3 to) {
    // The translation is chosen so that `from` lands on `to`: turn * from + to - turn * from.
    return {turn, to - turn * from};
}

// The leg never folds too tightly, and straightens softly.
float leg_reach(const LegJoints& leg, float wanted) {
    // Up to `straight` the wanted length is kept; beyond it, the rest is squeezed into the room
    // below `longest`, so the knee does not snap straight. With thigh and shin of 20 and a posed
    // length of 30, `straight` is 35.2 and `longest` 39.8; a wanted 38 gives about 37.3. As
    // `straight` is at most 0.985 of the whole, `room` stays above zero.
    const float whole = leg.thigh + leg.shin, longest = 0.995f * whole;
    const float reach = std::max(wanted, 0.06f * leg.thigh + std::abs(leg.thigh - leg.shin));
    const float straight =
        std::min(std::max(length(leg.foot - leg.hip), 0.88f * whole), 0.985f * whole);
    if (reach <= straight) return reach;
    const float room = longest - straight;
    return straight + room * (1 - std::exp((straight - reach) / room));
}

// The same leg with its hip on the moved body and its foot on the floor.
LegJoints leg_bent(const LegJoints& leg, Vec3 knee_dir, const PartMatrix& body, float offset) {
    LegJoints bent = leg;
    bent.hip = body * leg.hip;
    const Vec3 way = raised(leg.foot, offset) - bent.hip;
    const Vec3 down = unit_vector(way), down_before = unit_vector(leg.foot - leg.hip);
    const float reach = leg_reach(leg, length(way));
    bent.foot = bent.hip + down * reach;

    // The law of cosines: how far down the line from hip to foot the knee lies, and then how far
    // off it. Thigh and shin of 20 with a reach of 32 give 16 along and 12 out.
    const float along = (reach * reach + leg.thigh * leg.thigh - leg.shin * leg.shin) / (2 * reach);
    const float out = std::sqrt(std::max(leg.thigh * leg.thigh - along * along, 0.0f));
    const auto beside = [&](Vec3 v) { return v - down_before * dot(v, down_before); };
    // The knee keeps the side it has in the pose. The share of `knee_dir` gives a direction even
    // when the posed leg is straight and has no bend of its own.
    const Vec3 bend = beside(leg.knee - leg.hip) + beside(knee_dir) * (0.16f * leg.thigh);
    const Vec3 outward = unit_vector(turn_between(down_before, down) * bend);
    bent.knee = bent.hip + down * along + outward * out;
    return bent;
}

void leg_move(std::vector<PartMatrix>& pose, const Leg& leg, const LegJoints& from,
              const LegJoints& to) {
    const auto turn = [](Vec3 a, Vec3 b) { return turn_between(unit_vector(a), unit_vector(b)); };
    // Indexed by the tags of the leg; entry 0 is not applied. The foot is only shifted, so it
    // keeps the attitude of the pose.
    const std::array<PartMatrix, 4> moves{
        PartMatrix{},
        turned_about(turn(from.knee - from.hip, to.knee - to.hip), from.hip, to.hip),
        turned_about(turn(from.foot - from.knee, to.foot - to.knee), from.knee, to.knee),
        turned_about({}, from.foot, to.foot),
    };
    for (size_t i = 0; i < pose.size(); ++i)
        if (leg.tags[i] > 0) pose[i] = moves[leg.tags[i]] * pose[i];
}

void body_move(std::vector<PartMatrix>& pose, const LegLayout& layout, const PartMatrix& body) {
    for (size_t i = 0; i < pose.size(); ++i) {
        // Parts of a leg are left to leg_move, whose moves start from the unmoved pose and already
        // include the body's; moving them here too would count it twice.
        const auto moves_part = [i](const Leg& leg) { return leg.tags[i] > 0; };
        if (std::ranges::none_of(layout.legs, moves_part)) pose[i] = body * pose[i];
    }
}

const LegLayout& layout_find(FootCache& cache, std::string_view name, const Rig& rig) {
    const auto known = cache.layouts.find(name);
    if (known != cache.layouts.end()) return known->second;
    // The layout is worked out once per name, so one name must always mean the same rig.
    // References into a map survive later insertions.
    return cache.layouts.emplace(name, leg_layout_of(rig)).first->second;
}

}  // namespace

void feet_plant(FootCache& cache, std::string_view rig_name, const Rig& rig,
                std::vector<PartMatrix>& pose, const Level& level, const Standing& at) {
    const LegLayout& layout = layout_find(cache, rig_name, rig);
    if (layout.legs.empty()) return;
    std::vector<LegJoints> legs;
    // Taken before anything is moved, since leg_move needs the joints of the pose as it came in.
    for (const Leg& leg : layout.legs) legs.push_back(joints_of(leg, rig, pose));
    FootState& state = cache.states[at.machine];
    state_follow(state, layout, legs, rig, pose, level, at);
    // The state has been advanced by now, so the smoothing goes on even while the pose is left
    // alone.
    if (stands_level(state)) return;

    // Sampled before body_move, which would shift the points that are looked up.
    std::vector<float> pad_floors;
    for (const size_t pad : layout.pads)
        pad_floors.push_back(floor_under(level, at, pose[pad] * rig.parts[pad].pivot));
    const float c = std::cos(state.pitch), s = std::sin(state.pitch);
    const PartMatrix body{
        {{c, -s, 0}, {s, c, 0},  {0, 0, 1}},
        {0,          state.body, 0        }
    };
    body_move(pose, layout, body);
    // body_move has already carried a pad that is on no leg by the body's shift, so only the rest
    // is added: with the floor at -6, the body at -2 and full brace, another -4.
    for (size_t i = 0; i < layout.pads.size(); ++i)
        pose[layout.pads[i]].translation.y +=
            clamp((pad_floors[i] - state.body) * at.brace, -24, 24);
    for (size_t i = 0; i < legs.size(); ++i) {
        const LegJoints bent = leg_bent(legs[i], layout.legs[i].knee_dir, body, state.offsets[i]);
        leg_move(pose, layout.legs[i], legs[i], bent);
    }
    // Last, because a piston spans two segments that must both be in place; its matrices are
    // replaced, whatever the steps before did to them.
    for (const LegRod& rod : layout.rods) {
        const PistonPose piston = piston_pose(pose[rod.carrier], rod.cylinder_pivot, rod.rod_pivot,
                                              pose[rod.far] * rod.rod_pivot);
        pose[rod.cylinder] = piston.cylinder;
        pose[rod.rod] = piston.rod;
    }
}
