/*
 * Paints the baked light probes of a sector as a map from above, one colour to a cell of eight by
 * eight pixels. The scene has to follow the game first, because that fills the probes that
 * map_paint reads.
 */
#include <fmt/format.h>

#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "game/sectors.h"
#include "png.h"
#include "render_scene/sector_scene.h"
#include "show.h"

namespace {

constexpr size_t CELL_PIXELS = 8;

uint32_t channel(float light) {
    // Doubled, cut off at 1 and then raised for the screen: 0.1 gives about 123, and 0.5 or more
    // gives 255.
    return round_to<uint8_t>(255 * std::pow(clamp(2 * light, 0, 1), 1 / 2.2f));
}

// What falls on the floors; walls stay black.
std::vector<uint32_t> map_paint(const Level& level, const std::vector<Vec4>& probes) {
    std::vector<uint32_t> pixels;
    for (size_t y = 0; y < level.height * CELL_PIXELS; ++y) {
        for (size_t x = 0; x < level.width * CELL_PIXELS; ++x) {
            const size_t cell = y / CELL_PIXELS * level.width + x / CELL_PIXELS;
            // The probes lie in layers of one a cell, row by row. Two whole layers are passed
            // over, and the third is shown.
            const Vec4& light = probes[2 * level.width * level.height + cell];
            const bool open = level.kind[cell] == CellKind::open;
            pixels.push_back(
                open ? channel(light.x) << 16 | channel(light.y) << 8 | channel(light.z) : 0);
        }
    }
    return pixels;
}

int bounce_show(Words words) {
    // Words after the second are ignored; fewer than two end the command with 1.
    const auto sector = words.size() < 2 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    SectorScene scene;
    sector_scene_follow(scene, game);
    const Level& level = game.level;
    png_write(words[1], map_paint(level, scene.baked_probes),
              uint32_t(level.width * CELL_PIXELS), uint32_t(level.height * CELL_PIXELS));
    return 0;
}

const bool added = show_add(
    {"bounce", "SECTOR FILE", "the light that comes round corners, from above", bounce_show});

}  // namespace
