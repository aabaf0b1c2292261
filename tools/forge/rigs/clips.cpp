/*
 * Samples a clip at even steps and writes, for each part, how it differs from rest. `clip_text`
 * resolves the poses of rows and waves once. For each frame `pose_at` blends the rows, adds the
 * waves and then the steps of the feet; the parts are placed and set on the floor, and `key_text`
 * turns the placements into keys.
 */
#include "clips.h"

#include <fmt/format.h>

#include <algorithm>

#include "limbs.h"
#include "parts.h"
#include "rig_text.h"

namespace {

struct ClipPoses {
    std::vector<Pose> rows;
    std::vector<Pose> waves;
};

float eased(Ease ease, float u) {
    u = clamp(u, 0, 1);
    const float left = 1 - u;
    switch (ease) {
        case GLIDE:
            return smooth(u);
        case STRIKE:
            return u * u * u;
        case BRAKE:
            return 1 - left * left * left;
        case SETTLE:  // swings past and comes back
            // Starts at 0, reaches about 1.18 at u = 0.5 and ends at exactly 1.
            return 1 - cosine(u * 4.712389f) * left * left;
        case EVEN:
            return u;
    }
    return u;
}

// Soft parts run behind. In a clip that ends they catch up before it does.
float time_behind(const Clip& clip, float time, float lag) {
    if (lag <= 0) return time;
    // A loop wraps to its end: with 1 second and a lag of 0.1, time 0.05 reads 0.95. Otherwise the
    // lag shrinks over the last two lags: 0.5 reads 0.4, 0.9 reads 0.85, and 1 reads 1.
    if (clip.loop) return std::fmod(time - lag + clip.seconds, clip.seconds);
    return std::max(0.0f, time - lag * clamp((clip.seconds - time) / (2 * lag), 0, 1));
}

// The rows on both sides of a moment, and the share of the second one.
struct Between {
    size_t from = 0;
    size_t to = 0;
    float share = 0;
};

// Needs at least one row, in order of time. A moment before the first row, or after the last one
// of a clip that ends, holds that row. In a loop of 1 second with rows at 0 and 0.4, time 0.7 lies
// halfway from the second row back to the first. The ease is that of the row ahead.
Between rows_between(const Clip& clip, float time) {
    const std::vector<Row>& rows = clip.rows;
    size_t i = 0;
    while (i + 1 < rows.size() && rows[i + 1].at <= time) ++i;
    const bool last = i + 1 == rows.size();
    if (time < rows[0].at || (last && !clip.loop)) return {i, i, 0};
    const size_t next = last ? 0 : i + 1;  // a loop runs on to its first row
    const float end = last ? clip.seconds : rows[next].at;
    const float along = (time - rows[i].at) / std::max(end - rows[i].at, 1e-4f);
    return {i, next, eased(rows[next].ease, along)};
}

void channels_add(Channels& sum, const Channels& other, float weight) {
    sum.nod += other.nod * weight;
    sum.yaw += other.yaw * weight;
    sum.roll += other.roll * weight;
    sum.x += other.x * weight;
    sum.y += other.y * weight;
    sum.z += other.z * weight;
    sum.ride += other.ride * weight;
}

Channels part_at(const Clip& clip, const ClipPoses& poses, size_t part, float time) {
    Channels sum;
    if (!clip.rows.empty()) {
        const auto [from, to, share] = rows_between(clip, time);
        channels_add(sum, poses.rows[from][part], 1 - share);
        channels_add(sum, poses.rows[to][part], share);
    }
    for (size_t i = 0; i < clip.waves.size(); ++i) {
        const Wave& wave = clip.waves[i];
        const float turns = wave.cycles * time / clip.seconds + wave.phase;
        channels_add(sum, poses.waves[i][part], sine(TAU * turns));
    }
    return sum;
}

// A foot goes back evenly with the floor, then comes forward through the air.
void foot_step(Channels& foot, const Gait& gait, float phase) {
    phase -= std::floor(phase);
    // Going back runs the step in reverse: with 0.6 planted, 0.1 becomes 0.5 and 0.7 becomes 0.9.
    if (gait.back) phase = phase < gait.planted ? gait.planted - phase : 1 + gait.planted - phase;
    // While planted the foot covers twice the reach, just as far as the floor moves in that share
    // of the cycle. With a ground of 2 and 0.6 planted it goes from 0.6 to -0.6.
    const float reach = gait.ground * gait.planted / 2;
    if (phase <= gait.planted) {
        foot.x += reach * (1 - 2 * phase / gait.planted) + gait.shift;
        return;
    }
    // `u` runs from 0 to 1 in the air. The foot waits a little at both ends, and the power puts
    // the highest point at about 0.44.
    const float u = (phase - gait.planted) / (1 - gait.planted);
    const float ahead = smooth(clamp((u - 0.04f) / 0.9f, 0, 1));
    foot.x += reach * (2 * ahead - 1) + gait.shift;
    foot.y += gait.lift * sine(PI * power(u, 0.85f));
    foot.nod +=
        gait.toe * (0.5f * sine(PI * clamp(2 * u - 1, 0, 1)) - sine(PI * clamp(1.5f * u, 0, 1)));
}

Pose pose_at(const Rig& rig, const Clip& clip, const ClipPoses& poses, float time) {
    Pose pose(rig.parts.size());
    for (size_t part = 0; part < pose.size(); ++part)
        pose[part] = part_at(clip, poses, part, time_behind(clip, time, rig.parts[part].lag));
    // Added last and from the clip's own time, so a part's lag doesn't shift the steps.
    for (const Foot& foot : clip.gait.feet) {
        Channels& channels = pose[size_t(part_named(rig, foot.part))];
        foot_step(channels, clip.gait, time / clip.seconds - foot.lands);
    }
    return pose;
}

void stand_on_floor(const Rig& rig, std::vector<Placement>& placements, Floor floor) {
    const float low = lowest_point(rig, placements);
    const bool sunk = floor == ABOVE && low < -0.2f;
    if (floor != TOUCH && !sunk) return;
    for (Placement& placement : placements) placement.move.y -= low;
}

// How a part differs from rest, seen from its parent.
std::string key_text(const Rig& rig, const std::vector<Placement>& placements, size_t number,
                     int decimals) {
    const Part& part = rig.parts[number];
    const Placement here = placements[number];
    const Placement parent = part.parent < 0 ? Placement{} : placements[size_t(part.parent)];
    // Undoes the parent's turn. A shift common to all parts, such as that of `stand_on_floor`,
    // cancels out for a part with a parent and shows in the key of one without.
    const Mat3 to_parent = transposed(parent.turn);
    const Quat q = quat_of(to_parent * here.turn);
    const Vec move = to_parent * (here * part.pivot - parent.move) - part.pivot;
    std::string key = fmt::format("k {} {} {} {}", number_text(q.x, 3), number_text(q.y, 3),
                                  number_text(q.z, 3), number_text(q.w, 3));
    if (length(move) > 0.03f) key += " " + place_text(move, decimals);
    return key + "\n";
}

}  // namespace

