#include "plain/baked_light.h"

#include <gtest/gtest.h>

#include "levels/levels_parse.h"
#include "plain/cell_faces.h"
#include "small_game.h"

namespace {

// A low floor, steps up to a door, another room and a third behind a wall.
constexpr std::string_view MAP = "#######/#.2+.##/######./#######";

struct Baked {
    Game game = game_from_map(MAP);
    View view{};

    explicit Baked(std::vector<Lamp> lamps) {
        game.level.lamps = std::move(lamps);
        textures_rebuild_and_bake(view, game);
    }
    // Slots: 0 floor, 1 ceiling, then wall, riser and upper wall to +x -x +z -z.
    const LightGrid* grid(Cell cell, size_t slot) const {
        const Canvas& canvas = view.canvas;
        const uint32_t at =
            canvas.light_grid_index[CELL_LIGHT_SLOTS * world_index(game.level, cell) + slot];
        return at == NO_LIGHT_GRID ? nullptr : &canvas.light_grids[at];
    }
    Vec3 sample(Cell cell, size_t slot, size_t row, size_t column) const {
        const Vec4 light = grid(cell, slot)->samples.at(5 * row + column);
        return {light.x, light.y, light.z};
    }
};

}  // namespace

TEST(BakedLight, EachOpenFaceHasItsSamples) {
    const Baked baked({});
    struct {
        Cell cell;
        size_t slot;
        int rows;  // 0 no such face
    } const cases[] = {
        {{1, 1}, 0, 5 },
        {{1, 1}, 1, 5 },
        {{1, 1}, 2, 0 }, // open to +x, where the floor is 48 higher
        {{1, 1}, 3, 4 },
        {{1, 1}, 4, 0 },
        {{1, 1}, 5, 11},
        {{2, 1}, 2, 0 }, // a door is no wall
        {{2, 1}, 8, 8 },
        {{3, 1}, 0, 5 },
        {{0, 0}, 0, 0 },
        {{6, 2}, 2, 11}, // the edge of the map
    };
    for (const auto& [cell, slot, rows] : cases) {
        const LightGrid* grid = baked.grid(cell, slot);
        EXPECT_EQ(grid ? grid->height : 0, rows) << cell.x << ' ' << cell.z << ' ' << slot;
    }
}

TEST(BakedLight, FallsWithDistanceAndStopsAtWalls) {
    const Lamp lamp{.pos = Vec3(96, 80, 96), .colour = Vec3(0.001f, 0.0005f), .range = 160};
    const Baked steady({lamp});
    const Vec3 below = steady.sample({1, 1}, 0, 2, 2);
    EXPECT_NEAR(below.x, 0.001f * 0.78f * 0.25f * 0.95f, 1e-7f);
    EXPECT_FLOAT_EQ(below.y, below.x / 2);
    EXPECT_GT(below.x, steady.sample({1, 1}, 0, 0, 2).x);
    EXPECT_GT(steady.sample({1, 1}, 5, 5, 2).x, steady.sample({1, 1}, 5, 10, 2).x);  // up a wall
    EXPECT_EQ(steady.sample({1, 1}, 3, 0, 0).y, steady.sample({1, 1}, 3, 0, 4).y);

    Lamp faulty = lamp;
    faulty.flickers = true;
    EXPECT_NEAR(Baked({faulty}).sample({1, 1}, 0, 2, 2).x, below.x * 0.45f, 1e-7f);

    Lamp blinding = lamp;
    blinding.colour = Vec3(900, 450);
    EXPECT_LT(Baked({blinding}).sample({1, 1}, 0, 2, 2).x, 0.7f);

    Lamp far = lamp;
    far.pos.x = 416;  // the third room, in reach of the second one
    far.pos.z = 160;
    const Baked behind({far});
    EXPECT_GT(behind.sample({6, 2}, 0, 2, 2).x, 0);
    EXPECT_EQ(behind.sample({4, 1}, 0, 2, 4).x, 0);
}

// What a ride changes cannot be kept for the sector.
TEST(BakedLight, LeavesOutWhatALiftMoves) {
    Game game = game_from_map("......");
    game.level.lifts.push_back({.cx = 1, .cz = 0, .to = 96});
    level_finish(game.level);
    View view;
    textures_rebuild_and_bake(view, game);
    std::string floors;
    for (size_t cell = 0; cell < 6; ++cell)
        floors +=
            view.canvas.light_grid_index[CELL_LIGHT_SLOTS * cell] == NO_LIGHT_GRID ? '-' : 'x';
    EXPECT_EQ(floors, "---xxx");
}
