#pragma once

#include <cstdint>
#include <string_view>

#include "gfx/view.h"

// What everything drawn on a canvas is made of. All of it may reach beyond the canvas.

constexpr size_t MAX_LIGHTS = 28;  // of a frame

// When the list is full, the light takes the place of the weakest, if that is weaker.
void canvas_add_light(Canvas& canvas, const CanvasLight& light);

// Lamps are far brighter than this picture can show. Brings their light into its range; dark places
// stay as they are.
Vec3 lamp_light_held(Vec3 light);

void canvas_fill_rect(Canvas& canvas, int x, int y, int width, int height, uint32_t colour);

// The frame of the same rectangle, one pixel wide.
void canvas_outline_rect(Canvas& canvas, int x, int y, int width, int height, uint32_t colour);

// Latin and Russian capitals, a pixel a dot, 6 pixels a character.
void canvas_draw_panel_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour);
