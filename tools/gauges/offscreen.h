#pragma once

#include <cstdint>
#include <vector>

#include "render/render.h"
#include "render_scene/frame_fill.h"

// Draws without a window; each picture goes on from the one before.
struct Offscreen {
    Renderer renderer{};
    LookPanel look = look_state_new();
    View view = view_new();
    Frame frame{};  // that was drawn last
    FrameMemory memory{};
};

// Where nothing can be drawn the program ends with the reason.
Offscreen offscreen_open(uint32_t width, uint32_t height, uint32_t rows);

// Draws what the marine of this process sees.
void offscreen_draw(Offscreen& screen, const Game& game);

// Only fills the frame. Weapon, particles and the eyes' getting used to the dark go on with frames:
// who draws seldom fills them for a while before, as many a second as a window would show.
constexpr float UNSEEN_TIME = 1;  // seconds that are enough
void offscreen_fill(Offscreen& screen, const Game& game);

// The next picture has all its shadows anew. Else a processor draws a few of them in each.
void offscreen_renew_shadows(Renderer& renderer);

// The same frame once more, with what has been changed in it.
void offscreen_draw_again(Offscreen& screen);

// Takes what the marine holds out of a frame, before it is drawn once more.
void offscreen_hide_hands(Frame& frame);

// The last picture as 0x00RRGGBB, row by row from the top.
std::vector<uint32_t> offscreen_read(const Offscreen& screen);
