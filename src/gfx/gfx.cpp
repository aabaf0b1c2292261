/*
 * Fills rectangles, outlines and dotted capitals straight into a canvas's pixels, and keeps the
 * capped list of lights of a frame. Outlines and text go through canvas_fill_rect, so its clipping
 * is what keeps them inside the pixel buffer.
 */
#include "gfx/gfx.h"

#include <algorithm>

#include "base/text.h"
#include "gfx/panel_font.h"

namespace {

float light_strength(const CanvasLight& light) {
    return (light.colour.x + light.colour.y + light.colour.z) * light.radius;
}

}  // namespace

void canvas_add_light(Canvas& canvas, const CanvasLight& light) {
    if (light.radius <= 0 || std::max({light.colour.x, light.colour.y, light.colour.z}) <= 0)
        return;
    if (canvas.lights.size() < MAX_LIGHTS) {
        canvas.lights.push_back(light);
        return;
    }
    // The list is full here and so not empty, which the dereference below needs. Of equal
    // strengths the older light stays.
    const auto weakest = std::ranges::min_element(canvas.lights, {}, light_strength);
    if (light_strength(light) > light_strength(*weakest)) *weakest = light;
}

Vec3 lamp_light_held(Vec3 light) {
    constexpr float BRIGHTEST = 0.62f;
    const float strength = std::max({light.x, light.y, light.z});
    // One factor for all three channels keeps the hue. A strength of 0.62 is halved to 0.31, and
    // however strong the lamp, its brightest channel does not pass 0.62.
    return light * (BRIGHTEST / (BRIGHTEST + strength));
}

void canvas_fill_rect(Canvas& canvas, int x, int y, int width, int height, uint32_t colour) {
    // In 64 bits: x + width may lie beyond an int.
    const auto held = [](int64_t value, size_t limit) {
        return size_t(std::clamp<int64_t>(value, 0, int64_t(limit)));
    };
    const size_t left = held(x, canvas.width);
    const size_t right = held(int64_t(x) + width, canvas.width);
    // Also catches negative widths, for which the unsigned right - left would wrap. With x = -3
    // and width 5 the columns 0 and 1 remain.
    if (right <= left) return;
    for (size_t row = held(y, canvas.height); row < held(int64_t(y) + height, canvas.height); ++row)
        std::fill_n(canvas.pixels.begin() + ptrdiff_t(row * canvas.width + left), right - left,
                    colour);
}

void canvas_outline_rect(Canvas& canvas, int x, int y, int width, int height, uint32_t colour) {
    canvas_fill_rect(canvas, x, y, width, 1, colour);
    canvas_fill_rect(canvas, x, y + height - 1, width, 1, colour);
    canvas_fill_rect(canvas, x, y, 1, height, colour);
    canvas_fill_rect(canvas, x + width - 1, y, 1, height, colour);
}

void canvas_draw_panel_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour) {
    for (; !text.empty(); x += PANEL_GLYPH_WIDTH + 1) {
        const PanelGlyph glyph = panel_glyph(text_take_character(text));
        for (size_t row = 0; row < glyph.size(); ++row)
            for (size_t column = 0; column < glyph[row].size(); ++column)
                if (glyph[row][column] == '#')
                    canvas_fill_rect(canvas, x + int(column), y + int(row), 1, 1, colour);
    }
}
