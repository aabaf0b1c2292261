/*
 * Gives the rock its height and the sector its words. raise_outdoor_relief lets rock rise with its
 * distance from open cells and with random swells, drawing from state.rng. name_sector names the
 * sector and its rooms and writes the brief, drawing from a local stream, so it leaves state.rng
 * untouched.
 */
#include <fmt/format.h>

#include "base/numbers.h"
#include "levelgen/levelgen_phases.h"

namespace {

// A wall under the open sky stops marines at any height, so it has to look that high.
constexpr int LOWEST_WALL = 96;

int highest_ground_beside(const GenState& state, Cell wall) {
    // With no open cell beside the wall this stays at -96, and the caller's + 96 makes it 0, which
    // raises nothing.
    int highest = -LOWEST_WALL;
    for (const Cell side : CELL_SIDES)
        if (is_inner(state, wall + side) && state[wall + side].tile != '#')
            highest = std::max(highest, state[wall + side].floor);
    return highest;
}

// Cells to the nearest open one, diagonals too.
CellGrid<int> rock_depth(const GenState& state) {
    // -1 marks cells not reached yet. The search starts from all open cells at once and goes
    // outward ring by ring, so the first depth a cell gets is its smallest.
    CellGrid<int> depth(state.width(), state.height(), -1);
    std::vector<Cell> queue;
    each_cell(0, 0, state.width(), state.height(), [&](Cell cell) {
        if (state[cell].tile == '#') return;
        depth[cell] = 0;
        queue.push_back(cell);
    });
    const CellRect map{0, 0, state.width() - 1, state.height() - 1};
    for (size_t next = 0; next < queue.size(); ++next) {
        const Cell from = queue[next];
        each_cell(from.x - 1, from.z - 1, 3, 3, [&](Cell cell) {
            if (!rect_has(map, cell) || depth[cell] >= 0) return;
            depth[cell] = depth[from] + 1;
            queue.push_back(cell);
        });
    }
    return depth;
}

// Soft hills, three cells from one drawn height to the next.
struct Swell {
    CellGrid<float> heights{};

    // The spare columns and rows let at() read the corner one step further even for the last cell.
    explicit Swell(GenState& state) : heights(state.width() / 3 + 3, state.height() / 3 + 3, 0) {
        for (float& height : heights.values) height = float(draw_below(state.rng, 1024)) / 1024;
    }
    // Blends the four drawn heights around the cell by nearness. For x = 4 the corner is 1 and tx
    // a third, so the left pair counts twice as much as the right. The result stays between 0 and
    // 1.
    float at(Cell cell) const {
        const float x = float(cell.x) / 3;
        const float z = float(cell.z) / 3;
        const Cell corner{floor_to<int>(x), floor_to<int>(z)};
        const float tx = x - float(corner.x);
        const float tz = z - float(corner.z);
        return heights[corner] * (1 - tx) * (1 - tz) +
               heights[corner + Cell{1, 0}] * tx * (1 - tz) +
               heights[corner + Cell{0, 1}] * (1 - tx) * tz +
               heights[corner + Cell{1, 1}] * tx * tz;
    }
};

// A name that somebody has already gets a number.
std::string name_new(std::string_view name, const std::vector<GenRoom>& rooms) {
    std::string unused(name);
    for (int number = 2; std::ranges::find(rooms, unused, &GenRoom::name) != rooms.end(); ++number)
        unused = fmt::format("{} {}", name, number);
    return unused;
}

}  // namespace

void raise_outdoor_relief(GenState& state) {
    const CellGrid<int> depth = rock_depth(state);
    const Swell swell(state);
    each_cell(0, 0, state.width(), state.height(), [&](Cell cell) {
        GenCell& rock = state[cell];
        if (rock.tile != '#') return;
        if (is_room(rock.owner)) {  // a pillar
            // One of 96, 128, 160 or 192.
            rock.ceil = 96 + 32 * draw_below(state.rng, 4);
        } else {
            const int level = std::min(depth[cell], 6) - 1;
            // Rock right beside open floor has level 0; with a swell of 0.5 that is 140 + 105 =
            // 245, cut to 224. Levels stop rising at 5, six cells in.
            const float height = 140 + 46 * float(level) + 210 * swell.at(cell);
            rock.ceil = std::min(truncate_to<int>(height) / 32 * 32, 528);
        }
        const int lowest = highest_ground_beside(state, cell) + LOWEST_WALL;
        // Comes after the cap of 528 because stopping marines matters more. Ground at 40 needs
        // 136, rounded up to 144.
        rock.ceil = std::max(rock.ceil, (lowest + 15) / 16 * 16);
    });
}

// From a stream of its own: all attempts at a seed have the same names.
void name_sector(GenState& state) {
    const Theme& theme = state.theme;
    uint64_t rng = splitmix_once(state.seed ^ 0xdd6b8698d3d98f9f);
    const std::string_view adjective = draw_from(rng, SECTOR_ADJECTIVES);
    const std::string_view noun = draw_from(rng, theme.nouns);
    state.name = fmt::format("THE {} {}", adjective, noun);

    std::vector<std::string_view> room_names(theme.room_names.begin(), theme.room_names.end());
    std::vector<std::string_view> hall_names(theme.hall_names.begin(), theme.hall_names.end());
    shuffle(rng, room_names);
    shuffle(rng, hall_names);
    const std::string_view giant_hall = draw_from(rng, theme.giant_hall_names);

    size_t rooms = 0;
    size_t halls = 0;
    const auto name_for = [&](RoomKind kind) {
        switch (kind) {
            case RoomKind::start:
                return std::string_view(theme.outdoor ? "DROP ZONE" : "INTAKE");
            case RoomKind::plain:
            case RoomKind::store:
            case RoomKind::pool:
                // Names come round again when the shuffled list is used up, and name_new then adds
                // a number. The list must not be empty.
                return room_names[rooms++ % room_names.size()];
            case RoomKind::hall:
            case RoomKind::round:
                return hall_names[halls++ % hall_names.size()];
            case RoomKind::boss:
                return giant_hall;
        }
        std::unreachable();
    };
    // One room after the other, so that each search sees the names already given.
    for (GenRoom& room : state.rooms) room.name = name_new(name_for(room.kind), state.rooms);

    const uint32_t number = state.depth + 10;
    const std::string relays =
        state.gate_count == 1 ? "1 RELAY" : fmt::format("{} RELAYS", state.gate_count);
    state.brief = fmt::format("SECTOR {}: {} - SHOOT {}, FIND 3 FUSES", number, state.name, relays);
    // At 63 characters or more the relays are left out of the brief.
    if (state.brief.size() >= 63)
        state.brief = fmt::format("SECTOR {}: {} - FIND 3 FUSES", number, state.name);
}
