#pragma once

#include "render/style_panel.h"

// Hands on what the look's light set says of sound, speed, voices and the screen to those who read
// it there. Other threads do: their records are only locked when something has changed.
void frame_settings_hand_on(const LookValues& values, LookValues& handed_on);
