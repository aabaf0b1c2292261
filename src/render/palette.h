#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/vectors.h"

// The few colours that the picture of a sector is drawn in.

// Sectors with the same theme have the same palette: 0 to 10.
size_t palette_theme(uint32_t sector);

// The sector's one colour for pickups, eyes and exits, 0 to 1.
Vec3 palette_accent(uint32_t sector);

// What machines are outlined in: where the accent would be lost, another colour.
Vec3 palette_rim(uint32_t sector);

// Both lists have the same order. Colours are matched in OKLab: lightness, green to red, blue to
// yellow.
struct SectorPalette {
    std::vector<Vec3> colours{};  // 0 to 1, as the screen shows them
    std::vector<Vec3> lab{};
};

// At most 256 colours, at least 19. The shift leans dark ones to violet and light greys to yellow;
// 1 is the usual one.
SectorPalette palette_build(uint32_t sector, size_t colours, float shift);

// For each of 40 x 40 x 40 colours, red first: a byte each for the nearest of the palette, a second
// one, and the share of the second.
std::vector<uint32_t> palette_lookup_build(const SectorPalette& palette);
