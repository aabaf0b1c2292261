/*
 * Makes a canvas whose pixel, depth and shadow buffers each hold width times height zeros.
 */
#include "game/drawing.h"

Canvas canvas_new(size_t width, size_t height) {
    Canvas canvas;
    canvas.width = width;
    canvas.height = height;
    canvas.pixels.assign(width * height, 0);
    canvas.depth.assign(width * height, 0);
    canvas.shadow.assign(width * height, 0);
    return canvas;
}
