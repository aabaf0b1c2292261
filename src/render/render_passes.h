#pragma once

struct Frame;
struct Renderer;

// A processor that draws for want of a card translates a program when something is first drawn with
// it, one after the other. This draws nothing with each, so that it begins before there is a
// sector.
void render_passes_rehearse(Renderer& renderer);

// Draws the prepared frame and shows it: shadows, scene, grade, and last the picture with the page
// over it. A window that cannot be drawn into at the moment skips the frame.
void render_passes_draw(Renderer& renderer, const Frame& frame);
