/*
 * Plays a fight between one giant and a marine pinned to a spot, and saves chosen moments as one
 * sheet of pictures, up to three in a row. The giant's name decides which sector is built and what
 * is cleared from it. A single tick counter runs through all the pictures, so the seconds count
 * from the start of the fight and should rise from word to word. Before each tick the marine is
 * put back in place and turned to the giant; the picture is read once its moment is reached.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "enemies/snake_hits.h"
#include "enemies/titan_fight.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "offscreen.h"
#include "png.h"
#include "show.h"

namespace {

constexpr int WIDTH = 640, HEIGHT = 400, ROWS = 200, COLUMNS = 3;

// A sector with that giant alone: the serpent and its nests in the bore, titans in their arenas.
struct GiantFight {
    Game game{};
    std::optional<size_t> titan{};
    MachineKind kind = MachineKind::none;
    Vec3 middle{};
};

// The name is first sought among the ids of the titans. Any name that is neither one of those nor
// "coil" gives the serpent.
GiantFight giant_fight(std::string_view name) {
    GiantFight fight{.game = game_new(0)};
    const auto titan = std::ranges::find(TITAN_STATS, name, &TitanStats::id);
    if (titan != TITAN_STATS.end()) {
        const bool herald = titan->kind == TitanKind::herald;
        Level level = level_build(herald ? 92 : 92 + uint32_t(titan->kind));
        // Set before sector_enter, which takes the level over, so the sector opens with the wanted
        // titan.
        level.titans[0].kind = titan->kind;
        sector_enter(fight.game, std::move(level), false);
        fight.game.machines.clear();
        fight.titan = 0;
        return fight;
    }
    fight.kind = name == "coil" ? MachineKind::coil : MachineKind::serpent;
    sector_enter(fight.game, level_build(2), false);
    std::erase_if(fight.game.machines,
                  [&](const Machine& machine) { return machine.kind != fight.kind; });
    return fight;
}

// Its last one when nothing is left of it.
Vec3 giant_middle(GiantFight& fight) {
    const Game& game = fight.game;
    // A titan's position is raised by 200; a serpent or coil is aimed at through the second joint
    // of its spine. With no machine left, the stored value from an earlier call stays.
    if (fight.titan)
        fight.middle = raised(game.titan.list[0].pos, 200);
    else if (!game.machines.empty())
        fight.middle = game.machines[0].body->spine.joints[1];
    return fight.middle;
}

// The marine stands there, cannot die and looks at the giant.
void marine_hold(GiantFight& fight, Vec2 place) {
    Player& marine = fight.game.players[0];
    // Everything a tick may have changed is written anew, so this has to run before each
    // game_step: damage and pushes then never add up.
    marine.state = IN_PLAY;
    marine.health = 100;
    marine.velocity = {};
    marine.pos = at_height(place, level_floor_at(fight.game.level, place) + EYE_HEIGHT);
    const Vec3 way = giant_middle(fight) - marine.pos;
    // Yaw 0 looks along +x and grows toward +z; pitch is the angle above the ground plane.
    marine.yaw = std::atan2(way.z, way.x);
    marine.pitch = std::atan2(way.y, std::hypot(way.x, way.z));
}

// As far away as asked, where there is room.
Vec2 marine_place(GiantFight& fight, float distance) {
    const Level& level = fight.game.level;
    const Vec2 middle = ground(giant_middle(fight));
    for (int i = 0; i < 32; ++i) {
        // Tries the side toward -x first, then fans out in turn to both sides: pi, pi + 0.1, pi -
        // 0.2, pi + 0.3, up to 3.1 radians away. When no place has room, the marine gets the
        // giant's own spot.
        const float angle = 3.14159f + float(i % 2 ? i : -i) * 0.1f;
        const Vec2 place = middle + Vec2{std::cos(angle), std::sin(angle)} * distance;
        if (world_circle_fits(level, place, 20, level_floor_at(level, place), false)) return place;
    }
    return middle;
}

// A hit that kills, or breaks THE HERALD out of its form.
void giant_hit(GiantFight& fight) {
    Game& game = fight.game;
    const Vec3 middle = giant_middle(fight);
    if (fight.titan)
        titan_take_damage(game, 0, true, middle, {0, 1, 0}, 99999);
    else
        chain_body_wound(game, 0, 99999, ground(game.players[0].pos), middle);
}

int giants_show(Words words) {
    if (words.size() < 4) return 1;
    GiantFight fight = giant_fight(words[1]);
    const float distance = text_number<float>(words[2]).value_or(500);
    // Chosen once, from where the giant is at the start; later the marine turns after it but
    // doesn't follow.
    const Vec2 place = marine_place(fight, distance);
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, ROWS);
    const int pictures = int(words.size()) - 3;
    // Five pictures give 3 columns and (5 + 2) / 3 = 2 rows; two pictures give a sheet just two
    // wide.
    const int columns = std::min(pictures, COLUMNS), rows = (pictures + columns - 1) / columns;
    std::vector<uint32_t> sheet(size_t(columns * WIDTH * rows * HEIGHT));
    int tick = 0;
    for (int i = 0; i < pictures; ++i) {
        std::string_view second = words[size_t(i) + 3];
        if (second.ends_with('!')) {
            // The mark has to go before the number is read. The hit lands before the ticks that
            // lead to this picture, so they show what it does.
            second.remove_suffix(1);
            giant_hit(fight);
        }
        // Sixty ticks to the second: "1.5" means tick 90. A moment that is already past runs no
        // tick.
        const int until = int(text_number<float>(second).value_or(0) * 60);
        for (; tick < until; ++tick) {
            marine_hold(fight, place);
            game_step(fight.game, {}, {});
            // The last four ticks before the moment are drawn, the earlier ones just played.
            if (until - tick <= 4) offscreen_draw(screen, fight.game);
        }
        const std::vector<uint32_t> pixels = offscreen_read(screen);
        // Copies line by line, as a line of the sheet is several pictures wide. With 3 columns,
        // picture 4 is in row 1, column 1, and starts at (400 * 3 + 1) * 640.
        for (int y = 0; y < HEIGHT; ++y)
            std::copy_n(
                pixels.begin() + y * WIDTH, WIDTH,
                sheet.begin() + ((i / columns * HEIGHT + y) * columns + i % columns) * WIDTH);
    }
    png_write(words[0], sheet, uint32_t(columns * WIDTH), uint32_t(rows * HEIGHT));
    return 0;
}

const bool added =
    show_add({"giants", "FILE serpent | coil | TITAN DISTANCE SECOND[!] ...",
              "moments of its fight with a marine; ! first strikes it down", giants_show});

}  // namespace
