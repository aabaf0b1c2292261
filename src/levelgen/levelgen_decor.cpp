/*
 * Places the lamps of a sector by importance, since their number is limited: great rooms come
 * first, the ends of long rooms and all but the two longest corridors last. A room gets a lamp
 * near its middle whose height, colour and strength follow its kind and the theme, and the giant's
 * hall and pools may get more. Furniture goes in after the room lamps and before those of the
 * guns. Rolls come from the state's own generator, so the order of the calls is part of what a
 * seed gives.
 */
#include <algorithm>
#include <array>
#include <optional>
#include <ranges>
#include <vector>

#include "base/numbers.h"
#include "levelgen/levelgen_lines.h"
#include "levelgen/levelgen_phases.h"

namespace {

constexpr std::string_view WHITE = "FFF2DC";
constexpr std::string_view WARM = "FFA860";
constexpr std::string_view ALARM = "FF1808";

bool is_large(RoomKind kind) {
    return kind == RoomKind::boss || kind == RoomKind::hall || kind == RoomKind::round;
}

// Great halls first: their lamps must not fall short.
std::vector<const GenRoom*> rooms_by_rank(const GenState& state) {
    // The list points into state.rooms, so that must not grow or move while the list is in use.
    // The stable sort keeps rooms of equal rank in their old order, which makes the result the
    // same everywhere.
    std::vector<const GenRoom*> rooms;
    for (const GenRoom& room : state.rooms) rooms.push_back(&room);
    std::ranges::stable_sort(rooms, {}, [](const GenRoom* room) {
        if (room->kind == RoomKind::boss) return 0;
        if (is_large(room->kind)) return 1;
        return room->kind == RoomKind::start ? 2 : 3;
    });
    return rooms;
}

// The open cell nearest to its centre.
Cell room_anchor(const GenState& state, const GenRoom& room) {
    std::optional<Cell> best;
    float nearest = 0;
    each_cell(room, [&](Cell cell) {
        const Vec2 way = centre_of(cell) - room.centre();
        // Of cells equally near the first one visited stays. A room without open floor falls back
        // to the corner of its rectangle.
        if (!is_floor_of(state, room, cell) || (best && dot(way, way) >= nearest)) return;
        best = cell;
        nearest = dot(way, way);
    });
    return best.value_or(Cell{room.x, room.z});
}

Cell cell_at(Vec2 pos) {
    return {floor_to<int>(pos.x), floor_to<int>(pos.z)};
}

void room_light_outdoor(GenState& state, const GenRoom& room, Vec2 pos) {
    // Small places outdoors get one weak lamp low over the floor and nothing more. Great ones get
    // a strong one 320 above it.
    if (!is_large(room.kind)) {
        levelgen_write_lamp(state, {.pos = pos,
                                    .height = room.floor + 40,
                                    .colour = state.theme.lamp_colours[0],
                                    .power = 1.6f,
                                    .range = 700,
                                    .size = 10,
                                    .suffix = " faulty"});
        return;
    }
    levelgen_write_lamp(state, {.pos = pos,
                                .height = room.floor + 320,
                                .colour = WHITE,
                                .power = 6,
                                .range = 1500,
                                .size = 14,
                                .suffix = spot_suffix(40)});
    if (room.kind != RoomKind::boss) return;
    // Shares of the room's size from its centre: in a hall 20 wide the lamps in the east and west
    // stand 8 cells away.
    for (const Vec2 side : {
             Vec2{0.4f,  0    },
             Vec2{0,     0.4f },
             Vec2{-0.4f, 0    },
             Vec2{0,     -0.4f}
    })
        levelgen_write_lamp(
            state, {
                       .pos = room.centre() + Vec2{side.x * float(room.w), side.z * float(room.h)},
                       .height = room.floor + 48,
                       .colour = ALARM,
                       .power = 2,
                       .range = 900,
                       .size = 10,
                       .suffix = " pulse"
        });
}

// Four red lamps that breathe round the giant.
void giant_hall_light(GenState& state, const GenRoom& room) {
    // The lamps stand on the diagonals of an ellipse with 0.36 of the hall's width and depth as
    // its radii, so they also fall inside a round hall, whose radii are 0.5. A hall 20 wide puts
    // them about 5.1 cells to each side.
    const Vec2 reach{float(room.w) * 0.70710677f * 0.36f, float(room.h) * 0.70710677f * 0.36f};
    for (const Vec2 side : {
             Vec2{1,  1 },
             Vec2{-1, 1 },
             Vec2{-1, -1},
             Vec2{1,  -1}
    }) {
        const Vec2 pos = room.centre() + Vec2{side.x * reach.x, side.z * reach.z};
        // A lamp whose cell is not open floor of the hall is left out, not moved.
        if (!is_floor_of(state, room, cell_at(pos))) continue;
        levelgen_write_lamp(state, {.pos = pos,
                                    .height = std::max(room.floor + 150, room.ceil - 110),
                                    .colour = ALARM,
                                    .power = 6,
                                    .range = 1300,
                                    .size = 12,
                                    .suffix = " pulse",
                                    .kit = "kit_lamp"});
    }
}

void room_light(GenState& state, const GenRoom& room) {
    const Cell anchor = room_anchor(state, room);
    const Vec2 pos = centre_of(anchor);
    if (state.theme.outdoor) return room_light_outdoor(state, room, pos);

    const auto& colours = state.theme.lamp_colours;
    // The ceiling is that of the cell itself, which need not be the room's own.
    const int ceil = state[anchor].ceil;
    GenLamp lamp;
    switch (room.kind) {
        case RoomKind::start:
            lamp = {pos, ceil - 10, colours[1], 4, 1200, 10, " faulty", "kit_lamp"};
            break;
        case RoomKind::hall:
        case RoomKind::round:
            lamp = {pos, ceil - 12, colours[1], 8, 1600, 14, spot_suffix(34), "kit_spot"};
            break;
        case RoomKind::boss:
            lamp = {pos, ceil - 12, WHITE, 11, 1900, 14, spot_suffix(26), "kit_spot"};
            break;
        case RoomKind::plain:
        case RoomKind::store:
        case RoomKind::pool: {
            // Only these three kinds draw numbers. The second colour comes up in 30 of 100 rolls,
            // and power and range vary a little, so that ordinary rooms do not all look alike.
            const auto colour = colours[draw_roll(state.rng) < 70 ? 0 : 1];
            const float power = 7.0f + 0.8f * float(draw_below(state.rng, 1024)) / 1024;
            const int range = 1900 + 25 * draw_below(state.rng, 9);
            const int size = room.kind == RoomKind::store ? 14 : 12;
            lamp = {pos, ceil - 10, colour, power, range, size, "", "kit_lamp"};
            break;
        }
    }
    levelgen_write_lamp(state, lamp);
    if (room.kind == RoomKind::boss) giant_hall_light(state, room);
    // A second lamp sits 40 below the room's floor, at the true centre and not at the anchor, and
    // lights the pool from within. An abyss gets none.
    if (room.kind == RoomKind::pool && state.theme.liquid_style != ABYSS_STYLE)
        levelgen_write_lamp(state, {.pos = centre_of(cell_at(room.centre())),
                                    .height = room.floor - 40,
                                    .colour = colours[2],
                                    .power = 4,
                                    .range = 1200,
                                    .size = 8});
}

// Those that want a lamp, the longest first.
std::vector<const GenDoor*> long_corridors(const GenState& state) {
    std::vector<const GenDoor*> doors;
    for (const GenDoor& door : state.doors)
        if (door.cells.size() >= 6) doors.push_back(&door);
    std::ranges::stable_sort(doors, std::greater{},
                             [](const GenDoor* door) { return door->cells.size(); });
    return doors;
}

void corridor_light(GenState& state, const GenDoor& door) {
    // The middle of the list, not of the floor: of 12 cells the one with index 6 is taken. The
    // list is never empty here, as long_corridors asks for 6 cells or more.
    const Cell cell = door.cells[door.cells.size() / 2];
    const auto colour = state.theme.lamp_colours[draw_roll(state.rng) >= 70 ? 1 : 0];
    // Two values in ten make the lamp faulty and one makes it dying.
    const int defect = draw_below(state.rng, 10);
    levelgen_write_lamp(state, {.pos = centre_of(cell),
                                .height = state[cell].ceil - 8,
                                .colour = colour,
                                .power = 8,
                                .range = 1900,
                                .size = 9,
                                .suffix = defect < 2    ? " faulty"
                                          : defect == 2 ? " dying"
                                                        : "",
                                .kit = "kit_lamp"});
}

void guns_light(GenState& state) {
    for (const Cell gun : state.niche_cells)
        levelgen_write_lamp(state, {.pos = centre_of(gun),
                                    .height = state[gun].ceil - 6,
                                    .colour = WARM,
                                    .power = 0.7f,
                                    .range = 220,
                                    .size = 8,
                                    .kit = "kit_lamp"});
}

// Where the lamp in the middle of a long room leaves it dark.
std::array<Vec2, 2> room_ends(const GenRoom& room) {
    constexpr float FROM_WALL = 0.6f;
    const Vec2 middle = room.centre();
    // Goes along the longer side and stops 0.6 of a cell before the walls: a room 14 by 8 gets its
    // ends 6.4 cells from the centre. A square room takes the z direction.
    const Vec2 half = room.w > room.h ? Vec2{0.5f * float(room.w) - FROM_WALL, 0}
                                      : Vec2{0, 0.5f * float(room.h) - FROM_WALL};
    return {middle - half, middle + half};
}

void room_ends_light(GenState& state, const GenRoom& room) {
    const bool is_long = std::max(room.w, room.h) > 10;
    if (!is_large(room.kind) && !is_long) return;
    // High in a hall, close to a low ceiling.
    const int height = std::max(room.ceil - 72, std::min(room.floor + 160, room.ceil - 14));
    for (const Vec2 end : room_ends(room))
        if (is_floor_of(state, room, cell_at(end)))
            levelgen_write_lamp(state, {.pos = end,
                                        .height = height,
                                        .colour = state.theme.lamp_colours[0],
                                        .power = 6,
                                        .range = 1800,
                                        .size = 14,
                                        .kit = "kit_lamp"});
}

}  // namespace

// What matters most comes first: the last ones may find no lamp left.
void levelgen_decorate(GenState& state) {
    // Both lists of pointers are used across several calls, so the calls in between must not add
    // rooms or doors.
    const auto rooms = rooms_by_rank(state);
    for (const GenRoom* room : rooms) room_light(state, *room);
    levelgen_furnish(state);
    guns_light(state);
    if (state.theme.outdoor) return;
    const std::vector<const GenDoor*> corridors = long_corridors(state);
    constexpr size_t FIRST = 2;
    // The two longest corridors come before the room ends and the rest after them. Taking and
    // dropping the same number means that no corridor is lit twice, and it also works with fewer
    // than two.
    for (const GenDoor* door : corridors | std::views::take(FIRST)) corridor_light(state, *door);
    for (const GenRoom* room : rooms) room_ends_light(state, *room);
    for (const GenDoor* door : corridors | std::views::drop(FIRST)) corridor_light(state, *door);
}
