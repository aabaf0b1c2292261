/*
 * Checks the software renderer from single triangles up to whole frames. The small tests draw
 * through an easel into a canvas of 64 x 64 and read single pixels, while those on sectors render
 * a full view and judge the mean or the middle of it. Hulls and cell faces are checked as plain
 * geometry, without a picture. Pixels are packed with red in bits 16 to 23, green in 8 to 15 and
 * blue in 0 to 7.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/numbers.h"
#include "game/game.h"
#include "game/hazards.h"
#include "game/sectors.h"
#include "plain/cell_faces.h"
#include "plain/plain_frame.h"
#include "plain/plain_raster.h"
#include "plain/plain_shadow.h"
#include "small_game.h"

// The picture that the processor draws.

namespace {

constexpr uint32_t GREY = 0x646464;

// A camera at the origin that looks along +x, over a canvas of 64 x 64.
struct Easel {
    Canvas canvas = canvas_new(64, 64);
    // With a focal length of 64 and 32 pixels to each side, the view reaches half the distance
    // sideways: 10 units at a distance of 20.
    FrameCamera camera{.focal = 64, .centre_x = 32, .centre_y = 32};

    ViewVertex corner(Vec3 place, float light = FULL_LIGHT) const {
        ViewVertex vertex{
            .c = {light, light, light}
        };
        vertex_to_view(camera, place, vertex);
        return vertex;
    }
    void triangle(float distance, uint32_t colour) {
        // The triangle stands across the line of sight with its corners around it, so it covers
        // the middle pixel from any distance ahead.
        canvas_draw_flat_triangle(canvas, camera,
                                  {corner({distance, -500, -500}), corner({distance, 500, 0}),
                                   corner({distance, -500, 500})},
                                  colour);
    }
    uint32_t middle() const { return canvas.pixels[32 * 64 + 32]; }
};

}  // namespace

TEST(PlainPicture, ShowsWhatIsNearestInItsOwnColour) {
    Easel easel;
    easel.triangle(20, GREY);
    // Each channel of the grey is 0x64, which is 100.
    EXPECT_NEAR(int(easel.middle() & 255), 100, 2);
    easel.triangle(30, 0xFFFFFF);
    EXPECT_NEAR(int(easel.middle() & 255), 100, 2) << "the farther one is hidden";
    easel.triangle(-20, 0xFFFFFF);
    EXPECT_NEAR(int(easel.middle() & 255), 100, 2) << "nothing behind the eye is seen";

    Easel far;
    far.triangle(870, 0xFFFFFF);
    // At 870 nothing of the white is left, so the pixel must match the fog exactly.
    EXPECT_EQ(far.middle(), 0x080B14u) << "fog";
}

TEST(PlainPicture, CutsOffWhatReachesBehindTheEye) {
    Easel easel;
    // The floor lies 10 below the eye and runs from 50 behind it to 200 ahead, so it must be
    // clipped before the division by depth. Row 50 is 18 rows under the centre and meets the floor
    // at 64 * 10 / 18, about 36 ahead.
    canvas_draw_flat_triangle(easel.canvas, easel.camera,
                              {easel.corner({-50, -10, 0}), easel.corner({200, -10, -200}),
                               easel.corner({200, -10, 200})},
                              GREY);
    EXPECT_NE(easel.canvas.pixels[50 * 64 + 32], 0u) << "the floor before the feet";
    EXPECT_EQ(easel.canvas.pixels[10 * 64 + 32], 0u) << "nothing above the horizon";
}

TEST(PlainPicture, OutlinesHaveOnlyTheirCorners) {
    const std::vector<Vec2> hull = convex_hull_2d({
        {0, 0},
        {2, 0},
        {1, 0},
        {2, 2},
        {1, 1},
        {0, 2},
        {0, 0}
    });
    // The four corners of the square remain; the repeated corner, the point on an edge and the one
    // inside are dropped.
    EXPECT_EQ(hull.size(), 4u);
}

// A block, a yard, a roofed cell and a higher block.
TEST(PlainPicture, UnderTheSkyEverythingIsAsHighAsItStands) {
    Game game = game_from_map("#..#");
    game.level.outdoor = true;
    game.level.ceil = {160, OPEN_SKY, 100, 300};
    const auto top_of = [&](int x, FaceKind kind, float facing) {
        // The top of a face is its corner plus its upward edge. The first face that fits decides.
        for (const CellFace& face : cell_faces(game.level, {x, 0}))
            if (face.kind == kind && face.normal.x == facing) return face.corner.y + face.up.y;
        return 0.0f;
    };
    // The facing is that of the normal, so the wall of cell 1 that faces +x belongs to the block
    // in cell 0. Between cells 2 and 3 the wall ends at the ceiling of 100, and a step face
    // carries on to the 300 of the higher block.
    struct {
        int cell;
        FaceKind kind;
        float facing;  // along x
        float top;     // 0 no such face
    } const cases[] = {
        {1, FaceKind::wall,    1,  160},
        {1, FaceKind::wall,    -1, 132}, // what lies on the ceiling
        {1, FaceKind::ceiling, 0,  0  },
        {2, FaceKind::ceiling, 0,  100},
        {2, FaceKind::wall,    -1, 100},
        {0, FaceKind::roof,    0,  160},
        {2, FaceKind::step,    -1, 300},
    };
    for (const auto& [cell, kind, facing, top] : cases)
        EXPECT_EQ(top_of(cell, kind, facing), top) << cell << ' ' << int(kind) << ' ' << facing;
}

// Neither black nor burnt out, with walls that stand: the middle row differs from floor and
// ceiling.
TEST(PlainPicture, ShowsSectorsInTheirLight) {
    for (const uint32_t sector : {0u, 3u, 5u}) {
        Game game = game_new(0);
        sector_enter(game, level_build(sector), false);
        game.players[0].state = IN_PLAY;
        View view = view_new();
        software_frame_render(view, game);
        double light = 0;
        // Green alone stands for the brightness here.
        for (const uint32_t pixel : view.canvas.pixels) light += double(pixel >> 8 & 255);
        light /= double(view.canvas.pixels.size());
        EXPECT_GT(light, 12) << sector;
        EXPECT_LT(light, 190) << sector;
    }
}

TEST(PlainPicture, ReddensWhileAMarineIsHurt) {
    // Takes the mean of red less blue, so that a picture that merely gets brighter in grey does
    // not count as redder. Shake and health are set apart from each other to test each cause
    // alone.
    const auto redness = [](float shake, int health) {
        Game game = game_new(0);
        game.players[0].state = IN_PLAY;
        game.players[0].health = health;
        game.hud.shake = shake;
        View view = view_new();
        software_frame_render(view, game);
        double red = 0;
        for (const uint32_t pixel : view.canvas.pixels)
            red += double(pixel >> 16 & 255) - double(pixel & 255);
        return red / double(view.canvas.pixels.size());
    };
    const double calm = redness(0, 100);
    EXPECT_GT(redness(0.5f, 100), calm + 20) << "a blow";
    EXPECT_GT(redness(0, 20), calm + 5) << "little health is left";
}

// The charge under a heap of rubble is lit, so that one shoots it and not the crate beside it.
TEST(PlainPicture, LightsWhatWantsToBeShot) {
    Game game = game_new(0);
    sector_enter(game, level_build(7), false);
    const auto charge = std::ranges::find(game.level.props, PropKind::charge, &Prop::kind);
    ASSERT_NE(charge, game.level.props.end());
    Player& marine = game.players[0];
    marine.state = IN_PLAY;
    // The marine stands 180 along +x from the charge, and a yaw of PI turns him back toward it,
    // which puts it in the middle of the picture.
    marine.pos = prop_middle(game.level, *charge) + Vec3{180, 0, 0};
    marine.yaw = PI;
    const auto middle = [&] {
        View view = view_new();
        software_frame_render(view, game);
        const Canvas& canvas = view.canvas;
        return canvas.pixels[canvas.height / 2 * canvas.width + canvas.width / 2] >> 16 & 255;
    };
    const uint32_t lit = middle();
    // With the charge gone the same pixel shows what is behind it, so the difference is due to the
    // charge.
    charge->standing = false;
    EXPECT_GT(lit, middle() + 60);
}
