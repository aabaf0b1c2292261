#pragma once

#include "app/play.h"

// Opens the look panel. Keys that are held now do not act in it.
void look_panel_open(App& app);

// Its keys and the mouse, once a frame, open or not.
void look_panel_step(App& app, const FrameInput& input, float seconds);
