/*
 * Bakes the light of one sector for the plain renderer and writes its floors as a picture from
 * above. The game is built first, then the bake fills the light grids of the view's canvas, and
 * each pixel looks up the sample that covers it. The bake's time is printed beside the number of
 * faces.
 */
#include <fmt/format.h>

#include <chrono>

#include "base/numbers.h"
#include "base/text.h"
#include "game/sectors.h"
#include "plain/baked_light.h"
#include "plain/cell_faces.h"
#include "png.h"
#include "show.h"

namespace {

constexpr size_t SAMPLE_PIXELS = 3;
// Five samples to a side of a cell, three pixels to a sample: 15 pixels. Pixel 22 of a row is thus
// in cell 1, at 22 % 15 / 3 = sample 2.
constexpr size_t CELL_PIXELS = 5 * SAMPLE_PIXELS;
constexpr uint32_t UNLIT = 0x202840;  // no grid: walls, and floors that a lift changes

// Never full, however strong the light.
uint32_t channel(float light) {
    // A light of 0.5 gives half of 255, and 1.5 gives three quarters.
    return round_to<uint8_t>(255 * light / (light + 0.5f));
}

uint32_t floor_pixel(const Canvas& canvas, size_t cell, size_t row, size_t column) {
    // A cell has CELL_LIGHT_SLOTS entries in a row, and the floor's is the first.
    const uint32_t face = canvas.light_grid_index[CELL_LIGHT_SLOTS * cell];
    if (face == NO_LIGHT_GRID) return UNLIT;
    const LightGrid& grid = canvas.light_grids[face];
    const Vec4 light = grid.samples[row * size_t(grid.width) + column];
    return channel(light.x) << 16 | channel(light.y) << 8 | channel(light.z);
}

int baked_show(Words words) {
    // With any other number of words none is read, and the command ends with 1, as it does for a
    // sector that is not a number.
    const auto sector = words.size() != 2 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    const auto start = std::chrono::steady_clock::now();
    View view = view_new();
    textures_rebuild_and_bake(view, game);
    // The clock stops here, so neither the painting nor the writing of the file counts.
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;

    const size_t width = game.level.width * CELL_PIXELS;
    const size_t height = game.level.height * CELL_PIXELS;
    std::vector<uint32_t> pixels;
    for (size_t y = 0; y < height; ++y) {
        for (size_t x = 0; x < width; ++x) {
            const size_t cell = y / CELL_PIXELS * game.level.width + x / CELL_PIXELS;
            pixels.push_back(floor_pixel(view.canvas, cell, y % CELL_PIXELS / SAMPLE_PIXELS,
                                         x % CELL_PIXELS / SAMPLE_PIXELS));
        }
    }
    png_write(words[1], pixels, uint32_t(width), uint32_t(height));
    fmt::print("{} faces in {:.0f} ms\n", view.canvas.light_grids.size(), time.count());
    return 0;
}

// Runs before main, as a global's initializer, and so puts the command on the list without a call
// from elsewhere.
const bool added = show_add(
    {"baked", "SECTOR FILE", "the lamps' light on the floors of the plain picture", baked_show});

}  // namespace
