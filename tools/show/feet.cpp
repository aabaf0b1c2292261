#include <fmt/format.h>

#include "levels/world.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr float RISE = 16;    // of a step, a cell wide
constexpr float AHEAD = 190;  // of the marine

// Steps that rise to the right of the marine.
void stairs_build(Level& level, Cell middle) {
    for (int z = 0; z < int(level.height); ++z)
        for (int x = middle.x + 1; x < int(level.width); ++x)
            level.floor[world_index(level, {x, z})] += RISE * float(z - middle.z);
}

// With half of its feet on a lower step, on its way up, down and along.
void machine_pictures(StudioPicture& sheet, std::string_view rig, int y) {
    int x = 0;
    for (const float turn : {-0.5f * PI, 0.5f * PI, 0.0f}) {
        ModelStage stage = stage_open();
        stairs_build(stage.game.level, world_cell_at(ground(stage.game.players[0].pos)));
        stage_add_machine(stage, rig, {AHEAD, 0.5f * CELL_SIZE - 4}, "idle", 0, turn);
        picture_paste(sheet, stage_picture_bare(stage), x, y, 2);
        x += 2 * STAGE_WIDTH;
    }
}

int feet_show(Words words) {
    if (words.size() < 2) return 1;
    StudioPicture sheet = picture_new(6 * STAGE_WIDTH, 2 * STAGE_HEIGHT * (int(words.size()) - 1));
    for (size_t i = 1; i < words.size(); ++i)
        machine_pictures(sheet, words[i], 2 * STAGE_HEIGHT * int(i - 1));
    picture_save(sheet, words[0]);
    return 0;
}

const bool added =
    show_add({"feet", "FILE MACHINE ...", "machines between two steps of a stair", feet_show});

}  // namespace
