/*
 * Measures how long the phases of a frame take and keeps a short history of whole frames. A frame
 * is begun first, PhaseClock objects then add the time of their blocks, and ending the frame works
 * out the rest and publishes copies for display. All of it shares one ProfilerStats and does
 * nothing while that is off.
 */
#include "report/prof.h"

#include <algorithm>
#include <numeric>
#include <span>

namespace {

void history_add(ProfilerStats& stats, double ms) {
    stats.history[stats.history_index] = ms;
    stats.history_index = (stats.history_index + 1) % stats.history.size();
    stats.history_count = std::min(stats.history_count + 1, stats.history.size());
    // Until the ring is full, the entries in use are the first ones; afterwards it is all of them.
    const auto known = std::span(stats.history).first(stats.history_count);
    stats.average = std::accumulate(known.begin(), known.end(), 0.0) / double(known.size());
    stats.rate = stats.average > 0 ? 1000 / stats.average : 0;
    stats.peak = std::ranges::max(known);
    stats.low = std::ranges::min(known);
}

}  // namespace

PhaseClock::PhaseClock(ProfilerStats& measured, Phase of) : stats(measured), phase(of) {
    if (stats.on) start = instant_now();
}

PhaseClock::~PhaseClock() {
    // Added, not set, so a phase may be split over several blocks of a frame.
    if (stats.on) stats.phase_ms[size_t(phase)] += 1000 * seconds_between(start, instant_now());
}

void profiler_toggle(ProfilerStats& stats) {
    // Read before the reset, which clears the switch too.
    const bool on = !stats.on;
    stats = {};
    stats.on = on;
}

void profiler_begin_frame(ProfilerStats& stats) {
    if (!stats.on) return;
    stats.stages.clear();
    stats.phase_ms = {};
}

void profiler_end_frame(ProfilerStats& stats, Instant start, Instant end) {
    if (!stats.on) return;
    stats.frame_ms = 1000 * seconds_between(start, end);
    const double known = std::accumulate(stats.phase_ms.begin(), stats.phase_ms.end(), 0.0);
    // What no phase claimed: 16 ms with 14 in phases leaves 2. Phases that overlap could exceed
    // the frame, hence the 0.
    stats.remainder = std::max(stats.frame_ms - known, 0.0);
    history_add(stats, stats.frame_ms);
    stats.shown_stages = stats.stages;
    stats.shown_frame_ms = stats.frame_ms;
    stats.shown_phase_ms = stats.phase_ms;
    stats.shown_remainder = stats.remainder;
    stats.shown_ticks = stats.ticks;
}
