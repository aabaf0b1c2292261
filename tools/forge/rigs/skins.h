#pragma once

#include <array>
#include <cstdint>

#include "kit.h"

// What a skin is made of. Its colours stand on a ramp of six, from dark to light.
struct SkinStats {
    uint32_t colour = 0;  // the fourth of the ramp; painted plates take theirs from the rig
    float level = 0;      // where a plain wall of it stands on the ramp
    float wear = 0;       // how far its rims stand out
    float dirt = 0;       // how cloudy it is
    float texels = 1;     // share of the texels that a hull gets
    bool plated = false;  // large faces show the lines between its plates
};
const SkinStats& skin_stats(Skin skin);

constexpr int RAMP = 6;
using Ramp = std::array<uint32_t, RAMP>;
Ramp skin_ramp(const Rig& rig, Skin skin);

// The step of the steel ramp that is as light as this colour.
int steel_as_light_as(const Rig& rig, uint32_t colour);

// The nearest step to a level.
int ramp_step(float level);
