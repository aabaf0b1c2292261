/*
 * Prints a sector as a grid of letters, one for each cell, with a line of counts below. The level
 * is built from a number or parsed from a file, then map_rows lays down the ground and writes what
 * stands on it over that. ray_draw comes last and draws the view from the start over the finished
 * rows. A cell holds one letter, so whatever is written later hides what was there.
 */
#include <fmt/format.h>

#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "base/text.h"
#include "base/trig.h"
#include "game/sectors.h"
#include "levels/levels_parse.h"
#include "levels/world.h"
#include "show.h"

namespace {

using Rows = std::vector<std::string>;

// Read as binary, so that the bytes arrive unchanged. A file that can't be opened gives an empty
// text, and the parser has to deal with it.
std::string file_text(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// A word that reads as a number is a sector, even if a file of that name exists.
std::expected<Level, std::string> level_of(const std::string& word) {
    if (const auto index = text_number<uint32_t>(word)) return level_build(*index);
    return level_parse(file_text(word), 0);
}

// Places off the map are dropped. A negative cell turns into a huge number in the cast to size_t,
// so one comparison covers both ends, and with no rows at all rows[0] is not touched.
void letter_put(Rows& rows, float x, float z, char letter) {
    const Cell cell = world_cell_at({x, z});
    if (size_t(cell.z) < rows.size() && size_t(cell.x) < rows[0].size())
        rows[size_t(cell.z)][size_t(cell.x)] = letter;
}

char ground_letter(const Level& level, size_t i) {
    if (level.kind[i] == CellKind::door) return '+';
    if (level.kind[i] != CellKind::open) return '#';
    return level.liquid[i] ? '~' : ' ';
}

// Cells are stored row by row: with a width of 10, cell 23 is appended to row 2 as its column 3.
// The order of the loops is the order of precedence, from lamps at the bottom to the start on top.
Rows map_rows(const Level& level) {
    constexpr std::string_view THINGS = "gwbsSWWLGDHOlctBBBAVhaxxxxfm";  // by SpawnKind
    // Stops the build when a kind is added without a letter. It can't notice two kinds that change
    // places, so the letters must be kept in the order of the enum.
    static_assert(THINGS.size() == size_t(SpawnKind::none));
    Rows rows(level.height);
    for (size_t i = 0; i < level.kind.size(); ++i) rows[i / level.width] += ground_letter(level, i);
    for (const Lamp& lamp : level.lamps) letter_put(rows, lamp.pos.x, lamp.pos.z, '\'');
    for (const Prop& prop : level.props) letter_put(rows, prop.pos.x, prop.pos.z, 'o');
    for (const Vault& vault : level.vaults) letter_put(rows, vault.pos.x, vault.pos.z, 'v');
    // Written without the bounds check of letter_put, so a lift's cell must lie on the map.
    for (const MovingFloor& lift : level.lifts) rows[size_t(lift.cz)][size_t(lift.cx)] = '^';
    for (const Thing& thing : level.things)
        letter_put(rows, thing.pos.x, thing.pos.z, THINGS[size_t(thing.kind)]);
    if (level.exit) letter_put(rows, level.exit->x, level.exit->z, 'E');
    letter_put(rows, level.start.x, level.start.z, 'P');
    return rows;
}

// From the start along its heading: dots as far as one sees, a cross where a shot strikes.
void ray_draw(const Level& level, Rows& rows, Vec3 direction) {
    const Vec3 eye = at_height(level.start, level_floor_at(level, level.start) + 45);
    const RayHit hit = world_ray_march(level, eye, direction, 3000);
    // The first dot is a whole cell away, to leave the start its letter. Half a cell a step keeps
    // the ray from jumping over a row or column.
    for (float t = CELL_SIZE; t < hit.distance; t += CELL_SIZE / 2) {
        const Vec3 point = eye + direction * t;
        if (world_line_of_sight(level, eye, point)) letter_put(rows, point.x, point.z, '.');
    }
    const Vec3 end = eye + direction * hit.distance;
    letter_put(rows, end.x, end.z, 'X');
}

int map_show(Words words) {
    if (words.empty()) return 1;
    const auto level = level_of(words[0]);
    if (!level) {
        fmt::print(stderr, "{}\n", level.error());
        return 1;
    }
    Rows rows = map_rows(*level);
    ray_draw(*level, rows, {cosine(level->start_yaw), 0, sine(level->start_yaw)});
    for (const std::string& row : rows) fmt::print("{}\n", row);
    fmt::print(
        "{}: {} x {} cells, {} things, {} doors, {} lamps, {} props, {} lifts, {} pools, {} eyes, "
        "{} halls, {} kits\n",
        level->name, level->width, level->height, level->things.size(), level->doors.size(),
        level->lamps.size(), level->props.size(), level->lifts.size(), level->pools.size(),
        level->eyes.size(), level->sections.size(), level->kits.size());
    return 0;
}

const bool added =
    show_add({"map", "SECTOR | FILE", "a sector as letters, and what it holds", map_show});

}  // namespace
