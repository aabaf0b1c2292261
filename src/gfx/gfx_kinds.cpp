/*
 * Builds sectors and turns the things placed in them into machine kinds, repeats included.
 */
#include "gfx/gfx_kinds.h"

#include <algorithm>

#include "game/sectors.h"

std::vector<MachineKind> level_range_machine_kinds(uint32_t first, uint32_t end) {
    std::vector<MachineKind> kinds;
    for (uint32_t index = first; index < end; ++index) {
        for (const Thing& thing : level_build(index).things) {
            // The place in the table is the number of the kind; things not found there are
            // skipped.
            const auto kind = std::ranges::find(SPAWN_KIND_OF, thing.kind);
            if (kind != SPAWN_KIND_OF.end()) {
                kinds.push_back(MachineKind(kind - SPAWN_KIND_OF.begin()));
            }
        }
    }
    return kinds;
}
