/*
 * Builds the legend of the large map and draws it. map_legend collects the entries that suit the
 * sector and the goal, each a word with a function that draws its symbol, and sets them in rows
 * counted from 0, 0. The caller measures those rows to size its panel and then gives
 * map_legend_draw the final corner. Most entries depend on what the sector holds, not on what has
 * been explored. Several symbols are drawn by the same functions as the marks on the map, so that
 * the two agree.
 */
#include <algorithm>
#include <vector>

#include "base/trig.h"
#include "hud/hud.h"
#include "hud/map_sheet.h"
#include "levels/world.h"

namespace {

// The page's y grows downward, so a negative quarter turn points to the top.
constexpr float UP = -PI / 2;

void you_draw(const MapSheet& sheet, const ShapePlace& at) {
    canvas_draw_arrow(at, UP, 3.6f * float(sheet.scale), OWN_COLOUR);
}

void squad_draw(const MapSheet& sheet, const ShapePlace& at) {
    const auto s = float(sheet.scale);
    canvas_draw_ring(at, 2.8f * s, 0.6f * s, 0xE8F0F0, 0.9f);
    // One colour stands for the whole squad, whatever colours the mates have on the map.
    canvas_draw_arrow(at, UP, 3 * s, MARINE_COLOURS[3]);
}

void goal_draw(const MapSheet& sheet, const ShapePlace& at) {
    const auto s = float(sheet.scale);
    // The opacity swings between 0.4 and 1.
    canvas_draw_ring(at, 2.4f * s, 0.8f * s, GOAL_COLOUR, 0.3f * sine(5 * sheet.clock) + 0.7f);
}

void way_draw(const MapSheet& sheet, const ShapePlace& at) {
    const auto s = float(sheet.scale);
    // Three dots of the same radius as those of the route on the map.
    for (const float side : {-2.4f, 0.0f, 2.4f})
        canvas_draw_disc(
            {
                at.canvas, at.clip, at.centre + Vec2{side * s, 0}
        },
            0.55f * s + 0.3f, GOAL_COLOUR);
}

void fallen_draw(const MapSheet& sheet, const ShapePlace& at) {
    canvas_draw_cross(at, 1.8f * float(sheet.scale), DOWN_COLOUR);
}

void machine_draw(const MapSheet& sheet, const ShapePlace& at) {
    canvas_draw_arrow(at, UP, 2.8f * float(sheet.scale), MACHINE_COLOUR);
}

void boss_draw(const MapSheet& sheet, const ShapePlace& at) {
    canvas_draw_boss_icon(at, 2.2f * float(sheet.scale));
}

void hit_draw(const MapSheet& sheet, const ShapePlace& at) {
    const auto s = float(sheet.scale);
    canvas_draw_ring(at, 2.4f * s, 0.8f * s, HIT_COLOUR, 0.8f);
}

// The colour is a template argument because an entry holds a plain function pointer, which cannot
// carry a value along.
template <uint32_t COLOUR>
void square_draw(const MapSheet& sheet, const ShapePlace& at) {
    canvas_draw_square(at, 2 * float(sheet.scale), COLOUR);
}

template <PickupKind KIND>
void pickup_draw(const MapSheet& sheet, const ShapePlace& at) {
    map_pickup_draw(sheet, at, KIND);
}

bool has_boss(const Game& game) {
    return !game.titan.list.empty() ||
           std::ranges::any_of(game.machines, is_boss_kind, &Machine::kind);
}

// True if a pickup is of one of the given kinds. Taken ones count as well, so an entry stays after
// the last such pickup is gone.
bool has_pickup(const Game& game, auto... kinds) {
    return std::ranges::any_of(
        game.pickups, [=](const Pickup& pickup) { return ((pickup.kind == kinds) || ...); });
}

bool has_liquid(const Level& level, auto... kinds) {
    // Asks at the middle of each cell and stops at the first match.
    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x)
            if (const LiquidKind kind = world_liquid_at(level, cell_centre({x, z})).kind;
                ((kind == kinds) || ...))
                return true;
    return false;
}

