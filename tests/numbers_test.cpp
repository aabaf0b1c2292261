/*
 * Checks the number helpers at their edges: conversions that stop at the limits of the target
 * type, angles, the game's own trigonometry, hashes and random draws. The trigonometry is measured
 * against the C library, the hashes and draws against fixed values. A changed bit in those would
 * show here first.
 */
#include "base/numbers.h"

#include <gtest/gtest.h>

#include <cstdint>

#include "base/hashes.h"
#include "base/random.h"
#include "base/trig.h"

TEST(Numbers, ConversionsHoldToTheRange) {
    constexpr float NOT_A_NUMBER = std::numeric_limits<float>::quiet_NaN();
    EXPECT_EQ(truncate_to<uint8_t>(300.0f), 255);
    EXPECT_EQ(truncate_to<uint8_t>(-1.5f), 0);
    // The float is 2^31, one more than INT32_MAX, where a plain cast would be undefined.
    EXPECT_EQ(truncate_to<int32_t>(2147483648.0f), INT32_MAX);
    EXPECT_EQ(truncate_to<int32_t>(-3e9f), INT32_MIN);
    EXPECT_EQ(truncate_to<int64_t>(1e30), INT64_MAX);
    EXPECT_EQ(truncate_to<int32_t>(NOT_A_NUMBER), 0);
    EXPECT_EQ(truncate_to<int32_t>(-1.9f), -1);
    EXPECT_EQ(floor_to<int32_t>(-1.1f), -2);
    EXPECT_EQ(floor_to<int32_t>(-3e9f), INT32_MIN);
    EXPECT_EQ(floor_to<uint8_t>(-0.5f), 0);
    EXPECT_EQ(ceil_to<uint8_t>(254.1f), 255);
    EXPECT_EQ(ceil_to<uint8_t>(1e9f), 255);
    EXPECT_EQ(ceil_to<int32_t>(-1.9f), -1);
    EXPECT_EQ(round_to<int32_t>(-2.5f), -3);
    // Adding 0.5 and cutting off would fail both of these: in float the first sum rounds up to 1,
    // and 8388609 + 0.5 becomes 8388610, as floats lie a whole unit apart from 2^23 on.
    EXPECT_EQ(round_to<int32_t>(0.49999997f), 0);
    EXPECT_EQ(round_to<int32_t>(8388609.0f), 8388609);
    EXPECT_EQ(narrow_to<uint8_t>(-7), 0);
}

TEST(Numbers, AnglesWrapIntoHalfATurnEitherWay) {
    for (float turns : {-2.0f, -1.0f, 0.0f, 1.0f})
        EXPECT_NEAR(angle_wrap(1 + turns * TAU), 1, 1e-5f) << turns;
    EXPECT_NEAR(angle_wrap(PI + 0.1f), 0.1f - PI, 1e-5f);
}

// Against the C library in double precision, as ulps of the result.
TEST(Trig, AgreesWithTheLibrary) {
    struct Case {
        const char* name;
        float (*ours)(float);
        double (*theirs)(double);
        float lowest;
        float highest;
    };
    const Case cases[] = {
        {"sine",        sine,        std::sin,  -300,  300 },
        {"cosine",      cosine,      std::cos,  -300,  300 },
        {"tangent",     tangent,     std::tan,  -1.5f, 1.5f},
        {"arc sine",    arc_sine,    std::asin, -1,    1   },
        {"arc cosine",  arc_cosine,  std::acos, -1,    1   },
        {"arc tangent", arc_tangent, std::atan, -50,   50  },
        {"exponential", exponential, std::exp,  -80,   80  },
        {"logarithm",   logarithm,   std::log,  1e-6f, 900 },
    };
    for (const Case& c : cases) {
        // Each function starts from the same seed, so its result does not depend on the order of
        // the cases.
        uint32_t state = 1;
        double worst = 0;
        for (int i = 0; i < 100000; ++i) {
            const float x = mix(c.lowest, c.highest, random_unit(state));
            const double exact = c.theirs(double(x));
            // The gap between the rounded exact result and the next larger float. Perfect rounding
            // errs by up to 0.5 of it, so the limit of 0.6 leaves very little room.
            const double ulp =
                std::nextafter(std::abs(float(exact)), 1e30f) - std::abs(float(exact));
            worst = std::max(worst, std::abs(c.ours(x) - exact) / ulp);
        }
        EXPECT_LT(worst, 0.6) << c.name;
    }
}

TEST(Trig, ArcTangentKnowsAllQuarters) {
    // Both zeros are tried because the sign counts: for y = 0 the angle is 0 at x = 0 and half a
    // turn at x = -0.
    for (float y : {-2.0f, -0.0f, 0.0f, 1.0f})
        for (float x : {-3.0f, -0.0f, 0.0f, 0.5f})
            EXPECT_FLOAT_EQ(arc_tangent(y, x), float(std::atan2(double(y), double(x)))) << y << x;
}

// Published values, or worked out by hand.
TEST(Hashes, GiveTheKnownValues) {
    EXPECT_EQ(fnv_32("foobar"), 0xbf9cf968);
    EXPECT_EQ(fnv_64("foobar"), 0x85944171f73967e8);
    uint32_t state = 0xF5D3A561;
    EXPECT_EQ(random_bits(state), 0xAE877E1E);
    uint64_t wide = 0;
    // The draw moves `wide` on, so the second value also checks the state that the first one left.
    EXPECT_EQ(splitmix_draw(wide), 0xe220a8397b1dcdaf);
    EXPECT_EQ(splitmix_draw(wide), 0x6e789e6aa1b965f4);
    EXPECT_EQ(stable_hash_bytes(""), 0xd1fba762150c532c);
}
