/*
 * Cuts the rooms, and then the corridors between them, into a grid of rock. A planned door becomes
 * a Gap, the rock between its two rooms measured along and across the corridor, so that one code
 * serves both directions. Random Ways are drawn in it, tested against the grid and carved as soon
 * as one fits, the widest first. A door that got its corridor goes back into the list with its
 * cells, while a required one that finds no way fails the sector. Rooms must be carved first,
 * because a way is tested against their floor.
 */
#include <fmt/format.h>

#include <optional>

#include "base/lists.h"
#include "base/tables.h"
#include "levelgen/levelgen_phases.h"

namespace {

// Lines across a corridor, the last one left out.
struct Band {
    int low = 0;
    int high = 0;
};

// The rock between two rooms that lie side by side or one above the other. Places in it are given
// along the corridor and across it.
struct Gap {
    size_t room_a = 0;  // in the west or north
    size_t room_b = 0;
    bool is_stacked = false;
    // Both walls are rock cells that the corridor cuts, not floor of the rooms. Room A on columns
    // 2 to 7 and room B from column 14 give wall_a 8 and wall_b 13, with cells 9 to 12 between
    // them.
    int wall_a = 0;  // where the ends of the corridor lie
    int wall_b = 0;
    Band room_band_a{};  // the whole width of the rooms
    Band room_band_b{};
    Band slot_band{};  // within the slots that touch

    Cell cell(int along, int across) const {
        return is_stacked ? Cell{across, along} : Cell{along, across};
    }
};

std::optional<std::pair<Cell, Cell>> touching_slots(const GenRoom& p, const GenRoom& q) {
    for (const Cell a : p.slots)
        for (const Cell b : q.slots)
            if (std::abs(a.x - b.x) + std::abs(a.z - b.z) == 1) return std::pair(a, b);
    return {};
}

std::optional<Gap> gap_between(const GenState& state, const GenDoor& door) {
    const auto slots = touching_slots(state.rooms[door.room_a], state.rooms[door.room_b]);
    if (!slots) return {};
    auto [slot_a, slot_b] = *slots;
    Gap gap{.room_a = door.room_a, .room_b = door.room_b, .is_stacked = slot_a.x == slot_b.x};
    // From here on A is the room in the west or north, so that `along` grows from A to B. The
    // rooms are swapped together with their slots, and is_stacked holds either way.
    if (slot_a.x > slot_b.x || slot_a.z > slot_b.z) {
        std::swap(slot_a, slot_b);
        std::swap(gap.room_a, gap.room_b);
    }
    const GenRoom& a = state.rooms[gap.room_a];
    const GenRoom& b = state.rooms[gap.room_b];
    const auto band = [](const GenRoom& room, bool of_rows) {
        return of_rows ? Band{room.z, room.z + room.h} : Band{room.x, room.x + room.w};
    };
    // A band leaves out its last line, so its high end is already the first rock cell behind room
    // A. Room B begins at its low end, hence the 1 taken off.
    gap.wall_a = band(a, gap.is_stacked).high;
    gap.wall_b = band(b, gap.is_stacked).low - 1;
    gap.room_band_a = band(a, !gap.is_stacked);
    gap.room_band_b = band(b, !gap.is_stacked);
    const int slot = gap.is_stacked ? slot_a.x : slot_a.z;
    const int size = gap.is_stacked ? state.slot_size.x : state.slot_size.z;
    gap.slot_band = {slot * size + 2, (slot + 1) * size};
    return gap;
}

// Gives the widest width to try, not the final one: carve_corridor goes down to 1 when nothing
// fits. Three cells need the giant's room at one end or large rooms at both.
int corridor_width_draw(GenState& state, const GenRoom& a, const GenRoom& b) {
    if (state.theme.narrow) return draw_roll(state.rng) < 55 ? 1 : 2;
    const auto is_large = [](const GenRoom& room) {
        return room.kind == RoomKind::hall || room.kind == RoomKind::round ||
               room.kind == RoomKind::boss;
    };
    const bool leads_to_giant = a.kind == RoomKind::boss || b.kind == RoomKind::boss;
    if (!leads_to_giant && !(is_large(a) && is_large(b))) return 2;
    return draw_roll(state.rng) < 60 ? 3 : 2;
}

struct Way {
    std::vector<Cell> cells{};  // between the two ends
    std::vector<Cell> side_a{};
    std::vector<Cell> side_b{};

