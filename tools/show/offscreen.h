#pragma once

#include <cstdint>
#include <vector>

#include "render/render.h"

// Draws without a window. Where that cannot be done the program ends with the reason.
Renderer offscreen_open(uint32_t width, uint32_t height, uint32_t rows);

// Draws what the marine of this process sees.
void offscreen_draw(Renderer& renderer, const Game& game);

// Takes what the marine holds out of the frame that was drawn last, before it is drawn once more.
void offscreen_hide_hands(Renderer& renderer);

// The last picture as 0x00RRGGBB, row by row from the top.
std::vector<uint32_t> offscreen_read(const Renderer& renderer);
