/*
 * Checks how the level's shadow atlas is sized for its lamps, and that the level's vertex buffer
 * is made once per visit to a sector. The second test runs sector_scene_follow and then
 * render_level_update on a small renderer and compares the buffers that result.
 */
#include "render/render_level.h"

#include <gtest/gtest.h>

#include "game/game.h"
#include "render/render.h"

TEST(RenderLevel, ShadowTilesShrinkWithTheLampsToFit) {
    struct Case {
        size_t lamps;
        uint32_t tile;
        uint32_t height;
    };
    for (auto [lamps, tile, height] : {
             Case{0,   512, 1024},
             Case{20,  512, 4608},
             Case{22,  256, 1280},
             Case{100, 128, 1280},
             Case{250, 128, 3072}
    }) {
        // Heights are whole rows of tiles: 4608 is nine rows of 512, 1280 is five rows of 256 or
        // ten of 128.
        const ShadowAtlasSize size = shadow_atlas_size(lamps);
        EXPECT_EQ(size.tile, tile) << lamps;
        EXPECT_EQ(size.height, height) << lamps;
    }
}

// What the card refuses it tells afterwards.
TEST(RenderLevel, IsLoadedOncePerSector) {
    auto renderer = renderer_create(64, 64, 64);
    if (!renderer) GTEST_SKIP() << renderer.error();
    Game game;
    game.level.width = game.level.height = 3;
    game.level.kind.resize(9);
    game.level.style.resize(9);
    game.level.liquid.resize(9);
    game.level.floor.resize(9, 0);
    game.level.ceil.resize(9, 160);
    game.level.lamps.push_back({.pos = Vec3(96, 150, 96), .colour = Vec3(1), .range = 300});
    SectorScene sector;
    const auto vertices = [&] {
        sector_scene_follow(sector, game);
        render_level_update(*renderer, sector);
        return gpu::Buffer(renderer->level->vertices);
    };
    const gpu::Buffer first = vertices();
    EXPECT_EQ(vertices(), first);
    // The level stays the same; the new visit alone must bring a new buffer.
    game.visit.map = 1;
    EXPECT_NE(vertices(), first);
    gpu::instance_process_events(renderer->card.instance);
    EXPECT_EQ(renderer_lost_reason(*renderer).value_or(""), "");
}