    std::vector<Cell> path() const {
        std::vector<Cell> all = side_a;
        all.insert(all.end(), cells.begin(), cells.end());
        all.insert(all.end(), side_b.begin(), side_b.end());
        return all;
    }
};

// Straight, or with one bend that lies at `turn`.
Way way_lay(const Gap& gap, int width, int row_a, int row_b, int turn) {
    Way way;
    // Stretches of a bent way overlap at the corners. A cell is added only once, so the number of
    // cells stays true for those who count them.
    const auto stretch = [&](int from, int to, int first_row, int last_row) {
        for (int along = from; along <= to; ++along)
            for (int row = first_row; row <= last_row; ++row) {
                const Cell cell = gap.cell(along, row);
                if (!list_has(way.cells, cell)) way.cells.push_back(cell);
            }
    };
    const int first = gap.wall_a + 1;
    const int last = gap.wall_b - 1;
    if (row_a == row_b) {
        stretch(first, last, row_a, row_a + width - 1);
    } else {
        // Width 2, walls at 8 and 16, rows 3 and 6 and a turn at 11 give cells 9 to 12 on rows 3
        // and 4, then 11 and 12 on rows 3 to 7, then 11 to 15 on rows 6 and 7.
        stretch(first, turn + width - 1, row_a, row_a + width - 1);
        const auto [upper, lower] = std::minmax(row_a, row_b);
        stretch(turn, turn + width - 1, upper, lower + width - 1);
        stretch(turn, last, row_b, row_b + width - 1);
    }
    // The ends are listed with their rows rising. way_is_clear counts on that when it looks for
    // the jambs beside the first and the last cell.
    for (int k = 0; k < width; ++k) {
        way.side_a.push_back(gap.cell(gap.wall_a, row_a + k));
        way.side_b.push_back(gap.cell(gap.wall_b, row_b + k));
    }
    return way;
}

std::optional<Way> way_draw(GenState& state, const Gap& gap, int width, int attempt) {
    // A bend takes `width` cells along the corridor, so the rock between the walls must be at
    // least that deep. This also keeps the range for `turn` from being empty.
    if (gap.wall_b - width < gap.wall_a + 1) return {};
    // Later tries may leave the room anywhere.
    const auto allowed = [&](Band room) {
        // Tries 0 to 17 stay within the slots that touch, and those from 18 on may use the whole
        // side of each room.
        if (attempt > 17) return room;
        return Band{std::max(room.low, gap.slot_band.low), std::min(room.high, gap.slot_band.high)};
    };
    const Band a = allowed(gap.room_band_a);
    const Band b = allowed(gap.room_band_b);
    if (a.high - width < a.low || b.high - width < b.low) return {};

    const int low = std::max(a.low, b.low);
    const int high = std::min(a.high, b.high) - width;
    int row_a = 0;
    int row_b = 0;
    // Two tries in three go straight if the rooms share enough lines. Each third try, and those
    // without shared lines, draw a row for each end.
    if (attempt % 3 != 2 && high >= low) {
        row_a = row_b = draw_between(state.rng, low, high);
    } else {
        row_a = draw_between(state.rng, a.low, a.high - width);
        row_b = draw_between(state.rng, b.low, b.high - width);
    }
    const int turn = draw_between(state.rng, gap.wall_a + 1, gap.wall_b - width);
    return way_lay(gap, width, row_a, row_b, turn);
}

// Cut through solid rock, touching nothing but its two rooms at its two ends.
bool way_is_clear(const GenState& state, const Gap& gap, const Way& way) {
    const std::vector<Cell> path = way.path();
    const auto is_rock = [&](Cell c) {
        return is_inner(state, c, 1) && state[c].tile == '#' && state[c].owner == NOBODY;
    };
    if (!std::ranges::all_of(path, is_rock)) return false;

    // Each end opens on the floor of its room, between two solid jambs.
    const Cell ahead = gap.cell(1, 0);
    const Cell across = gap.cell(0, 1);
    const auto end_is_clear = [&](const std::vector<Cell>& side, Cell to_room, size_t room) {
        // The floor must belong to this very room. At the cut corners of a round room there is
        // rock instead, and an end there is refused.
        const auto opens = [&](Cell c) {
            const Cell floor = c + to_room;
            return is_inner(state, floor) && state[floor].tile == '.' && state[floor].owner == room;
        };
        return std::ranges::all_of(side, opens) && is_wall(state, side.front() - across) &&
               is_wall(state, side.back() + across);
    };
    if (!end_is_clear(way.side_a, Cell{} - ahead, gap.room_a) ||
        !end_is_clear(way.side_b, ahead, gap.room_b))
        return false;

    // Looks at the eight cells around as well, corners included. Only an end may have floor beside
    // it, and only that of its own room, so at least one cell of rock stays between this way and
    // other corridors. The way itself is still rock at this point.
    const auto touches_nothing = [&](Cell cell) {
        bool is_alone = true;
        each_cell(cell.x - 1, cell.z - 1, 3, 3, [&](Cell c) {
            if (state[c].tile == '#') return;
            const size_t owner = state[c].owner;
            if (owner == gap.room_a && list_has(way.side_a, cell)) return;
            if (owner == gap.room_b && list_has(way.side_b, cell)) return;
            is_alone = false;
        });
        return is_alone;
    };
    return std::ranges::all_of(path, touches_nothing);
}

// The floor climbs in the middle of the way, a step at a time. Nothing when it is too short for
// that.
bool way_carve(GenState& state, const Gap& gap, const Way& way) {
    const std::vector<Cell> path = way.path();
    const auto steps =
        steps_from(state, way.side_a, [&](Cell, Cell to) { return list_has(path, to); });
    int length = INT32_MAX;
    for (const Cell end : way.side_b)
        if (steps[end] >= 0) length = std::min(length, steps[end]);

    const GenRoom& a = state.rooms[gap.room_a];
    const GenRoom& b = state.rooms[gap.room_b];
    const int climb = std::abs(b.floor - a.floor) / STEP;
    // Each cell may climb one step at most, so the way must be as long as the climb. Nothing has
    // been written to the grid yet, so a refused way leaves no trace.
    if (length == INT32_MAX || length < std::max(climb, 1)) return false;
    const int up = b.floor < a.floor ? -STEP : STEP;
    // Length 8 and climb 3 leave 2 level steps: cells 1 and 2 lie at A's floor, 3, 4 and 5 climb a
    // step each, and 6 and 7 lie at B's floor.
    const int level_steps = (length - climb) / 2;  // before the climb, and after it

    const int room_above =
        16 * (state.theme.narrow ? 7 + draw_below(state.rng, 2) : 8 + draw_below(state.rng, 3));
    const auto carve = [&](Cell cell, int floor, int ceil) {
        GenCell& ground = state[cell];
        ground.tile = '.';
        ground.style = state.theme.corridor_style;
        // The owner is the index which this door is about to get in state.doors. It holds only if
        // the door is added right after the carving and before another is carved.
        ground.owner = uint16_t(FIRST_CORRIDOR + state.doors.size());
        ground.floor = floor;
        ground.ceil = ceil;
    };
    // Rounds up to a multiple of 16: floor 24 with 128 above it makes 152 and gives 160.
    const auto ceiling = [&](int floor) { return (floor + room_above + 15) / 16 * 16; };
    for (const Cell cell : way.cells) {
        const int climbed = std::clamp(steps[cell] - level_steps, 0, climb);
        const int floor = a.floor + up * climbed;
        carve(cell, floor, state.theme.outdoor ? 560 : ceiling(floor));
    }
    const auto end_carve = [&](const std::vector<Cell>& side, const GenRoom& room) {
        for (const Cell cell : side)
            carve(cell, room.floor,
                  state.theme.outdoor ? (room.floor + 143) / 16 * 16
                                      : std::min(ceiling(room.floor), room.ceil));
    };
    end_carve(way.side_a, a);
    end_carve(way.side_b, b);
    return true;
}

// Records the cut wall cells as the room's doors and the room's own floor beside them as its
// entries. It has to follow the carving, which settles who owns the cells.
void room_opens(GenState& state, size_t room, const std::vector<Cell>& side) {
    GenRoom& opened = state.rooms[room];
    for (const Cell cell : side) {
        opened.door_cells.push_back(cell);
        for (const Cell way : CELL_SIDES)
            if (state[cell + way].owner == room) opened.entry_cells.push_back(cell + way);
    }
}

std::optional<GenDoor> carve_corridor(GenState& state, const GenDoor& planned) {
    const auto gap = gap_between(state, planned);
    if (!gap) return {};
    const int widest =
        corridor_width_draw(state, state.rooms[gap->room_a], state.rooms[gap->room_b]);
    if (gap->wall_b - gap->wall_a < 3) return {};

    // Each width gets 32 tries before a narrower one is taken. A try that fails has still used up
    // random numbers.
    for (int width = widest; width >= 1; --width)
        for (int attempt = 0; attempt < 32; ++attempt) {
            const auto way = way_draw(state, *gap, width, attempt);
            if (!way || !way_is_clear(state, *gap, *way) || !way_carve(state, *gap, *way)) continue;
            room_opens(state, gap->room_a, way->side_a);
            room_opens(state, gap->room_b, way->side_b);
            // The rooms are given in the order of the gap, which may be the reverse of the plan,
            // so that side_a belongs to room_a.
            return GenDoor{.room_a = gap->room_a,
                           .room_b = gap->room_b,
                           .is_required = planned.is_required,
                           .cells = way->cells,
                           .side_a = way->side_a,
                           .side_b = way->side_b,
                           .axis = gap->is_stacked ? 'x' : 'z'};
        }
    return {};
}

std::string room_text(const GenRoom& room) {
    // The kind is the index, so the names must stand in the order of RoomKind. The assertion
    // checks their number, not their order.
    constexpr auto NAMES = std::to_array<std::string_view>(
        {"Start", "Plain", "Hall", "Store", "Pool", "Round", "Boss"});
    static_assert(NAMES.size() == ENUM_SIZE<RoomKind>);
    return fmt::format("{}{}", NAMES[size_t(room.kind)], room.is_round ? " round" : "");
}

}  // namespace

