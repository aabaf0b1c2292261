/*
 * Places what a sector is played for: the start, a relay console for each gate, three fuses, the
 * giant and the portal, with lamps over consoles, fuses and doors. Most steps collect the cells
 * that qualify, score them by walking distance and write a line for the chosen one. They then
 * reserve its surroundings, so later steps keep away. The order matters: fuses are scored against
 * the start and the consoles, and the portal against the giant. The first failure is returned at
 * once, and what was written until then stays in the state.
 */
#include <array>
#include <cmath>
#include <optional>
#include <tuple>

#include "levelgen/levelgen_lines.h"
#include "levelgen/levelgen_phases.h"
#include "levelgen/levelgen_reach.h"

namespace {

constexpr std::string_view AMBER = "FF9A30";
constexpr std::string_view FUSE_BLUE = "30D8FF";

int lamp_height(const GenState& state, Cell cell) {
    const int height = state[cell].floor + 150;
    // Indoors the lamp hangs at least 14 below the ceiling: over floor 0 with a ceiling at 128 it
    // is at 114 instead of 150.
    return state.theme.outdoor ? height : std::min(state[cell].ceil - 14, height);
}

// In a room, but not in the giant's, bare, and not too near to a way in.
bool is_free_in_room(const GenState& state, Cell cell, int from_doors) {
    const uint16_t owner = state[cell].owner;
    // is_room has to come first, because the owner is then used as an index into the rooms.
    return is_room(owner) && owner != state.giant_room && levelgen_cell_free(state, cell) &&
           is_clear_of_doors(state.rooms[owner], cell, from_doors);
}

// Of the best places, the farthest first.
struct Candidate {
    int score = 0;
    WallSpot spot{};
};
// Draws evenly from the top 1/part of the candidates, but from at least one: 40 candidates with
// part 4 leave 10, and 3 leave 1. The list must not be empty.
WallSpot draw_from_best(GenState& state, std::vector<Candidate>& candidates, size_t part) {
    std::ranges::sort(candidates, {}, [](const Candidate& candidate) {
        // Equal scores are ordered by cell, so the order is fully settled and the same draw gives
        // the same place.
        return std::tuple(-candidate.score, candidate.spot.cell.x, candidate.spot.cell.z);
    });
    const size_t best = std::max<size_t>(candidates.size() / part, 1);
    return candidates[size_t(draw_below(state.rng, best))].spot;
}

// At the far end of its room, looking toward its first door.
void start_place(GenState& state) {
    const GenRoom& room = state.rooms.front();
    int angle = 0;
    if (!room.door_cells.empty() && !room.entry_cells.empty()) {
        const Cell door = room.door_cells.front();
        const Cell entry = room.entry_cells.front();
        Cell start = entry;
        // A door within the columns of the room is in one of its z walls, so the start moves along
        // z, otherwise along x. It stops one cell short of the far edge: in a room with z 10 and h
        // 8, an entry at 17 gives 11, an entry at 10 gives 16.
        if (room.x <= door.x && door.x < room.x + room.w)
            start.z = entry.z > room.z ? room.z + 1 : room.z + room.h - 2;
        else
            start.x = entry.x > room.x ? room.x + 1 : room.x + room.w - 2;
        // Looks along the longer part of the way to the door; on a tie x wins.
        const Cell way = door - start;
        if (std::abs(way.x) < std::abs(way.z))
            angle = way.z > 0 ? 90 : 270;
        else
            angle = way.x < 0 ? 180 : 0;
        // If a pillar or something else is there, start_cell stays as it was, but the angle is
        // still used.
        if (is_inner(state, start) && state[start].tile == '.') state.start_cell = start;
    }
    const Vec2 centre = centre_of(state.start_cell);
    line_add(state, "start {} {}", place_text(centre), angle);
    levelgen_reserve_square(state, state.start_cell, 1);
    state.keep_clear.push_back(centre);
}

// The console stands before a wall, with free floor behind and beside whoever uses it.
std::optional<WallSpot> console_spot(const GenState& state, Cell cell,
                                     const CellGrid<uint8_t>& mask) {
    // Same floor height as the console's cell, so nobody has to use it from a step. The cell
    // itself is not tested here; the caller has done that.
    const auto is_beside = [&](Cell other) {
        return is_inner(state, other) && state[other].tile == '.' && mask[other] &&
               state[other].floor == state[cell].floor;
    };
    // The first side that fits wins. The cell opposite the wall and both cells beside it must be
    // open, and a console there must not cut off a passage.
    for (const Cell way : CELL_SIDES) {
        if (is_wall(state, cell + way) && is_beside(cell - way) && is_beside(cell + beside(way)) &&
            is_beside(cell - beside(way)) && levelgen_keeps_passage(state, std::array{cell}))
            return WallSpot{cell, way};
    }
    return {};
}

// The console that opens a gate lies before it, far from it.
GenResult relay_place(GenState& state, uint8_t gate) {
    // Gates count from 1, the masks from 0: the mask for gate 2 is section_masks[1].
    const CellGrid<uint8_t>& mask = state.section_masks[gate - 1u];
    std::vector<Cell> before_gate;
    each_inner_cell(state, [&](Cell cell) {
        if (state[cell].gate != gate) return;
        // The gate's own cells are not the source of the walk, but the cells next to them that lie
        // in the mask.
        for (const Cell side : neighbours_in(cell, mask)) before_gate.push_back(side);
    });
    const CellGrid<int> way = walk_distance(state, before_gate, mask);

    std::vector<Candidate> candidates;
    each_inner_cell(state, [&](Cell cell) {
        // Only the section right before the gate will do, so the console of gate 2 is in section
        // 1, behind gate 1.
        if (!mask[cell] || state.sections[cell] != gate - 1 || !is_free_in_room(state, cell, 2))
            return;
        if (const auto spot = console_spot(state, cell, mask))
            candidates.push_back({way[cell], *spot});
    });
    if (candidates.empty()) return std::unexpected(fmt::format("no wall for relay {}", gate));

    // From the farthest quarter, so the spot varies without coming close to the gate.
    const WallSpot spot = draw_from_best(state, candidates, 4);
    // Moved a fifth of a cell from the middle toward the wall. The lamp below uses the same point
    // and so hangs right over the console.
    const Vec2 pos = spot.toward_wall(0.2f);
    line_add(state, "prop console {} {} 1 breaker {}", place_text(pos), wall_angle(spot.way), gate);
    // Unlike a fuse, a console is solid: its cell is occupied, the square around it only reserved.
    state[spot.cell].occupied = true;
    levelgen_reserve_square(state, spot.cell, 1);
    state.keep_clear.push_back(pos);
    levelgen_write_lamp(state, {.pos = pos,
                                .height = lamp_height(state, spot.cell),
                                .colour = AMBER,
                                .power = 3.2f,
                                .range = 420,
                                .size = 14,
                                .suffix = fmt::format("{} wire -g{}", spot_suffix(22), gate),
                                .kit = "kit_spot"});
    // fuse_place reads these cells as goals to stay away from.
    state.relay_cells.push_back(spot.cell);
    return {};
}

// Far from the start, and farther still from all other goals.
GenResult fuse_place(GenState& state, int section) {
    const CellGrid<int> from_start =
        walk_distance(state, std::array{state.start_cell}, state.full_mask);
    std::vector<CellGrid<int>> from_goals;
    // One walk for each goal already placed. It begins on the cells beside the goal, because a
    // console blocks its own cell.
    for (const auto* goals : {&state.fuse_cells, &state.relay_cells})
        for (const Cell goal : *goals)
            from_goals.push_back(
                walk_distance(state, neighbours_in(goal, state.full_mask), state.full_mask));

    std::vector<Candidate> candidates;
    const auto search = [&](bool is_strict) {
        each_inner_cell(state, [&](Cell cell) {
            const int cell_section = state.sections[cell];
            if (!state.full_mask[cell] || cell_section > state.gate_count ||
                !is_free_in_room(state, cell, 1))
                return;
            // The strict search wants the given section and not the start room. The loose one
            // takes any section up to gate_count, and room 0 too.
            if (is_strict && (cell_section != section || state[cell].owner == 0)) return;
            int nearest = INT32_MAX;
            for (const auto& way : from_goals)
                if (way[cell] >= 0) nearest = std::min(nearest, way[cell]);
            // With no goal in reach the distance from the start stands in and so counts three
            // times.
            if (nearest == INT32_MAX) nearest = from_start[cell];
            // The distance to the nearest goal counts double: 20 steps from the start and 18 from
            // a goal score 56 and beat 30 and 12 with 54.
            candidates.push_back({from_start[cell] + 2 * nearest, {.cell = cell}});
        });
    };
    search(true);
    if (candidates.empty()) search(false);
    if (candidates.empty())
        return std::unexpected(fmt::format("no room for a fuse in section {}", section));

    const Cell cell = draw_from_best(state, candidates, 10).cell;
    const Vec2 pos = centre_of(cell);
    line_add(state, "spawn fuse {}", place_text(pos));
    levelgen_reserve_square(state, cell, 1);
    state.keep_clear.push_back(pos);
    // The next fuse finds this one among its goals, which is what spreads the three apart.
    state.fuse_cells.push_back(cell);
    levelgen_write_lamp(state, {.pos = pos,
                                .height = lamp_height(state, cell),
                                .colour = FUSE_BLUE,
                                .power = 4,
                                .range = 520,
                                .size = 14,
                                .suffix = spot_suffix(24),
                                .kit = "kit_spot"});
    return {};
}

GenResult fuses_place(GenState& state) {
    // A row for each number of gates, with the sections of the three fuses: one gate uses {0, 1,
    // 1}, two use {0, 1, 2}. Row 0 serves every other number.
    constexpr std::array<std::array<int, 3>, 3> SECTIONS{
        {{1, 2, 3}, {0, 1, 1}, {0, 1, 2}}
    };
    const size_t row = state.gate_count == 1 || state.gate_count == 2 ? state.gate_count : 0;
    for (const int section : SECTIONS[row])
        if (const auto placed = fuse_place(state, section); !placed) return placed;
    return {};
}

// The nearest to the middle of its hall. Where it can, it stands clear of pillars and steps.
std::optional<Cell> giant_cell_find(const GenState& state, int clear) {
    const GenRoom& room = state.rooms[state.giant_room];
    std::optional<Cell> best;
    float nearest = 0;
    each_cell(room, [&](Cell cell) {
        const Vec2 way = centre_of(cell) - room.centre();
        // Cells no nearer than the best are dropped before their square is examined; on a tie the
        // first found stays.
        if (!is_floor_of(state, room, cell) || !state.full_mask[cell] ||
            !levelgen_cell_free(state, cell) || (best && dot(way, way) >= nearest))
            return;
        bool has_room = true;
        each_cell(cell.x - clear, cell.z - clear, 2 * clear + 1, 2 * clear + 1, [&](Cell near) {
            has_room = has_room && is_floor_of(state, room, near) && is_step(state, cell, near);
        });
        if (!has_room) return;
        best = cell;
        nearest = dot(way, way);
    });
    return best;
}

GenResult giant_place(GenState& state) {
    auto cell = giant_cell_find(state, 2);
    // A crowded hall still gets its giant, only without the clearance.
    if (!cell) cell = giant_cell_find(state, 0);
    if (!cell) return std::unexpected("no floor for the giant");
    line_add(state, "spawn {}:{} {}", state.theme.giant,
             state.has_great_giant() ? "champion:giant" : "armoured", place_text(centre_of(*cell)));
    levelgen_reserve_square(state, *cell, 2);
    // portal_place measures from this cell, so the giant has to be placed first.
    state.giant_cell = *cell;
    state.machine_cells.push_back(*cell);
    return {};
}

// On level floor behind the giant, far from the door.
GenResult portal_place(GenState& state) {
    const GenRoom& room = state.rooms[state.giant_room];
    const CellGrid<int> way = walk_distance(state, room.entry_cells, state.full_mask);
    std::optional<Cell> best;
    each_cell(room, [&](Cell cell) {
        const auto is_level = [&](Cell side) {
            return is_floor_of(state, room, cell + side) &&
                   state[cell + side].floor == state[cell].floor;
        };
        // The cell and its four sides must be level floor of the hall, reachable, and not within 2
        // of the giant. Among those the one with the longest walk from the entries wins.
        if (is_floor_of(state, room, cell) && way[cell] >= 0 && levelgen_cell_free(state, cell) &&
            std::ranges::all_of(CELL_SIDES, is_level) && !is_within(cell, state.giant_cell, 2) &&
            (!best || way[cell] > way[*best]))
            best = cell;
    });
    if (!best) return std::unexpected("no room for the portal");
    line_add(state, "exit {}", place_text(centre_of(*best)));
    levelgen_reserve_square(state, *best, 1);
    state.keep_clear.push_back(centre_of(*best));
    state.portal_cell = *best;
    return {};
}

// Over the door, on the side from which marines come: what it still wants.
void door_lamps_write(GenState& state, const GenDoor& door) {
    const std::vector<Cell>& cells = door.door_cells();
    Cell inward{};
    // Looks from the door's first cell for the side that belongs to the door's room; the first
    // match stays.
    for (const Cell way : CELL_SIDES)
        if (inward == Cell{} && state[cells.front() + way].owner == door.door_room()) inward = way;
    // One step back out from the middle cell of the door. If that is not open floor, the door gets
    // no lamps.
    const Cell before = cells[cells.size() / 2] - inward;
    if (!is_inner(state, before) || state[before].tile != '.') return;

    Vec2 middle{};
    for (const Cell cell : cells) middle += centre_of(cell);
    // The mean of the cell centres: a door over cells centred at 4.5 and 5.5 has its middle at 5.
    middle = {middle.x / float(cells.size()), middle.z / float(cells.size())};
    const int base = state.theme.outdoor ? state[before].floor + 160 : state[before].ceil;
    const Vec2 out = -Vec2{float(inward.x), float(inward.z)};
    const Vec2 pos = middle + out * 0.9f;

    // A gate gets a single lamp and is done; a blast door goes on to three fuse lamps and a
    // beacon.
    if (door.kind == GenDoorKind::gate) {
        levelgen_write_lamp(state, {.pos = pos,
                                    .height = base - 14,
                                    .colour = AMBER,
                                    .power = 1.4f,
                                    .range = 460,
                                    .size = 10,
                                    .suffix = fmt::format(" wire -g{}", door.number),
                                    .kit = "kit_lamp"});
        return;
    }
    const Vec2 along = door.axis == 'x' ? Vec2{0.55f, 0} : Vec2{0, 0.55f};
    // fuse - 2 runs over -1, 0 and 1, which sets the lamps in a row along the door with the second
    // at its middle, 0.55 cells apart.
    for (int fuse = 1; fuse <= 3; ++fuse)
        levelgen_write_lamp(state, {.pos = pos + along * float(fuse - 2),
                                    .height = base - 22,
                                    .colour = FUSE_BLUE,
                                    .power = 1.3f,
                                    .range = 480,
                                    .size = 8,
                                    .suffix = fmt::format(" wire f{}", fuse),
                                    .kit = "kit_lamp"});
    // Further out than the fuse lamps and 12 higher, so it does not sit among them.
    levelgen_write_lamp(state, {.pos = middle + out * 1.6f,
                                .height = base - 10,
                                .colour = "FF1808",
                                .power = 2.6f,
                                .range = 640,
                                .size = 10,
                                .suffix = " beacon aim 1 -0.18 0 24 shaft wire -f3",
                                .kit = "kit_beacon"});
}

void doors_light(GenState& state) {
    std::array<bool, 10> is_lit{};  // the first door of each gate
    for (const GenDoor& door : state.doors) {
        const bool is_gate = door.kind == GenDoorKind::gate;
        if (!is_gate && door.kind != GenDoorKind::blast) continue;
        // exchange marks the gate as lit and returns whether it was already, so further doors of
        // the same gate are skipped. Gate numbers have to stay below 10.
        if (is_gate && std::exchange(is_lit[door.number], true)) continue;
        door_lamps_write(state, door);
    }
}

}  // namespace

GenResult levelgen_place_objectives(GenState& state) {
    start_place(state);
    // All consoles come before the masks are built anew, since each one takes a cell out of the
    // ways on which fuses, giant and portal are measured.
    for (uint8_t gate = 1; gate <= state.gate_count; ++gate)
        if (const auto placed = relay_place(state, gate); !placed) return placed;
    reach_sections_build(state);  // consoles stand on the ways now
    if (const auto placed = fuses_place(state); !placed) return placed;
    if (const auto placed = giant_place(state); !placed) return placed;
    if (const auto placed = portal_place(state); !placed) return placed;
    // The doors come last and share the limit of MOST_LAMPS, so consoles and fuses get their lamps
    // first.
    doors_light(state);
    return {};
}
