#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "render/style_panel.h"

struct FrameLook;
struct Level;
struct Renderer;

// What a palette on the card was made from.
struct PaletteState {
    size_t theme = 0;
    float colours = 0;
    float shift = 0;

    bool operator==(const PaletteState&) const = default;
};

// The settings of the picture: the light set, moved to the dark one where the marine stands in the
// dark, or what the open panel wants to show. Makes the palettes anew when they have changed.
FrameLook frame_look_choose(Renderer& renderer, const LookPanel& panel, const Level& level);

// The light set on its way to the dark one, for shares from 0 to 1.
LookValues look_blend(const LookValues& light, const LookValues& dark, float share);
