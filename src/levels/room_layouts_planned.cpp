/*
 * Draws three kinds of level from fixed rectangles and cells: a field under the sky, a round arena
 * and a stepped keep. Each carves its tiles, makes the level, sets heights from the broadest area
 * to the smallest, and marks the cells around start, boss and exit as used. Only then does
 * draft_furnish scatter machines, pickups and props over what is left, and lamps come last. The
 * coordinates are tied to the grid sizes in ROOM_LAYOUTS, so the two must change together.
 */
#include <algorithm>
#include <array>
#include <span>

#include "levels/room_draft.h"
#include "levels/world.h"

// The three layouts with a fixed ground plan.

namespace {

// Machines, pickups and props anywhere in the rectangle.
struct Furniture {
    CellRect rect{};
    int machines = 0;
    // Takes that many from the front of ROOM_PICKUPS, so it may not exceed the list's size. By
    // default it is the whole list.
    size_t pickups = ROOM_PICKUPS.size();
    int props = 0;
    std::span<const PropKind> prop_kinds{};
};

void draft_furnish(RoomDraft& draft, const Furniture& furniture) {
    const auto& [rect, machines, pickups, props, prop_kinds] = furniture;
    // Machines choose their cells first and props last, so in a crowded area the props are the
    // first to run short of space.
    level_scatter_things(draft.level, room_machines(draft.index), machines, draft.rng, draft.used,
                         rect);
    for (const SpawnKind& kind : std::span(ROOM_PICKUPS).first(pickups))
        level_scatter_things(draft.level, {&kind, 1}, 1, draft.rng, draft.used, rect);
    level_scatter_props(draft.level, prop_kinds, props, draft.rng, draft.used, rect);
}

// --- Pillars

constexpr CellRect FIELD{2, 2, 45, 35};
constexpr auto FIELD_LAMPS = std::to_array<Cell>({
    {6,  14},
    {12, 10},
    {19, 9 },
    {40, 12},
    {6,  28},
    {39, 29},
    {24, 21},
    {24, 18},
});
constexpr auto PLATFORMS = std::to_array<CellRect>({
    {10, 24, 14, 27},
    {32, 20, 36, 24},
    {21, 25, 25, 28},
});
constexpr int STAIR = 3;  // cells, each a step of 8 units

// Around the start, the boss, the exit, and in the middle of the western half.
constexpr auto PILLAR_FREE = std::to_array<CellRect>({
    {3,  28, 9,  34},
    {20, 5,  28, 13},
    {39, 2,  47, 8 },
    {14, 19, 16, 21},
});

bool takes_pillar(Cell cell) {
    return std::ranges::none_of(PILLAR_FREE,
                                [&](const CellRect& free) { return rect_has(free, cell); });
}

void pillars_raise(RoomDraft& draft) {
    const auto raise = [&](Cell cell) { draft.rows[size_t(cell.z)][size_t(cell.x)] = '#'; };
    // Tries, not pillars: one that falls on a free area is lost.
    for (int tries = 0; tries < 26; ++tries) {
        // x runs from 5 to 42 and z from 4 to 33, so even a pillar of 2 by 2 stays inside FIELD.
        const int x = 5 + random_below(draft.rng, 38);
        const int z = 4 + random_below(draft.rng, 30);
        if (!takes_pillar({x, z})) continue;
        raise({x, z});
        const std::array<Cell, 3> more{
            {{x + 1, z}, {x, z + 1}, {x + 1, z + 1}}
        };
        // About one pillar in three grows to 2 by 2, if none of its other cells lies in a free
        // area. The draw comes first, so it is made for each pillar that stands.
        if (random_below(draft.rng, 3) == 0 && std::ranges::all_of(more, takes_pillar))
            std::ranges::for_each(more, raise);
    }
}

// With a stair of two cells' width on its western side.
void platform_raise(Level& level, const CellRect& platform) {
    // The ground must be at its own height already, since setting it later would flatten the
    // platform.
    level_set_heights(level, platform, 24, OPEN_SKY);
    // For {10, 24, 14, 27} this gives 24 + 4 / 2 = 26, so the stair covers rows 26 and 27. Its
    // columns 7, 8 and 9 rise to 8, 16 and 24, the last level with the platform.
    const int z = platform.z0 + (platform.z1 - platform.z0 + 1) / 2;
    for (int step = 0; step < STAIR; ++step) {
        const int x = platform.x0 - STAIR + step;
        level_set_heights(level, {x, z, x, z + 1}, float(8 * (step + 1)), OPEN_SKY);
    }
}

// --- Arena

constexpr Cell ARENA_CENTRE{22, 22};
constexpr CellRect SOUTH_ROOM{18, 38, 25, 42};
constexpr CellRect NORTH_ROOM{18, 1, 25, 5};
constexpr CellRect WEST_ROOM{1, 18, 6, 25};
constexpr CellRect EAST_ROOM{37, 18, 42, 25};
constexpr std::array ARENA_ROOMS{SOUTH_ROOM, NORTH_ROOM, WEST_ROOM, EAST_ROOM};
// Three cells wide, and long enough to reach into both the disc and the room. Shorter ones could
// leave rock between them.
constexpr auto ARENA_PASSAGES = std::to_array<CellRect>({
    {21, 34, 23, 40},
    {21, 3,  23, 9 },
    {3,  21, 9,  23},
    {34, 21, 40, 23},
});

void arena_carve(RoomDraft& draft) {
    constexpr int RADIUS = 14;
    for (int z = -RADIUS; z <= RADIUS; ++z)
        for (int x = -RADIUS; x <= RADIUS; ++x)
            if (x * x + z * z <= RADIUS * RADIUS)
                draft.rows[size_t(ARENA_CENTRE.z + z)][size_t(ARENA_CENTRE.x + x)] = '.';
    for (const CellRect& passage : ARENA_PASSAGES) rows_carve(draft.rows, passage);
    for (const CellRect& room : ARENA_ROOMS) rows_carve(draft.rows, room);
}

void pylon_place(RoomDraft& draft, Cell cell, float rotation) {
    const size_t prop = level_add_prop(draft.level, PropKind::reactor, rotation, 1.15f);
    draft.level.props[prop].pos = cell_centre(cell);
    // The level remembers a pylon by its index in props. Pylons therefore go in before other
    // props: ways_clear may drop a prop, which moves the indices of those after it.
    draft.level.pylons.push_back(prop);
    mask_mark_square(draft.used, cell, 1);
}

constexpr auto ARENA_LAMPS = std::to_array<Cell>({
    {29, 15},
    {15, 15},
    {15, 29},
    {29, 29},
});
constexpr auto ARENA_ROOM_LAMPS = std::to_array<Cell>({
    {21, 2 },
    {3,  21},
    {40, 21},
});

void arena_light(RoomDraft& draft) {
    const LampLight light = room_light(draft.index);
    const LampLight short_light = light_shortened(light, 0.85f);
    // A fixed colour for the middle of the arena, whatever the index.
    const LampLight glow{
        Vec3{1.0f, 0.55f, 0.3f},
        1120
    };
    for (const Cell cell : ARENA_LAMPS) draft_light(draft, cell, 108, light, 26);
    draft_light(draft, ARENA_CENTRE, 138, glow, 0);
    // The room of the start has a lower lamp than the other three.
    draft_light(draft, {21, 41}, 70, short_light, 18);
    for (const Cell cell : ARENA_ROOM_LAMPS) draft_light(draft, cell, 84, short_light, 18);
}

// --- Keep

constexpr CellRect COURT{2, 2, 37, 37};
constexpr CellRect LOWER_TIER{8, 8, 31, 31};
constexpr CellRect UPPER_TIER{14, 14, 25, 25};
constexpr float KEEP_CEILING = 160;

// Raises the tier 24 units above the ground around it, with a stair on each side.
void tier_raise(Level& level, const CellRect& tier, float around, int stair_width) {
    level_set_heights(level, tier, around + 24, KEEP_CEILING);
    // Four cells give 18 to 21, the exact middle of the 40 by 40 grid. Three give 18 to 20.
    const int first = 18, last = first + stair_width - 1;
    for (int step = 0; step < STAIR; ++step) {
        // The lowest step lies farthest out. For the lower tier on its north side, rows 5, 6 and 7
        // rise to 8, 16 and 24. Three cells must be free around a tier for this.
        const int out = STAIR - step;
        const float floor = around + float(8 * (step + 1));
        for (const int z : {tier.z0 - out, tier.z1 + out})
            level_set_heights(level, {first, z, last, z}, floor, KEEP_CEILING);
        for (const int x : {tier.x0 - out, tier.x1 + out})
            level_set_heights(level, {x, first, x, last}, floor, KEEP_CEILING);
    }
}

constexpr auto TIER_LAMPS = std::to_array<Cell>({
    {12, 12},
    {27, 12},
    {12, 27},
    {27, 27},
});
constexpr auto COURT_LAMPS = std::to_array<Cell>({
    {6,  6 },
    {33, 6 },
    {6,  33},
    {33, 33},
});

void keep_light(RoomDraft& draft) {
    const LampLight light = room_light(draft.index);
    // The court is paler and its lamps reach less far: a range of 980 becomes 784.
    const LampLight pale_light = light_shortened(light_paled(light), 0.8f);
    draft_light(draft, {19, 19}, 104, light, 28);
    for (const Cell cell : TIER_LAMPS)
        draft_light(draft, cell, 96, light_shortened(light, 0.9f), 22);
    for (const Cell cell : COURT_LAMPS) draft_light(draft, cell, 80, pale_light, 18);
}

}  // namespace

