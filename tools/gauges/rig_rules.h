#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

// What the game asks of its rigs. A rig that breaks a rule still loads, but looks or plays wrong.

struct ClipRule {
    std::string_view rig{};
    std::string_view clip{};
    float seconds = 0;
    bool loop = false;
    float ground = 0;           // covered in one round of a walk
    std::string_view events{};  // names and times: "mag_out 0.4 mag_in 1.1"
};
std::span<const ClipRule> clip_rules();

// One line for each broken rule, "walk: hip1_foot slides 14.0"; nothing for a good rig.
std::vector<std::string> rig_faults(std::string_view name);
