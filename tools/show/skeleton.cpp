/*
 * Loads a rig by name and prints its sizes, its parts as an indented tree with their joints, its
 * clips with their events, and the number of its ropes.
 */
#include <fmt/format.h>

#include "rigs/anim.h"
#include "rigs/rig.h"
#include "show.h"

namespace {

// Counts the steps up to a part without a parent, which has depth 0. The recursion ends only if
// the parents form no circle.
int depth_of(const Rig& rig, size_t part) {
    const auto parent = rig.parts[part].parent;
    return parent ? depth_of(rig, *parent) + 1 : 0;
}

void rig_print(std::string_view name, const Rig& rig) {
    fmt::print(
        "{}: {} triangles, {} vertices, {} corners, texture {}, {:.1f} high, radius {:.1f}\n", name,
        rig.faces.size(), rig.positions.size(), rig.corners.size(), rig.tex_size, rig.height,
        rig.radius);
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        const Vec3 joint = rig.parts[i].pivot;
        // Two spaces of indent for each step of depth, inside the padded column, so the numbers
        // stay aligned: a part at depth 3 begins six characters further in.
        fmt::print("  {:<32} {:7.1f} {:7.1f} {:7.1f}\n",
                   std::string(size_t(depth_of(rig, i)) * 2, ' ') + rig.parts[i].name, joint.x,
                   joint.y, joint.z);
    }
    for (const RigClip& clip : rig.clips) {
        fmt::print("  {:<16} {:5.2f} s {}", clip.name, clip_length(clip),
                   clip.looping ? "loop" : "once");
        // A clip with a stride of 0 gets no stride in its line.
        if (clip.stride > 0) fmt::print(", stride {}", clip.stride);
        for (const RigEvent& event : clip.events) fmt::print(", {} {}", event.name, event.time);
        fmt::print("\n");
    }
    if (!rig.ropes.empty()) fmt::print("  {} ropes\n", rig.ropes.size());
}

int skeleton_show(Words words) {
    // Read anew, so that a spoilt text is told here.
    const auto rig = words.empty() ? std::nullopt : rig_load(words[0]);
    // Reached without a name as well as with one that doesn't load.
    if (!rig) {
        fmt::print(stderr, "no such rig\n");
        return 1;
    }
    rig_print(words[0], *rig);
    return 0;
}

const bool added =
    show_add({"skeleton", "RIG", "the parts, joints and clips of a rig", skeleton_show});

}  // namespace
