/*
 * Feeds even frame times to auto_quality_add and checks when light mode comes on and whether it
 * holds. Each case starts from a fresh AutoQuality and has two runs of frames, the second going on
 * from the state of the first.
 */
#include "render/auto_quality.h"

#include <gtest/gtest.h>

TEST(AutoQuality, SwitchesWhenFramesTakeTooLongAndBackWhenThereIsTime) {
    struct Case {
        QualityLimits limits;
        float ms;
        float later;  // ms once it has switched
        bool light;   // after 5 seconds
        bool stays;   // after 20 more
    };
    const Case cases[] = {
        {LIMITS_TIMED_CARD, 12.9f, 6,  false, false},
        {LIMITS_TIMED_CARD, 14,    6,  true,  false},
        {LIMITS_TIMED_CARD, 14,    7,  true,  true },
        {LIMITS_CARD,       17,    1,  false, false},
        {LIMITS_CARD,       19,    1,  true,  true },
        {LIMITS_PROCESSOR,  34,    25, true,  true },
        {LIMITS_PROCESSOR,  34,    19, true,  false},
    };
    for (const auto& [limits, ms, later, light, stays] : cases) {
        AutoQuality quality;
        // 300 frames of 1/60 make 5 seconds. The cost changes to `later` in the very frame after
        // the switch.
        for (int frame = 0; frame < 300; ++frame)
            auto_quality_add(quality, limits, quality.light_mode ? later : ms, 1.0f / 60);
        EXPECT_EQ(quality.light_mode, light) << ms;
        // Uses `later` even where light mode never came on.
        for (int frame = 0; frame < 1000; ++frame)
            auto_quality_add(quality, limits, later, 1.0f / 60);
        EXPECT_EQ(quality.light_mode, stays) << ms << ' ' << later;
    }
}
