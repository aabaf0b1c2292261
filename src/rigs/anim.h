#pragma once

#include <span>
#include <string_view>

// What somebody is doing, in words that know no rig: an action and how far it has come.
struct ActionRequest {
    std::string_view action = "idle";  // a constant of the program
    std::span<const float> marks{};    // phases at which the clip's blows have to fall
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
