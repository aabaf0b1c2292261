#pragma once

#include "app/play.h"
#include "render/style_panel.h"

// The menu's keys, mouse and actions, once a frame while it is open. Without a look panel its
// settings last for this run alone.
void menu_step(App& app, const FrameInput& input, LookPanel* look, FrameOutput& out);

// Opens the main page. Keys that are held now do not act in it.
void menu_open(App& app);
