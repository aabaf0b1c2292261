/*
 * Draws one dim hall four times, with a machine a little further on in each picture, and saves the
 * pictures as one tall PNG. No game tick runs: shadows_show moves the machine and the clock by
 * hand between the drawings.
 */
#include <fmt/format.h>

#include "game/game.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "offscreen.h"
#include "png.h"
#include "show.h"

namespace {

constexpr uint32_t WIDTH = 960;
constexpr uint32_t HEIGHT = 600;
constexpr uint32_t ROWS = 300;
constexpr int PICTURES = 4;
constexpr Cell PILLAR{9, 20};
constexpr Cell LAMP{12, 22};

// The hall where sector 0 begins, with a pillar, one lamp and one machine.
Level dim_hall() {
    Level level = level_build(0);
    level.kind[world_index(level, PILLAR)] = CellKind::wall_1;
    const Vec2 lamp = cell_centre(LAMP);
    const float y = world_ceiling_at(level, LAMP) - 120;
    // Replaces all lamps of the level, as the things are replaced below, so that no other light or
    // spawn disturbs the scene. The lamp hangs 120 below the ceiling.
    level.lamps = {
        {.pos = at_height(lamp, y), .colour = Vec3{4, 3.5f, 2.8f}, .range = 1400}
    };
    level.things = {
        {lamp.x - 160, lamp.z, SpawnKind::brute}
    };
    return level;
}

int shadows_show(Words words) {
    if (words.size() != 1) return 1;
    Game game = game_new(0);
    sector_enter(game, dim_hall(), false);
    game.players[0].state = IN_PLAY;
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, ROWS);
    // All pictures have the same width, so adding one's pixels at the end puts it below the last.
    // Four of 600 rows make 2400.
    std::vector<uint32_t> sheet;
    for (int i = 0; i < PICTURES; ++i) {
        Machine& machine = game.machines.at(0);
        // Relative to the lamp, z goes through -60, 10, 80 and 150, so the machine passes under
        // the light. A yaw of PI / 2 faces it along z, the way it moves.
        machine.pos.z = cell_centre(LAMP).z - 60 + 70 * float(i);
        machine.yaw = PI / 2;
        game.clock += 0.2f;
        offscreen_draw(screen, game);
        const auto pixels = offscreen_read(screen);
        sheet.insert(sheet.end(), pixels.begin(), pixels.end());
    }
    png_write(words[0], sheet, WIDTH, HEIGHT * PICTURES);
    return 0;
}

const bool added = show_add(
    {"shadows", "FILE", "a pillar under a lamp, and a machine that walks by", shadows_show});

}  // namespace
