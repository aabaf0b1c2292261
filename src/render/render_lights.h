#pragma once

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

// By cell the place and the length of a list, then the lists: which of the lights from `first` on
// reach anything in it. What lies beyond the sector belongs to its outermost cells.
std::vector<uint32_t> lights_by_cell(std::span<const Light> lights, size_t first, size_t width,
                                     size_t height);

// What the sun sees around the eye, on a grid of its shadow map's texels so that edges stay still.
Mat4 sun_caster_matrix(Vec3 eye, Vec3 sun_direction);
