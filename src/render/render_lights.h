#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "base/matrix.h"
#include "base/vectors.h"
#include "render_scene/frame_lights.h"

struct Frame;
struct Renderer;

// The few lights that the air scatters, and their count, for the shader.
void render_air_lights_choose(Renderer& renderer, const Frame& frame);

// A light in the words that the shader reads.
struct PackedLight {
    Vec3 pos{};
    uint32_t reach = 0;   // radius in 1/16, above 12 bits for the slot of its shadow plus 1
    uint32_t colour = 0;  // three times 9 bits, and the exponent that they share
    uint32_t aim = 0;     // four signed bytes of 1/127
    std::array<uint32_t, 2> pad{};
};
static_assert(sizeof(PackedLight) == 32);

PackedLight light_pack(const Light& light);

// By cell the place and the length of a list, then the lists: which of the lights from `first` on
// reach anything in it. What lies beyond the sector belongs to its outermost cells.
std::vector<uint32_t> lights_by_cell(std::span<const Light> lights, size_t first, size_t width,
                                     size_t height);

// What the sun sees around the eye, on a grid of its shadow map's texels so that edges stay still.
Mat4 sun_caster_matrix(Vec3 eye, Vec3 sun_direction);