void pillars_draw(RoomDraft& draft) {
    using enum PropKind;
    constexpr std::array PROPS{crate, crate, barrel, barrel, console, pipes, reactor, pod};
    constexpr Cell START{6, 31}, BOSS{24, 9}, EXIT{42, 5};

    rows_carve(draft.rows, FIELD);
    pillars_raise(draft);
    // Pillars fall at random and may stand on a lamp's cell or on a platform, so both are opened
    // again after pillars_raise. The strip to the west of a platform makes room for its stair.
    for (const Cell lamp : FIELD_LAMPS) rows_carve(draft.rows, {lamp.x, lamp.z, lamp.x, lamp.z});
    for (const auto& [x0, z0, x1, z1] : PLATFORMS) rows_carve(draft.rows, {x0 - STAIR, z0, x1, z1});

    draft_make_level(draft, START);
    draft.level.outdoor = true;
    // Flattens the whole grid, so it has to come before the platforms.
    level_set_heights(draft.level, draft_rect(draft), 0, OPEN_SKY);
    for (const CellRect& platform : PLATFORMS) platform_raise(draft.level, platform);
    // Four cells each way, a square of 9 by 9. Around the boss it matches the area that pillars
    // leave free.
    mask_mark_square(draft.used, START, 4);
    mask_mark_square(draft.used, BOSS, 4);
    mask_mark_square(draft.used, EXIT, 2);
    draft_place(draft, room_boss(draft.index), BOSS);
    draft_place_exit(draft, EXIT);
    draft_furnish(draft, {.rect = FIELD, .machines = 9, .props = 16, .prop_kinds = PROPS});
    for (const Cell lamp : FIELD_LAMPS) draft_light(draft, lamp, 58, room_light(draft.index), 22);
}

