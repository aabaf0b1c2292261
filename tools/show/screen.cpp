/*
 * Turns a screen dump in XWD form into a PNG and prints its size and how many different colours it
 * has. The header tells where the pixels start and how long a row is.
 */
#include <fmt/format.h>

#include <cstring>
#include <set>
#include <vector>

#include "platform/files.h"
#include "png.h"
#include "show.h"

namespace {

// The header of an XWD file as Xvfb keeps it: big-endian words.
uint32_t header_word(std::string_view file, size_t index) {
    // The first byte ends up highest: 00 00 05 00 is 5 * 256 = 1280. The caller must have checked
    // that the file reaches that far.
    uint32_t value = 0;
    for (size_t i = 0; i < 4; ++i) value = value << 8 | uint8_t(file[index * 4 + i]);
    return value;
}

int screen_show(Words words) {
    if (words.size() != 2) return 1;
    // A file that cannot be read becomes an empty text, which the length test below refuses.
    const std::string file = file_read(words[0]).value_or("");
    constexpr size_t HEADER_WORDS = 25;
    if (file.size() < HEADER_WORDS * 4) {
        fmt::print(stderr, "{} is no screen\n", words[0]);
        return 1;
    }
    const size_t width = header_word(file, 4);
    const size_t height = header_word(file, 5);
    const size_t row_length = header_word(file, 12);
    const size_t colour_entries = header_word(file, 19);
    // The colour table lies between header and pixels, 12 bytes an entry. A header of 160 bytes
    // and 256 entries put the first pixel at 160 + 3072 = 3232.
    const size_t start = header_word(file, 0) + colour_entries * 12;
    if (header_word(file, 11) != 32 || file.size() < start + row_length * height) {
        fmt::print(stderr, "{} has not 32 bits a pixel\n", words[0]);
        return 1;
    }

    std::vector<uint32_t> pixels(width * height);
    // Rows in the file may be padded, so reading advances by row_length while only the width * 4
    // bytes of pixels are copied.
    for (size_t y = 0; y < height; ++y)
        std::memcpy(&pixels[y * width], &file[start + y * row_length], width * 4);
    // Clears the byte above the colour, or equal colours could be counted as different ones.
    for (uint32_t& pixel : pixels) pixel &= 0xffffff;
    png_write(words[1], pixels, int(width), int(height));
    const size_t colours = std::set<uint32_t>(pixels.begin(), pixels.end()).size();
    fmt::print("{} x {}, {} colours\n", width, height, colours);
    return 0;
}

const bool added = show_add({"screen", "XWD PNG", "what a virtual display shows", screen_show});

}  // namespace
