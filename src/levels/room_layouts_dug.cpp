/*
 * Draws two kinds of level whose rooms lie at random places in solid rock. Both place rooms by
 * trial, carve them, dig corridors that tie each room to an earlier one, make the level, set
 * heights, and then add boss, exit, machines, pickups, props and lamps. The rooms' order matters:
 * the first holds the start, and in the halls the last is the boss's. Later steps share draft.rng
 * and draft.used, so moving one changes the draws of those after it. The corridor mask lives on
 * after the digging, to keep props out of corridor mouths and to find places for doors.
 */
#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "base/random.h"
#include "levels/room_draft.h"
#include "levels/world.h"

// The two layouts of rooms that lie scattered in the rock, with corridors dug between them.

namespace {

using Rooms = std::vector<CellRect>;

// A room's last column and row less its first: one less than the cells that it covers.
struct RoomSizes {
    // The last column and row are included, as in the rooms themselves.
    CellRect field;  // where rooms may lie
    int width;
    int widths;  // how many there are, from `width` up
    int depth;
    int depths;
    int gap;  // cells of rock between two rooms
    // Must be at least FEWEST_ROOMS, or rooms_draw never ends.
    size_t most;
    // Attempts at one set of rooms before it is judged.
    int tries;
};
constexpr size_t FEWEST_ROOMS = 6;
// Rooms of 5 to 9 columns and 4 to 7 rows. As `most` equals FEWEST_ROOMS, a set has exactly six.
// The field leaves a border of one cell in the grid of 44 by 30.
constexpr RoomSizes HALLS_ROOMS{
    .field = CellRect{1, 1, 42, 28},
    .width = 4,
    .widths = 5,
    .depth = 3,
    .depths = 4,
    .gap = 1,
    .most = 6,
    .tries = 600,
};
// Rooms of 4 to 7 columns and 4 to 6 rows, six to eight of them. The wider gap leaves rock for
// corridors to wind through.
constexpr RoomSizes BURROW_ROOMS{
    .field = CellRect{2, 2, 44, 32},
    .width = 3,
    .widths = 4,
    .depth = 3,
    .depths = 3,
    .gap = 3,
    .most = 8,
    .tries = 2400,
};

// Halves round down: columns 4 to 7 give 5. Start and boss cells come from here too, so they can
// be compared with a room's centre for equality.
constexpr Cell rect_centre(const CellRect& rect) {
    return {(rect.x0 + rect.x1) / 2, (rect.z0 + rect.z1) / 2};
}

// No room is nearer than that many cells.
bool lies_apart(const Rooms& rooms, const CellRect& rect, int gap) {
    // Two rectangles clash when they come too near on both axes at once. With a gap of 1 and a
    // room that ends at column 5, one that starts at 6 clashes and one that starts at 7 does not.
    // An empty list never clashes.
    return std::ranges::none_of(rooms, [&](const CellRect& room) {
        return rect.x1 + gap >= room.x0 && rect.x0 <= room.x1 + gap && rect.z1 + gap >= room.z0 &&
               rect.z0 <= room.z1 + gap;
    });
}

CellRect room_draw(uint32_t& rng, const CellRect& field, int width, int depth) {
    // The count is cut by the width so that the far edge stays in the field: with columns 1 to 42
    // and a width of 9, x runs from 1 to 33. A room must be narrower than its field, or the count
    // drops to 0.
    const int x = field.x0 + random_below(rng, field.x1 - field.x0 + 1 - width);
    const int z = field.z0 + random_below(rng, field.z1 - field.z0 + 1 - depth);
    return {x, z, x + width, z + depth};
}

Rooms rooms_draw(uint32_t& rng, const RoomSizes& sizes) {
    Rooms rooms;
    // Rooms placed early can leave no space for six. Then the set is dropped and a new one begins
    // from where rng now stands, so it comes out differently.
    while (rooms.size() < FEWEST_ROOMS) {
        rooms.clear();
        for (int tries = 0; tries < sizes.tries && rooms.size() < sizes.most; ++tries) {
            const int width = sizes.width + random_below(rng, sizes.widths);
            const int depth = sizes.depth + random_below(rng, sizes.depths);
            const CellRect room = room_draw(rng, sizes.field, width, depth);
            // A rejected room has still used its four draws.
            if (lies_apart(rooms, room, sizes.gap)) rooms.push_back(room);
        }
    }
    return rooms;
}

// The last one is the boss's.
Rooms halls_rooms_draw(uint32_t& rng) {
    // The hall covers 10 by 8 cells and may not fit between the six rooms. After 900 misses the
    // rooms themselves are drawn anew, as more tries with the same ones may never succeed.
    while (true) {
        Rooms rooms = rooms_draw(rng, HALLS_ROOMS);
        for (int tries = 0; tries < 900; ++tries) {
            const CellRect hall = room_draw(rng, HALLS_ROOMS.field, 9, 7);
            if (!lies_apart(rooms, hall, HALLS_ROOMS.gap)) continue;
            rooms.push_back(hall);
            return rooms;
        }
    }
}

// What is dug through rock is corridor.
void cell_dig(RoomDraft& draft, LevelMask& corridors, Cell cell) {
    char& tile = draft.rows[size_t(cell.z)][size_t(cell.x)];
    // Cells that are open already stay out of the mask, so rooms must be carved before any
    // digging: otherwise their floors would count as corridor.
    if (tile != '#') return;
    tile = '.';
    mask_mark_square(corridors, cell, 0);
}

// Along a row or a column.
void leg_dig(RoomDraft& draft, LevelMask& corridors, Cell a, Cell b) {
    // The two ends must share a row or a column, or the whole rectangle between them is dug out.
    for (int z = std::min(a.z, b.z); z <= std::max(a.z, b.z); ++z)
        for (int x = std::min(a.x, b.x); x <= std::max(a.x, b.x); ++x)
            cell_dig(draft, corridors, {x, z});
}

LevelMask halls_corridors_dig(RoomDraft& draft, const Rooms& rooms) {
    LevelMask corridors = draft_mask(draft);
    for (size_t i = 1; i < rooms.size(); ++i) {
        const Cell from = rect_centre(rooms[i]);
        // Only earlier rooms are picked, so by induction each room is joined to room 0 and none is
        // left alone.
        const Cell to = rect_centre(rooms[size_t(random_below(draft.rng, int(i)))]);
        const bool column_first = random_below(draft.rng, 2) == 1;
        // From {10, 5} to {30, 20} the bend lies at {10, 20} with the column first, and at {30, 5}
        // otherwise.
        const Cell corner = column_first ? Cell{from.x, to.z} : Cell{to.x, from.z};
        leg_dig(draft, corridors, from, corner);
        leg_dig(draft, corridors, corner, to);
    }
    return corridors;
}

// --- Furnishing the halls

constexpr int ROOM_TRIES = 40;

// Takes the cell.
std::optional<Cell> room_cell_take(RoomDraft& draft, const CellRect& room, int& tries) {
    // tries belongs to the caller and is not refilled between calls. Once it is used up, further
    // calls return nothing and draw nothing, so a crowded room gets fewer things and the loop
    // still ends.
    while (tries > 0) {
        --tries;
        const int x = room.x0 + random_below(draft.rng, room.x1 - room.x0 + 1);
        const int z = room.z0 + random_below(draft.rng, room.z1 - room.z0 + 1);
        if (mask_has(draft.used, {x, z})) continue;
        mask_mark_square(draft.used, {x, z}, 0);
        return Cell{x, z};
    }
    return {};
}

void halls_place_machines(RoomDraft& draft, const Rooms& rooms) {
    const auto kinds = room_machines(draft.index);
    // Starts at 1, so that the room of the start has no machines.
    for (size_t i = 1; i < rooms.size(); ++i) {
        const bool is_hall = i + 1 == rooms.size();
        // Two to four in a common room. The hall has a fixed three beside the boss and makes no
        // draw for the count.
        const int count = is_hall ? 3 : 2 + random_below(draft.rng, 3);
        int tries = ROOM_TRIES;  // for all of them together
        for (int n = 0; n < count; ++n)
            if (const auto cell = room_cell_take(draft, rooms[i], tries))
                draft_place(draft, kinds[size_t(random_below(draft.rng, 3))], *cell);
    }
}

// In turn in all rooms but the first and the hall.
void halls_place_pickups(RoomDraft& draft, const Rooms& rooms) {
    for (size_t i = 0; i < ROOM_PICKUPS.size(); ++i) {
        int tries = ROOM_TRIES;
        // With seven rooms the remainder is taken by 5: nine pickups give rooms 1 to 4 two each
        // and room 5 one. There must be at least three rooms.
        if (const auto cell = room_cell_take(draft, rooms[1 + i % (rooms.size() - 2)], tries))
            draft_place(draft, ROOM_PICKUPS[i], *cell);
    }
}

// Where nothing stands and no corridor begins.
bool corner_try_prop(RoomDraft& draft, const LevelMask& corridors, Cell corner) {
    using enum PropKind;
    // Repeated kinds are likelier: crates and barrels 3 in 12 each, pods and cocoons 1 in 12 each.
    constexpr std::array KINDS{crate, crate,  barrel, barrel, console, pipes,
                               pod,   cocoon, crate,  barrel, pipes,   console};
    const bool is_way = std::ranges::any_of(
        CELL_SIDES, [&](Cell side) { return mask_has(corridors, corner + side); });
    // A refused corner makes no draws.
    if (is_way || mask_has(draft.used, corner)) return false;
    const PropKind kind = KINDS[size_t(random_below(draft.rng, int(KINDS.size())))];
    const size_t prop = level_add_prop(draft.level, kind, random_unit(draft.rng) * TAU, 1);
    draft.level.props[prop].pos = cell_centre(corner);
    // Marked so that nothing else is put on the prop.
    mask_mark_square(draft.used, corner, 0);
    return true;
}

void halls_place_props(RoomDraft& draft, const LevelMask& corridors, const CellRect& room) {
    // Three props from 8 columns up. The corners are tried in order and a refused one is passed
    // over, so a room may end up with fewer.
    int wanted = room.x1 - room.x0 >= 7 ? 3 : 2;
    for (const int z : {room.z0, room.z1})
        for (const int x : {room.x0, room.x1})
            if (wanted > 0) wanted -= corner_try_prop(draft, corridors, {x, z});
}

void halls_light_room(RoomDraft& draft, const CellRect& room) {
    const LampLight light = room_light(draft.index);
    const float ceiling = world_ceiling_at(draft.level, rect_centre(room));
    // Hangs 30 below the ceiling, but not lower than 40: a ceiling of 96 gives 66.
    draft_light(draft, rect_centre(room), std::max(ceiling - 30, 40.0f), light, 22);
    // From 8 columns up, a second and weaker lamp goes near the first corner.
    if (room.x1 - room.x0 > 6)
        draft_light(draft, {room.x0 + 1, room.z0 + 1}, std::max(ceiling - 24, 40.0f),
                    light_shortened(light_paled(light), 0.85f), 16);
}

// --- Corridors of the burrow

// Towards the goal, with a step aside now and then.
void corridor_wander(RoomDraft& draft, LevelMask& corridors, Cell at, Cell goal) {
    for (int steps = 0; steps < 3000 && at != goal; ++steps) {
        cell_dig(draft, corridors, at);
        const bool along_z =
            at.x == goal.x || (at.z != goal.z && random_below(draft.rng, 100) >= 55);
        if (along_z)
            at.z += at.z < goal.z ? 1 : -1;
        else
            at.x += at.x < goal.x ? 1 : -1;

        // One step in six is followed by a step aside.
        if (random_below(draft.rng, 6) != 0) continue;
        // The cell before the step aside is dug as well. Without it the path would turn diagonally
        // and the corridor would be broken.
        cell_dig(draft, corridors, at);
        if (random_below(draft.rng, 2) == 1)
            at.x += at.x < 24 ? 1 : -1;
        else
            at.z += at.z < 18 ? 1 : -1;
        cell_dig(draft, corridors, at);
    }
    cell_dig(draft, corridors, at);
}

// Rock beside a corridor gets the second look of walls.
void corridors_line(RoomDraft& draft, const LevelMask& corridors) {
    // The outermost cells are left out, so that looking to each side stays inside the mask.
    for (int z = 1; z < int(draft.rows.size()) - 1; ++z) {
        for (int x = 1; x < int(corridors.width) - 1; ++x) {
            char& tile = draft.rows[size_t(z)][size_t(x)];
            const bool is_beside = std::ranges::any_of(CELL_SIDES, [&](Cell side) {
                return mask_has(corridors, Cell{x, z} + side);
            });
            if (tile == '#' && is_beside) tile = '=';
        }
    }
}

LevelMask burrow_corridors_dig(RoomDraft& draft, const Rooms& rooms) {
    LevelMask corridors = draft_mask(draft);
    for (size_t i = 1; i < rooms.size(); ++i) {
        const size_t other = size_t(random_below(draft.rng, int(i)));
        corridor_wander(draft, corridors, rect_centre(rooms[i]), rect_centre(rooms[other]));
    }
    // Only after the last corridor: cell_dig passes over anything but '#', so a lined wall would
    // stop a later corridor.
    corridors_line(draft, corridors);
    return corridors;
}

int steps_apart(Cell a, Cell b) {
    return std::abs(a.x - b.x) + std::abs(a.z - b.z);
}

// A door fits where the corridor runs straight.
void corridor_try_door(Level& level, Cell cell) {
    const auto is_open = [&](int x, int z) {
        return level.kind[world_index(level, cell + Cell{x, z})] == CellKind::open;
    };
    const int open_x = is_open(-1, 0) + is_open(1, 0);
    const int open_z = is_open(0, -1) + is_open(0, 1);
    // A difference of 2 means that both neighbours are open on one axis and both closed on the
    // other. A bend counts 1 and 1, a side branch 2 and 1, a crossing 2 and 2, and none of them
    // gets a door.
    if (std::abs(open_x - open_z) == 2) level_add_door(level, {cell}, open_x == 2, false);
}

// At most two, away from the rooms.
void burrow_place_doors(Level& level, const Rooms& rooms, const LevelMask& corridors, Cell start,
                        Cell boss) {
    // Goes row by row and takes the first cells that fit, without random draws. The margin of 2
    // keeps the neighbours that corridor_try_door reads inside the grid.
    for (int z = 2; z < int(level.height) - 2; ++z) {
        for (int x = 2; x < int(level.width) - 2; ++x) {
            const Cell cell{x, z};
            if (level.doors.size() == 2) return;
            if (!mask_has(corridors, cell)) continue;
            // Distances are counted in steps along x and z, so the second door is at least 6 steps
            // from the first.
            if (!level.doors.empty() && steps_apart(cell, level.doors[0].cells[0]) < 6) continue;
            if (steps_apart(cell, start) < 6 || steps_apart(cell, boss) < 5) continue;
            // The cell is tested as a room of one cell with a gap of 1, which also rules out cells
            // that touch a room at a corner.
            if (lies_apart(rooms, {x, z, x, z}, 1)) corridor_try_door(level, cell);
        }
    }
}

// --- Furnishing the burrow

void burrow_place_pickups(RoomDraft& draft, const Rooms& rooms, Cell start, Cell boss) {
    Rooms quiet = rooms;
    // With at least six rooms, four or more are left, so the remainder below never divides by 0.
    std::erase_if(quiet, [&](const CellRect& room) {
        return rect_centre(room) == start || rect_centre(room) == boss;
    });
    for (size_t i = 0; i < ROOM_PICKUPS.size(); ++i)
        level_scatter_things(draft.level, {&ROOM_PICKUPS[i], 1}, 1, draft.rng, draft.used,
                             quiet[i % quiet.size()]);
}

void burrow_furnish(RoomDraft& draft, const Rooms& rooms, Cell start, Cell boss) {
    using enum PropKind;
    constexpr std::array PROPS{crate, crate, barrel, barrel, console, pipes, pod, cocoon};
    const auto machines = room_machines(draft.index);
    // The room of the start is left out here, but the loops for props and lamps include it.
    for (size_t i = 1; i < rooms.size(); ++i) {
        const int count = rect_centre(rooms[i]) == boss ? 1 : 1 + random_below(draft.rng, 2);
        level_scatter_things(draft.level, machines, count, draft.rng, draft.used, rooms[i]);
    }
    // Machines come first, then pickups, then props: each group has to make do with the cells that
    // the earlier ones left free.
    burrow_place_pickups(draft, rooms, start, boss);
    for (const CellRect& room : rooms)
        level_scatter_props(draft.level, PROPS, 2, draft.rng, draft.used, room);
    for (const CellRect& room : rooms) {
        const float ceiling = world_ceiling_at(draft.level, rect_centre(room));
        draft_light(draft, rect_centre(room), std::max(ceiling - 28, 32.0f),
                    room_light(draft.index), 20);
    }
}

}  // namespace

