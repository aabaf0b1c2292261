#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "base/vectors.h"
#include "rigs/rig.h"

// Chains and cables swing for the eye only: drawing moves them, no rule reads them.

struct RopeState {
    std::vector<Vec3> points{};    // from the anchor on, at least 2
    std::vector<Vec3> previous{};  // one substep earlier
    std::optional<Vec3> end{};     // what held the far end, like the next one in the last frame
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
    bool swings = true;  // or each rope is at rest, and loose ones are left out
    uint32_t frame = 0;
    float clock = 0;    // of the moment that the frame shows
    float seconds = 0;  // since the last one
};

// What holds a rope in this frame, and what limits it.
struct RopeHold {
    Vec3 anchor{};
    std::optional<Vec3> end{};  // without one it hangs free
    float rest = 1;             // length of a link
    float radius = 0;
    float floor = 0;  // its height
};

// A rope at rest along these points. What would lie in the floor is laid upon it and pushed out
// along `push`.
RopeState rope_state_new(std::vector<Vec3> points, const RopeHold& hold, Vec2 push);

// Lets it swing for some seconds; for none it only follows what holds it.
void rope_integrate(RopeState& rope, const RopeHold& hold, float seconds);

// Appends the triangles of a rope that runs along these points. `scale` is that of the rig it hangs
// from; `side` is where its first link turns its flat side, a direction; `near` ones are round.
void rope_mesh_build(const RigRope& rope, float scale, std::span<const Vec3> points, Vec3 side,
                     bool near, std::vector<RopeVertex>& out);
