#pragma once

#include "gfx/view.h"

// Draws where the time of the last frame went, while the profiler is on.
void profiler_overlay_draw(Canvas& canvas, const ProfilerStats& stats);