void halls_draw(RoomDraft& draft) {
    const Rooms rooms = halls_rooms_draw(draft.rng);
    // Before the digging, so that cell_dig can tell rooms from rock.
    for (const CellRect& room : rooms) rows_carve(draft.rows, room);
    const LevelMask corridors = halls_corridors_dig(draft, rooms);
    const CellRect& hall = rooms.back();
    const Cell start = rect_centre(rooms[0]);
    const Cell boss = rect_centre(hall);
    const Cell exit{hall.x0 + 1, hall.z0 + 1};

    draft_make_level(draft, start);
    // Ceilings of 96, 112 or 128. The hall is left out and keeps the height that the tiles gave
    // it.
    for (size_t i = 0; i + 1 < rooms.size(); ++i)
        level_set_heights(draft.level, rooms[i], 0, float(96 + 16 * random_below(draft.rng, 3)));
    // Before any furnishing. The square around the exit also covers the hall's first corner, so no
    // prop lands there.
    for (const Cell cell : {start, boss, exit}) mask_mark_square(draft.used, cell, 1);
    draft_place(draft, room_boss(draft.index), boss);
    draft_place_exit(draft, exit);

    halls_place_machines(draft, rooms);
    halls_place_pickups(draft, rooms);
    for (const CellRect& room : rooms) halls_place_props(draft, corridors, room);
    for (const CellRect& room : rooms) halls_light_room(draft, room);
}

