#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "game/game.h"
#include "render_scene/particles.h"
#include "render_scene/scene_dynamic.h"

// Dust under the feet of machines and titans, behind those that rush, and where bodies fall.

struct FootfallState {
    struct Foot {
        size_t part = 0;
        Vec3 sole{};  // its lowest point, at rest
    };
    struct Walker {
        std::array<bool, 6> down{};  // by foot
        MachineState state = MachineState::ready;
        uint32_t seen = 0;  // frame
    };
    struct Giant {
        uint8_t steps = 0;
        bool fallen = false;
    };
    std::map<size_t, std::vector<Foot>> feet{};  // by rig
    std::map<uint8_t, Walker> machines{};        // by id, like the next
    std::map<uint8_t, Giant> titans{};
    std::map<uint8_t, float> wrecks{};  // their pause after an impact, in seconds
    uint64_t sector = 0;                // the entry of the last picture
    uint32_t tick = 0;                  // of it, counted from 1
};

// The dust of this frame. `poses` are those in which the machines are drawn.
std::vector<DustRequest> footfall_step(FootfallState& state, const Game& game,
                                       std::span<const NamedRig> rigs,
                                       const MachineDrawCache& poses);
