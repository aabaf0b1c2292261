#pragma once

#include <span>

#include "gfx/view.h"
#include "platform/gpu.h"

struct Game;
struct Renderer;

// Chooses which shadows are drawn anew and sends their views to the card. Follows the frame's
// lists.
void render_shadows_prepare(Renderer& renderer, std::span<const VisibleCell> visible_cells);

// Draws what the lamps see into the shadow atlas, and what the sun sees into its own map.
void render_shadows_draw(Renderer& renderer, gpu::CommandEncoder encoder);

// Draws nothing with each of the shadows' pipelines.
void render_shadows_rehearse(Renderer& renderer, gpu::CommandEncoder encoder);
