/*
 * Gives rooms their interiors by rewriting tile, style and floor height of their cells.
 * levelgen_paint_rooms goes through the rooms, room_paint picks a painter by the kind of room and
 * by rolls, and room_paint_guarded runs it, then keeps the result only if is_walkable still finds
 * the ways in joined. Painters may therefore paint first and give up later. They all draw from
 * state.rng, so the order of rolls and even the short-circuits around them decide what a seed
 * yields.
 */
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "levelgen/levelgen_phases.h"

namespace {

// A painter changes cells of its room alone. False when the room is not made for it: whatever it
// has painted by then is taken back.
using Painter = bool (*)(GenState& state, const GenRoom& room);

// The floor height stays. As the tile is no longer '.', is_floor_of turns false here: later
// pillars and daises skip the cell, and is_walkable treats it as barred.
void liquid_pour(GenState& state, Cell cell) {
    state[cell].tile = '~';
    state[cell].style = state.theme.liquid_style;
}

void wall_raise(GenState& state, Cell cell) {
    state[cell].tile = '#';
    state[cell].style = state.theme.relief_style;
}

// The tile stays '.', so this is still floor to all tests; only is_step decides whether one gets
// up there.
void floor_raise(GenState& state, Cell cell, int floor) {
    state[cell].floor = floor;
    state[cell].style = state.theme.relief_style;
}

// Between a pillar there and whatever else stands in its hall.
bool great_giant_gets_through(const GenState& state, Cell pillar) {
    constexpr int GIANT = 3;  // cells
    bool is_wide = true;
    // Looks at seven by seven cells. With a pillar at column 10 these are columns 7 to 13, so the
    // nearest wall may be at 14, which leaves 11, 12 and 13 free between them.
    each_cell(pillar.x - GIANT, pillar.z - GIANT, 2 * GIANT + 1, 2 * GIANT + 1,
              [&](Cell cell) { is_wide = is_wide && state[cell].tile != '#'; });
    return is_wide;
}

// Where the room is bare and the ways in stay free.
bool pillar_put(GenState& state, const GenRoom& room, Cell cell) {
    // The floor test also refuses a cell that already bears a pillar or liquid. Callers may thus
    // propose any spot in the room and let this sort out the bad ones.
    if (!is_floor_of(state, room, cell) || !is_clear_of_doors(room, cell, 2)) return false;
    const bool is_great_hall = room.kind == RoomKind::boss && state.has_great_giant();
    if (is_great_hall && !great_giant_gets_through(state, cell)) return false;
    wall_raise(state, cell);
    return true;
}

// Half the root of two: it gives the slanting ways the length 1 that the straight ones have, so a
// ring is round.
constexpr float DIAGONAL = 0.70710677f;
// Straight ways have even indices, slanting ones odd. corner_pillars_put counts on that order.
constexpr std::array<Vec2, 8> AROUND{
    {{1, 0},
     {DIAGONAL, DIAGONAL},
     {0, 1},
     {-DIAGONAL, DIAGONAL},
     {-1, 0},
     {-DIAGONAL, -DIAGONAL},
     {0, -1},
     {DIAGONAL, -DIAGONAL}}
};

// The centre may lie on the border between two cells. With first column 10 and width 12 it is at
// 16; a radius of 3.6 gives 19.6 and 12.4, so columns 19 and 12, equally far from the middle.
Cell cell_toward(const GenRoom& room, Vec2 way, float radius) {
    const Vec2 spot = room.centre() + way * radius;
    return {floor_to<int>(spot.x), floor_to<int>(spot.z)};
}

void corner_pillars_put(GenState& state, const GenRoom& room, float radius) {
    for (size_t i = 1; i < AROUND.size(); i += 2)
        pillar_put(state, room, cell_toward(room, AROUND[i], radius));
}

// Bare floor within a radius of the room's centre, with the way to it.
void each_cell_around(const GenState& state, const GenRoom& room, float radius, auto call) {
    // Each cell is tested right before its call, so pillars put up earlier stay as they are.
    // Distances run from the room's centre to the cell's, and are compared squared.
    each_cell(room, [&](Cell cell) {
        const Vec2 way = centre_of(cell) - room.centre();
        if (is_floor_of(state, room, cell) && dot(way, way) <= radius * radius) call(cell, way);
    });
}

// Shelves in rows along the room, some with a gap in the middle.
bool paint_store(GenState& state, const GenRoom& room) {
    const bool is_tall = room.h > room.w;
    const auto [across, along] = std::minmax(room.w, room.h);
    if (across < 5 || along <= 4) return true;
    // Rows lie three apart, which leaves two free cells between shelves, and keep two cells from
    // the walls. A room 8 across gets rows 2 and 5.
    for (int row = 2; row <= across - 3; row += 3) {
        const bool is_whole = along < 10 || draw_roll(state.rng) >= 60;
        for (int place = 2; place <= along - 3; ++place) {
            // Takes out the two middle places: with a length of 12 these are 5 and 6.
            if (!is_whole && (place == along / 2 - 1 || place == along / 2)) continue;
            const Cell cell =
                Cell{room.x, room.z} + (is_tall ? Cell{row, place} : Cell{place, row});
            if (is_clear_of_doors(room, cell, 1)) wall_raise(state, cell);
        }
    }
    return true;
}

// With an island and a bridge to it where there is room.
bool paint_pool(GenState& state, const GenRoom& room) {
    if (room.w < 7 || room.h < 7) return false;
    // Leaves a rim two cells wide to walk on, so the least room, 7 by 7, holds a pool of 3 by 3.
    each_cell(room.x + 2, room.z + 2, room.w - 4, room.h - 4,
              [&](Cell cell) { liquid_pour(state, cell); });
    if (room.w < 10 || room.h < 10 || draw_roll(state.rng) >= 70) return true;

    // Turns liquid back into floor, so it has to come after the pouring. The room's own style
    // replaces that of the liquid.
    const auto lay = [&](Cell cell) {
        state[cell].tile = '.';
        state[cell].style = room.style;
    };
    const int x = room.x + room.w / 2 - 1;
    const int z = room.z + room.h / 2 - 1;
    each_cell(x, z, 2, 2, lay);
    // Either bridge spans the whole pool and crosses the island, which therefore can be reached
    // from both sides.
    if (draw_roll(state.rng) >= 50)
        each_cell(x, room.z + 2, 2, room.h - 4, lay);
    else
        each_cell(room.x + 2, z, room.w - 4, 2, lay);
    return true;
}

void pillar_ring_put(GenState& state, const GenRoom& room, float radius) {
    for (const Vec2 way : AROUND) pillar_put(state, room, cell_toward(room, way, radius));
}

// A ring of pillars round a low dais or a small pool.
bool paint_round(GenState& state, const GenRoom& room) {
    const float size = float(std::min(room.w, room.h));
    pillar_ring_put(state, room, 0.3f * size);
    // Rolled before the size is looked at, so a small room uses up the same draw as a large one.
    // In a theme without liquid none is drawn.
    const bool is_pool = state.theme.liquid_style && draw_roll(state.rng) < 40;
    if (size < 10) return true;
    if (is_pool)
        each_cell_around(state, room, 1.6f, [&](Cell cell, Vec2) { liquid_pour(state, cell); });
    else
        each_cell_around(state, room, 2.2f,
                         [&](Cell cell, Vec2) { state[cell].floor = room.floor + STEP; });
    return true;
}

// A great giant's hall has room for few pillars round him: more to hide behind stand down its
// middle.
void nave_put(GenState& state, const GenRoom& room, float first) {
    if (!state.has_great_giant()) return;
    const Vec2 ahead = room.w > room.h ? Vec2{1, 0} : Vec2{0, 1};
    // Four cells apart is the least that great_giant_gets_through accepts between two pillars in
    // line.
    for (const float place : {first, first + 4})
        for (const Vec2 way : {ahead, -ahead})
            pillar_put(state, room, cell_toward(room, way, place));
}

// The giant's dais between pillars.
bool paint_dais(GenState& state, const GenRoom& room) {
    const float size = float(std::min(room.w, room.h));
    // The pillars go first, so that raising the dais passes over any that stand within it.
    pillar_ring_put(state, room, 0.34f * size);
    nave_put(state, room, 5);
    if (size < 10) return true;
    each_cell_around(state, room, 3.2f,
                     [&](Cell cell, Vec2) { floor_raise(state, cell, room.floor + STEP); });
    return true;
}

// A raised corner.
bool paint_platform(GenState& state, const GenRoom& room) {
    if (room.w < 6 || room.h < 6) return false;
    // Each side is at most half the room's, so the platform covers no more than a quarter of it.
    const int w = draw_between(state.rng, 3, room.w / 2);
    const int h = draw_between(state.rng, 3, room.h / 2);
    const int x = draw_roll(state.rng) < 50 ? room.x : room.x + room.w - w;
    const int z = draw_roll(state.rng) < 50 ? room.z : room.z + room.h - h;
    bool is_clear = true;
    each_cell(x, z, w, h, [&](Cell cell) {
        // Cells are raised even when one turns out to lie beside a door. The false returned at the
        // end makes room_paint_guarded put them back.
        is_clear = is_clear && is_clear_of_doors(room, cell, 1);
        floor_raise(state, cell, room.floor + STEP);
    });
    return is_clear;
}

bool paint_puddle(GenState& state, const GenRoom& room) {
    if (room.w < 7 || room.h < 7) return false;
    each_cell(room.x + room.w / 2 - 1, room.z + room.h / 2 - 1, 2, 2,
              [&](Cell cell) { liquid_pour(state, cell); });
    return true;
}

// The four walls of a room: the first and last row, the first and last column.
struct Wall {
    int along;  // its length
    int across;
    Cell origin;
    Cell ahead;  // a cell further along it, a cell further away from it
    Cell inward;

