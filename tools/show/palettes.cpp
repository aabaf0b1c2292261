/*
 * Draws the palettes of the sectors as one PNG, a band of swatches for each sector, and registers
 * this as a command.
 */
#include <algorithm>

#include "png.h"
#include "render/palette.h"
#include "show.h"

namespace {

constexpr size_t SWATCH = 12;
constexpr size_t COLOURS = 112;
constexpr size_t THEMES = 11;

uint32_t pixel_of(Vec3 colour) {
    // Clamped before the cast, because a negative float has no defined conversion to an unsigned
    // number.
    const auto channel = [](float value) { return uint32_t(std::clamp(value, 0.0f, 1.0f) * 255); };
    return channel(colour.x) << 16 | channel(colour.y) << 8 | channel(colour.z);
}

int palettes_show(Words words) {
    if (words.size() > 1) return 1;
    std::vector<uint32_t> sheet;
    for (uint32_t sector = 0; sector < THEMES; ++sector) {
        const SectorPalette palette = palette_build(sector, COLOURS, 1);
        // Here i runs through the 12 pixel lines of a band. Dividing by 12 counts swatches, and
        // the remainder by 112 begins again at each line: i = 1344 is back at colour 0.
        for (size_t i = 0; i < COLOURS * SWATCH * SWATCH; ++i)
            sheet.push_back(pixel_of(palette.colours[i / SWATCH % COLOURS]));
    }
    png_write(words.empty() ? "palettes.png" : words[0], sheet, COLOURS * SWATCH, THEMES * SWATCH);
    return 0;
}

const bool added = show_add({"palettes", "[PNG]", "the colours of sectors 0 to 10", palettes_show});

}  // namespace
