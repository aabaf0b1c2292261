#pragma once

#include "platform/gpu.h"

struct Frame;
struct Renderer;

// Chooses which shadows are drawn anew and sends their views to the card. Follows the frame's
// lists.
void render_shadows_prepare(Renderer& renderer, const Frame& frame);

// Draws what the lamps see into the shadow atlas, and what the sun sees into its own map.
void render_shadows_draw(Renderer& renderer, gpu::CommandEncoder encoder, const Frame& frame);

// Draws nothing with each of the shadows' pipelines.
void render_shadows_rehearse(Renderer& renderer, gpu::CommandEncoder encoder);
