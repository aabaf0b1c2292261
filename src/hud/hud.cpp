/*
 * Draws boxes and dotted letters on a canvas in layout units, which hud_layout derives from the
 * canvas's width. Text goes letter by letter to glyph_draw, whose dots end in hud_fill_box, the
 * one place here where units become pixels and are cut at the edges. Callers may therefore pass
 * places partly or wholly off the canvas. Nothing is kept between calls but the constant glyph
 * table.
 */
#include "hud/hud.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"

namespace {

// An octal digit for each of the five rows, from the top; 4 is the left dot, 1 the right one.
struct Glyph {
    char letter;
    uint16_t rows;
};
// clang-format off
constexpr auto FONT_3X5 = std::to_array<Glyph>({
    {'!', 022202}, {'%', 051245}, {'\'', 022000}, {'(', 024442}, {')', 021112}, {'+', 002720},
    {',', 000024}, {'-', 000700}, {'.', 000002}, {'/', 011244}, {'0', 075557},
    {'1', 026227}, {'2', 071747}, {'3', 071717}, {'4', 055711}, {'5', 074717},
    {'6', 074757}, {'7', 071111}, {'8', 075757}, {'9', 075717}, {':', 002020},
    {'<', 012421}, {'>', 042124}, {'?', 061202}, {'@', 035543}, {'A', 025755},
    {'B', 065656}, {'C', 034443}, {'D', 065556}, {'E', 074647}, {'F', 074644},
    {'G', 034553}, {'H', 055755}, {'I', 072227}, {'J', 011152}, {'K', 055655},
    {'L', 044447}, {'M', 057755}, {'N', 065555}, {'O', 025552}, {'P', 065644},
    {'Q', 025563}, {'R', 065655}, {'S', 034216}, {'T', 072222}, {'U', 055557},
    {'V', 055552}, {'W', 055775}, {'X', 055255}, {'Y', 055222}, {'Z', 071247},
    {'_', 000007}, {'a', 006357}, {'e', 002743}, {'o', 002552},
});
// clang-format on

constexpr auto GLYPH_ROWS = [] {
    std::array<uint16_t, 256> rows{};
    // Letters that the font lacks keep 0 and so draw no dot. The cast, here and in glyph_draw,
    // keeps a char beyond 127 from becoming a negative index.
    for (auto [letter, dots] : FONT_3X5) rows[uint8_t(letter)] = dots;
    return rows;
}();

void glyph_draw(Canvas& canvas, int x, int y, char letter, uint32_t colour, int size) {
    const uint16_t rows = GLYPH_ROWS[uint8_t(letter)];
    for (int row = 0; row < 5; ++row) {
        for (int column = 0; column < 3; ++column) {
            // Bit 14 is the top left dot, bit 0 the bottom right one. '7' is 071111: three dots in
            // the top row, then the right one in each row below.
            if (!(rows >> (3 * (4 - row) + 2 - column) & 1)) continue;
            const int left = x + column * size;
            const int top = y + row * size;
            hud_fill_box(canvas, left, top, left + size, top + size, colour);
        }
    }
}

// Broken at blanks where a line would be longer than `limit` letters.
std::vector<std::string_view> lines_fitting(std::string_view text, int limit) {
    std::vector<std::string_view> lines;
    const auto most = size_t(std::max(limit, 1));
    while (text.size() > most) {
        // The search includes the place just after the limit, so a word that ends exactly there
        // stays whole. Without a usable blank the word is cut at the limit.
        const size_t blank = text.rfind(' ', most);
        const size_t end = blank == text.npos || blank == 0 ? most : blank;
        lines.push_back(text.substr(0, end));
        text.remove_prefix(end == blank ? end + 1 : end);
    }
    lines.push_back(text);
    return lines;
}

}  // namespace

HudLayout hud_layout(PageSize page) {
    // 640 pixels give scale 2 and 320 units; 1920 stay at scale 2 and give 960 units.
    const int scale = clamp(int(page.width) / 320, 1, 2);
    return {scale, int(page.width) / scale, int(page.height) / scale};
}

HudLayout hud_layout(const Canvas& canvas) {
    return hud_layout(PageSize{uint32_t(canvas.width), uint32_t(canvas.height)});
}

void hud_fill_box(Canvas& canvas, int x0, int y0, int x1, int y1, uint32_t colour) {
    const int scale = hud_layout(canvas).scale;
    const int width = int(canvas.width);
    const int left = clamp(x0 * scale, 0, width);
    // Never left of `left`, so a reversed box has a count of 0 instead of a negative one.
    const int right = clamp(x1 * scale, left, width);
    const int bottom = std::min(y1 * scale, int(canvas.height));
    for (int row = std::max(y0 * scale, 0); row < bottom; ++row) {
        // Replaces the pixels, transparency byte included, so what is drawn later must come later
        // in the code.
        std::fill_n(canvas.pixels.begin() + row * width + left, right - left, colour);
    }
}

std::vector<std::string_view> text_lines(std::string_view text, int width) {
    int limit = (width + 1) / 4;
    std::vector<std::string_view> lines = lines_fitting(text, limit);
    // Narrows the limit while the number of lines stays the same, which evens them out. In a width
    // of 43, "ONE TWO SIX TEN" first breaks as "ONE TWO SIX" and "TEN", then from limit 10 down as
    // "ONE TWO" and "SIX TEN".
    while (limit > 1) {
        std::vector<std::string_view> narrower = lines_fitting(text, --limit);
        if (narrower.size() != lines.size()) break;
        lines = std::move(narrower);
    }
    return lines;
}

void canvas_draw_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour,
                      int size) {
    for (const char letter : text) {
        glyph_draw(canvas, x, y, letter_upper(letter), colour, size);
        // Three dots and a blank one; text_width counts on the same step.
        x += 4 * size;
    }
}

void hud_text_centred(Canvas& canvas, int y, std::string_view text, uint32_t colour, int size) {
    const int x = (hud_layout(canvas).width - text_width(text, size)) / 2;
    canvas_draw_text(canvas, x, y, text, colour, size);
}

void canvas_draw_title_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour,
                            int size) {
    for (const char letter : text) {
        const bool is_small = letter == 'a' || letter == 'e' || letter == 'o';
        glyph_draw(canvas, x, y, is_small ? letter : letter_upper(letter), colour, size);
        x += 4 * size;
    }
}
