/*
 * Lets dead machines fall on a flat floor and on steps, prints how well each came to rest, and
 * draws them on one sheet. falls_show picks the rigs and watches the falls in parallel; each
 * fall_watch runs a ragdoll of its own and keeps only poses and a verdict. The drawing comes
 * afterwards, one picture at a time, from those stored poses. Falls are numbered so that i / 2 is
 * the rig and i % 2 the ground, and watching, printing and drawing all count on this.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <vector>

#include "base/parallel.h"
#include "enemies/dying.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "fall.h"
#include "game/game.h"
#include "levels/world.h"
#include "show.h"
#include "studio.h"

namespace {

constexpr int SIDE = 240;  // of one picture
constexpr int ACROSS = 8;
constexpr int TICKS = 60 * 8;
// What is shown of one body, in ticks. Of many only the last one.
constexpr std::array<int, ACROSS> MOMENTS{0, 12, 24, 36, 54, 80, 120, TICKS};

// Makes a flat four-sided face out of two triangles, 0 1 2 and 0 2 3. Each corner gets its own
// position, normal and binding, so one index serves for both position and corner; this holds only
// while both lists are equally long.
void face_add(Rig& rig, std::array<Vec3, 4> corners, Vec3 normal) {
    const auto first = uint16_t(rig.positions.size());
    for (const Vec3 corner : corners) {
        rig.corners.push_back({normal, uint16_t(rig.positions.size())});
        rig.positions.push_back(corner);
        rig.bindings.push_back({});
    }
    for (const int k : {1, 2}) {
        const std::array used{first, uint16_t(first + k), uint16_t(first + k + 1)};
        rig.faces.push_back({.fill = 0x3A3C3C, .vertex = used, .corner = used});
    }
}

// The steps as a model. The lowest floor is that of the studio.
Rig steps_rig(const Level& level, Vec3 middle) {
    Rig rig;
    // Shifted by the same middle as the body in fall_picture, so that body and steps still fit
    // together. Heights are not shifted.
    const float front = -middle.z, back = front + float(level.height) * CELL_SIZE;
    for (int x = 0; x < int(level.width); ++x) {
        const float floor = world_floor_at(level, {x, 0}), next = world_floor_at(level, {x + 1, 0});
        const float left = float(x) * CELL_SIZE - middle.x, right = left + CELL_SIZE;
        if (floor > 0)
            face_add(rig,
                     {
                         {{left, floor, front},
                          {left, floor, back},
                          {right, floor, back},
                          {right, floor, front}}
            },
                     {0, 1, 0});
        // Only where the floor drops toward positive x. The eye stands on that side, so the face
        // of a step that rises that way would be turned away from it.
        if (floor > next)
            face_add(rig,
                     {
                         {{right, floor, front},
                          {right, floor, back},
                          {right, next, back},
                          {right, next, front}}
            },
                     {1, 0, 0});
    }
    return rig;
}

using Pose = std::vector<PartMatrix>;

StudioPicture fall_picture(const Rig& rig, const Level& level, Pose pose) {
    // The mean of the part centres as posed, each weighing 1 / n, which needs a part centre for
    // every matrix of the pose.
    Vec3 middle;
    for (size_t i = 0; i < pose.size(); ++i)
        middle += pose[i] * rig.part_centres[i] * (1 / float(pose.size()));
    // Centred sideways only: with its height kept, a body that sinks in or hovers shows as such.
    for (PartMatrix& matrix : pose) matrix.translation -= at_height(middle, 0);
    const Rig steps = steps_rig(level, middle);
    const float reach = std::max(rig.radius, rig.height / 2);
    const Vec3 look{0, middle.y, 0};
    return studio_lit(
        {
            {.rig = &rig,   .pose = pose},
            {.rig = &steps, .pose = {{}}}
    },
        {.eye = look + Vec3{reach * 1.5f, reach * 2.5f, reach * 5}, .middle = look, .zoom = 7.5f},
        SIDE, SIDE);
}

struct Fall {
    std::vector<Pose> poses{};
    float still_at = 0;  // seconds, 0 for never
    FallFaults faults{};
};

// Large machines lose limbs, as they do in the game.
void limbs_tear(Ragdoll& ragdoll, const NamedRig& rig) {
    for (const MachineNames& names : MACHINE_NAMES) {
        // Goes on only for a large kind that uses this rig as a model; other rigs keep their
        // joints.
        if (!std::ranges::count(names.model, rig.name) || !is_large_kind(names.kind)) continue;
        const auto& remains = remains_of(names.kind);
        // A bit above the middle: a machine 200 high is torn at 110, straight above or below its
        // first body.
        const float height = 0.55f * stats_of(names.kind).height;
        const Vec3 chest = ragdoll.bodies[0].position;
        ragdoll_break_joints(ragdoll, {chest.x, height, chest.z}, remains.limb_speed,
                             remains.limb_share);
    }
}

Fall fall_watch(const NamedRig& rig, const Level& level, std::span<const int> moments) {
    Fall fall;
    // Taken without a check, because rigs_chosen has dropped the rigs for which fall_begin gives
    // nothing.
    Ragdoll ragdoll = *fall_begin(rig, level);
    limbs_tear(ragdoll, rig);
    // A pose is kept before its tick is stepped, so moment 0 shows the body before it moves,
    // though already torn. The end is included, else the picture at TICKS would be missing and
    // falls_show would count one too many.
    for (int tick = 0; tick <= TICKS; ++tick) {
        if (std::ranges::count(moments, tick))
            fall.poses.push_back(ragdoll_bone_matrices(ragdoll, 1));
        ragdoll_step(ragdoll, TICK, level);
        // Only the first time counts, as 0 means that it has not come to rest yet.
        if (ragdoll.frozen && fall.still_at == 0) fall.still_at = ragdoll.age;
    }
    fall.faults = fall_judge(rig.rig, ragdoll, level);
    return fall;
}

// The rigs that leave a body: those asked for, else one of each kind.
std::vector<const NamedRig*> rigs_chosen(Words words, const Level& level) {
    std::vector<const NamedRig*> chosen;
    for (const NamedRig& rig : rigs_shared()) {
        // The variants are left out only when nothing was named; asked for by name they are shown
        // too.
        const bool asked = words.empty() ? !rig.name.ends_with("_armoured") &&
                                               !rig.name.ends_with("_champion") &&
                                               !rig.name.starts_with("marine_")
                                         : std::ranges::count(words, rig.name) > 0;
        if (asked && fall_begin(rig, level)) chosen.push_back(&rig);
    }
    return chosen;
}

int falls_show(Words words) {
    std::string path = "falls.png";
    // Taken off the words before the rigs are chosen, so that a lone file name still means all the
    // usual rigs.
    if (!words.empty() && words.back().ends_with(".png")) {
        path = words.back();
        words = words.first(words.size() - 1);
    }
    const std::array grounds{fall_ground(0), fall_ground(24)};
    const auto rigs = rigs_chosen(words, grounds[0]);
    // With names each fall fills a row of eight; without, it gives just its last moment, and eight
    // falls share a row.
    const auto moments = std::span(MOMENTS).last(words.empty() ? 1 : ACROSS);
    std::vector<Fall> falls(rigs.size() * grounds.size());
    // Fall 5 is rig 2 on the steps. Each call writes only its own element of a list that is
    // already full size, so no lock is needed.
    parallel_for(falls.size(),
                 [&](size_t i) { falls[i] = fall_watch(*rigs[i / 2], grounds[i % 2], moments); });

    const int pictures = int(falls.size() * moments.size());
    // Rounded up to whole rows: 11 pictures need (11 + 7) / 8 = 2.
    StudioPicture sheet = picture_new(ACROSS * SIDE, (pictures + ACROSS - 1) / ACROSS * SIDE);
    int place = 0;
    for (size_t i = 0; i < falls.size(); ++i) {
        const auto& [gap, bend, depth] = falls[i].faults;
        fmt::print(
            "{:<26} {:<6} still after {:.1f} s  gap {:4.2f}  bent {:4.1f} too far  {:4.1f} deep\n",
            rigs[i / 2]->name, i % 2 ? "steps" : "floor", falls[i].still_at, gap, bend, depth);
        for (const Pose& pose : falls[i].poses) {
            picture_paste(sheet, fall_picture(rigs[i / 2]->rig, grounds[i % 2], pose),
                          place % ACROSS * SIDE, place / ACROSS * SIDE);
            ++place;
        }
    }
    picture_save(sheet, path);
    return 0;
}

const bool added = show_add({"falls", "[RIG ...] [PNG]",
                             "how dead machines come to lie on a floor and on steps", falls_show});

}  // namespace
