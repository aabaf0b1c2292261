#pragma once

#include "base/matrix.h"
#include "base/vectors.h"

struct Frame;
struct Renderer;

// The few lights that the air scatters, and their count, for the shader.
void render_air_lights_choose(Renderer& renderer, const Frame& frame);

// What the sun sees around the eye, on a grid of its shadow map's texels so that edges stay still.
Mat4 sun_caster_matrix(Vec3 eye, Vec3 sun_direction);
