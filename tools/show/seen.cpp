/*
 * Prints a level from above, with the cells that a camera sees and the lights gathered for it.
 * seen_show places the camera first, because the marking of cells and the gathering of lights work
 * on that view; cell_letter then only reads what they left in it.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "game/sectors.h"
#include "gfx/gfx_lights.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"
#include "show.h"

namespace {

// A wide picture, a quarter turn across.
void camera_place(View& view, const Game& game, Words words) {
    const Level& level = game.level;
    // Words that are missing or unreadable fall back to the level's start, so a sector alone is
    // enough.
    const auto number = [&](size_t word, float otherwise) {
        return word < words.size() ? text_number<float>(words[word]).value_or(otherwise)
                                   : otherwise;
    };
    const float x = number(1, level.start.x);
    const float z = number(2, level.start.z);
    view.canvas = canvas_new(640, 400);
    // The eye stands at EYE_HEIGHT above the floor of that spot. A focal length of 320 is half the
    // width of 640, so each edge lies 45 degrees from the middle.
    view.camera = {
        .eye = Vec3{x, level_floor_at(level, {x, z}) + EYE_HEIGHT, z},
        .yaw = number(3, level.start_yaw),
        .focal = 320
    };
}

char cell_letter(const View& view, const Game& game, Cell cell) {
    // Lights are tested first and hide what else is in their cell. Walls come before visibility,
    // so a wall stays '#' whether it is seen or not.
    for (const CanvasLight& light : view.canvas.lights)
        if (world_cell_at(ground(light.pos)) == cell) return '*';
    if (!world_cell_is_open(game.level, cell)) return '#';
    return view.visibility[world_index(game.level, cell)] ? 'o' : ' ';
}

int seen_show(Words words) {
    const auto sector = words.empty() ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    Game game;
    View view;
    game.level = level_build(*sector);
    camera_place(view, game, words);
    frame_mark_visible_cells(view, game.level);
    frame_gather_lights(view, game, 0);
    // These lamps come from a call of their own and are added to the same list, so that they get a
    // star and are counted too. Several lights in one cell share a star, so the count can be
    // higher than the stars on the map.
    for (const CanvasLight& lamp : frame_flickering_lamps(game, view.camera.eye))
        view.canvas.lights.push_back(lamp);
    for (int z = 0; z < int(game.level.height); ++z) {
        std::string row;
        for (int x = 0; x < int(game.level.width); ++x) row += cell_letter(view, game, {x, z});
        fmt::print("{}\n", row);
    }
    fmt::print("{} cells seen (o), {} lights (*)\n", view.visible_cells.size(),
               view.canvas.lights.size());
    return 0;
}

const bool added = show_add(
    {"seen", "SECTOR [X Z YAW]", "the cells and lights that a camera sees, from above", seen_show});

}  // namespace
