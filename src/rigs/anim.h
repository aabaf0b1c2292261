#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "rigs/rig.h"

// What somebody is doing, in words that know no rig: an action and how far it has come.
struct ActionRequest {
    std::string_view action = "idle";  // a constant of the program
    std::span<const float> marks{};    // phases at which the clip's blows have to fall, rising
    float phase = 0;                   // 0 at its start, 1 at its end
    float weight = 1;
};

// The action now and the one before, while they cross-fade.
struct ActionClips {
    ActionRequest clip{};
    ActionRequest prev_clip{};
    float clip_time = 0.12f;  // seconds since the change
    float clip_blend = 0;     // length of the cross-fade
    float anim_clock = 0;     // modulo 1000
};

// Seconds from the first key to the last one, of a loop to where it begins again.
float clip_length(const RigClip& clip);

struct ClipMoment {
    size_t clip = 0;
    float time = 0;
};

// The clip in which a rig shows an action: its own, or what comes closest. None when it has
// neither.
std::optional<ClipMoment> anim_resolve_action_clip(std::span<const RigClip> clips,
                                                   std::string_view action, float phase,
                                                   std::span<const float> marks);

// The layers of a pose; actions that the rig cannot show are left out.
std::vector<ClipLayer> anim_layers_from_actions(std::span<const RigClip> clips,
                                                std::span<const ActionRequest> requests);
