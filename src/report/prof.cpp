#include "report/prof.h"

void profiler_toggle(ProfilerStats& stats) {
    const bool on = !stats.on;
    stats = {};
    stats.on = on;
}

void profiler_begin_frame(ProfilerStats& stats) {
    if (!stats.on) return;
    stats.stages.clear();
    stats.hud_stages.clear();
    stats.phase_ms = {};
}

void profiler_end_frame(ProfilerStats&, Instant) {
    // not written yet
}
