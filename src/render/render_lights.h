#pragma once

#include "base/matrix.h"
#include "base/vectors.h"
#include "gfx/view.h"

struct Game;
struct Renderer;

// The lights of a frame: the sector's lamps in their order, the player's torch, then whatever else
// shines. A lamp's number is thus also its light's, and its slot in the shadow atlas.
void render_lights_gather(Renderer& renderer, const View& shown, const Game& game);

// The few lights that the air scatters, and their count, for the shader.
void render_air_lights_choose(Renderer& renderer);

// What the sun sees around the eye, on a grid of its shadow map's texels so that edges stay still.
Mat4 sun_caster_matrix(Vec3 eye, Vec3 sun_direction);
