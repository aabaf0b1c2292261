/*
 * Builds a whole level from an index: the index picks a layout and a seed, the layout's draw
 * function fills a draft, and shared steps then finish the level. Those steps cap the heavy
 * machines, take away props that block the way, spread wall styles and light dark gaps. They take
 * no random draws and rely on what draw leaves behind: level.index, the exit, the heights and the
 * layout's own lamps. A level that level_finish rejects ends the program.
 */
#include "levels/room_layouts.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "base/fatal.h"
#include "levels/levels_parse.h"
#include "levels/room_draft.h"
#include "levels/world.h"

namespace {

// Styles change from block to block, or with the shape of the sector. These count from the style
// that the sector begins with.
int style_of_block(const Level&, Cell cell) {
    // Blocks are 7 cells square: {15, 8} gives 2 + 1 = 3.
    return cell.x / 7 + cell.z / 7;
}

int style_of_field(const Level&, Cell cell) {
    // Gives 0, 2 or 4: {30, 12} falls in column 2 and row 1, and 3 % 3 leaves 0.
    return 2 * ((cell.x / 13 + cell.z / 11) % 3);
}

int style_of_ring(const Level& level, Cell cell) {
    const int x = cell.x - int(level.width) / 2;
    const int z = cell.z - int(level.height) / 2;
    // 197 is one above 14 * 14, so the 3 covers the same disc that arena_carve opens.
    return x * x + z * z < 197 ? 3 : 1;
}

int style_of_tier(const Level& level, Cell cell) {
    const float floor = world_floor_at(level, cell);
    // The keep's tiers lie at 24 and 48. A step below the height of its tier keeps the style of
    // the ground that it rises from.
    return floor >= 48 ? 4 : floor >= 24 ? 2 : 0;
}

struct RoomLayout {
    uint32_t key;  // odd, so that no seed is 0
    size_t width;
    size_t height;
    void (*draw)(RoomDraft& draft);
    int (*style)(const Level& level, Cell cell);
};
constexpr auto ROOM_LAYOUTS = std::to_array<RoomLayout>({
    {0xA11E0001, 44, 30, halls_draw,   style_of_block},
    {0x7A11E101, 48, 36, burrow_draw,  style_of_block},
    {0x0BE75C1F, 48, 38, pillars_draw, style_of_field},
    {0xA4E1A001, 44, 44, arena_draw,   style_of_ring },
    {0xC17ADE01, 40, 40, keep_draw,    style_of_tier },
});

size_t layout_of(uint32_t index) {
    // Index 1 gives the first layout and index 7 the second. Index 0 wraps to the largest
    // uint32_t, which gives the first again.
    return (index - 1) % ROOM_LAYOUTS.size();
}

// Depends on the order of SpawnKind: a kind put between loader and obelisk counts as heavy.
bool is_heavy(SpawnKind kind) {
    return SpawnKind::loader <= kind && kind <= SpawnKind::obelisk;
}

// At most three machines of the heavy kind, and one where there are none. Its surplus becomes the
// two lighter kinds in turn.
void heavies_limit(Level& level) {
    const auto [first, second, heavy] = room_machines(level.index);
    if (!is_heavy(heavy)) return;
    size_t heavies = 0;
    // These point into level.things, so nothing may be added to it or removed from it here.
    std::vector<Thing*> lighter;
    for (Thing& thing : level.things) {
        if (thing.kind == first || thing.kind == second) lighter.push_back(&thing);
        // The fourth heavy becomes the first kind, the fifth the second, the sixth the first
        // again.
        if (thing.kind == heavy && ++heavies > 3) thing.kind = heavies % 2 == 0 ? first : second;
    }
    // Takes the one in the middle of the list: of five lighter machines, the third.
    if (heavies == 0 && !lighter.empty()) lighter[lighter.size() / 2]->kind = heavy;
}

void styles_spread(Level& level, const RoomLayout& layout) {
    constexpr uint32_t STYLES = 7;
    const int first = int(level.index % STYLES);
    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x)
            level.style[world_index(level, {x, z})] =
                uint8_t((first + layout.style(level, {x, z})) % int(STYLES));
}

