/*
 * Makes a sheet of pictures of the rigs whose names begin with one of the given words. A single
 * stage serves for all of them: object_picture replaces the kits of its level with two copies of a
 * rig and has the stage drawn. The pictures are collected first, since their number decides how
 * high the sheet must be.
 */
#include <fmt/format.h>

#include <algorithm>

#include "base/numbers.h"
#include "game/player.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr int COLUMNS = 4;

// The same thing twice: as a model close by, in the light, and as large as it is across the hall.
StudioPicture object_picture(ModelStage& stage, const NamedRig& entry) {
    constexpr float HANGS = 110;  // what has its origin at the top
    float lowest = 0, reach = 12;
    for (const Vec3 p : entry.rig.positions) {
        lowest = std::min(lowest, p.y);
        reach = std::max({reach, p.y, std::abs(p.x), std::abs(p.z)});
    }
    const Player& marine = stage.game.players[0];
    // Large things shrink until their reach is 48, so one of 96 is halved; small ones keep their
    // size.
    const float model = std::min(1.0f, 48 / reach);
    auto& kits = stage.game.level.kits;
    kits.clear();
    const auto add = [&](float ahead, float aside, float yaw, float scale) {
        // A thing that goes more than 2 below its origin is lifted by that depth, at most by
        // HANGS. With a lowest point of -40 and a scale of 0.5 it is raised by 20 and just touches
        // the floor.
        const float hangs = lowest < -2 ? std::min(-lowest * scale, HANGS) : 0;
        const Vec3 place{ahead, hangs, aside};
        kits.push_back({.name = std::string(entry.name),
                        .pos = marine_feet(marine) + place,
                        .yaw = yaw,
                        .scale = scale});
    };
    add(90, -28, PI - 0.5f, model);
    // Big things stand further off: a reach of 200 puts them at 400 instead of 300.
    add(std::max(300.0f, 2 * reach), 60, PI + 0.5f, 1);
    return stage_picture_bare(stage);
}

int objects_show(Words words) {
    if (words.size() < 2) return 1;
    ModelStage stage = stage_open();
    std::vector<StudioPicture> pictures;
    for (const NamedRig& entry : rigs_shared()) {
        const bool shown = std::ranges::any_of(
            words.subspan(1), [&](std::string_view word) { return entry.name.starts_with(word); });
        if (!shown) continue;
        pictures.push_back(object_picture(stage, entry));
        fmt::print("{} ", entry.name);
        // Names break after four, like the pictures, so a name's place in the text is its place on
        // the sheet.
        if (pictures.size() % COLUMNS == 0) fmt::print("\n");
    }
    if (pictures.empty()) return 1;
    // Rounded up: 9 pictures need 3 rows, and picture 5 goes to column 1 of row 1, both counted
    // from 0.
    const int rows = (int(pictures.size()) + COLUMNS - 1) / COLUMNS;
    StudioPicture sheet = picture_new(COLUMNS * STAGE_WIDTH, rows * STAGE_HEIGHT);
    for (int i = 0; i < int(pictures.size()); ++i)
        picture_paste(sheet, pictures[size_t(i)], i % COLUMNS * STAGE_WIDTH,
                      i / COLUMNS * STAGE_HEIGHT);
    picture_save(sheet, words[0]);
    return 0;
}

const bool added = show_add(
    {"objects", "FILE RIG ...",
     "what lies, stands and hangs in sectors, near and far: item_ names all", objects_show});

}  // namespace
