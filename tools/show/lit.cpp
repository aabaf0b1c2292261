/*
 * Prints how light a sector is on the ground that marines can reach, as a map of digits, and then
 * what each lamp adds to it. The sector is entered as in the game, its reachable cells are worked
 * out, and the scene supplies the lamps' levels. Map and lamp list both turn light into digits in
 * the same way. To weigh a lamp, the dark cells are counted again with that lamp at zero.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"
#include "base/text.h"
#include "game/sectors.h"
#include "levels/levels_play.h"
#include "levels/world.h"
#include "render_scene/light_around.h"
#include "render_scene/sector_scene.h"
#include "show.h"

namespace {

constexpr int LEAST_DIGIT = 6;  // below it machines are hard to see before a wall

// The sector as it is entered, and where marines can walk in it.
struct LitPlace {
    // Refers to the level inside the Game, which therefore has to outlive this.
    const Level& level;
    LevelPlay play{};
    SectorScene scene{};
};

// One more for each doubling.
int light_digit(float light) {
    // BRIGHT or more gives 9, half of it 8, an eighth 6, the last that isn't dark. The tiny
    // minimum keeps the logarithm finite where there is no light at all.
    return clamp(floor_to<int>(std::log2(std::max(light, 1e-6f) / BRIGHT)) + 9, 0, 9);
}

int cell_digit(const LitPlace& place, std::span<const float> lamp_levels, size_t i) {
    // Cells are stored row by row: with a width of 10, index 23 is column 3 of row 2.
    const Cell cell{int(i % place.level.width), int(i / place.level.width)};
    return light_digit(light_around(place.level, place.scene.lamps_of_cells, place.scene.gloom,
                                    lamp_levels, cell_centre(cell)));
}

int dark_cells(const LitPlace& place, std::span<const float> lamp_levels) {
    int count = 0;
    // Cells out of reach never count, however dark.
    for (size_t i = 0; i < place.play.reached.size(); ++i)
        count += place.play.reached[i] && cell_digit(place, lamp_levels, i) < LEAST_DIGIT;
    return count;
}

void map_print(const LitPlace& place) {
    const Level& level = place.level;
    std::string map;
    for (size_t i = 0; i < level.kind.size(); ++i)
        map +=
            place.play.reached[i] ? char('0' + cell_digit(place, place.scene.lamp_levels, i)) : '#';
    // Written after the digits, so a star hides the light value of its cell.
    for (const Lamp& lamp : level.lamps)
        map[world_index(level, world_cell_at(ground(lamp.pos)))] = '*';
    for (size_t z = 0; z < level.height; ++z)
        fmt::print("{:3} {}\n", z, map.substr(z * level.width, level.width));
}

// How many more cells are dark without each lamp.
void lamps_print(const LitPlace& place) {
    const std::vector<float>& levels = place.scene.lamp_levels;
    const int dark = dark_cells(place, levels);
    for (size_t i = 0; i < levels.size(); ++i) {
        std::vector<float> without = levels;
        // Set to zero rather than removed, so the other lamps keep their indices.
        without[i] = 0;
        const Lamp& lamp = place.level.lamps[i];
        // Position across is in cells, height in plain units. With 40 dark cells as it is and 52
        // without the lamp, it lights 12.
        fmt::print("lamp {:5.1f} {:5.1f} {:3.0f}  lights {} cells\n", lamp.pos.x / CELL_SIZE,
                   lamp.pos.z / CELL_SIZE, lamp.pos.y, dark_cells(place, without) - dark);
    }
    fmt::print("{} lamps, {} dark cells\n", levels.size(), dark);
}

int lit_show(Words words) {
    const auto sector = words.empty() ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    LitPlace place{.level = game.level, .play = level_play(game.level)};
    // Fills the lamps and their levels, which both printouts read, so it has to come first.
    sector_scene_follow(place.scene, game);
    map_print(place);
    lamps_print(place);
    return 0;
}

const bool added =
    show_add({"lit", "SECTOR",
              "how light it is where marines walk, from above, 0 to 9, and which lamps (*) it "
              "needs; below 6 is dark",
              lit_show});

}  // namespace
