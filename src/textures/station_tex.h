#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "base/vectors.h"
#include "textures/texture_upload.h"

// The surfaces of the station, as the build painted them. Each is a layer of two texture arrays:
// its colours and its relief.

constexpr size_t STATION_WIDTH = 128;
constexpr size_t STATION_HEIGHT = 256;  // lower pictures are repeated

// The texels are those of the program's own file. Slopes are signed bytes.
struct StationTexture {
    std::vector<Vec3> palette{};  // 0 to 255, in the tint of the sector
    std::span<const uint8_t> colours{};
    std::span<const uint8_t> slopes_u{};
    std::span<const uint8_t> slopes_v{};
    std::span<const uint8_t> glow{};  // bit 7: it glows; the others: how glossy it is
    std::span<const uint8_t> heights{};
    size_t width = 0;
    size_t height = 0;
};

// All layers. The look is the sector's number, or what its text says instead.
std::vector<StationTexture> station_pack_decode(uint32_t look);

// The colours; alpha is 255 where the surface glows.
MipChain station_texture_rgba(const StationTexture& texture);

// Slope along u, slope along v, gloss, height.
MipChain station_texture_maps_rgba(const StationTexture& texture);
