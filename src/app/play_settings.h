#pragma once

#include "hud/style_panel.h"

// Hands on what the look's light set says of sound, voices and the screen to those who read it in
// the program's settings.
void settings_hand_on(const LookValues& values);
