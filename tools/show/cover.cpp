/*
 * Draws a freshly entered sector as text, a letter to a cell, and then tells from how far away
 * each door's warden can be seen. The map starts as walls and floors in light or dark; cover,
 * pickups and machines are written over it in that order, so a machine hides what shares its cell.
 * No tick is played, so everything stands where the sector puts it.
 */
#include <fmt/format.h>

#include <algorithm>
#include <string>

#include "base/text.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/game_tick.h"
#include "game/sectors.h"
#include "levels/levels_play.h"
#include "levels/world.h"
#include "show.h"

namespace {

constexpr float DARK = 0.1f;  // there machines notice marines at half the distance

// A closed cell is '#' whatever its light.
char ground_letter(const Game& game, size_t i) {
    const Level& level = game.level;
    const Cell cell{int(i % level.width), int(i / level.width)};
    if (!world_cell_is_open(level, cell)) return '#';
    return game.squad.cell_light[i] < DARK ? ':' : ' ';
}

// Of the places that a marine reaches before the door opens, the farthest that sees its warden.
float farthest_view(const Game& game, const LevelPlay& play, const Door& door,
                    const Machine& warden) {
    // Numbers in `reached` grow in the order in which places are reached, and 0 means not at all.
    // Cells at or beyond the door's own number are passed over below. For a door that is never
    // reached, no cell is left and the answer is 0.
    const auto opened = play.reached[world_index(game.level, door.cells[0])];
    float farthest = 0;
    for (size_t i = 0; i < play.reached.size(); ++i) {
        if (!play.reached[i] || play.reached[i] >= opened) continue;
        const Cell cell{int(i % game.level.width), int(i / game.level.width)};
        // From eye to eye, with the marine in the middle of the cell. Height matters for what is
        // seen, but the distance is measured along the ground.
        const Vec3 eye =
            at_height(cell_centre(cell), world_floor_at(game.level, cell) + EYE_HEIGHT);
        if (game_point_visible_from(game, eye, raised(warden.pos, machine_eye_height(warden))))
            farthest = std::max(farthest, length(ground(eye - warden.pos)));
    }
    return farthest;
}

void wardens_print(const Game& game) {
    const LevelPlay play = level_play(game.level);
    for (const Door& door : game.level.doors) {
        for (const uint8_t id : door.wardens) {
            const auto warden = std::ranges::find(game.machines, id, &Machine::id);
            // A warden that is not among the machines is passed over, and the door's others are
            // still printed.
            if (warden == game.machines.end()) continue;
            fmt::print("{} that holds the door at {}: seen from {:.0f} cells away\n",
                       stats_of(warden->kind).id, cell_text(door_centre(door)),
                       farthest_view(game, play, door, *warden) / CELL_SIZE);
        }
    }
}

int cover_show(Words words) {
    const auto sector = words.empty() ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    std::string map;
    // One letter for each cell in the level's own order, so that world_index finds the place to
    // write over. The map must be complete before the first `put`.
    for (size_t i = 0; i < game.level.kind.size(); ++i) map += ground_letter(game, i);
    const auto put = [&](float x, float z, char letter) {
        map[world_index(game.level, world_cell_at({x, z}))] = letter;
    };
    for (const CoverPoint& cover : game.squad.cover_points) put(cover.pos.x, cover.pos.z, '+');
    for (const Pickup& pickup : game.pickups) put(pickup.pos.x, pickup.pos.z, 'p');
    // Ranks count from 0 and are shown from 1: rank 2 is '3'. A giant shows as G instead, without
    // its rank.
    for (const Machine& machine : game.machines)
        put(machine.pos.x, machine.pos.z, machine.giant ? 'G' : char('1' + int(machine.rank)));
    for (size_t z = 0; z < game.level.height; ++z)
        fmt::print("{}\n", map.substr(z * game.level.width, game.level.width));
    fmt::print(
        "{} machines (their rank, G a giant), {} pickups (p), {} places of cover (+), dark "
        "ground (:)\n",
        game.machines.size(), game.pickups.size(), game.squad.cover_points.size());
    wardens_print(game);
    return 0;
}

const bool added = show_add(
    {"cover", "SECTOR",
     "machines by rank, cover and dark places, from above; how far one sees wardens", cover_show});

}  // namespace
