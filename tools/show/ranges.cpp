/*
 * Shows how machines look at three distances inside a sector. It looks for the cell with the
 * longest level view along x, stands the marine there, and draws one picture for each machine
 * named, with a copy of it at each place. The pictures are enlarged and stacked in one sheet, in
 * the order of the words.
 */
#include <array>
#include <cmath>
#include <cstdlib>

#include "base/text.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "offscreen.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr int ZOOM = 3;
// The second numbers differ, so that the three do not stand in one line behind each other.
constexpr auto PLACES = std::to_array<Vec2>({
    {100, -45},
    {400, -20},
    {900, 60 }
});

bool can_stand(const Level& level, Cell cell, float floor) {
    return world_cell_is_open(level, cell) && !world_cell_is_wet(level, cell) &&
           std::abs(world_floor_at(level, cell) - floor) < 9;
}

// Cells ahead of a place, along x, on which machines can stand side by side.
int view_length(const Level& level, Cell from) {
    const float floor = world_floor_at(level, from);
    int length = 0;
    // Length is captured by reference, so each turn of the loop tests the next three cells
    // abreast. The first turn tests the starting cell and its two neighbours, and the floor of the
    // start is the measure for all.
    const auto is_free = [&](int z) { return can_stand(level, from + Cell{length, z}, floor); };
    while (is_free(-1) && is_free(0) && is_free(1)) ++length;
    return length;
}

Cell longest_view(const Level& level) {
    Cell best{};
    int length = 0;
    // The outermost rows are left out because view_length also looks one row to either side.
    for (int z = 1; z + 1 < int(level.height); ++z) {
        for (int x = 0; x < int(level.width); ++x) {
            const int here = view_length(level, {x, z});
            // Of equal views the first one found stays. If there is none at all, the result is
            // cell 0, 0.
            if (here <= length) continue;
            length = here;
            best = {x, z};
        }
    }
    return best;
}

ModelStage sector_stage(uint32_t sector) {
    ModelStage stage{.game = game_new(0),
                     .screen = offscreen_open(STAGE_WIDTH, STAGE_HEIGHT, STAGE_HEIGHT)};
    Game& game = stage.game;
    sector_enter(game, level_build(sector), false);
    const Vec2 place = cell_centre(longest_view(game.level));
    Player& marine = game.players[0];
    marine.state = IN_PLAY;
    marine.pos = at_height(place, level_floor_at(game.level, place) + EYE_HEIGHT);
    // Yaw 0 looks along x, the direction in which the view was measured.
    marine.yaw = 0;
    game.hud = {};
    return stage;
}

int ranges_show(Words words) {
    const auto sector = words.size() < 3 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    ModelStage stage = sector_stage(*sector);
    const Words machines = words.subspan(2);
    StudioPicture sheet =
        picture_new(ZOOM * STAGE_WIDTH, ZOOM * STAGE_HEIGHT * int(machines.size()));
    int y = 0;
    for (const auto& machine : machines) {
        // One stage serves all pictures, so the machines before have to go; the first time these
        // are the sector's own.
        stage.game.machines.clear();
        for (const Vec2 place : PLACES) stage_add_machine(stage, machine, place, "idle", 0);
        picture_paste(sheet, stage_picture_bare(stage), 0, y, ZOOM);
        y += ZOOM * STAGE_HEIGHT;
    }
    picture_save(sheet, words[1]);
    return 0;
}

const bool added =
    show_add({"ranges", "SECTOR FILE MACHINE ...",
              "machines 100, 400 and 900 units away in a sector's longest view", ranges_show});

}  // namespace
