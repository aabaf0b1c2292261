#include <fmt/format.h>

#include <string>

#include "base/text.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "show.h"

namespace {

constexpr float DARK = 0.1f;  // there machines notice marines at half the distance

char ground_letter(const Game& game, size_t i) {
    const Level& level = game.level;
    const Cell cell{int(i % level.width), int(i / level.width)};
    if (!world_cell_is_open(level, cell)) return '#';
    return game.squad.cell_light[i] < DARK ? ':' : ' ';
}

int cover_show(Words words) {
    const auto sector = words.empty() ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    std::string map;
    for (size_t i = 0; i < game.level.kind.size(); ++i) map += ground_letter(game, i);
    const auto put = [&](float x, float z, char letter) {
        map[world_index(game.level, world_cell_at({x, z}))] = letter;
    };
    for (const CoverPoint& cover : game.squad.cover_points) put(cover.pos.x, cover.pos.z, '+');
    for (const Pickup& pickup : game.pickups) put(pickup.pos.x, pickup.pos.z, 'p');
    for (const Machine& machine : game.machines)
        put(machine.pos.x, machine.pos.z, machine.giant ? 'G' : char('1' + int(machine.rank)));
    for (size_t z = 0; z < game.level.height; ++z)
        fmt::print("{}\n", map.substr(z * game.level.width, game.level.width));
    fmt::print(
        "{} machines (their rank, G a giant), {} pickups (p), {} places of cover (+), dark "
        "ground (:)\n",
        game.machines.size(), game.pickups.size(), game.squad.cover_points.size());
    return 0;
}

const bool added = show_add(
    {"cover", "SECTOR", "machines by rank, cover and dark places, from above", cover_show});

}  // namespace