void burrow_draw(RoomDraft& draft) {
    const Rooms rooms = rooms_draw(draft.rng, BURROW_ROOMS);
    for (const CellRect& room : rooms) rows_carve(draft.rows, room);
    const LevelMask corridors = burrow_corridors_dig(draft, rooms);
    const Cell start = rect_centre(rooms[0]);
    // The room whose centre is farthest from the start, by squared distance, which orders rooms as
    // the true distance would. Of two equally far, the earlier one is taken.
    const CellRect& last = *std::ranges::max_element(rooms, {}, [&](const CellRect& room) {
        const Cell centre = rect_centre(room);
        const int x = centre.x - start.x, z = centre.z - start.z;
        return x * x + z * z;
    });
    const Cell boss = rect_centre(last);
    const Cell exit{last.x0 + 1, last.z0 + 1};

    draft_make_level(draft, start);
    // The whole grid gets the low ceiling of corridors first, then the rooms get 112, 128 or 144.
    // The other way round, the rooms would be low as well.
    level_set_heights(draft.level, draft_rect(draft), 0, 72);
    for (const CellRect& room : rooms)
        level_set_heights(draft.level, room, 0, float(112 + 16 * random_below(draft.rng, 3)));
    // Needs the finished level, because corridor_try_door reads the kinds of cells from it.
    burrow_place_doors(draft.level, rooms, corridors, start, boss);
    for (const Cell cell : {start, boss, exit}) mask_mark_square(draft.used, cell, 1);
    draft_place(draft, room_boss(draft.index), boss);
    draft_place_exit(draft, exit);
    burrow_furnish(draft, rooms, start, boss);
}