void levelgen_carve_rooms(GenState& state) {
    for (GenRoom& room : state.rooms) {
        room.is_round =
            room.kind == RoomKind::boss ? draw_roll(state.rng) < 50 : room.kind == RoomKind::round;
        // A round room is the ellipse that its rectangle holds, in whole numbers.
        const auto is_within_room = [&](Cell cell) {
            // Measured from the middle in half cells, which keeps it whole. In a room of 6 by 6
            // the corner cell gives 900 + 900, more than 1296, and stays rock; the cell next to it
            // gives 900 + 324 and is floor.
            const int64_t x = int64_t(2 * (cell.x - room.x) + 1 - room.w) * room.h;
            const int64_t z = int64_t(2 * (cell.z - room.z) + 1 - room.h) * room.w;
            const int64_t reach = int64_t(room.w) * room.h;
            return !room.is_round || x * x + z * z <= reach * reach;
        };
        each_cell(room, [&](Cell cell) {
            if (!is_within_room(cell)) return;
            state[cell] = {.tile = '.',
                           .style = room.style,
                           .owner = room.owner,
                           .floor = room.floor,
                           .ceil = room.ceil};
        });
        // Takes in one cell around the room, so its walls get its style too. Floor is left alone,
        // and where two rooms share a wall the later one decides.
        each_cell(room.x - 1, room.z - 1, room.w + 2, room.h + 2, [&](Cell cell) {
            if (state[cell].tile == '#') state[cell].style = room.style;
        });
    }
    const GenRoom& start = state.rooms.front();
    state.start_cell = {start.x + start.w / 2, start.z + start.h / 2};
}

GenResult levelgen_carve_corridors(GenState& state) {
    // The plan is taken out and state.doors starts empty, so afterwards it holds carved doors
    // only. A door that is not required is dropped without a word when no way is found.
    for (const GenDoor& planned : std::exchange(state.doors, {})) {
        if (auto door = carve_corridor(state, planned))
            state.doors.push_back(std::move(*door));
        else if (planned.is_required)
            return std::unexpected(fmt::format("no way between {} and {}",
                                               room_text(state.rooms[planned.room_a]),
                                               room_text(state.rooms[planned.room_b])));
    }
    return {};
}
