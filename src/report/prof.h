#pragma once

#include "base/instants.h"
#include "gfx/view.h"

// Where the time of a frame goes. Nothing is measured while the profiler is off.

// On or off, with nothing measured yet.
void profiler_toggle(ProfilerStats& stats);

void profiler_begin_frame(ProfilerStats& stats);

// The frame began at that instant and is over.
void profiler_end_frame(ProfilerStats& stats, Instant frame_start);
