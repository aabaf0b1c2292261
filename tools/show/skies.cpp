/*
 * Puts pictures of skies on one sheet, a row for each sector with two looks side by side. Without
 * sector numbers the sheet holds all skies of the table and, below them, a row of four moments of
 * the flight between sectors. Each row opens a stage of its own, so what it does to the level, the
 * clock or the marine doesn't reach the next.
 */
#include <array>
#include <string>
#include <vector>

#include "base/lists.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr int ZOOM = 2;
constexpr int WIDTH = STAGE_WIDTH * ZOOM;
constexpr int HEIGHT = STAGE_HEIGHT * ZOOM;

// One sky from its own sector, seen from above the walls, in two directions.
struct SkyScene {
    uint32_t sector;
    std::array<Vec2, 2> looks;  // yaw and pitch
};
constexpr SkyScene SKIES[] = {
    {0,  {Vec2{0.7f, -0.9f}, {2.2f, 0.1f}}  },
    {3,  {Vec2{0.5f, 0.25f}, {3.4f, 0.15f}} },
    {8,  {Vec2{0.75f, 0.3f}, {-0.3f, 0.05f}}},
    {9,  {Vec2{0.5f, 0.25f}, {2.6f, 0.2f}}  },
    {10, {Vec2{-1.5f, 0.3f}, {0.3f, 0.15f}} },
};

// Unlike stage_open, this keeps the sector as it was built and takes out only the machines.
ModelStage sector_open(uint32_t sector) {
    ModelStage stage{.game = game_new(0),
                     .screen = offscreen_open(STAGE_WIDTH, STAGE_HEIGHT, STAGE_HEIGHT)};
    sector_enter(stage.game, level_build(sector), false);
    stage.game.machines.clear();
    stage.game.players[0].state = IN_PLAY;
    return stage;
}

void sky_paste(StudioPicture& sheet, const SkyScene& sky, int y) {
    ModelStage stage = sector_open(sky.sector);
    Game& game = stage.game;
    Player& marine = game.players[0];
    game.clock = 60;
    if (game.level.outdoor) {
        // A cell is 64 wide, so 32 times the count of cells is the middle: 1280 for 40 cells. The
        // marine hangs 300 above the floor there.
        const Vec2 middle{32 * float(game.level.width), 32 * float(game.level.height)};
        marine.pos = at_height(middle, level_floor_at(game.level, middle) + 300);
    } else {
        game.level.kind.assign(game.level.kind.size(), CellKind::wall_1);  // nothing but space
    }
    int x = 0;
    for (const auto [yaw, pitch] : sky.looks) {
        marine.yaw = yaw;
        marine.pitch = pitch;
        // Taking a picture moves the clock on by three ticks, so the second look is a little later
        // than the first.
        picture_paste(sheet, stage_picture_bare(stage), x, y, ZOOM);
        x += WIDTH;
    }
}

// The flight as it begins, on its way and when it opens.
void tunnel_paste(StudioPicture& sheet, int y) {
    constexpr std::array<Vec2, 4> MOMENTS{
        Vec2{0.6f, -1   },
        {5,    -1   },
        {7,    0.3f },
        {7.3f, 0.55f}
    };
    ModelStage stage = sector_open(3);
    int x = 0;
    for (const auto [time, countdown] : MOMENTS) {
        stage.game.ready_up.state = 1;
        stage.game.ready_up.timer = time;
        stage.game.ready_up.countdown = countdown;
        // Pasted without ZOOM: four pictures of STAGE_WIDTH are just as wide as the two zoomed
        // skies of a row above.
        picture_paste(sheet, stage_picture_bare(stage), x, y);
        x += STAGE_WIDTH;
    }
}

int skies_show(Words words) {
    if (words.empty()) return 1;
    std::vector<const SkyScene*> skies;
    // Rows follow the order of the table, not that of the words. A sector named twice still gives
    // one row, and one that isn't in the table gives none.
    for (const SkyScene& sky : SKIES)
        if (words.size() == 1 || list_has(words.subspan(1), std::to_string(sky.sector)))
            skies.push_back(&sky);
    const int height = int(skies.size()) * HEIGHT;
    // The flight's row is added only when no sector is named; the same condition guards
    // tunnel_paste below.
    StudioPicture sheet = picture_new(2 * WIDTH, height + (words.size() == 1 ? STAGE_HEIGHT : 0));
    for (size_t i = 0; i < skies.size(); ++i) sky_paste(sheet, *skies[i], int(i) * HEIGHT);
    if (words.size() == 1) tunnel_paste(sheet, height);
    picture_save(sheet, words[0]);
    return 0;
}

const bool added = show_add({"skies", "FILE [SECTOR ...]",
                             "the sky of each place, and the flight between sectors", skies_show});

}  // namespace
