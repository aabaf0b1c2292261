/*
 * Derives from the names and pivots of a rig at rest which parts make up its legs, pads and
 * pistons, and how far apart its hips lie. The legs are collected first, because the pistons are
 * matched through the tags of each leg and the span through their hips. The result depends on the
 * rig alone, so a caller can keep it.
 */
#include <algorithm>
#include <limits>
#include <optional>

#include "rigs/footing_layout.h"

namespace {

// Must not exceed the number of offsets in FootState, which are indexed by leg.
constexpr size_t MOST_LEGS = 6;
constexpr std::string_view FOOT = "_foot", SHIN = "_shin", ROD = "_rod";

// "hind" of "hind_foot".
std::optional<std::string> stem_of(std::string_view name, std::string_view ending) {
    if (!name.ends_with(ending)) return {};
    return std::string(name.substr(0, name.size() - ending.size()));
}

std::vector<uint8_t> leg_tags(const Rig& rig, const Leg& leg) {
    std::vector<uint8_t> tags(rig.parts.size());
    for (size_t i = 0; i < tags.size(); ++i) {
        const auto parent = rig.parts[i].parent;
        // A part without a role of its own moves with its parent, so a claw on the foot gets 3
        // too. This relies on parents standing before their children in the rig; a later parent
        // would still read as 0.
        tags[i] = i == leg.upper  ? 1
                  : i == leg.shin ? 2
                  : i == leg.foot ? 3
                  : parent        ? tags[*parent]
                                  : 0;
    }
    return tags;
}

float sole_depth(const Rig& rig, size_t foot) {
    // Starting from the centre keeps the depth from going negative, and gives 0 for a foot without
    // vertices of its own.
    float lowest = rig.part_centres[foot].y;
    for (size_t i = 0; i < rig.bindings.size(); ++i)
        if (rig.bindings[i].a == foot) lowest = std::min(lowest, rig.positions[i].y);
    return rig.part_centres[foot].y - lowest;
}

std::optional<Leg> leg_of(const Rig& rig, size_t foot) {
    const auto stem = stem_of(rig.parts[foot].name, FOOT);
    if (!stem) return {};
    const auto upper = rig_part(rig, *stem);
    const auto shin = rig_part(rig, *stem + std::string(SHIN));
    if (!upper || !shin) return {};
    Leg leg{.upper = *upper, .shin = *shin, .foot = foot, .lift = sole_depth(rig, foot)};
    // Only after the three parts are set, as the tags are worked out from them.
    leg.tags = leg_tags(rig, leg);
    const Vec3 hip = rig.parts[*upper].pivot;
    const Vec3 down = unit_vector(rig.parts[foot].pivot - hip);
    const Vec3 knee = rig.parts[*shin].pivot - hip;
    // The part of the knee's offset that is square to the line from hip to foot. With the hip at
    // (0, 40), the foot at (0, 0) and the knee at (6, 20), (6, 0) remains, and so the direction
    // (1, 0).
    leg.knee_dir = unit_vector(knee - down * dot(knee, down));
    return leg;
}

struct LegJoint {
    size_t above = 0;
    size_t below = 0;
};

// Across the nearest joint of the segment that carries the rod.
std::optional<LegRod> rod_of(const Rig& rig, const Leg& leg, size_t part) {
    const auto stem = stem_of(rig.parts[part].name, ROD);
    const auto cylinder = stem ? rig_part(rig, *stem) : std::nullopt;
    // A rod that is not on this leg is left for the leg that carries it. The check also has to
    // precede the lookup below, which subtracts 1 from the tag.
    if (!cylinder || leg.tags[part] == 0) return {};
    const size_t carrier = std::array{leg.upper, leg.shin, leg.foot}[leg.tags[part] - 1u];
    LegRod rod{.cylinder = *cylinder,
               .rod = part,
               .carrier = carrier,
               .cylinder_pivot = rig.parts[*cylinder].pivot,
               .rod_pivot = rig.parts[part].pivot};
    float nearest = std::numeric_limits<float>::max();
    for (const auto& [above, below] : {
             // A joint lies at the pivot of its lower part. Part 0 stands for the body above the
             // hip.
             LegJoint{0,         leg.upper},
             {leg.upper, leg.shin },
             {leg.shin,  leg.foot }
    }) {
        const float distance = length(rig.parts[below].pivot - rod.rod_pivot);
        // Only joints at an end of the carrier count, and the nearest wins: a rod on the shin, 4
        // from the knee and 15 from the ankle, gets the thigh as its far side.
        if ((above != carrier && below != carrier) || distance >= nearest) continue;
        nearest = distance;
        rod.far = above == carrier ? below : above;
    }
    return rod;
}

float hips_span(const Rig& rig, const std::vector<Leg>& legs) {
    // A span of 0 switches pitching off: for one or two legs, and below for hips that lie within
    // 12 of each other.
    if (legs.size() < 3) return 0;
    const auto hip = [&](const Leg& leg) { return rig.parts[leg.upper].pivot.x; };
    const auto [back, front] = std::ranges::minmax(legs, {}, hip);
    const float span = hip(front) - hip(back);
    return span > 12 ? span : 0;
}

}  // namespace

LegLayout leg_layout_of(const Rig& rig) {
    LegLayout layout;
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        const std::string_view name = rig.parts[i].name;
        if (name.starts_with("pad_") || name == "heel") layout.pads.push_back(i);
        const auto leg = leg_of(rig, i);
        // Legs keep the order of their foot parts, and their index here is also that of their
        // offset in the state.
        if (leg && layout.legs.size() < MOST_LEGS) layout.legs.push_back(*leg);
    }
    for (const Leg& leg : layout.legs)
        for (size_t i = 0; i < rig.parts.size(); ++i)
            if (const auto rod = rod_of(rig, leg, i)) layout.rods.push_back(*rod);
    layout.span = hips_span(rig, layout.legs);
    return layout;
}
