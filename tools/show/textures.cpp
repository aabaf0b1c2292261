/*
 * Decodes the surfaces for one number and lays them out as tiles on a sheet, ten to a row, saved
 * as a PNG. Without words it takes number 0 and writes `textures.png`.
 */
#include <fmt/format.h>

#include <vector>

#include "base/text.h"
#include "png.h"
#include "show.h"
#include "textures/station_tex.h"

namespace {

constexpr size_t COLUMNS = 10;
constexpr size_t GAP = 4;

// Parts must lie within 0 to 255, as a larger one would spill into its neighbour. Fractions are
// cut off.
uint32_t pixel_of(Vec3 colour) {
    return uint32_t(colour.x) << 16 | uint32_t(colour.y) << 8 | uint32_t(colour.z);
}

int textures_show(Words words) {
    const auto look = text_number<uint32_t>(words.empty() ? "0" : words[0]);
    if (!look || words.size() > 2) return 1;
    const std::vector<StationTexture> textures = station_pack_decode(*look);
    const size_t width = COLUMNS * (STATION_WIDTH + GAP);
    // Rounds the rows up: 23 textures give (23 + 9) / 10 = 3.
    const size_t height = (textures.size() + COLUMNS - 1) / COLUMNS * (STATION_HEIGHT + GAP);
    // Starts as zeros, so the gaps between tiles stay black.
    std::vector<uint32_t> sheet(width * height);
    for (size_t layer = 0; layer < textures.size(); ++layer) {
        const StationTexture& texture = textures[layer];
        const size_t left = layer % COLUMNS * (STATION_WIDTH + GAP);
        const size_t top = layer / COLUMNS * (STATION_HEIGHT + GAP);
        for (size_t y = 0; y < STATION_HEIGHT; ++y) {
            for (size_t x = 0; x < STATION_WIDTH; ++x) {
                // A texture smaller than its tile repeats to fill it.
                const size_t place = y % texture.height * texture.width + x % texture.width;
                sheet[(top + y) * width + left + x] =
                    pixel_of(texture.palette[texture.colours[place]]);
            }
        }
    }
    const std::string path = words.size() == 2 ? words[1] : "textures.png";
    png_write(path, sheet, int(width), int(height));
    fmt::print("{}: {} layers\n", path, textures.size());
    return 0;
}

const bool added = show_add(
    {"textures", "SECTOR [PNG]", "the surfaces of the station in its colours", textures_show});

}  // namespace
