#include "game/drains.h"

#include <algorithm>

#include "base/trig.h"

void pools_step(Game&) {
    // not written yet
}

void pools_contact_step(Game&) {
    // not written yet
}

float pool_flow(const Pool& pool) {
    constexpr float QUIET = 0.175f;  // of the valve's turn
    if (pool.valve_open < QUIET) return 0;
    const float grown =
        0.7f * power(pool.drained, 0.6f) + 0.3f * (pool.valve_open - QUIET) / 0.825f;
    return std::min((1 - pool.drained) / 0.08f, 1.0f) * std::min(grown, 1.0f);
}

void pools_steam_step(Game&, float) {
    // not written yet
}

void pool_mark_flooded_cells(Game&, size_t) {
    // not written yet
}
