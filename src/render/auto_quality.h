#pragma once

#include <cstdint>
#include <deque>
#include <optional>

#include "base/instants.h"
#include "render/render_times.h"

// Watches how long frames take, and draws less when the card cannot keep up.

// Who draws, and from how many milliseconds on it is too slow, or has time to spare.
struct QualityLimits {
    float slow;
    float fast;          // 0: nobody knows, so that it never goes back
    bool timed = false;  // the card tells how long it works, else the whole frame counts
};
constexpr QualityLimits LIMITS_TIMED_CARD{13, 6.5f, true};
constexpr QualityLimits LIMITS_CARD{18, 0};
constexpr QualityLimits LIMITS_PROCESSOR{33, 20};

struct AutoQuality {
    std::deque<float> window{};  // ms of the last frames, at most 120
    std::optional<Instant> last_frame{};
    float since_switch = 0;  // seconds
    bool light_mode = false;
    double last_sum = 0;  // of the card's times, and of how many frames
    uint64_t last_frames = 0;
};

// One frame that took `ms`, where that is known, `seconds` after the one before.
void auto_quality_add(AutoQuality& quality, const QualityLimits& limits, std::optional<float> ms,
                      float seconds);

// The same for a frame that begins now: from the card's own times where there are any.
void auto_quality_frame(AutoQuality& quality, const QualityLimits& limits, const StageTimes& times,
                        Instant now);