void arena_draw(RoomDraft& draft) {
    using enum PropKind;
    constexpr std::array PROPS{crate, crate, barrel, barrel, console, pipes};
    constexpr Cell START{21, 40}, EXIT{19, 3};

    arena_carve(draft);
    draft_make_level(draft, START);
    // The high ceiling goes everywhere first and the rooms are lowered after it. Passages stay at
    // 176 up to where they enter a room.
    level_set_heights(draft.level, draft_rect(draft), 0, 176);
    for (const CellRect& room : ARENA_ROOMS) level_set_heights(draft.level, room, 0, 112);
    // Five cells each way cover the whole south room, so furniture stays out of the room where the
    // player starts.
    mask_mark_square(draft.used, START, 5);
    mask_mark_square(draft.used, ARENA_CENTRE, 5);
    mask_mark_square(draft.used, EXIT, 1);
    // This layout has its own boss and does not ask room_boss.
    draft_place(draft, SpawnKind::arsenal, ARENA_CENTRE);
    draft_place_exit(draft, EXIT);
    // About 7 cells from the centre, just outside the square marked around it, and each turned by
    // about a third of a circle from the one before.
    pylon_place(draft, {22, 15}, 0);
    pylon_place(draft, {16, 26}, 2.1f);
    pylon_place(draft, {28, 26}, 4.2f);
    // Eight pickups leave out the last entry of ROOM_PICKUPS.
    draft_furnish(
        draft,
        {.rect = draft_rect(draft), .machines = 5, .pickups = 8, .props = 8, .prop_kinds = PROPS});
    arena_light(draft);
}

void keep_draw(RoomDraft& draft) {
    using enum PropKind;
    constexpr std::array PROPS{crate, crate, barrel, barrel, console, pipes, pod, cocoon};
    constexpr Cell START{19, 35}, BOSS{19, 19}, EXIT{19, 3};

    rows_carve(draft.rows, COURT);
    // Mirrored in the grid: 4 pairs with 35 and 10 with 29. The outer four stand in the court and
    // the inner four on the lower tier, clear of the stairs.
    for (const int edge : {4, 10})  // a pillar at each corner
        for (const int z : {edge, 39 - edge})
            for (const int x : {edge, 39 - edge}) draft.rows[size_t(z)][size_t(x)] = '#';

    draft_make_level(draft, START);
    // The lower tier comes first, as it covers the ground of the upper one and would flatten it.
    // The upper starts at 24, so its steps are 32, 40 and 48.
    tier_raise(draft.level, LOWER_TIER, 0, 4);
    tier_raise(draft.level, UPPER_TIER, 24, 3);
    // Three cells each way reach up to row 32, which also keeps the southern stair free.
    mask_mark_square(draft.used, START, 3);
    mask_mark_square(draft.used, BOSS, 3);
    mask_mark_square(draft.used, EXIT, 1);
    draft_place(draft, room_boss(draft.index), BOSS);
    draft_place_exit(draft, EXIT);
    draft_furnish(draft, {.rect = COURT, .machines = 9, .props = 14, .prop_kinds = PROPS});
    keep_light(draft);
}
