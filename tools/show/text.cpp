#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/text.h"
#include "rigs/anim.h"
#include "rigs/mesh.h"
#include "rigs/rig.h"
#include "show.h"

namespace {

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
        fmt::print("  {:<32} {:7.1f} {:7.1f} {:7.1f}\n",
                   std::string(size_t(depth_of(rig, i)) * 2, ' ') + rig.parts[i].name, joint.x,
                   joint.y, joint.z);
    }
    for (const RigClip& clip : rig.clips) {
        fmt::print("  {:<16} {:5.2f} s {}", clip.name, clip_length(clip),
                   clip.looping ? "loop" : "once");
        if (clip.stride > 0) fmt::print(", stride {}", clip.stride);
        for (const RigEvent& event : clip.events) fmt::print(", {} {}", event.name, event.time);
        fmt::print("\n");
    }
    if (!rig.ropes.empty()) fmt::print("  {} ropes\n", rig.ropes.size());
}

int text_show(Words words) {
    if (words.size() == 2 && words[0] == "rig") {
        // Read anew, so that a spoilt text is told here.
        if (const auto rig = rig_load(words[1])) {
            rig_print(words[1], *rig);
            return 0;
        }
    }
    if (words.size() == 2 && words[0] == "model") {
        const auto number = text_number<size_t>(words[1]);
        if (number && *number < models_shared().size()) {
            const Model& model = models_shared()[*number];
            fmt::print("{} triangles, {} vertices, {} outermost, {:.1f} high, radius {:.1f}\n",
                       model.faces.size(), model.vertices.size(), model.extremes.size(),
                       model.height, model.radius);
            return 0;
        }
    }
    fmt::print(stderr, "no such text: {}\n", fmt::join(words, " "));
    return 1;
}

const bool added =
    show_add({"text", "rig NAME | model NUMBER", "what a rig or model holds", text_show});

}  // namespace
