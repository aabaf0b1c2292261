#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "enemies/spine.h"
#include "rigs/rig.h"

// Coils and serpents are chains of links, each with a rig of its own. Head first, tail last.

std::vector<SegmentKind> coil_segment_kinds(MachineKind kind);

// The rig of each link.
std::vector<std::string_view> body_segment_part_names(MachineRank rank, MachineKind kind);

// All links as one rig without clips. Its parts are called "0:chassis", "1:chassis" ...
Rig coil_rig_join(MachineRank rank, MachineKind kind);

// What "coil", "serpent_champion" and their like mean; they have no text of their own.
struct ChainBodyName {
    MachineRank rank = MachineRank::common;
    MachineKind kind = MachineKind::none;
};
std::optional<ChainBodyName> chain_body_named(std::string_view name);
