#include "render/render_lights.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

// Whoever stands in a light finds it in the list of its cell, beyond the sector's edge as well.
TEST(RenderLights, CellsListTheLightsThatReachThem) {
    constexpr int WIDTH = 6, HEIGHT = 4;
    const Light lights[] = {
        {.pos = Vec3(100, 0,  100), .radius = 900}, // a lamp, listed elsewhere
        {.pos = Vec3(96,  50, 96),  .radius = 70 },
        {.pos = Vec3(-90, 0,  300), .radius = 60 },
        {.pos = Vec3(330, 0,  128), .radius = 130},
    };
    const std::vector<uint32_t> lists = lights_by_cell(lights, 1, WIDTH, HEIGHT);
    const auto listed = [&lists](float x, float z) {
        const int column = std::clamp(int(std::floor(x / 64)), 0, WIDTH - 1);
        const int row = std::clamp(int(std::floor(z / 64)), 0, HEIGHT - 1);
        const size_t head = 2 * size_t(row * WIDTH + column);
        const auto first = lists.begin() + lists[head];
        return std::vector<uint32_t>(first, first + lists[head + 1]);
    };
    for (float z = -200; z < 500; z += 10) {
        for (float x = -200; x < 600; x += 10) {
            for (uint32_t i = 1; i < std::size(lights); ++i) {
                const bool lit = length(ground(lights[i].pos) - Vec2(x, z)) < lights[i].radius;
                if (lit) {
                    EXPECT_EQ(std::ranges::count(listed(x, z), i), 1) << i << ": " << x << " " << z;
                }
            }
        }
    }
    EXPECT_EQ(listed(96, 96), std::vector<uint32_t>{1});  // and nothing that is far away
}

// Lamps that fade out keep their hue to the end.
TEST(RenderLights, PackedColoursKeepTheirHue) {
    for (float strength = 16; strength > 0.001f; strength *= 0.83f) {
        const Vec3 colour = strength * Vec3(1, 0.7f, 0.31f);
        const uint32_t packed = light_pack({.col = colour}).colour;
        const auto part = [packed](int first) {
            return std::ldexp(float(packed >> first & 511), int(packed >> 27) - 24);
        };
        EXPECT_LT(length(Vec3(part(0), part(9), part(18)) - colour), 0.003f * strength) << strength;
    }
}
