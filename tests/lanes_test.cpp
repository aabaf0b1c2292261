/*
 * Compares the lane versions of vector and quaternion arithmetic with the plain ones on a thousand
 * random inputs, asking for equal results without a tolerance.
 */
#include <gtest/gtest.h>

#include "base/lanes.h"
#include "base/random.h"

// Whoever computes one way has to agree with whoever computes the other.
TEST(Lanes, GiveTheBitsOfPlainVectorsAndTurns) {
    uint32_t seed = 1;
    const auto draw = [&] { return 40 * random_unit(seed) - 20; };
    for (int i = 0; i < 1000; ++i) {
        const Vec3 a{draw(), draw(), draw()}, b{draw(), draw(), draw()};
        // The fixed 1 keeps this quaternion from having no length to divide by. The other is left
        // unscaled, so joining must agree for any length.
        const Quat p{draw(), draw(), draw(), draw()}, q = normalized({draw(), draw(), 1, draw()});
        EXPECT_EQ(dot(lanes_of(a), lanes_of(b)), dot(a, b));
        EXPECT_EQ(vec3_of(cross(lanes_of(a), lanes_of(b))), cross(a, b));
        EXPECT_EQ(vec3_of(turned(lanes_of(q), lanes_of(a))), q * a);
        EXPECT_EQ(vec3_of(turned_back(lanes_of(q), lanes_of(a))), inverse(q) * a);
        EXPECT_EQ(quat_of(turns_joined(lanes_of(p), lanes_of(q))), p * q);
        EXPECT_EQ(quat_of(turn_normalized(lanes_of(p))), normalized(p));
    }
}