std::vector<LegendEntry> entries_of(const Game& game, const MapGoal* goal) {
    using enum PickupKind;
    const Level& level = game.level;
    std::vector<LegendEntry> entries;
    const auto add = [&](bool is_here, std::string_view word, auto* symbol) {
        if (is_here) entries.push_back({word, symbol});
    };
    // Closets and secret doors are kept out of DOOR and LOCKED, so that the legend does not give
    // away that the sector has them.
    const auto is_plain = [](const Door& door) { return !door.secret && !door.closet; };
    const bool has_doors = std::ranges::any_of(level.doors, is_plain);
    const bool has_locks = std::ranges::any_of(
        level.doors, [&](const Door& door) { return door.locked && is_plain(door); });
    const bool has_secrets = std::ranges::any_of(
        level.doors, [](const Door& door) { return door.locked && door.secret; });
    // The same test by which the map draws a mate as fallen: dead, or alive but downed. The local
    // marine is left out.
    const bool has_fallen = std::ranges::any_of(game.players, [&](const Player& mate) {
        return mate.id != game.local_id && (!mate.alive || marine_is_downed(mate));
    });

    // The order here is the order on the page. YOU, MACHINE and HIT are added without a condition,
    // so the list is never empty, and the caller relies on that.
    add(true, "YOU", you_draw);
    add(game.players.size() > 1, "SQUAD", squad_draw);
    add(has_fallen, "FALLEN", fallen_draw);
    add(goal, "GOAL", goal_draw);
    add(goal, "WAY", way_draw);
    add(level.exit.has_value(), "PORTAL", map_portal_draw);
    add(true, "MACHINE", machine_draw);
    add(has_boss(game), "BOSS", boss_draw);
    add(true, "HIT", hit_draw);
    add(has_liquid(level, LiquidKind::acid), "DEADLY ACID", square_draw<ACID_COLOUR>);
    add(has_liquid(level, LiquidKind::melt), "DEADLY MELT", square_draw<MELT_COLOUR>);
    add(has_liquid(level, LiquidKind::abyss, LiquidKind::chasm), "DEADLY DROP",
        square_draw<DROP_COLOUR>);
    add(has_doors, "DOOR", square_draw<DOOR_COLOUR>);
    add(has_doors, "OPEN", square_draw<OPEN_COLOUR>);
    add(has_locks, "LOCKED", square_draw<LOCKED_COLOUR>);
    // Asks the game directly, since no sheet exists yet when the legend is laid out.
    add(has_secrets && map_is_revealed(game), "SECRET", square_draw<SECRET_COLOUR>);
    add(!level.lifts.empty(), "LIFT", square_draw<LIFT_COLOUR>);
    add(!level.breakers.empty(), level.relay_word, map_relay_draw);
    add(has_pickup(game, fuse), level.fuse_word, pickup_draw<fuse>);
    add(has_pickup(game, map), "MAP", pickup_draw<map>);
    add(!level.vaults.empty(), "VAULT", square_draw<VAULT_COLOUR>);
    add(has_pickup(game, health), "MEDKIT", pickup_draw<health>);
    add(has_pickup(game, armour), "ARMOR", pickup_draw<armour>);
    // One entry for the five kinds of ammunition, which map_pickup_draw draws alike.
    add(has_pickup(game, shells, nails, rockets, cells, slugs), "AMMO", pickup_draw<shells>);
    return entries;
}

}  // namespace

std::vector<LegendEntry> map_legend(const Game& game, const MapGoal* goal, int width) {
    std::vector<LegendEntry> legend = entries_of(game, goal);
    int x = 0, y = 0;
    for (LegendEntry& entry : legend) {
        const int end = x + 7 + text_width(entry.word, 1);
        // The first word of a row stays even if it is too wide; moving it would leave an empty row
        // and help nothing.
        if (x > 0 && end > width) {
            x = 0;
            y += LEGEND_ROW;
        }
        entry.x = x;
        entry.y = y;
        // 7 units for the symbol and 7 of space: after a word of 40 units at 0, which ends at 47,
        // the next entry starts at 54.
        x += text_width(entry.word, 1) + 14;
    }
    return legend;
}

void map_legend_draw(const MapSheet& sheet, std::span<const LegendEntry> legend, int x, int y) {
    // The legend lies below the map, where the sheet's own clip would cut its symbols away.
    const ClipRect whole{0, 0, int(sheet.canvas.width), int(sheet.canvas.height)};
    const auto s = float(sheet.scale);
    for (const LegendEntry& entry : legend) {
        // Symbols are placed in pixels, the text below in layout units.
        const Vec2 centre{float(x + entry.x + 3) * s, (float(y + entry.y) + 2.5f) * s};
        entry.symbol_draw(sheet, {sheet.canvas, whole, centre});
        canvas_draw_text(sheet.canvas, x + entry.x + 7, y + entry.y, entry.word, 0x9098A0, 1);
    }
}
