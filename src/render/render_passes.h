#pragma once

struct Renderer;

// Draws the prepared frame and shows it: shadows, scene, grade, and last the picture with the page
// over it. A window that cannot be drawn into at the moment skips the frame.
void render_passes_draw(Renderer& renderer);
