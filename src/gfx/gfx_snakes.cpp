/*
 * Tells the drawing code which parts of a chained body to show and where they stand. All of it is
 * worked out from the machine's present state and changes nothing there. The shake depends on the
 * time of death alone, so whoever asks in the same tick gets the same offset.
 */
#include "gfx/gfx_snakes.h"

#include <algorithm>
#include <cmath>

#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/snakes.h"
#include "levels/world.h"

namespace {

constexpr float PIECES_SEEN = 4.8f;  // seconds, then they have sunk into the floor

}  // namespace

bool chain_is_seen(const Machine& machine) {
    // Two clocks end the sight of it: that of the scattered pieces and, once dead, that of the
    // wreck.
    return machine.body && machine.body->spine.pieces_time <= PIECES_SEEN &&
           (machine.alive || machine.death_time <= wreck_time(machine.kind));
}

std::vector<size_t> link_parts_lost(const Machine& machine, size_t segment, const Rig& link) {
    std::vector<size_t> lost;
    // One bit of `broken_zones` for each vent: a value of 5 means that vents 0 and 2 are broken.
    // Names that the rig lacks are passed over.
    for (size_t vent = 0; vent < SERPENT_VENTS; ++vent)
        if (segment == vent_segment(vent) && machine.parts.broken_zones >> vent & 1)
            for (const std::string_view name : {"core", "heart"})
                if (const auto part = rig_part(link, name)) lost.push_back(*part);
    if (segment == 0 && machine.kind == MachineKind::coil && (machine.parts.plates_lost & 1) &&
        !link.plates.empty())
        lost.push_back(link.plates[0]);
    return lost;
}

bool serpent_segment_shown(const Game& game, const ChainBody& body, size_t segment) {
    if (!body.spine.pieces.empty()) return true;
    const Vec3 a = body.spine.joints[segment], b = body.spine.joints[segment + 1];
    // The higher floor is held against the higher joint plus a little over one radius. `joints`
    // must therefore reach one past the segment.
    const float floor =
        std::max(level_floor_at(game.level, ground(a)), level_floor_at(game.level, ground(b)));
    const float margin = 1.1f * segment_radius(body.kind, body.segment_kinds[segment]);
    return floor < std::max(a.y, b.y) + margin;
}

std::vector<SegmentFrame> serpent_segment_points_shaken(const Machine& machine, float tick_blend) {
    if (!machine.body) return {};
    std::vector<SegmentFrame> frames = spine_segment_frames(machine.body->spine, tick_blend);
    const Vec3 shake = machine_death_shake(machine);
    for (SegmentFrame& frame : frames) frame.pos += shake;
    return frames;
}

Vec3 machine_death_shake(const Machine& machine) {
    const float t = machine.death_time;
    if (machine.alive || t >= dying_time(machine.kind)) return {};
    // Grows from 0.6 to 3 while it dies: halfway, a radius of 30 at scale 1 gives 1.8.
    const float strength = (0.6f + 2.4f * std::min(t / dying_time(machine.kind), 1.0f)) *
                           machine_scale(machine) * stats_of(machine.kind).radius / 30;
    // The three rates differ, so the axes do not swing in step. The height takes no negative
    // values, so the shake only lifts the body.
    return Vec3{std::sin(71 * t), 0.5f * std::abs(std::sin(53 * t)), std::sin(89 * t + 1.3f)} *
           strength;
}
