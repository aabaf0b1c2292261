/*
 * Draws a chart of sprites, a column for each kind and a row for each age, in front of the view of
 * sector 0. The scene is drawn once to get a frame with a view, then its sprites are replaced by
 * the chart and the frame is drawn again. Each row fills several lists of the builder, which are
 * joined after the last row.
 */
#include "render_scene/drawn.h"

#include <fmt/format.h>

#include "game/game.h"
#include "game/sectors.h"
#include "offscreen.h"
#include "png.h"
#include "show.h"

namespace {

using enum SpriteShape;

constexpr uint32_t WIDTH = 1400;
constexpr uint32_t HEIGHT = 600;
constexpr int AGES = 5;
constexpr float DISTANCE = 94;
constexpr float STEP = 9.2f;  // from one sprite to the next
constexpr float SIZE = 4.3f;
constexpr Vec3 COLOUR{1, 0.6f, 0.25f};

constexpr SpriteShape DRAWINGS[] = {fire, smoke, star, chip, ring, inrush, orb};
constexpr SpriteShape MARKS[] = {splash, scorch, drip, hole, target, fall, crater};
constexpr SpriteShape GLOWS[] = {halo, beam, speck, shaft};

// Columns of kinds, rows of ages.
Vec3 place_of(const SceneView& view, int column, int row) {
    // There are 7 + 7 + 4 + 1 + 1 = 20 columns, so 9.5 is their middle and they reach 87.4 to
    // either side. Row 0 is 18.4 above the centre, row 4 as far below. A new kind in one of the
    // lists shifts that middle.
    return view.eye + view.forward * DISTANCE + view.right * (STEP * (float(column) - 9.5f)) +
           view.up * (STEP * (2 - float(row)));
}

void row_push(SpriteBuilder& out, int row) {
    const SceneView& view = out.view;
    // From 0 in the first row to 0.95 in the last, just short of the end; row 1 has 0.2375.
    const float age = float(row) / (AGES - 1) * 0.95f;
    int column = 0;
    for (const SpriteShape shape : DRAWINGS)
        flat_drawing_push(out, shape, place_of(view, column++, row), SIZE, COLOUR, age, 7);
    // Marks lie on a surface, so their normal is turned back towards the eye to show them from the
    // front.
    for (const SpriteShape shape : MARKS) {
        const FxParticle lying{
            .pos = place_of(view, column++, row), .colour = COLOUR, .normal = -view.forward};
        flat_mark_push(out, shape, lying, SIZE, age, 7);
    }
    // The light falls with age, from 2 in the first row to 0.1 in the last.
    for (const SpriteShape shape : GLOWS)
        sprite_push(out.glows, view, place_of(view, column++, row), SIZE, lit(COLOUR, 2 - 2 * age),
                    sprite_kind(shape, MARK_SOFT));
    sprite_push(out.smoke, view, place_of(view, column++, row), SIZE,
                lit({0.03f, 0.027f, 0.025f}, 1 - age), sprite_kind(puff, 0, uint32_t(row)));
    // These don't age: the rows show pictures 6 to 10, with the light changing between 3 and 4.
    sprite_push(out.icons, view, place_of(view, column++, row), SIZE, lit(COLOUR, row % 2 ? 4 : 3),
                sprite_kind(picture, MARK_SOFT, 6 + uint32_t(row)));
}

int sprites_show(Words words) {
    if (words.size() != 1) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(0), false);
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, 0);
    // Has to come first, as the view used below is that of this frame.
    offscreen_draw(screen, game);

    offscreen_hide_hands(screen.frame);
    SpriteBuilder& out = screen.frame.sprites;
    // Throws out the sprites of the sector itself, so that only the chart remains.
    sprites_clear(out, screen.frame.view);
    for (int row = 0; row < AGES; ++row) row_push(out, row);
    sprites_join_drawings(out);
    // Takes no game, so it draws the frame with the changes made here.
    offscreen_draw_again(screen);
    png_write(words[0], offscreen_read(screen), WIDTH, HEIGHT);
    return 0;
}

const bool added =
    show_add({"sprites", "FILE", "all kinds of sprites, each at five ages", sprites_show});

}  // namespace
