/*
 * Draws on canvases of a few pixels and checks the result as text, or by which lights were kept.
 * picture turns a canvas into rows of # and dots, so an expected drawing can be read in the test
 * itself. Shapes have to be cut at the edges, text has to look the same in either case and
 * alphabet, and a full list of lights has to give up its weakest.
 */
#include <gtest/gtest.h>

#include <climits>
#include <string>

#include "gfx/gfx.h"

namespace {

std::string picture(const Canvas& canvas) {
    std::string rows;
    for (size_t i = 0; i < canvas.pixels.size(); ++i) {
        // A break goes before each row but the first, so the text doesn't end with one.
        if (i > 0 && i % canvas.width == 0) rows += '\n';
        rows += canvas.pixels[i] ? '#' : '.';
    }
    return rows;
}

}  // namespace

TEST(Canvas, ShapesEndAtItsEdges) {
    struct Case {
        void (*draw)(Canvas&, int, int, int, int, uint32_t);
        int x, y, width, height;
        const char* picture;
    };
    // The first covers x from -1 to 1 and y from -1 to 0, which leaves two pixels of the top row.
    // In the second, x + width is more than an int holds, so the cut can't rely on that sum. An
    // outline that is cut gets no new side at the canvas edge.
    const Case cases[] = {
        {canvas_fill_rect,    -1, -1, 3,       2,       "##..\n....\n...."},
        {canvas_fill_rect,    2,  1,  INT_MAX, INT_MAX, "....\n..##\n..##"},
        {canvas_fill_rect,    1,  1,  0,       -2,      "....\n....\n...."},
        {canvas_outline_rect, 0,  0,  4,       3,       "####\n#..#\n####"},
        {canvas_outline_rect, -2, 1,  5,       9,       "....\n###.\n..#."},
    };
    for (const Case& c : cases) {
        Canvas canvas = canvas_new(4, 3);
        c.draw(canvas, c.x, c.y, c.width, c.height, 1);
        EXPECT_EQ(picture(canvas), c.picture);
    }
}

TEST(Canvas, PanelTextHasBothAlphabets) {
    const auto drawn = [](std::string_view text) {
        Canvas canvas = canvas_new(17, 8);
        canvas_draw_panel_text(canvas, 0, 0, text, 1);
        return picture(canvas);
    };
    EXPECT_EQ(drawn("a?д"),
              ".###..........##.\n"
              "#...#........#.#.\n"
              "#...#........#.#.\n"
              "#####........#.#.\n"
              "#...#........#.#.\n"
              "#...#........#.#.\n"
              "#...#.......#####\n"
              "............#...#");
    // Small letters are drawn as capitals, and the Latin A looks like the Cyrillic one.
    EXPECT_EQ(drawn("Aё"), drawn("АЁ"));
}

TEST(Canvas, AFullListKeepsTheStrongestLights) {
    Canvas canvas = canvas_new(1, 1);
    // Every second light, from index 1 on, is weak. The place x tells old from new: these stay at
    // 0.
    for (size_t i = 0; i < MAX_LIGHTS; ++i)
        canvas_add_light(canvas, {.colour = Vec3(1), .radius = i % 2 ? 50.0f : 100.0f});
    canvas_add_light(
        canvas,
        {.pos = Vec3(1), .colour = Vec3(0, 1), .radius = 50});  // no stronger than the weakest
    canvas_add_light(canvas, {.pos = Vec3(2), .radius = 500});  // black
    // Blue of 0.6 at radius 100 beats white at radius 50, so this one takes the place of the first
    // weak light, index 1.
    canvas_add_light(canvas, {.pos = Vec3(3), .colour = Vec3(0, 0, 0.6f), .radius = 100});
    ASSERT_EQ(canvas.lights.size(), MAX_LIGHTS);
    for (size_t i = 0; i < MAX_LIGHTS; ++i) EXPECT_EQ(canvas.lights[i].pos.x, i == 1 ? 3 : 0) << i;
}
