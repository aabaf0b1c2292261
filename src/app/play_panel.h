#pragma once

#include "app/play.h"
#include "render/style_panel.h"

// Opens and closes the look panel and hands it its keys and the mouse, once a frame.
void look_panel_step(App& app, const FrameInput& input, LookPanel& look, float seconds);
