/*
 * Chooses between full and light drawing from how long frames take. auto_quality_frame turns
 * running totals, or the time since the last call, into milliseconds for auto_quality_add, which
 * gathers them in a window and flips light_mode at a limit. The state must live on between calls,
 * since each time is a difference from the call before.
 */
#include "render/auto_quality.h"

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

namespace {

constexpr float LONGEST_FRAME = 0.25f;
constexpr size_t MOST_FRAMES = 120;
constexpr size_t FEWEST_FRAMES = 60;

// Four frames in five are as fast.
float usual_time(const std::deque<float>& window) {
    std::vector<float> sorted(window.begin(), window.end());
    std::ranges::sort(sorted, [](float a, float b) { return std::strong_order(a, b) < 0; });
    // Of 60 times this takes index 48, so a few slow frames change nothing. The window must not be
    // empty.
    return sorted[4 * sorted.size() / 5];
}

}  // namespace

void auto_quality_add(AutoQuality& quality, const QualityLimits& limits, std::optional<float> ms,
                      float seconds) {
    quality.since_switch += std::min(seconds, LONGEST_FRAME);
    if (ms) quality.window.push_back(*ms);
    while (quality.window.size() > MOST_FRAMES) quality.window.pop_front();
    if (quality.window.size() < FEWEST_FRAMES || quality.since_switch < 3) return;
    const float time = usual_time(quality.window);
    // With a `fast` of 0 this stays false, so light mode is final.
    const bool has_time = time < limits.fast && quality.since_switch > 15;
    if (quality.light_mode ? !has_time : !(time > limits.slow)) return;
    quality.light_mode = !quality.light_mode;
    quality.since_switch = 0;
    // Times from the old mode say nothing about the new one; 60 fresh ones must come first.
    quality.window.clear();
}

void auto_quality_frame(AutoQuality& quality, const QualityLimits& limits, const StageTimes& times,
                        Instant now) {
    const auto before = std::exchange(quality.last_frame, now);
    const auto seconds = float(before ? seconds_between(*before, now) : 0);
    const double sum = std::accumulate(times.sums.begin(), times.sums.end(), 0.0);
    const double spent = sum - std::exchange(quality.last_sum, sum);
    const uint64_t frames =
        times.timed_frames - std::exchange(quality.last_frames, times.timed_frames);
    std::optional<float> ms;
    if (limits.timed) {
        // The card may finish none or several frames between two calls, hence the average.
        if (frames > 0) ms = float(spent / double(frames));
    } else if (seconds > 0 && seconds < LONGEST_FRAME) {
        ms = 1000 * seconds;
    }
    auto_quality_add(quality, limits, ms, seconds);
}
