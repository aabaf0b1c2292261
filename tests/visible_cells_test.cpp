/*
 * Checks which map cells a view marks as visible, in what order it lists them, and which things in
 * the game become lights on its canvas. A small map makes the game, the view is taken from the
 * marine's eye, and the marking or gathering step fills the view, which the tests then read. The
 * same view is used again within a test, so each new run has to replace the old result.
 */
#include <gtest/gtest.h>

#include <string>

#include "gfx/gfx_lights.h"
#include "gfx/gfx_visible.h"
#include "small_game.h"

namespace {

// The marine looks along x, a quarter turn wide.
View view_of(const Player& marine) {
    // Half the canvas is 160 wide and the focal length is 160 too, so each edge lies 45 degrees
    // off the middle.
    View view;
    view.canvas = canvas_new(320, 200);
    view.camera = {.eye = marine.pos, .focal = 160};
    return view;
}

std::string seen_cells(const View& view, size_t width) {
    std::string map;
    for (size_t i = 0; i < view.visibility.size(); ++i) {
        if (i > 0 && i % width == 0) map += '/';
        map += view.visibility[i] ? 'o' : '.';
    }
    return map;
}

}  // namespace

TEST(VisibleCells, WallsEndTheViewAndDoorsDoNot) {
    // The second text has a letter for each cell of the first, o where it is seen. In the second
    // map the view passes the door at +, takes in the cell behind it and ends at the wall.
    const std::pair<const char*, const char*> cases[] = {
        {"#######/#..M..#/#######",                 "......./...ooo./......."                },
        {"########/#M+.#..#/########",              "......../.ooo..../........"             },
        {"......./......./..M#.../......./.......", "...oo../..oo.../..o..../..oo.../...oo.."},
    };
    for (const auto& [map, seen] : cases) {
        Game game = game_from_map(map);
        View view = view_of(game.players[0]);
        frame_mark_visible_cells(view, game.level);
        EXPECT_EQ(seen_cells(view, game.level.width), seen) << map;
    }
}

TEST(VisibleCells, UnderTheSkySomethingMayRiseBehindAWall) {
    Game game = game_from_map("M.#..#.");
    game.level.outdoor = true;
    View view = view_of(game.players[0]);
    frame_mark_visible_cells(view, game.level);
    EXPECT_EQ(seen_cells(view, game.level.width), "ooooooo");
}

TEST(VisibleCells, TheNearestComesFirstAndTheFarthestIsFifteenCellsAway) {
    Game game = game_from_map("M" + std::string(30, '.'));
    View view = view_of(game.players[0]);
    frame_mark_visible_cells(view, game.level);
    ASSERT_EQ(view.visible_cells.size(), 17);
    for (int i = 0; i < 17; ++i) EXPECT_EQ(view.visible_cells[size_t(i)].x, i);
    // The last visible cell is 16. Cell 17 touches it and counts as near; cell 18 is one too far.
    EXPECT_TRUE(near_visible_cell(view.visibility, game.level, {17.5f * CELL_SIZE, 10}));
    EXPECT_FALSE(near_visible_cell(view.visibility, game.level, {18.5f * CELL_SIZE, 10}));

    view.camera.sin_pitch = 1;  // straight up: all around
    view.camera.cos_pitch = 0;
    view.camera.eye.x = 20.5f * CELL_SIZE;
    frame_mark_visible_cells(view, game.level);
    EXPECT_TRUE(view.visibility[5]);
    // Left of the level's edge, so the eye is in no cell and the list must come out empty, without
    // the cells of the run before.
    view.camera.eye.x = -10;
    frame_mark_visible_cells(view, game.level);
    EXPECT_TRUE(view.visible_cells.empty());
}

TEST(VisibleCells, WhatShinesIsALight) {
    Game game = game_from_map("MV.P.");
    View view = view_of(game.players[0]);
    const auto lights = [&] {
        view.canvas.lights.clear();
        frame_gather_lights(view, game, 0);
        return view.canvas.lights.size();
    };
    EXPECT_EQ(lights(), 2) << "the view and the pad; the vault is shut";
    game.level.lamps.assign(40, {
                                    .colour = Vec3{9, 9, 9},
                                      .range = 500, .flickers = true
    });
    EXPECT_EQ(lights(), 2) << "lamps take no places";
    EXPECT_EQ(frame_flickering_lamps(game, view.camera.eye).size(), 40);
    game.level.vaults[0].state = VaultState::open;
    game.players[0].gear.flash_time = 0.04f;
    game.projectiles = {{.type = ProjectileType::rocket}, {.type = ProjectileType::hook}};
    game.events = {
        {.age = 0.1f, .life = 0.3f},
        {.age = 0.3f, .life = 0.3f}
    };
    // Six sources were switched on or added, and four lights join the two from before.
    EXPECT_EQ(lights(), 6);
    const CanvasLight& flash = view.canvas.lights[1];
    EXPECT_FLOAT_EQ(flash.colour.x, 0.75f);
    // The marine looks along x, so the flash is 22 units ahead of his eye.
    EXPECT_FLOAT_EQ(flash.pos.x, game.players[0].pos.x + 22);
}
