#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "base/vectors.h"

// Chains and cables swing for the eye only: drawing moves them, no rule reads them.

// What holds the far end in this frame.
struct RopeEnd {
    bool has_end = false;
    Vec3 point{};
};

struct RopeState {
    std::vector<Vec3> points{};    // from the anchor on
    std::vector<Vec3> previous{};  // one substep earlier
    bool has_end = false;
    Vec3 end{};
    Vec3 anchor{};
    float last_dt = 1.0f / 60;
    uint32_t last_frame = 0;
};

struct RopeVertex {
    Vec3 position{};
    Vec3 normal{};
    uint32_t colour = 0;
};

// The vertices of one rope in this frame.
struct RopeDraw {
    size_t first = 0;
    size_t count = 0;
    Vec3 position{};
    float mark = 0;
};

struct RopeCache {
    std::vector<RopeVertex> rope_vertices{};
    std::vector<RopeDraw> rope_draws{};
    std::optional<Vec3> view_point{};
    std::map<std::pair<uint64_t, uint64_t>, RopeState> rope_states{};  // by object and rope
    uint32_t frame = 0;
};