    // Counts from the room's own cells: 0 away is the row that touches the wall, not the wall
    // itself. This lets one painter serve all four sides.
    Cell cell(int place, int away) const {
        return {origin.x + place * ahead.x + away * inward.x,
                origin.z + place * ahead.z + away * inward.z};
    }
};

std::array<Wall, 4> walls_of(const GenRoom& room) {
    const Cell first{room.x, room.z};
    const Cell last_row{room.x, room.z + room.h - 1};
    const Cell last_column{room.x + room.w - 1, room.z};
    const Cell right{1, 0};
    const Cell down{0, 1};
    return {
        {{room.w, room.h, first, right, down},
         {room.w, room.h, last_row, right, Cell{} - down},
         {room.h, room.w, first, down, right},
         {room.h, room.w, last_column, down, Cell{} - right}}
    };
}

// Along one wall, with a stair down into the room.
bool paint_gallery(GenState& state, const GenRoom& room) {
    const int depth = draw_between(state.rng, 2, 3);
    const int steps = draw_between(state.rng, 2, 4);
    const int top = room.floor + STEP * steps;
    // Refuses a gallery that gets too high or too near the ceiling. With the floor at 0 and four
    // steps, top is 96, and the ceiling must be above 271.
    if (top > 240 || room.ceil - top <= 175) return false;

    std::array<Wall, 4> walls = walls_of(room);
    shuffle(state.rng, walls);
    // The walls come in shuffled order and the first that fits is taken. One with a door in it
    // never does, since the gallery runs its whole length.
    for (const Wall& wall : walls) {
        if (wall.along < 6 || wall.across < depth + steps + 3) continue;
        std::vector<Cell> gallery;
        for (int place = 0; place < wall.along; ++place)
            for (int away = 0; away < depth; ++away) gallery.push_back(wall.cell(place, away));
        const auto is_clear = [&](Cell cell) { return is_clear_of_doors(room, cell, 1); };
        if (!std::ranges::all_of(gallery, is_clear)) continue;

        // The stair is two places wide and keeps off both ends: with a length of 6 it starts at 1,
        // 2 or 3 and ends at 4 at most.
        const int stair = 1 + draw_below(state.rng, uint64_t(wall.along - 3));
        for (const Cell cell : gallery) state[cell].floor = top;
        // The first stair cell is level with the gallery, the last one STEP above the room. Three
        // steps give 72, 48 and 24 above its floor, so no rise is more than is_step allows.
        for (int i = 0; i < steps; ++i)
            for (const int place : {stair, stair + 1})
                state[wall.cell(place, depth + i)].floor = top - STEP * i;
        return true;
    }
    return false;
}

// Of liquid, right through the room, with two crossings.
bool paint_channel(GenState& state, const GenRoom& room) {
    const bool runs_down = draw_roll(state.rng) < 50;
    const int along = runs_down ? room.h : room.w;
    const int across = runs_down ? room.w : room.h;
    if (across < 10 || along < 9) return false;

    const int line = across / 2 + draw_below(state.rng, 3) - 2;
    const int half = along / 2;
    // The first crossing ends before the middle and the second begins after it, so they never
    // merge. At the least length, 9, they are fixed at 2 to 3 and 5 to 6, with liquid only at 4.
    const int crossing_1 = draw_between(state.rng, 2, half - 2);
    const int crossing_2 = draw_between(state.rng, half + 1, along - 4);
    const auto is_crossing = [&](int place) {
        return place == crossing_1 || place == crossing_1 + 1 || place == crossing_2 ||
               place == crossing_2 + 1;
    };
    for (int place = 2; place <= along - 3; ++place)
        for (const int row : {line, line + 1}) {
            const Cell cell =
                Cell{room.x, room.z} + (runs_down ? Cell{row, place} : Cell{place, row});
            if (!is_crossing(place) && is_floor_of(state, room, cell)) liquid_pour(state, cell);
        }
    return true;
}

// Too high to climb: cover.
bool paint_blocks(GenState& state, const GenRoom& room) {
    if (room.floor + 4 * STEP >= 273) return false;
    const int count = 2 + draw_below(state.rng, 3);
    for (int i = 0; i < count; ++i) {
        const bool is_deep = draw_roll(state.rng) < 50;
        const int w = is_deep ? 2 : 3;
        const int h = is_deep ? 3 : 2;
        const int x = draw_between(state.rng, room.x + 2, room.x + room.w - 2 - w);
        const int z = draw_between(state.rng, room.z + 2, room.z + room.h - 2 - h);
        bool is_free = true;
        each_cell(x, z, w, h, [&](Cell cell) {
            // Asking for the room's own floor height keeps blocks off galleries, stairs and
            // earlier blocks. A spot that fails is not drawn again, so fewer than `count` may
            // stand in the end.
            is_free = is_free && is_clear_of_doors(room, cell, 2) && state[cell].tile == '.' &&
                      state[cell].floor == room.floor;
        });
        if (!is_free) continue;
        const int top = room.floor + STEP * (4 + draw_below(state.rng, 3));
        each_cell(x, z, w, h, [&](Cell cell) { floor_raise(state, cell, top); });
    }
    return true;
}

bool paint_pillar_grid(GenState& state, const GenRoom& room) {
    const int step = 4 + draw_below(state.rng, 2);
    bool any = false;
    for (int z = room.z + 2; z <= room.z + room.h - 3; z += step)
        for (int x = room.x + 2; x <= room.x + room.w - 3; x += step)
            any |= pillar_put(state, room, {x, z});
    return any;
}

// An island, reached over four causeways.
bool paint_moat(GenState& state, const GenRoom& room) {
    const int size = std::min(room.w, room.h);
    if (size < 11) return false;
    const float island = std::max(float(size) * 0.2f, 2.2f);
    const float shore = island + 2;
    each_cell_around(state, room, shore, [&](Cell cell, Vec2 way) {
        if (length(way) <= island)
            floor_raise(state, cell, room.floor + STEP);
        else if (std::abs(way.x) >= 1 && std::abs(way.z) >= 1)
            liquid_pour(state, cell);
    });
    corner_pillars_put(state, room, shore + 1.6f);
    nave_put(state, room, 7);
    return true;
}

// A dais of two steps.
bool paint_tiers(GenState& state, const GenRoom& room) {
    const float size = float(std::min(room.w, room.h));
    if (size < 10) return false;
    each_cell_around(state, room, 0.3f * size, [&](Cell cell, Vec2 way) {
        // With a size of 20 the dais has a radius of 6 and its top one of 3.2. Each tier is one
        // STEP high, so the top is climbed by way of the lower one.
        const bool is_top = length(way) <= 0.16f * size;
        floor_raise(state, cell, room.floor + STEP * (is_top ? 2 : 1));
    });
    corner_pillars_put(state, room, 0.3f * size + 1.4f);
    nave_put(state, room, 5);
    return true;
}

// From the first way in one gets to all others, and to most of the floor.
bool is_walkable(const GenState& state, const GenRoom& room) {
    if (room.entry_cells.empty()) return true;
    const auto is_free = [&](Cell cell) {
        return is_floor_of(state, room, cell) && !state[cell].occupied;
    };
    // steps_from does not test its sources, so the first way in must be checked here. The others
    // are covered by the flood, which enters free cells of this room alone: a way round through
    // another room does not count.
    if (!is_free(room.entry_cells.front())) return false;
    const auto steps =
        steps_from(state, std::array{room.entry_cells.front()},
                   [&](Cell from, Cell to) { return is_free(to) && is_step(state, from, to); });
    const auto is_reached = [&](Cell cell) { return steps[cell] >= 0; };

    int free = 0;
    int reached = 0;
    each_cell(room, [&](Cell cell) {
        free += is_free(cell);
        reached += is_reached(cell);
    });
    // At least six tenths of the free floor must be reached: 60 cells of 100. Tops of blocks count
    // as free though no one gets there, so large ones weigh against the room.
    return std::ranges::all_of(room.entry_cells, is_reached) && reached * 10 >= free * 6;
}

// The room stays as it was when the painter fails or walls somebody out.
bool room_paint_guarded(GenState& state, const GenRoom& room, Painter painter) {
    std::vector<GenCell> before;
    // Saved and put back in the same row by row order. This undoes only what lies within the room,
    // hence the rule for painters. The draws they made stay spent.
    each_cell(room, [&](Cell cell) { before.push_back(state[cell]); });
    if (painter(state, room) && is_walkable(state, room)) return true;
    auto old = before.begin();
    each_cell(room, [&](Cell cell) { state[cell] = *old++; });
    return false;
}

void room_paint(GenState& state, GenRoom& room) {
    const bool is_wet = state.theme.liquid_style != 0;
    const auto paint = [&](Painter painter) { return room_paint_guarded(state, room, painter); };
    const auto roll = [&] { return draw_roll(state.rng); };
    switch (room.kind) {
        case RoomKind::start:
            return;
        case RoomKind::plain:
            // In a theme with liquid 16 rooms in 100 try a puddle and 24 a platform; in a dry one
            // all 40 try the platform, and the second roll is not made.
            if (roll() < 40) paint(is_wet && roll() < 40 ? paint_puddle : paint_platform);
            return;
        case RoomKind::store:
            // A room that could not be painted goes on as a plain one, though it gets no plain
            // interior.
            if (!paint(paint_store)) room.kind = RoomKind::plain;
            return;
        case RoomKind::pool:
            if (!paint(paint_pool)) room.kind = RoomKind::plain;
            return;
        case RoomKind::round:
            paint(paint_round);
            return;
        case RoomKind::hall: {
            // The result does not matter: pillars, channel or blocks are painted on top either
            // way. Their own guard saves the cells anew, so if they fail the gallery remains.
            if (roll() < 65) paint(paint_gallery);
            const int kind = roll();
            if (kind < 70 && paint(kind < 35 && is_wet ? paint_channel : paint_pillar_grid)) return;
            paint(paint_blocks);
            return;
        }
        case RoomKind::boss: {
            const int kind = draw_below(state.rng, 3);
            if (kind == 1 && is_wet && paint(paint_moat)) return;
            if (kind == 2 && paint(paint_tiers)) return;
            // Reached by a third of the rolls, by the moat's third in a dry theme, and whenever
            // moat or tiers fail.
            paint(paint_dais);
            return;
        }
    }
}

}  // namespace

void levelgen_paint_rooms(GenState& state) {
    for (GenRoom& room : state.rooms)
        if (state.attempt < PLAIN_ROOMS_FROM || room.kind == RoomKind::store)
            room_paint(state, room);
}
