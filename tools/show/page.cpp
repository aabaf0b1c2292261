/*
 * Makes a canvas whose pixels hold their transparency in the top byte, and writes it to a PNG
 * blended over mid grey.
 */
#include "page.h"

#include <algorithm>

#include "png.h"

Canvas page_clear(size_t width, size_t height) {
    Canvas page = canvas_new(width, height);
    std::ranges::fill(page.pixels, 0xFF000000);
    return page;
}

// The canvas is blended in place, so afterwards it holds the picture as saved, without
// transparency.
void page_save(Canvas& page, const std::string& path) {
    for (uint32_t& pixel : page.pixels) {
        const uint32_t clear = pixel >> 24;
        uint32_t shown = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            // The top byte is 255 for clear and 0 for solid: a clear pixel gives 128 * 255 / 255 =
            // 128, a solid one keeps its own value.
            const uint32_t light = (pixel >> shift & 255) * (255 - clear) + 128 * clear;
            shown |= light / 255 << shift;
        }
        pixel = shown;
    }
    png_write(path, page.pixels, int(page.width), int(page.height));
}
