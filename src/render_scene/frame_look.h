#pragma once

#include "hud/style_panel.h"

// The settings of one picture: the light set, moved to the dark one where the marine stands in the
// dark, or what the open panel wants to show.
struct FrameLook {
    LookValues values{};
    LookValues light{};  // both sets as they are, for their palettes
    LookValues dark{};
    float dark_share = 0;
};

// `darkness` from 0 to 1 where the marine stands.
FrameLook frame_look_choose(const LookPanel& panel, float darkness);

// The light set on its way to the dark one, for shares from 0 to 1.
LookValues look_blend(const LookValues& light, const LookValues& dark, float share);
