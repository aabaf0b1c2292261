#pragma once

#include <chrono>

// Points of a clock that only runs forward. The simulation never asks for the time.
using Instant = std::chrono::steady_clock::time_point;

inline Instant instant_now() {
    return std::chrono::steady_clock::now();
}

inline double seconds_between(Instant from, Instant to) {
    return std::chrono::duration<double>(to - from).count();
}

inline Instant instant_after(Instant from, double seconds) {
    return from +
           std::chrono::duration_cast<Instant::duration>(std::chrono::duration<double>(seconds));
}
