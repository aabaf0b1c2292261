#pragma once

#include <cstdint>
#include <vector>

#include "levels/levels.h"

// What the sectors from `first` up to, but not including, `end` place of machines, in their order.
// Builds every one of them: only for when it is needed.
std::vector<MachineKind> level_range_machine_kinds(uint32_t first, uint32_t end);
