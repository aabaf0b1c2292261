/*
 * Furnishes the rooms one after another: small props go along the walls first, then the larger
 * kits that suit the room's kind and the theme. Pieces at a wall share one search, which collects
 * the fitting spots, shuffles them and takes the first that keeps the passage open. What stands on
 * the floor is then passed to cell_block, so later searches must do with the cells that are left,
 * while what hangs blocks nothing. All draws come from the one generator in the state, so adding
 * or moving a draw changes everything drawn after it.
 */
#include <array>
#include <optional>

#include "base/lists.h"
#include "levelgen/levelgen_lines.h"
#include "levelgen/levelgen_phases.h"
#include "levelgen/levelgen_reach.h"

// Crates and consoles along the walls, pipes, trusses, tanks and wrecks.

namespace {

bool has_kit(const GenState& state, std::string_view kit) {
    return list_has(state.theme.kits, kit);
}

bool is_level_with(const GenState& state, const GenRoom& room, Cell cell, Cell other) {
    return is_floor_of(state, room, other) && state[other].floor == state[cell].floor;
}

// Room for one thing, or for one that is three cells wide and stands flat against the wall.
enum class Width { narrow, wide };

// The way points into the wall, so beside(way) runs along it. The same cells serve the passage
// test and the blocking, and the two must agree.
std::vector<Cell> footprint(const WallSpot& spot, Width width) {
    if (width == Width::narrow) return {spot.cell};
    return {spot.cell, spot.cell + beside(spot.way), spot.cell - beside(spot.way)};
}

// Behind the spot and on both sides there must be level floor of the same room, which keeps things
// out of corners and away from steps. A wide piece also needs both side cells free and backed by
// wall. Whether the spot's own cell is free is not asked here; wall_spot_find has tested that
// before.
bool is_wall_spot(const GenState& state, const GenRoom& room, const WallSpot& spot, Width width) {
    const Cell back = spot.cell - spot.way;
    if (!is_wall(state, spot.cell + spot.way) || !is_level_with(state, room, spot.cell, back) ||
        state[back].occupied)
        return false;
    const auto is_side = [&](Cell side) {
        return is_level_with(state, room, spot.cell, side) &&
               (width == Width::narrow ||
                (levelgen_cell_free(state, side) && is_wall(state, side + spot.way)));
    };
    return is_side(spot.cell + beside(spot.way)) && is_side(spot.cell - beside(spot.way));
}

std::optional<WallSpot> wall_spot_find(GenState& state, const GenRoom& room, Width width) {
    std::vector<WallSpot> spots;
    each_cell(room, [&](Cell cell) {
        // Within two cells of a door nothing is set against a wall.
        if (!is_floor_of(state, room, cell) || !levelgen_cell_free(state, cell) ||
            !is_clear_of_doors(room, cell, 2))
            return;
        for (const Cell way : CELL_SIDES)
            if (is_wall_spot(state, room, {cell, way}, width)) spots.push_back({cell, way});
    });
    shuffle(state.rng, spots);
    // The passage test comes after the shuffle and stops at the first spot that passes, so it is
    // not run for each spot found.
    for (const WallSpot& spot : spots)
        if (levelgen_keeps_passage(state, footprint(spot, width))) return spot;
    return {};
}

// These are upper limits, since props_place stops early when the walls are full. draw_below stays
// under its limit: a plain room gets 1 to 3, a store or boss room 2 to 4, a pool 1 or 2, a hall or
// round room 3 to 6.
int prop_count_draw(GenState& state, RoomKind kind) {
    switch (kind) {
        case RoomKind::start:
            return 2;
        case RoomKind::plain:
            return 1 + draw_below(state.rng, 3);
        case RoomKind::store:
        case RoomKind::boss:
            return 2 + draw_below(state.rng, 3);
        case RoomKind::pool:
            return 1 + draw_below(state.rng, 2);
        case RoomKind::hall:
        case RoomKind::round:
            return 3 + draw_below(state.rng, 4);
    }
    // Reaching this is undefined behaviour, so a new RoomKind needs its own case above.
    std::unreachable();
}

void props_place(GenState& state, const GenRoom& room) {
    for (int left = prop_count_draw(state, room.kind); left > 0; --left) {
        const auto spot = wall_spot_find(state, room, Width::narrow);
        // If this prop finds no spot, the remaining ones would not find any either.
        if (!spot) return;
        const std::string_view kind = draw_from(state.rng, state.theme.props);
        // Tens of degrees, from 0 to 350.
        const int angle = 10 * draw_below(state.rng, 36);
        line_add(state, "prop {} {} {} 1", kind, place_text(spot->toward_wall(0.15f)), angle);
        cell_block(state, spot->cell);
    }
}

void pipes_place(GenState& state, const GenRoom& room) {
    const auto spot = wall_spot_find(state, room, Width::narrow);
    if (!spot) return;
    levelgen_write_kit(state, {.name = "kit_pipes",
                               .pos = spot->toward_wall(0.48f),
                               .height = state[spot->cell].floor,
                               .angle = wall_angle(spot->way)});
    // Pipes take up floor although they stand close to the wall, unlike the panel below.
    cell_block(state, spot->cell);
}

// Hangs on the wall and bars nobody's way.
void panel_place(GenState& state, const GenRoom& room) {
    // The search is the one for standing things, so the panel keeps off cells already taken,
    // though it blocks none itself.
    const auto spot = wall_spot_find(state, room, Width::narrow);
    if (!spot) return;
    levelgen_write_kit(state, {.name = "kit_panel",
                               .pos = spot->toward_wall(0.48f),
                               .height = state[spot->cell].floor + 64,
                               .angle = wall_angle(spot->way)});
}

// Two at most. The second search runs after the first column's cells are blocked, so the two
// cannot overlap.
void columns_place(GenState& state, const GenRoom& room) {
    for (int i = 0; i < 2; ++i) {
        const auto spot = wall_spot_find(state, room, Width::wide);
        if (!spot) return;
        levelgen_write_kit(state, {.name = "kit_column",
                                   .pos = spot->toward_wall(0.48f),
                                   .height = state[spot->cell].floor,
                                   .angle = wall_angle(spot->way),
                                   .scale = 2.2f});
        // All three cells are blocked, not only the middle one, because the passage was tested
        // with all three closed.
        for (const Cell cell : footprint(*spot, Width::wide)) cell_block(state, cell);
    }
}

// In up to two corners.
void tanks_place(GenState& state, const GenRoom& room) {
    const int right = room.x + room.w - 1;
    const int bottom = room.z + room.h - 1;
    int placed = 0;
    for (const Cell corner : {
             Cell{room.x, room.z},
             Cell{right,  room.z},
             Cell{room.x, bottom},
             Cell{right,  bottom}
    }) {
        // Only floor at another height spoils a corner. Walls and cells beyond the inner map count
        // as flat, as a corner normally has them on two sides.
        const auto is_flat = [&](Cell way) {
            const Cell side = corner + way;
            return !is_inner(state, side) || state[side].tile != '.' ||
                   state[side].floor == state[corner].floor;
        };
        // The corners are tried in a fixed order without a draw, so where all four fit, the tanks
        // stand in the two at room.z. The loop has no early exit; after the second tank the
        // remaining corners are just skipped.
        if (placed == 2 || !is_floor_of(state, room, corner) ||
            !levelgen_cell_free(state, corner) || !is_clear_of_doors(room, corner, 2) ||
            !std::ranges::all_of(CELL_SIDES, is_flat) ||
            !levelgen_keeps_passage(state, std::array{corner}))
            continue;
        levelgen_write_kit(state, {.name = "kit_tank",
                                   .pos = centre_of(corner),
                                   .height = state[corner].floor,
                                   .scale = 1.4f});
        cell_block(state, corner);
        ++placed;
    }
}

// The nine cells that a wreck covers, centre included.
std::vector<Cell> block_around(Cell centre) {
    std::vector<Cell> cells;
    each_cell(centre.x - 1, centre.z - 1, 3, 3, [&](Cell cell) { cells.push_back(cell); });
    return cells;
}

void wreck_place(GenState& state, const GenRoom& room) {
    std::vector<Cell> candidates;
    // Centres keep two cells from the room's edge so that the square tested below stays inside its
    // bounds. A room of 9 by 9 offers 5 by 5 centres.
    each_cell(room.x + 2, room.z + 2, room.w - 4, room.h - 4, [&](Cell centre) {
        if (!is_floor_of(state, room, centre) || !is_clear_of_doors(room, centre, 3)) return;
        bool is_free = true;
        // Five by five cells must be free and level, though only the inner three by three are
        // blocked later. This leaves a ring one cell wide to walk around the wreck.
        each_cell(centre.x - 2, centre.z - 2, 5, 5, [&](Cell cell) {
            is_free = is_free && is_inner(state, cell) && levelgen_cell_free(state, cell) &&
                      state[cell].floor == state[centre].floor;
        });
        if (is_free && levelgen_keeps_passage(state, block_around(centre)))
            candidates.push_back(centre);
    });
    // Leaves before anything is drawn, as there is nothing to draw from.
    if (candidates.empty()) return;
    const Cell centre = draw_from(state.rng, candidates);
    const int angle = 30 * draw_below(state.rng, 12);
    levelgen_write_kit(state, {.name = "kit_wreck",
                               .pos = centre_of(centre),
                               .height = state[centre].floor,
                               .angle = angle,
                               .scale = 2});
    for (const Cell cell : block_around(centre)) cell_block(state, cell);
}

// Places under the ceiling are given along the room's longer side and across it.
void ceiling_kit(GenState& state, const GenRoom& room, std::string_view name, float along,
                 float across, int angle, float scale) {
    // Along counts from the room's low edge, across from its middle line. A square room counts as
    // long in x, and the callers must decide alike when they choose the angle.
    const Vec2 pos = room.w >= room.h ? Vec2{float(room.x) + along, room.centre().z + across}
                                      : Vec2{room.centre().x + across, float(room.z) + along};
    levelgen_write_kit(state, {name, pos, room.ceil, angle, scale});
}

void trusses_hang(GenState& state, const GenRoom& room) {
    const int length = std::max(room.w, room.h);
    // One truss for three cells of length, but at least two, each in the middle of its share. A
    // length of 20 gives 6 trusses, the first at 1.67 and the last at 18.33.
    const int count = std::max(length / 3, 2);
    // Drawn once before the loop, so that all trusses of a room hang on the same side of the
    // middle.
    const float across = draw_roll(state.rng) < 50 ? 2 : -2;
    for (int i = 0; i < count; ++i) {
        const float along = (float(i) + 0.5f) * float(length) / float(count);
        ceiling_kit(state, room, "kit_truss", along, across, room.w >= room.h ? 90 : 0, 3);
    }
}

void cranes_hang(GenState& state, const GenRoom& room) {
    const float length = float(std::max(room.w, room.h));
    // In a hall 20 long the cranes hang at 6 and 14, on the middle line.
    for (const float part : {0.3f, 0.7f})
        ceiling_kit(state, room, "kit_crane", part * length, 0, room.w >= room.h ? 0 : 90, 1.6f);
}

void ceiling_furnish(GenState& state, const GenRoom& room) {
    const int height = room.ceil - room.floor;
    // Heights are drawn by ceiling_draw in steps of 16, so this asks for 16 steps. In narrow
    // themes it draws at most 14 for halls and round rooms, which therefore stay bare.
    if (height < 256) return;
    const bool is_hall = room.kind == RoomKind::hall;
    if (is_hall && has_kit(state, "kit_truss")) trusses_hang(state, room);
    // 400 is 25 steps, so only the highest halls get cranes.
    if (is_hall && height >= 400 && has_kit(state, "kit_crane")) cranes_hang(state, room);
    // Not tied to halls: high round rooms and boss rooms get fans and cables too.
    if (has_kit(state, "kit_fan"))
        levelgen_write_kit(state,
                           {
                               "kit_fan", room.centre() + Vec2{2.5f, -2.5f},
                                  room.ceil, 0, 2.2f
        });
    if (has_kit(state, "kit_cables"))
        for (const float side : {2.12132f, -2.12132f})
            levelgen_write_kit(
                state, {
                           "kit_cables", room.centre() + Vec2{side, side},
                              room.ceil, 30, 1.6f
            });
}

// Pipes, panels and columns are placed without asking the theme's kits; the other pieces appear
// only where the theme lists them.
void kits_place(GenState& state, const GenRoom& room) {
    const bool is_indoor = !state.theme.outdoor;
    switch (room.kind) {
        case RoomKind::start:
        case RoomKind::plain:
            if (draw_roll(state.rng) < 50)
                pipes_place(state, room);
            else
                panel_place(state, room);
            return;
        case RoomKind::store:
            if (is_indoor && has_kit(state, "kit_cables"))
                levelgen_write_kit(state, {"kit_cables", room.centre(), room.ceil, 0, 1.4f});
            panel_place(state, room);
            return;
        case RoomKind::pool:
            pipes_place(state, room);
            if (has_kit(state, "kit_tank")) tanks_place(state, room);
            return;
        case RoomKind::hall:
        case RoomKind::round:
        case RoomKind::boss:
            // Order matters for what stands on the floor: columns, then tanks, then the wreck,
            // which must find its free square among what the others have left.
            if (is_indoor) ceiling_furnish(state, room);
            if (is_indoor && room.kind == RoomKind::hall) columns_place(state, room);
            if (has_kit(state, "kit_tank")) tanks_place(state, room);
            if (has_kit(state, "kit_wreck")) wreck_place(state, room);
            return;
    }
}

}  // namespace

// Props go first, so the kits must do with the walls they leave. Rooms, their heights and the
// doors must already be set.
void levelgen_furnish(GenState& state) {
    for (const GenRoom& room : state.rooms) {
        props_place(state, room);
        kits_place(state, room);
    }
}
