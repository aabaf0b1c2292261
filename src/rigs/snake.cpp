/*
 * Builds one rig out of the rigs of a chain's links. coil_segment_kinds lays down the row of
 * segments, body_segment_part_names turns it into rig names, and coil_rig_join loads each
 * different rig once and appends it for every link that uses it. The links are joined by number
 * only: link_append shifts the indices of each by what the joined rig already holds. Nothing here
 * moves a link to its place in the body.
 */
#include "rigs/snake.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "base/fatal.h"

namespace {

// These limits keep the joined indices within the uint8_t of the bindings and the uint16_t of the
// faces and corners, to which link_append casts them.
constexpr size_t MOST_PARTS = 256;
constexpr size_t MOST_VERTICES = 65535;
constexpr size_t MOST_CORNERS = 65536;

// The rig of a link by rank; serpents look the same in all of them.
std::string_view link_name(MachineRank rank, MachineKind kind, SegmentKind segment) {
    // Indexed by the value of the segment, as the lists below are by that of the rank, so their
    // order has to match the enums.
    constexpr std::string_view SERPENT[] = {"serpent_head", "serpent_seg", "serpent_seg_vent",
                                            "serpent_tail"};
    constexpr std::string_view COIL_HEAD[] = {"coil_head", "coil_head_armoured",
                                              "coil_head_champion"};
    constexpr std::string_view COIL_LINK[] = {"coil_seg", "coil_seg_armoured", "coil_seg_champion"};
    if (kind == MachineKind::serpent) return SERPENT[size_t(segment)];
    if (segment == SegmentKind::head) return COIL_HEAD[size_t(rank)];
    if (segment == SegmentKind::tail) return "coil_tail";
    return COIL_LINK[size_t(rank)];
}

void link_append(Rig& rig, const Rig& link, size_t number) {
    // Taken before anything is appended, since they are the offsets for all that follows. If the
    // rig holds 3 parts, part 0 of this link becomes part 3.
    const size_t parts = rig.parts.size(), vertices = rig.positions.size();
    const size_t corners = rig.corners.size();
    if (parts + link.parts.size() > MOST_PARTS) fatal("a joined rig has at most 256 parts");
    if (vertices + link.positions.size() > MOST_VERTICES ||
        corners + link.corners.size() > MOST_CORNERS)
        fatal("a joined rig has too many vertices");

    for (const RigPart& part : link.parts) {
        const auto parent = part.parent ? std::optional(*part.parent + parts) : std::nullopt;
        rig.parts.push_back({parent, fmt::format("{}:{}", number, part.name), part.pivot});
    }
    rig.positions.insert(rig.positions.end(), link.positions.begin(), link.positions.end());
    for (const auto [a, b, weight] : link.bindings)
        rig.bindings.push_back({uint8_t(a + parts), uint8_t(b + parts), weight});
    for (const auto& [normal, vertex] : link.corners)
        rig.corners.push_back({normal, uint16_t(vertex + vertices)});
    // A copy, as the ropes below are: the same link may be appended again and must keep its own
    // indices.
    for (RigFace face : link.faces) {
        for (uint16_t& vertex : face.vertex) vertex = uint16_t(vertex + vertices);
        for (uint16_t& corner : face.corner) corner = uint16_t(corner + corners);
        rig.faces.push_back(face);
    }
    rig.part_centres.insert(rig.part_centres.end(), link.part_centres.begin(),
                            link.part_centres.end());
    for (const size_t plate : link.plates) rig.plates.push_back(plate + parts);
    for (RigRope rope : link.ropes) {
        rope.part += parts;
        if (rope.end) rope.end->part += parts;
        rig.ropes.push_back(rope);
    }
    rig.radius = std::max(rig.radius, link.radius);
    rig.height = std::max(rig.height, link.height);
}

}  // namespace

std::vector<SegmentKind> coil_segment_kinds(MachineKind kind) {
    const bool serpent = kind == MachineKind::serpent;
    std::vector<SegmentKind> kinds(serpent ? 24 : 12, SegmentKind::plain);
    kinds.front() = SegmentKind::head;
    kinds.back() = SegmentKind::tail;
    // Vents fall on links 3, 7, 11, 15 and 19 of the 24, clear of head and tail.
    if (serpent)
        for (size_t vent = 0; vent < 5; ++vent) kinds[3 + 4 * vent] = SegmentKind::vent;
    return kinds;
}

std::vector<std::string_view> body_segment_part_names(MachineRank rank, MachineKind kind) {
    std::vector<std::string_view> names;
    for (const SegmentKind segment : coil_segment_kinds(kind))
        names.push_back(link_name(rank, kind, segment));
    return names;
}

Rig coil_rig_join(MachineRank rank, MachineKind kind) {
    const std::vector<std::string_view> names = body_segment_part_names(rank, kind);
    // The keys are views of the string literals in link_name, so they outlive the vector of names.
    std::map<std::string_view, Rig> links;
    for (const std::string_view name : names) {
        if (links.contains(name)) continue;
        auto link = rig_load(name);
        if (!link) fatal(fmt::format("no {}.rig", name));
        links.emplace(name, std::move(*link));
    }
    Rig rig;
    // The head's texture serves the whole rig, as link_append takes none over; the other links
    // have to fit it.
    rig.texels = links[names[0]].texels;
    rig.tex_size = links[names[0]].tex_size;
    for (size_t i = 0; i < names.size(); ++i) link_append(rig, links[names[i]], i);
    return rig;
}

std::optional<ChainBodyName> chain_body_named(std::string_view name) {
    MachineRank rank = MachineRank::common;
    if (name.ends_with("_armoured")) rank = MachineRank::armoured;
    if (name.ends_with("_champion")) rank = MachineRank::champion;
    // Both suffixes have 9 characters, so one length serves for either; a new rank with another
    // length would need its own. Only one suffix is taken off: "coil_armoured_champion" leaves
    // "coil_armoured", which names nothing.
    if (rank != MachineRank::common) name.remove_suffix(std::string_view("_champion").size());
    if (name == "coil") return ChainBodyName{rank, MachineKind::coil};
    if (name == "serpent") return ChainBodyName{rank, MachineKind::serpent};
    return {};
}
