#pragma once

#include "audio/mixer.h"

// A mixer with recordings of its own: every sound is a hum of 300 Hz. Single sounds swell and fade
// within half a second, what the game uses as a loop goes on evenly. Its music is
// a hum and silence.
Mixer small_mixer();