bool has_lamp_near(const Level& level, Cell cell) {
    return std::ranges::any_of(level.lamps, [&](const Lamp& lamp) {
        const Cell other = world_cell_at(ground(lamp.pos));
        // A square of 9 by 9 cells. The grid in gaps_light has steps of 5, so the lamps that it
        // adds do not rule each other out.
        return std::abs(other.x - cell.x) <= 4 && std::abs(other.z - cell.z) <= 4;
    });
}

// Lamps wherever the layout has left a wide gap between its own. Every third one flickers.
void gaps_light(Level& level) {
    const auto [colour, range] = room_light(level.index);
    int added = 0;
    for (int z = 2; z < int(level.height) - 1; z += 5) {
        for (int x = 2; x < int(level.width) - 1; x += 5) {
            const Cell cell{x, z};
            if (level.kind[world_index(level, cell)] != CellKind::open) continue;
            if (has_lamp_near(level, cell)) continue;
            const float headroom =
                level.ceil[world_index(level, cell)] - world_floor_at(level, cell);
            level_add_lamp(level, cell, std::max(headroom * 0.72f, 40.0f), colour, range, 18);
            // Counting from 1, the second, fifth and eighth added lamps flicker. The layout's own
            // stay as they are.
            level.lamps.back().flickers = added++ % 3 == 1;
        }
    }
}

// How many cells are joined to the exit where no prop stands.
size_t cells_joined(const Level& level) {
    LevelMask seen{std::vector<uint8_t>(level.kind.size()), level.width};
    // Cells with props start out as seen, so the flood below neither counts nor crosses them.
    for (const Prop& prop : level.props) mask_mark_square(seen, world_cell_at(prop.pos), 0);
    std::vector<Cell> cells{world_cell_at(ground(*level.exit))};
    mask_mark_square(seen, cells[0], 0);
    // The list grows while it is walked, hence an index and not an iterator.
    for (size_t at = 0; at < cells.size(); ++at) {
        for (const Cell side : CELL_SIDES) {
            const Cell next = cells[at] + side;
            if (!world_cell_is_open(level, next) || mask_has(seen, next)) continue;
            mask_mark_square(seen, next, 0);
            cells.push_back(next);
        }
    }
    return cells.size();
}

// A prop takes its own cell and no other: whatever stands in the mouth of a corridor is taken away.
void ways_clear(Level& level) {
    // Starts with no props and puts them back in their old order, measuring after each one. The
    // flood runs once per prop, plus once at the start.
    const std::vector<Prop> props = std::exchange(level.props, {});
    size_t joined = cells_joined(level);
    for (const Prop& prop : props) {
        level.props.push_back(prop);
        const size_t left = cells_joined(level);
        // With 500 cells joined, 499 left means that the prop covers just its own cell, and it
        // stays. 480 left means that it cuts off 19 more, and it goes.
        if (left + 1 < joined)
            level.props.pop_back();
        else
            joined = left;
    }
}

}  // namespace

uint32_t room_layout_seed(uint32_t index) {
    // The product wraps and loses its lowest bit, and the odd key sets that bit again. Index 1
    // gives 0x9E3779B8 ^ 0xA11E0001 = 0x3F2979B9.
    return ((index * 0x9E3779B9) & ~1u) ^ ROOM_LAYOUTS[layout_of(index)].key;
}

Level room_layout_build(uint32_t index) {
    const RoomLayout& layout = ROOM_LAYOUTS[layout_of(index)];
    RoomDraft draft{
        .index = index,
        .rng = room_layout_seed(index),
        .rows = std::vector(layout.height, std::string(layout.width, '#')),
    };
    layout.draw(draft);

    Level& level = draft.level;
    level.variant = uint8_t(layout_of(index) + 1);
    level.secret_of.assign(level.kind.size(), 255);
    heavies_limit(level);
    ways_clear(level);
    styles_spread(level, layout);
    gaps_light(level);
    if (auto finished = level_finish(level); !finished)
        fatal(fmt::format("level {}: {}", index, finished.error().text));
    // level is a reference into draft, so without the move it would be copied.
    return std::move(level);
}
