/*
 * Turns a picture of letters into the bytes of an icon, enlarging each letter to 4 x 4 equal
 * pixels.
 */
#include "icon.h"

#include <array>
#include <cstdint>
#include <fstream>
#include <vector>

#include "base/bytes.h"
#include "words.h"

std::string icon_pixels(const std::string& path) {
    constexpr int ENLARGED = 4;
    std::ifstream file(path);
    std::array<uint32_t, 256> colours{};
    std::vector<uint8_t> buffer;
    Writer bytes(buffer);
    for (std::string line; std::getline(file, line);) {
        Words words{line};
        const std::string_view letters = words.word();
        if (letters.size() == 1) {
            // A letter is looked up as soon as its row is read, so the colours must stand above
            // the picture; a letter without one gives 0.
            colours[uint8_t(letters[0])] = text_number<uint32_t>(words.word(), 16).value_or(0);
            continue;
        }
        for (int row = 0; row < ENLARGED; ++row)
            for (const char letter : letters)
                for (int column = 0; column < ENLARGED; ++column)
                    bytes.uint32(colours[uint8_t(letter)]);
    }
    return {buffer.begin(), buffer.end()};
}
