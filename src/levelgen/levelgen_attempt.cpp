/*
 * Runs one try at building a sector, phase after phase, on a GenState that the phases share. Rooms
 * and corridors come first, then the rooms are split into sections by their distance from the
 * start, doors are written between them, and goals, goods and lamps are placed. Checks in between
 * and at the end flood the map with gates open or shut and turn down a sector that cannot be
 * played in order. The first phase or check to fail ends the try with its reason and leaves the
 * state half built.
 */
#include <algorithm>

#include "levelgen/levelgen_lines.h"
#include "levelgen/levelgen_phases.h"
#include "levelgen/levelgen_reach.h"

namespace {

// Doors between a room and the start, the giant's left out. -1: nobody gets there.
std::vector<int> rooms_far(const GenState& state) {
    // A breadth-first walk from room 0, so the first distance a room gets is its shortest. The
    // giant's room is never entered: it keeps -1, and a way that leads through it does not count.
    std::vector<int> far(state.rooms.size(), -1);
    far[0] = 0;
    std::vector<size_t> queue{0};
    for (size_t next = 0; next < queue.size(); ++next)
        for (const GenDoor& door : state.doors) {
            if (door.room_a != queue[next] && door.room_b != queue[next]) continue;
            const size_t other = door.room_a == queue[next] ? door.room_b : door.room_a;
            if (other == state.giant_room || far[other] >= 0) continue;
            far[other] = far[queue[next]] + 1;
            queue.push_back(other);
        }
    return far;
}

int gate_count_draw(GenState& state, size_t rooms) {
    int gates = rooms < 5 ? 1 : 2;
    // The roll is made before the attempt is looked at, so late attempts, which settle for one
    // gate, still draw the same numbers here.
    if (rooms >= 10 && state.depth >= 3 && draw_roll(state.rng) < 45) gates = 3;
    return state.attempt >= ONE_GATE_FROM ? 1 : gates;
}

// So far from the start a gate comes, and the next; about as many rooms lie between two of them.
std::vector<int> gate_distances(std::span<const int> sorted, int gates) {
    std::vector<int> distances;
    for (int i = 1; i <= gates; ++i) {
        // Nine rooms at 0 1 1 2 2 3 3 4 5 and two gates take places 3 and 6, which gives the
        // distances 2 and 3.
        const int share = sorted[size_t(i) * sorted.size() / size_t(gates + 1)];
        // At least 1 keeps the start in front of the first gate. One more than the last keeps two
        // gates apart, but may push a gate beyond the farthest room.
        distances.push_back(std::max(share, distances.empty() ? 1 : distances.back() + 1));
    }
    return distances;
}

GenResult sections_divide(GenState& state) {
    const std::vector<int> far = rooms_far(state);
    std::vector<int> sorted;
    for (size_t room = 0; room < far.size(); ++room)
        if (room != state.giant_room) sorted.push_back(far[room]);
    std::ranges::sort(sorted);
    if (sorted.front() < 0) return std::unexpected("a room nobody reaches");
    if (sorted.back() <= 0) return std::unexpected("one room only");

    // Distances begin at 1 and grow by at least 1, so there cannot be more gates than doors on the
    // way to the farthest room.
    int gates = std::min(gate_count_draw(state, sorted.size()), sorted.back());
    std::vector<int> distances = gate_distances(sorted, gates);
    // Six rooms at 0 1 2 2 2 2 and two gates give 2 and 3, yet no room is 3 away. With one gate
    // less the distance is 2.
    if (gates >= 2 && distances.back() > sorted.back()) distances = gate_distances(sorted, --gates);
    state.gate_count = uint8_t(gates);
    // A section is the number of gates passed on the way: with gates at 2 and 4, rooms 0 or 1 away
    // are in section 0, those 2 or 3 away in section 1, the rest in section 2.
    for (size_t room = 0; room < far.size(); ++room)
        if (room != state.giant_room)
            state.rooms[room].section = uint8_t(
                std::ranges::count_if(distances, [&](int gate) { return gate <= far[room]; }));
    return {};
}

// A gate stands at the end of the later section, the blast door at the giant's hall.
void door_kind_choose(GenState& state, GenDoor& door) {
    const uint8_t section_a = state.rooms[door.room_a].section;
    const uint8_t section_b = state.rooms[door.room_b].section;
    if (door.room_a == state.giant_room || door.room_b == state.giant_room) {
        door.kind = GenDoorKind::blast;
        door.stands_at_b = door.room_b == state.giant_room;
    } else if (section_a != section_b) {
        door.kind = GenDoorKind::gate;
        // Rooms joined by a door differ by at most 1 in distance, and no two gates share a
        // distance, so the door crosses one gate only and the higher section is its number.
        door.number = std::max(section_a, section_b);
        door.stands_at_b = section_a < section_b;
    } else if (draw_roll(state.rng) < 45) {
        door.kind = GenDoorKind::plain;
        door.stands_at_b = draw_roll(state.rng) < 50;
    }
}

void door_write(GenState& state, const GenDoor& door) {
    std::string suffix;
    uint8_t mark = PLAIN_DOOR;
    if (door.kind == GenDoorKind::gate) {
        suffix = fmt::format(" gate {}", door.number);
        mark = door.number;
    } else if (door.kind == GenDoorKind::blast) {
        suffix = " locked";
        mark = BLAST_DOOR;
    }
    const auto& cells = door.door_cells();  // in a row
    const auto [x0, x1] = std::ranges::minmax(cells, {}, &Cell::x);
    const auto [z0, z1] = std::ranges::minmax(cells, {}, &Cell::z);
    line_add(state, "door {} {} {} {} {}{}", x0.x, z0.z, x1.x, z1.z, door.axis, suffix);
    for (const Cell cell : cells) state[cell].gate = mark;
}

void doors_write(GenState& state) {
    for (GenDoor& door : state.doors) {
        // A door between rooms of one section that loses its roll keeps the kind it had. An open
        // one gets neither a line nor a mark in the grid.
        door_kind_choose(state, door);
        if (door.kind != GenDoorKind::open) door_write(state, door);
    }
}

// Each gate opens something worth opening, and nothing but the blast door leads to the giant.
GenResult gates_check(const GenState& state) {
    const auto size = [](const CellGrid<uint8_t>& mask) {
        return std::ranges::count(mask.values, 1);
    };
    // The mask must grow by at least 24 cells with each gate: from 100 cells, 123 are too few and
    // 124 pass.
    for (size_t gate = 1; gate <= state.gate_count; ++gate)
        if (size(state.section_masks[gate]) < size(state.section_masks[gate - 1]) + 24)
            return std::unexpected(fmt::format("gate {} opens little", gate));

    bool is_open = false;
    bool is_reached = false;
    each_cell(state.rooms[state.giant_room], [&](Cell cell) {
        is_open |= state.section_masks.back()[cell] != 0;
        is_reached |= state.full_mask[cell] != 0;
    });
    if (is_open || !is_reached)
        return std::unexpected("the giant's hall is not sealed by the blast door alone");
    return {};
}

GenResult order_check(const GenState& state) {
    // With this many gates open and the blast door shut, the giant and the portal must stay out of
    // reach. Relay 0 is tested with no gate open, relay 1 with one. A reached cell beside the
    // relay is enough.
    for (int gates = 0; gates <= state.gate_count; ++gates) {
        const auto mask = reach_flood(state, uint8_t(gates), false);
        if (mask[state.giant_cell] || mask[state.portal_cell])
            return std::unexpected("the giant is reached before the fuses");
        const size_t relay = size_t(gates);  // that opens the next gate
        if (relay < state.relay_cells.size() &&
            neighbours_in(state.relay_cells[relay], mask).empty())
            return std::unexpected(
                fmt::format("relay {} cannot be reached in its turn", relay + 1));
    }
    const auto mask = reach_flood(state, state.gate_count, false);
    if (!std::ranges::all_of(state.fuse_cells, [&](Cell cell) { return mask[cell]; }))
        return std::unexpected("a fuse cannot be reached");
    return {};
}

GenResult end_check(const GenState& state) {
    struct Goods {
        std::string_view name;
        const std::vector<Cell>& cells;
    };
    // This flood passes the blast door too, so goods in the giant's hall count as reached.
    const auto mask = reach_flood(state, state.gate_count, true);
    for (const auto& [name, cells] : {
             Goods{"machine", state.machine_cells},
             Goods{"item",    state.pickup_cells },
             Goods{"gun",     state.gun_cells    },
             Goods{"fuse",    state.fuse_cells   }
    })
        for (const Cell cell : cells)
            if (!mask[cell])
                return std::unexpected(fmt::format("a {} at ({}, {}) cannot be reached in the end",
                                                   name, cell.x, cell.z));
    if (!mask[state.giant_cell] || !mask[state.portal_cell])
        return std::unexpected("the giant or the portal cannot be reached in the end");
    if (state.lamp_count > MOST_LAMPS) return std::unexpected("too many lamps");
    return {};
}

}  // namespace

// The order matters: corridors look for carved floor, sections count only doors that got a
// corridor, and door kinds compare sections. The last two checks wait for the placing, since they
// test the cells and the lamp count it leaves behind.
GenResult levelgen_attempt(GenState& state) {
    if (const auto laid = levelgen_layout_slots(state); !laid) return laid;
    levelgen_carve_rooms(state);
    if (const auto carved = levelgen_carve_corridors(state); !carved) return carved;
    levelgen_paint_rooms(state);
    if (const auto divided = sections_divide(state); !divided) return divided;
    doors_write(state);
    reach_sections_build(state);
    if (const auto checked = gates_check(state); !checked) return checked;
    if (const auto placed = levelgen_place_objectives(state); !placed) return placed;
    levelgen_populate(state);
    place_guns(state);
    place_caches(state);
    levelgen_decorate(state);
    if (state.theme.outdoor) raise_outdoor_relief(state);
    name_sector(state);
    if (const auto checked = order_check(state); !checked) return checked;
    return end_check(state);
}
