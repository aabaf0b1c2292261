#pragma once

#include "base/rotations.h"

// Sectors show the same surfaces in colours of their own. A row gives red, green or blue from the
// red, green and blue of a texel.
constexpr Mat3 GREEN_TINT{
    {0.40f, 0.52f, 0.18f},
    {0.22f, 0.76f, 0.18f},
    {0.14f, 0.34f, 0.40f},
};
constexpr Mat3 VIOLET_TINT{
    {0.58f, 0.30f, 0.38f},
    {0.22f, 0.40f, 0.50f},
    {0.46f, 0.34f, 0.86f},
};
constexpr Mat3 RUST_TINT{
    {0.86f, 0.30f, 0.14f},
    {0.30f, 0.42f, 0.14f},
    {0.18f, 0.20f, 0.34f},
};
constexpr Mat3 COLD_TINT{
    {0.36f, 0.44f, 0.40f},
    {0.26f, 0.66f, 0.48f},
    {0.34f, 0.58f, 0.88f},
};
constexpr Mat3 SAND_TINT{
    {0.78f, 0.44f, 0.20f},
    {0.40f, 0.58f, 0.22f},
    {0.16f, 0.26f, 0.38f},
};
