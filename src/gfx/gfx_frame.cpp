/*
 * Sizes the canvas to 320 by 200 times PICTURE_SCALE and fills it with one flat colour.
 */
#include "gfx/gfx_frame.h"

#include "game/settings.h"

void software_frame_render(View& view, const Game&) {
    Canvas& canvas = view.canvas;
    canvas.width = 320 * PICTURE_SCALE;
    canvas.height = 200 * PICTURE_SCALE;
    canvas.pixels.assign(canvas.width * canvas.height, 0x080B14);
}
