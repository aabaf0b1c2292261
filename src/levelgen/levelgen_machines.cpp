/*
 * Fills a map with machines and supplies. A budget grows with the reachable floor and the depth,
 * and pays in turn for heavy machines in halls, the giant's company, the corridors and the
 * ordinary rooms. Each goes through place_machine, which writes the line, reserves the cells and
 * returns the price. Prices gather in the machine_cost of their room, from which the supplies
 * spread at the end are counted and weighted. start_cell, giant_room, full_mask and the doors have
 * to be set before. Draws come from state.rng, so changing their order changes the level.
 */
#include <array>
#include <numeric>

#include "levelgen/levelgen_lines.h"
#include "levelgen/levelgen_phases.h"
#include "levelgen/levelgen_reach.h"

namespace {

constexpr size_t MOST_MACHINES = 110;
constexpr int SAFE_STEPS = 9;  // round the start

struct MachinePrice {
    std::string_view word;
    int price;
    bool is_big = false;  // needs nine free cells
};
constexpr auto MACHINE_PRICES = std::to_array<MachinePrice>({
    {"grey",     10, false},
    {"stalker",  10, false},
    {"spitter",  15, false},
    {"wraith",   20, false},
    {"warrior",  20, false},
    {"warlock",  30, false},
    {"brute",    35, true },
    {"loader",   35, true },
    {"driller",  35, true },
    {"gardener", 40, true },
    {"obelisk",  50, true },
    {"siege",    60, true },
});

struct Rank {
    std::string_view suffix;
    int tenths;  // of a common machine's price
};
constexpr Rank COMMON{"", 10};
constexpr Rank ARMOURED{":armoured", 14};
constexpr Rank CHAMPION{":champion", 19};

// Whole numbers, rounded down: an armoured spitter costs 14 * 15 / 10 = 21. The word has to be in
// MACHINE_PRICES, because the result of the search is used at once.
int machine_price(std::string_view word, Rank rank) {
    return rank.tenths * std::ranges::find(MACHINE_PRICES, word, &MachinePrice::word)->price / 10;
}

// One roll decides, with champions at the low end and common machines at the top. At depth 2 rolls
// below 39 are champions, those up to 88 armoured, the rest common. From depth 3 on the common
// ones begin at 95, and from depth 8 on the champions reach up to 74.
Rank rank_draw(GenState& state) {
    const int roll = draw_roll(state.rng);
    const int champions = 25 + std::min(7 * int(std::min(state.depth, 8u)), 50);
    if (roll < champions) return CHAMPION;
    return roll >= std::min(champions, 45) + 50 ? COMMON : ARMOURED;
}

bool is_level_block(const GenState& state, Cell centre) {
    bool is_level = true;
    each_cell(centre.x - 1, centre.z - 1, 3, 3, [&](Cell cell) {
        // The order of the tests matters: is_inner comes before the cell is read. Reserved cells
        // do not spoil the block, only occupied ones do.
        is_level = is_level && is_inner(state, cell) && state[cell].tile == '.' &&
                   !state[cell].occupied && state[cell].floor == state[centre].floor;
    });
    return is_level;
}

// Puts one machine somewhere on the cells of that owner. Its price, or 0 when it finds no place.
int place_machine(GenState& state, uint16_t owner, std::string_view word, Rank rank,
                  const CellGrid<int>& from_start) {
    // The giant is in machine_cells too and counts toward the limit.
    if (state.machine_cells.size() >= MOST_MACHINES) return 0;
    const bool is_big = std::ranges::find(MACHINE_PRICES, word, &MachinePrice::word)->is_big;
    std::vector<Cell> candidates;
    each_inner_cell(state, [&](Cell cell) {
        const int way = from_start[cell];
        // A negative distance passes as far enough from the start.
        if (state[cell].owner == owner && state.full_mask[cell] &&
            levelgen_cell_free(state, cell) && (way < 0 || way >= SAFE_STEPS) &&
            (!is_big || is_level_block(state, cell)))
            candidates.push_back(cell);
    });
    if (candidates.empty()) return 0;

    const Cell cell = draw_from(state.rng, candidates);
    // Shifts by up to 0.15 of a cell either way, so that machines do not stand in a grid.
    const auto offset = [&] { return (float(draw_below(state.rng, 1024)) / 1024 - 0.5f) * 0.3f; };
    const float x = offset();
    const float z = offset();
    line_add(state, "spawn {}{} {}", word, rank.suffix, place_text(centre_of(cell) + Vec2{x, z}));
    levelgen_reserve_square(state, cell, 1);
    state.machine_cells.push_back(cell);

    const int price = machine_price(word, rank);
    // Corridors are no rooms: their machines use up budget but add nothing to the supplies.
    if (is_room(owner)) state.rooms[owner].machine_cost += price;
    return price;
}

// The giant's company costs a tenth of all.
void giant_guard(GenState& state, int budget, const CellGrid<int>& from_start) {
    const uint16_t hall = uint16_t(state.giant_room);
    const std::string_view heavy = draw_from(state.rng, state.theme.heavy_machines);
    // A heavy machine that finds no place costs 0 and leaves the whole budget to the others. The
    // last machine may overdraw: of 100, an armoured siege takes 84, and a champion grey at 19
    // then ends the loop at -3.
    int left = budget - place_machine(state, hall, heavy, ARMOURED, from_start);
    for (int i = 0; i < 12 && left > 0; ++i) {
        const std::string_view word = draw_from(state.rng, state.theme.machines);
        const int price = place_machine(state, hall, word, CHAMPION, from_start);
        if (price == 0) return;
        left -= price;
    }
}

// A machine waits in some of the long corridors.
int corridors_populate(GenState& state, const CellGrid<int>& from_start) {
    int spent = 0;
    for (size_t i = 0; i < state.doors.size(); ++i) {
        // Only corridors of eight cells or more draw a roll at all.
        if (state.doors[i].cells.size() <= 7 || draw_roll(state.rng) >= 30) continue;
        const std::string_view word = draw_roll(state.rng) < 50 ? "grey" : state.theme.machines[0];
        const Rank rank = rank_draw(state);
        // The index of the door gives the owner number of its corridor cells.
        spent += place_machine(state, uint16_t(FIRST_CORRIDOR + i), word, rank, from_start);
    }
    return spent;
}

// Buys machines until 5 or less of the share is left, or until one attempt fails. The share may be
// overdrawn by up to 8: with 12 left, a common spitter at 15 is still taken and leaves -3.
void room_populate(GenState& state, const GenRoom& room, int share,
                   const CellGrid<int>& from_start) {
    const auto place_one = [&] {
        // Four draws to find something affordable. place_one sees what is left of the share, and
        // its 0 means either that all four were too dear or that the machine found no place.
        for (int tries = 0; tries < 4; ++tries) {
            const std::string_view word = draw_from(state.rng, state.theme.machines);
            const Rank rank = rank_draw(state);
            if (machine_price(word, rank) <= share + 8)
                return place_machine(state, room.owner, word, rank, from_start);
        }
        return 0;
    };
    while (share > 5) {
        const int price = place_one();
        if (price == 0) return;
        share -= price;
    }
}

// Leaves out room 0, where marines start, and the giant's hall. Both are supplied separately and
// get no share of machines here.
bool is_ordinary(const GenState& state, const GenRoom& room) {
    return room.owner != 0 && room.owner != state.giant_room;
}

// By the size of each room, and by how deep it lies behind the gates.
void rooms_populate(GenState& state, int budget, const CellGrid<int>& from_start) {
    std::vector<int> weights;
    for (const GenRoom& room : state.rooms) {
        int floor = 0;
        // Only reachable cells count: 50 of them in section 2 weigh 50 * (10 + 8) = 900.
        each_cell(room, [&](Cell cell) { floor += state.full_mask[cell]; });
        weights.push_back(is_ordinary(state, room) ? floor * (10 + 4 * room.section) : 0);
    }
    // At least 1, so that the division below holds when no room has any weight.
    const int64_t total = std::max(std::accumulate(weights.begin(), weights.end(), 0), 1);
    for (size_t i = 0; i < state.rooms.size(); ++i) {
        // Earlier spending can push the budget below zero, which counts as nothing left. The
        // product is taken in 64 bits because weight times budget can outgrow an int.
        const int64_t share = int64_t(weights[i]) * std::max(budget, 0) / total;
        room_populate(state, state.rooms[i], int(share), from_start);
    }
}

// By a wall where there is one.
void place_pickup(GenState& state, uint16_t owner, std::string_view word) {
    std::vector<Cell> by_wall;
    std::vector<Cell> others;
    each_inner_cell(state, [&](Cell cell) {
        if (state[cell].owner != owner || !state.full_mask[cell] ||
            !levelgen_cell_free(state, cell))
            return;
        const bool has_wall = std::ranges::any_of(CELL_SIDES, [&](Cell way) {
            return is_inner(state, cell + way) && state[cell + way].tile == '#';
        });
        (has_wall ? by_wall : others).push_back(cell);
    });
    // Open floor is used only when the owner has no free cell by a wall. With neither, the pickup
    // is dropped without a word.
    const std::vector<Cell>& candidates = by_wall.empty() ? others : by_wall;
    if (candidates.empty()) return;
    const Cell cell = draw_from(state.rng, candidates);
    line_add(state, "spawn {} {}", word, place_text(centre_of(cell)));
    // Only the cell itself is reserved, not a square as for machines, so pickups may lie side by
    // side.
    state[cell].reserved = true;
    state.pickup_cells.push_back(cell);
}

struct Supply {
    std::string_view word;
    int count;
};

void supplies_place(GenState& state, size_t room, std::initializer_list<Supply> supplies) {
    for (const Supply& supply : supplies)
        for (int i = 0; i < supply.count; ++i) place_pickup(state, uint16_t(room), supply.word);
}

// What a fight has cost lies where it was fought.
void supplies_spread(GenState& state) {
    int cost = 0;
    std::vector<int> weights;
    for (const GenRoom& room : state.rooms) {
        cost += room.machine_cost;
        weights.push_back(is_ordinary(state, room) ? room.machine_cost + 25 : 0);
    }
    const int total = std::max(std::accumulate(weights.begin(), weights.end(), 0), 1);
    const int ammunition = cost / 160 + 2;
    for (const Supply& supply : std::initializer_list<Supply>{
             {"health",  cost / 90 + 3 },
             {"armor",   cost / 250 + 2},
             {"shells",  ammunition    },
             {"nails",   ammunition    },
             {"rockets", ammunition    },
             {"cells",   ammunition    }
    })
        for (int i = 0; i < supply.count; ++i) {
            // Walks along the weights until the drawn number falls inside one. With weights 0, 125
            // and 25, a draw of 130 passes the first two and ends with 5 in room 2. A weight of 0
            // is always passed over.
            int left = draw_below(state.rng, uint64_t(total));
            size_t room = 0;
            while (room < weights.size() && left >= weights[room]) left -= weights[room++];
            // When all weights are 0 the walk runs off the end and nothing is placed.
            if (room < weights.size()) place_pickup(state, uint16_t(room), supply.word);
        }
}

}  // namespace

