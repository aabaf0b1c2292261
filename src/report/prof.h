#pragma once

#include <cstdint>

#include "base/instants.h"
#include "gfx/view.h"

// Where the time of a frame goes. Nothing is measured while the profiler is off.

// The parts of a frame, in the order of `phase_ms`.
enum class Phase : uint8_t { audio, input, net, ticks, sends, render, blit, present };

// Adds the time of its block to that phase.
class PhaseClock {
public:
    PhaseClock(ProfilerStats& measured, Phase of);
    ~PhaseClock();
    PhaseClock(const PhaseClock&) = delete;
    PhaseClock& operator=(const PhaseClock&) = delete;

private:
    ProfilerStats& stats;
    Phase phase;
    Instant start{};
};

// On or off, with nothing measured yet.
void profiler_toggle(ProfilerStats& stats);

void profiler_begin_frame(ProfilerStats& stats);

// The frame began at the first instant and is over at the second. What was measured is shown until
// the next one ends.
void profiler_end_frame(ProfilerStats& stats, Instant start, Instant end);
