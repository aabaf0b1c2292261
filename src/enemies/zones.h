#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "base/few.h"
#include "base/vectors.h"
#include "enemies/machine.h"
#include "rigs/rig.h"

// The places on a machine that break off, or that hurt it most.

enum class ZoneClass : uint8_t { weapon, armour, head, weak_spot };

struct MachineZone {
    Few<std::string_view, 3> parts{};  // of the rig; the first that it has carries the zone
    Few<MachineState, 4> states{};     // in which a weak spot is open
    Vec3 offset{};                     // forward, up, to the side: where a rig has no such part
    float radius = 0;
    int points = 0;    // hits it takes
    uint8_t mask = 0;  // zones whose loss opens a weak spot for good
    ZoneClass zone_class = ZoneClass::armour;
    bool head_falls = false;  // without this head the machine dies
};

// At most five. Coils and serpents have none.
std::span<const MachineZone> machine_zones(MachineKind kind);

// Whether a shot there counts.
bool machine_zone_alive(const Machine& machine, size_t zone);

struct ZonePoint {
    size_t zone = 0;
    Vec3 point{};
};
// The living zones in the world; `rig` may be null.
std::vector<ZonePoint> machine_zone_points(const Rig* rig, const Machine& machine);

// The middles of some parts of the posed rig in the world.
std::vector<Vec3> machine_part_points(const Rig& rig, const Machine& machine,
                                      std::span<const size_t> parts);

// 1 for each part of the rig that the machine has lost.
std::vector<uint8_t> machine_hidden_parts(const Rig& rig, const Machine& machine);

// How a machine stands: where its rig faces, and how body and head bend toward what it looks at.
// The same for shots, muzzles, ragdolls and drawing.
struct MachineStance {
    float yaw = 0;
    PartBends bends{};
};
MachineStance machine_stance(const Rig* rig, const Machine& machine);

// What it does now, as layers of its rig's clips.
std::vector<ClipLayer> machine_layers(const Rig& rig, const Machine& machine);