std::string clip_text(const Rig& rig, const Clip& clip, int decimals) {
    ClipPoses poses;
    for (const Row& row : clip.rows) poses.rows.push_back(pose_of(rig, row.pose));
    for (const Wave& wave : clip.waves) poses.waves.push_back(pose_of(rig, wave.pose));

    const bool sways = clip.loop && clip.rows.size() < 2 && clip.gait.feet.empty();
    const float rate = sways ? 6 : 12;
    const int steps = clip.keys ? clip.keys : std::max(2, ceil_to<int>(clip.seconds * rate));
    // A loop leaves out the last step, which would repeat the first. At 12 steps a second, 1.5
    // seconds give 18 frames in a loop and 19 in a clip that ends.
    const int frames = clip.loop ? steps : steps + 1;
    std::vector<std::vector<std::string>> tracks(rig.parts.size());
    for (int frame = 0; frame < frames; ++frame) {
        const float time = clip.seconds * float(frame) / float(steps);
        std::vector<Placement> placements = parts_place(rig, pose_at(rig, clip, poses, time));
        stand_on_floor(rig, placements, clip.floor);
        for (size_t part = 0; part < tracks.size(); ++part)
            tracks[part].push_back(key_text(rig, placements, part, decimals));
    }

    std::string text =
        fmt::format("clip {} {} {} {}\n", clip.name, number_text(float(steps) / clip.seconds, 4),
                    frames, clip.loop ? "loop" : "once");
    if (clip.stride > 0) text += fmt::format("stride {}\n", number_text(clip.stride, 2));
    for (const Event& event : clip.events)
        text += fmt::format("event {} {}\n", number_text(event.at, 3), event.name);
    for (size_t part = 0; part < tracks.size(); ++part) {
        std::vector<std::string>& keys = tracks[part];
        // Compared as text, so differences lost in rounding don't cost a still part its single
        // key. When that key is rest, the track is left out.
        if (std::ranges::count(keys, keys[0]) == long(keys.size())) keys.resize(1);
        if (keys.size() == 1 && keys[0] == "k 0 0 0 1\n") continue;
        text += fmt::format("track {}\n{}", rig.parts[part].name, fmt::join(keys, ""));
    }
    return text;
}
