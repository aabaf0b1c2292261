/*
 * Plans the rooms of a map on a coarse grid of slots. Slots are gathered into groups of one or
 * two, each group becomes a room, and neighbouring groups give the edges from which the doors are
 * chosen. Group number, index in state.rooms and the ends of a door are all the same number, with
 * 0 for the start, so groups must be complete before anything refers to them. Sizes, floors,
 * ceilings and styles are drawn last. From attempt PLAIN_LAYOUT_FROM on the draws are simpler,
 * without holes or loops.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "base/lists.h"
#include "base/tables.h"
#include "levelgen/levelgen_phases.h"

namespace {

// Every slot belongs to a group of one or two, which becomes a room, or to nobody.
constexpr int FREE = -1;
// Both marks are negative while groups count from 0, so edges_find can test for either with one
// comparison.
constexpr int HOLE = -2;

// To the neighbours that come later, row by row.
constexpr std::array<Cell, 2> ONWARD{
    {{1, 0}, {0, 1}}
};

// The order matters because edges are compared field by field: {2, 5} and {5, 2} would count as
// two.
struct Edge {  // between neighbouring groups, the lower one first
    size_t a = 0;
    size_t b = 0;

    bool operator==(const Edge&) const = default;
    bool touches(size_t group) const { return a == group || b == group; }
    // The group must be one of the two ends; for any other number this returns a.
    size_t other(size_t group) const { return a == group ? b : a; }
};

// The same assignment seen from both sides: owner gives the group of a slot, groups the slots of a
// group. Groups should be added through group_add, which keeps the two in step.
struct Slots {
    CellGrid<int> owner{};
    std::vector<std::vector<Cell>> groups{};
    std::vector<Edge> edges{};

    // Only the upper bounds are tested, which is enough because callers step from a slot to the
    // right or down.
    bool is_free(Cell slot) const {
        return slot.x < owner.width && slot.z < owner.height && owner[slot] == FREE;
    }
    void group_add(std::vector<Cell> slots) {
        // The number is the group's coming index, so it must be written before the group is
        // appended.
        for (const Cell slot : slots) owner[slot] = int(groups.size());
        groups.push_back(std::move(slots));
    }
};

void each_slot(const Slots& slots, auto call) {
    each_cell(0, 0, slots.owner.width, slots.owner.height, call);
}

Cell slot_counts(GenState& state) {
    struct Row {
        uint32_t deepest;
        Cell counts;
    };
    constexpr auto ROWS = std::to_array<Row>({
        {2,          {4, 3}},
        {4,          {5, 3}},
        {7,          {5, 4}},
        {UINT32_MAX, {6, 4}},
    });
    // The first row that reaches the depth counts: depth 3 gives 5 by 3 slots, depth 8 gives 6 by
    // 4. The last row has no upper end, so a row is always found.
    Cell counts = std::ranges::find_if(ROWS, [&](const Row& row) {
                      return state.depth <= row.deepest;
                  })->counts;
    // A look at the next draw, which is drawn again for the size of the slots.
    uint64_t ahead = state.rng;
    // The roll moves only the copy, not the state's generator. From depth 2 on, a roll below 30
    // adds a column.
    if (state.depth >= 2 && draw_roll(ahead) < 30) ++counts.x;
    return counts;
}

// Has to add the first group, since the later steps take group 0 for the start. It is a single
// slot on the border.
void start_choose(GenState& state, Slots& slots) {
    std::vector<Cell> border;
    each_slot(slots, [&](Cell slot) {
        if (slot.x == 0 || slot.z == 0 || slot.x == slots.owner.width - 1 ||
            slot.z == slots.owner.height - 1)
            border.push_back(slot);
    });
    slots.group_add({draw_from(state.rng, border)});
}

void pairs_choose(GenState& state, Slots& slots) {
    const bool is_plain = state.attempt >= PLAIN_LAYOUT_FROM;
    // Depth 0 to 2 allows one or two pairs, depth 6 and beyond three or four. A plain layout has
    // one and skips the draw.
    const int limit =
        is_plain ? 1 : int(std::min(state.depth / 3, 2u)) + draw_below(state.rng, 2) + 1;
    int found = 0;
    for (int tries = 6 * limit; tries > 0 && found < limit; --tries) {
        const int x = draw_below(state.rng, uint64_t(slots.owner.width));
        const int z = draw_below(state.rng, uint64_t(slots.owner.height));
        const Cell slot{x, z};
        // The partner lies to the right or below, so the first slot of a group is its upper left
        // one. rooms_measure relies on that.
        const Cell partner = slot + ONWARD[draw_roll(state.rng) < 55 ? 0 : 1];
        if (!slots.is_free(slot) || !slots.is_free(partner)) continue;
        slots.group_add({slot, partner});
        ++found;
    }
    if (found > 0) return;

    // All tries missed, so the first free pair in scan order is taken, and a room of two slots
    // exists wherever one fits. each_slot cannot be left early, hence the test of found in each
    // round.
    each_slot(slots, [&](Cell slot) {
        for (const Cell way : ONWARD)
            if (found == 0 && slots.is_free(slot) && slots.is_free(slot + way)) {
                slots.group_add({slot, slot + way});
                ++found;
            }
    });
}

bool slots_hang_together(const Slots& slots) {
    std::vector<Cell> reached;
    each_slot(slots, [&](Cell slot) {
        if (reached.empty() && slots.owner[slot] != HOLE) reached.push_back(slot);
    });
    // The list serves as queue too: it grows while the loop walks it, which is why it is read by
    // index and not by iterator.
    for (size_t next = 0; next < reached.size(); ++next)
        for (const Cell side : CELL_SIDES) {
            const Cell slot = reached[next] + side;
            const bool is_slot =
                rect_has(CellRect{0, 0, slots.owner.width - 1, slots.owner.height - 1}, slot);
            if (is_slot && slots.owner[slot] != HOLE && !list_has(reached, slot))
                reached.push_back(slot);
        }
    // With 12 slots and 2 holes, 10 must have been reached.
    const auto holes = std::ranges::count(slots.owner.values, HOLE);
    return reached.size() + size_t(holes) == slots.owner.values.size();
}

void holes_choose(GenState& state, Slots& slots) {
    if (state.attempt >= PLAIN_LAYOUT_FROM) return;
    // None, one or two holes.
    int wanted = draw_below(state.rng, 3);
    for (int tries = 20; tries > 0 && wanted > 0; --tries) {
        const int x = draw_below(state.rng, uint64_t(slots.owner.width));
        const int z = draw_below(state.rng, uint64_t(slots.owner.height));
        if (!slots.is_free({x, z})) continue;
        int& owner = slots.owner[{x, z}];
        // Tried out in place: the slot becomes a hole first and is given back if the rest would
        // fall apart.
        owner = HOLE;
        if (slots_hang_together(slots))
            --wanted;
        else
            owner = FREE;
    }
}

// Must follow holes_choose, because every slot still free becomes a group here and nothing is left
// to turn into a hole.
void singles_group(Slots& slots) {
    each_slot(slots, [&](Cell slot) {
        if (slots.is_free(slot)) slots.group_add({slot});
    });
}

void edges_find(Slots& slots) {
    each_slot(slots, [&](Cell slot) {
        for (const Cell next : {
                 slot + Cell{1, 0},
                   slot + Cell{0, 1}
        }) {
            // Looking only right and down meets each pair of slots once. Two groups can still
            // touch along more than one slot, so the list is searched before an edge is added.
            if (next.x >= slots.owner.width || next.z >= slots.owner.height) continue;
            const int a = slots.owner[slot];
            const int b = slots.owner[next];
            if (a < 0 || b < 0 || a == b) continue;
            const Edge edge{size_t(std::min(a, b)), size_t(std::max(a, b))};
            if (!list_has(slots.edges, edge)) slots.edges.push_back(edge);
        }
    });
}

// Works on possible connections: callers pass all edges, of which only some become doors.
std::vector<size_t> door_neighbours(std::span<const Edge> edges, size_t group) {
    std::vector<size_t> neighbours;
    for (const Edge& edge : edges)
        if (edge.touches(group)) neighbours.push_back(edge.other(group));
    return neighbours;
}

// Floods from the start without entering the given group, which must not be 0. The one added
// stands for the group left out: of 8 groups, 7 must be reached.
bool others_hang_together(const Slots& slots, size_t without) {
    std::vector<size_t> reached{0};
    for (size_t next = 0; next < reached.size(); ++next)
        for (const size_t group : door_neighbours(slots.edges, reached[next]))
            if (group != without && !list_has(reached, group)) reached.push_back(group);
    return reached.size() + 1 == slots.groups.size();
}

// Large and not next door, where the map has such a place.
GenResult giant_room_choose(GenState& state, const Slots& slots) {
    std::vector<size_t> candidates(slots.groups.size() - 1);
    // Counts from 1, so the start is never a candidate.
    std::iota(candidates.begin(), candidates.end(), 1);
    shuffle(state.rng, candidates);

    const auto beside_start = door_neighbours(slots.edges, 0);
    std::vector<bool> is_near(slots.groups.size());
    // A neighbour of the start is marked as near only on a roll below 70, so now and then the
    // giant may live next door even where another place exists.
    for (size_t group = 0; group < slots.groups.size(); ++group)
        if (list_has(beside_start, group)) is_near[group] = draw_roll(state.rng) < 70;

    // False sorts before true, so the order is far pairs, near pairs, far singles, near singles.
    // Being stable, the sort keeps the shuffled order among equals. The bool() matters because
    // vector<bool> hands out a proxy, not a bool.
    std::ranges::stable_sort(candidates, {}, [&](size_t group) {
        return std::pair(slots.groups[group].size() == 1, bool(is_near[group]));
    });
    // doors_choose joins the other rooms without passing through this one, so a group whose loss
    // would split them is passed over.
    for (const size_t group : candidates)
        if (others_hang_together(slots, group)) {
            state.giant_room = group;
            return {};
        }
    return std::unexpected("no room for the giant");
}

// These two also cap round rooms, and the boss room asks for exactly this size.
constexpr int MOST_COLUMNS = 28;  // of a hall
constexpr int MOST_ROWS = 24;

struct Extent {
    int w = 0;
    int h = 0;
};

// One roll is made whatever comes of it. A pair becomes round below 30, otherwise a hall. A single
// slot is plain below 45, a store to 59, a pool to 74, round to 84 and a hall from there.
RoomKind room_kind_draw(GenState& state, bool is_pair) {
    const int roll = draw_roll(state.rng);
    const bool is_plain = state.attempt >= PLAIN_LAYOUT_FROM;
    if (is_pair) return is_plain || roll >= 30 ? RoomKind::hall : RoomKind::round;
    if (is_plain || roll < 45) return RoomKind::plain;
    if (roll < 60) return RoomKind::store;
    // A theme without a liquid gets a plain room in place of the pool.
    if (roll < 75) return state.theme.liquid_style ? RoomKind::pool : RoomKind::plain;
    return roll < 85 ? RoomKind::round : RoomKind::hall;
}

// How large a room becomes within its place. One that has too little of it becomes a plain one.
Extent room_size_draw(GenState& state, RoomKind& kind, Extent place) {
    // The range counts values, so draw(6, 3) gives 6, 7 or 8.
    const auto draw = [&](int least, uint64_t range) {
        return least + draw_below(state.rng, range);
    };
    // Kind is the caller's variable, so the room itself changes its kind. The size already drawn
    // stays, and no new one is drawn.
    const auto keep = [&](bool is_large_enough) {
        if (!is_large_enough) kind = RoomKind::plain;
    };
    const bool narrow = state.theme.narrow;
    Extent size{};
    switch (kind) {
        case RoomKind::start:
            size.w = draw(6, 3);
            size.h = draw(5, 3);
            break;
        case RoomKind::plain:
            size.w = draw(5, narrow ? 4 : 6);
            size.h = draw(5, narrow ? 3 : 5);
            break;
        case RoomKind::store:
            size.w = draw(9, 5);
            size.h = draw(8, 5);
            keep(std::min(size.w, place.w) >= 8 && place.h >= 8);
            break;
        case RoomKind::pool:
            size.w = draw(8, 6);
            size.h = draw(8, 5);
            keep(place.w >= 8 && place.h >= 8);
            break;
        case RoomKind::round: {
            // As wide as deep, set by the shorter side of the place: 26 by 11 gives 9 to 11 cells
            // each way. Below 9 it turns plain.
            const int across = std::min(place.w, place.h) - draw_below(state.rng, 3);
            size = {std::min(across, MOST_COLUMNS), std::min(across, MOST_ROWS)};
            keep(across >= 9);
            break;
        }
        case RoomKind::hall: {
            const int columns = place.w - draw_below(state.rng, 4);
            const int rows = place.h - draw_below(state.rng, 4);
            size = {std::min(columns, MOST_COLUMNS), std::min(rows, MOST_ROWS)};
            keep(columns >= 9 && rows >= 9);
            break;
        }
        case RoomKind::boss:  // always the largest, but draws as a hall does
            // Both calls can only return 0 and the results are dropped; they are here for what
            // they do to the generator.
            draw_below(state.rng, 1);
            draw_below(state.rng, 1);
            size = {MOST_COLUMNS, MOST_ROWS};
            break;
    }
    // The final cut to the place holds for all kinds. A boss room in a place of 11 by 10 becomes
    // 11 by 10.
    return {std::min(size.w, place.w), std::min(size.h, place.h)};
}

// Rooms are appended in group order, so state.rooms must be empty before this runs for room and
// group numbers to agree.
GenResult rooms_measure(GenState& state, const Slots& slots) {
    for (size_t group = 0; group < slots.groups.size(); ++group) {
        GenRoom room{.owner = uint16_t(group), .slots = slots.groups[group]};
        const Cell first = room.slots.front();
        const Cell last = room.slots.back();
        // Four cells less than the slots span: one slot 14 wide gives 10, two give 24. With the
        // offset of 3 below, the room in the first slot lies within cells 3 to 12, and at least
        // four cells separate it from one in the next slot.
        const Extent place{(last.x - first.x + 1) * state.slot_size.x - 4,
                           (last.z - first.z + 1) * state.slot_size.z - 4};

        if (group == 0)
            room.kind = RoomKind::start;
        else if (group == state.giant_room)
            room.kind = RoomKind::boss;
        else
            room.kind = room_kind_draw(state, room.slots.size() == 2);
        // Needs the kind first and may change it to plain, so room.kind is final only after this
        // call.
        const Extent size = room_size_draw(state, room.kind, place);
        if (size.w < 4 || size.h < 4) return std::unexpected("a slot too small for a room");

        room.w = size.w;
        room.h = size.h;
        // What the size leaves of the place is the room's play, drawn separately for x and z.
        room.x = first.x * state.slot_size.x + 3 + draw_between(state.rng, 0, place.w - size.w);
        room.z = first.z * state.slot_size.z + 3 + draw_between(state.rng, 0, place.h - size.h);
        state.rooms.push_back(std::move(room));
    }
    return {};
}

// A random tree over all rooms but the giant's, one door to him, and some ways round.
void doors_choose(GenState& state, const Slots& slots) {
    // Without the giant's edges neither tree nor loops can lead through his room.
    // giant_room_choose has made sure that the others still hang together.
    std::vector<Edge> inner;
    std::ranges::copy_if(slots.edges, std::back_inserter(inner),
                         [&](const Edge& edge) { return !edge.touches(state.giant_room); });
    std::vector<bool> is_joined(slots.groups.size());
    is_joined[0] = true;

    std::vector<Edge> tree;
    const auto door_add = [&](Edge edge, bool is_required) {
        state.doors.push_back({.room_a = edge.a, .room_b = edge.b, .is_required = is_required});
    };
    while (true) {
        std::vector<Edge> frontier;
        // Only edges with one end joined and one not, so each door brings in a new room and no
        // circle arises. Among 8 groups the tree takes 6 doors.
        std::ranges::copy_if(inner, std::back_inserter(frontier), [&](const Edge& edge) {
            return is_joined[edge.a] != is_joined[edge.b];
        });
        if (frontier.empty()) break;
        const Edge edge = draw_from(state.rng, frontier);
        is_joined[edge.a] = is_joined[edge.b] = true;
        tree.push_back(edge);
        door_add(edge, true);
    }

    const size_t giant = state.giant_room;
    // The giant gets exactly one door, and the swap restores the rule that the lower number comes
    // first.
    const size_t before = draw_from(state.rng, door_neighbours(slots.edges, giant));
    door_add({std::min(before, giant), std::max(before, giant)}, true);

    std::vector<Edge> loops;
    std::ranges::copy_if(inner, std::back_inserter(loops),
                         [&](const Edge& edge) { return !list_has(tree, edge); });
    shuffle(state.rng, loops);
    const bool is_plain = state.attempt >= PLAIN_LAYOUT_FROM;
    const int chance = is_plain ? 0 : state.theme.narrow ? 30 : 40;
    int accepted = 0;
    for (const Edge& edge : loops) {
        const bool is_lucky = draw_roll(state.rng) < chance;
        // The first two loops are taken even without luck, later ones only with it. In a plain
        // layout the chance is 0, so none is added, yet each edge still costs one roll.
        if (!is_lucky && (is_plain || accepted >= 2)) continue;
        door_add(edge, false);
        ++accepted;
    }
}

// Neighbours end up at most two levels apart.
std::vector<int> levels_draw(GenState& state) {
    std::vector<int> levels;
    for (size_t room = 0; room < state.rooms.size(); ++room)
        levels.push_back(draw_below(state.rng, 4));
    // Replaces the level drawn above: the start lies on level 0 or 1, the others on 0 to 3.
    levels[0] = draw_below(state.rng, 2);
    for (bool changed = true; changed;) {
        changed = false;
        for (const GenDoor& door : state.doors) {
            int& a = levels[door.room_a];
            int& b = levels[door.room_b];
            if (std::abs(a - b) <= 2) continue;
            // Always lowers the higher end, so no level falls below 0 and the loop must end.
            // Between 0 and 3 the 3 becomes 2. Another pass follows because the lowered room may
            // have other doors.
            --(a > b ? a : b);
            changed = true;
        }
    }
    return levels;
}

// The ceiling of every outdoor room and the upper limit for indoor ones.
constexpr int OPEN_SKY = 560;

// In steps of 16 above the floor.
struct CeilingSteps {
    RoomKind kind;
    int lowest;
    int highest;
};
// ceiling_draw takes the row by index and does not search for the kind, so the rows must stand in
// the order of RoomKind.
constexpr auto CEILINGS = std::to_array<CeilingSteps>({
    {RoomKind::start, 9,  11},
    {RoomKind::plain, 9,  13},
    {RoomKind::hall,  18, 28},
    {RoomKind::store, 14, 20},
    {RoomKind::pool,  12, 18},
    {RoomKind::round, 16, 26},
    {RoomKind::boss,  22, 30}, // the giant needs them in a narrow place too
});
static_assert(table_is_complete(CEILINGS, &CeilingSteps::kind));

int ceiling_draw(GenState& state, const GenRoom& room) {
    if (state.theme.outdoor) return OPEN_SKY;
    auto [_, lowest, highest] = CEILINGS[size_t(room.kind)];
    // A narrow theme lowers the ceilings to 9 to 14 steps: a store drops from 20 to 14, while the
    // start keeps its 11. The boss room is left out.
    if (state.theme.narrow && room.kind != RoomKind::boss) {
        lowest = 9;
        highest = std::min(highest, 14);
    }
    const int ceiling = room.floor + 16 * draw_between(state.rng, lowest, highest);
    // Rounds up to a multiple of 16, so 168 becomes 176, and then applies the limit.
    return std::min((ceiling + 15) / 16 * 16, OPEN_SKY);
}

// Start and boss rooms have fixed styles and draw nothing, so the kind also decides how many
// numbers are used.
uint8_t room_style_draw(GenState& state, RoomKind kind) {
    switch (kind) {
        case RoomKind::start:
            return state.theme.room_styles[0];
        case RoomKind::plain:
        case RoomKind::store:
        case RoomKind::pool:
            return draw_from(state.rng, state.theme.room_styles);
        case RoomKind::hall:
        case RoomKind::round:
            return draw_from(state.rng, state.theme.hall_styles);
        case RoomKind::boss:
            return state.theme.boss_style;
    }
    std::unreachable();
}

}  // namespace

GenResult levelgen_layout_slots(GenState& state) {
    const Cell counts = slot_counts(state);
    const bool narrow = state.theme.narrow;
    // Slots measure 14 to 17 by 13 to 16 cells, or 12 to 15 each way in a narrow theme.
    state.slot_size.x = (narrow ? 12 : 14) + draw_below(state.rng, 4);
    state.slot_size.z = (narrow ? 12 : 13) + draw_below(state.rng, 4);

    const GenCell rock{.style = state.theme.room_styles[0], .ceil = state.theme.outdoor ? 0 : 128};
    // The two extra cells leave a border one cell wide on each side: 4 by 3 slots of 14 by 13 give
    // 58 by 41. The whole map begins as rock; rooms are only measured here, not cut.
    state.cells = {state.slot_size.x * counts.x + 2, state.slot_size.z * counts.z + 2, rock};

    Slots slots{
        .owner = {counts.x, counts.z, FREE}
    };
    // The order is fixed: the start takes number 0, holes need slots that are still free, singles
    // take the rest, and edges need all groups.
    start_choose(state, slots);
    pairs_choose(state, slots);
    holes_choose(state, slots);
    singles_group(slots);
    edges_find(slots);
    // A failure is passed on at once and leaves the state partly filled by the steps before it.
    if (const auto chosen = giant_room_choose(state, slots); !chosen) return chosen;
    if (const auto measured = rooms_measure(state, slots); !measured) return measured;
    doors_choose(state, slots);

    // Needs the doors, because only rooms joined by a door are brought closer in level.
    const std::vector<int> levels = levels_draw(state);
    for (size_t i = 0; i < state.rooms.size(); ++i) {
        GenRoom& room = state.rooms[i];
        // Outdoors every floor lies one STEP higher, as the bool adds 1 to the level. The floor
        // must be set before ceiling_draw, which builds on it.
        room.floor = (levels[i] + state.theme.outdoor) * STEP;
        room.ceil = ceiling_draw(state, room);
        room.style = room_style_draw(state, room.kind);
    }
    return {};
}