void levelgen_populate(GenState& state) {
    const auto reach = std::ranges::count(state.full_mask.values, 1);
    // 1000 reachable cells at depth 3 give 1000 * 68 / 100 = 680. Beyond depth 8 the rate stays at
    // 98.
    int budget = int(reach) * (50 + 6 * int(std::min(state.depth, 8u))) / 100;
    const CellGrid<int> from_start =
        walk_distance(state, std::array{state.start_cell}, state.full_mask);

    for (const GenRoom& room : state.rooms)
        if (room.kind == RoomKind::hall || room.kind == RoomKind::round) {
            const std::string_view heavy = draw_from(state.rng, state.theme.heavy_machines);
            budget -= place_machine(state, room.owner, heavy, CHAMPION, from_start);
        }
    const int guard = budget / 10;
    giant_guard(state, guard, from_start);
    // The whole tenth is taken off, whatever the company really cost; the corridors below take off
    // only what they spent.
    budget -= guard;
    budget -= corridors_populate(state, from_start);
    rooms_populate(state, budget, from_start);

    supplies_place(state, 0,
                   {
                       {"health", 1},
                       {"shells", 1},
                       {"nails",  1},
                       {"shells", 1}
    });
    for (int share = 0; share < 2; ++share)  // a marine may be alone with it
        supplies_place(state, state.giant_room,
                       {
                           {"health",  4},
                           {"armor",   2},
                           {"rockets", 3},
                           {"cells",   3},
                           {"nails",   2},
                           {"shells",  2}
        });
    const auto blast = std::ranges::find(state.doors, GenDoorKind::blast, &GenDoor::kind);
    // The room on the near side of the blast door, whichever way round the door names its two
    // rooms. There has to be such a door.
    supplies_place(state, blast->room_a == state.giant_room ? blast->room_b : blast->room_a,
                   {
                       {"health", 2},
                       {"armor",  1}
    });
    // Has to come last, since it reads the machine_cost that the placing above has added up.
    supplies_spread(state);
}
