#pragma once

#include "app/play.h"

// The menu's keys, mouse and actions, once a frame while it is open.
void menu_step(App& app, const FrameInput& input, FrameOutput& out);

// Opens the main page. Keys that are held now do not act in it.
void menu_open(App& app);
