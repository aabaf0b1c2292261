#pragma once

#include "audio/ears.h"
#include "base/few.h"

// One sound of several that belong together, such as a crack and the clatter after it.
struct SoundNote {
    Sound sound{};
    float gain = 1;
    float pitch = 1;
    float delay = 0;  // seconds
};
using Notes = Few<SoundNote, 4>;

// All of them in one place, higher or lower.
void notes_emit(EarsState& ears, const Game& game, Vec3 source, const Notes& notes,
                float pitch = 1);
