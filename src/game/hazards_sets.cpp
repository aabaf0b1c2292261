/*
 * Runs groups of cells that change once the props tied to them fall. Each tick cell_sets_step
 * walks the level's sets: one that waits has a negative state, starts at 0 when is_released
 * agrees, then counts up by TICK to cell_set_length. cell_set_step turns the moments passed on the
 * way into dust and blasts, and cell_sets_apply_heights writes landed cells into the level's
 * floor, style and liquid. Both effects and floor follow from that one state.
 */
#include <algorithm>
#include <array>
#include <span>
#include <string_view>

#include "base/tables.h"
#include "game/combat.h"
#include "game/game_messages.h"
#include "game/hazards.h"
#include "levels/world.h"

// Bridges that rise, slabs that fall across, and rubble that blows apart.

namespace {

struct Release {
    CellSetKind kind;
    std::string_view text;
};
// Looked up by the number of the kind, so the rows must follow the order of CellSetKind.
constexpr auto RELEASES = std::to_array<Release>({
    {CellSetKind::bridge, "THE ANCHOR BREAKS - THE BRIDGE RISES"       },
    {CellSetKind::slab,   "THE CHAIN SNAPS - THE SLAB COMES DOWN"      },
    {CellSetKind::rubble, "THE CHARGE GOES UP - THE RUBBLE BLOWS APART"},
});
static_assert(table_is_complete(RELEASES, &Release::kind));

// One charge blows up the rubble; bridges and slabs are held by all of their props.
bool is_released(const Level& level, size_t index) {
    const auto is_gone = [&](const PropLink& link) {
        // A link to a prop that the level does not have counts as gone, so it cannot hold a set
        // back.
        return link.prop >= level.props.size() || !level.props[link.prop].standing;
    };
    size_t props = 0;
    size_t gone = 0;
    for (const PropLink& link : level.bridge_switches) {
        // Links count the sets from 1: number 1 belongs to the set at index 0.
        if (link.number != index + 1) continue;
        props += 1;
        gone += is_gone(link);
    }
    // At least one prop must be gone, so a set without links never starts. With two of three gone
    // a bridge still waits, while rubble goes off.
    return gone > 0 && (gone == props || level.cell_sets[index].kind == CellSetKind::rubble);
}

struct Dust {
    float height;
    size_t count;
    uint32_t colour;
    float speed;
    float size;
};
constexpr auto SLAB_DUST = std::to_array<Dust>({
    {6, 14, 0x605448, 260, 4.2f},
    {4, 8,  0x3A3430, 180, 2.4f},
});
constexpr auto RUBBLE_DUST = std::to_array<Dust>({
    {60, 26, 0x584A3C, 380, 3.4f},
    {40, 12, 0xFF8A30, 300, 2   },
    {30, 10, 0x302A26, 200, 5   },
});

void dust_rise(Game& game, Vec3 point, std::span<const Dust> dust) {
    for (const auto& [height, count, colour, speed, size] : dust)
        particles_burst(game, raised(point, height), count, colour, speed, size);
}

Vec2 middle_of(const CellSet& set) {
    Vec2 sum{};
    for (const Cell cell : set.cells) sum += cell_centre(cell);
    return sum * (1 / float(set.cells.size()));
}

void slab_lands(Game& game, const CellSet& slab) {
    for (const Cell cell : slab.cells)
        dust_rise(game, at_height(cell_centre(cell), slab.height), SLAB_DUST);
    if (game.is_predicted) return;
    explosion_spawn(game, at_height(middle_of(slab), slab.height + 10),
                    {.radius = 140, .gain = 2.2f, .event_kind = EventKind::load_blast});
}

void rubble_blows_up(Game& game, const CellSet& rubble) {
    for (const Cell cell : rubble.cells)
        dust_rise(game, at_height(cell_centre(cell), world_floor_at(game.level, cell)),
                  RUBBLE_DUST);
    if (game.is_predicted) return;
    explosion_spawn(game, at_height(middle_of(rubble), rubble.height + 50),
                    {.radius = 160, .gain = 2, .event_kind = EventKind::explosion});
}

bool has_landed(const CellSet& set, size_t cell) {
    switch (set.kind) {
        case CellSetKind::bridge:
            // Cells come up one after another: cell 2 has landed once state reaches two delays and
            // nearly a whole cell time. The 0.999 forgives rounding in the summed ticks.
            return set.state - BRIDGE_CELL_DELAY * float(cell) >= 0.999f * BRIDGE_CELL_TIME;
        case CellSetKind::slab:
            return set.state >= SLAB_FALL_TIME;
        case CellSetKind::rubble:
            return set.state >= 0;
    }
    return false;
}

}  // namespace

float cell_set_length(const CellSet& set) {
    switch (set.kind) {
        case CellSetKind::bridge:
            // The last cell starts one delay late for each cell before it, so four cells take one
            // cell time and three delays. The max keeps an empty set from wrapping round below
            // zero.
            return BRIDGE_CELL_TIME +
                   BRIDGE_CELL_DELAY * float(std::max(set.cells.size(), size_t(1)) - 1);
        case CellSetKind::slab:
            return 1.5f;
        case CellSetKind::rubble:
            return 1.7f;
    }
    return 0;
}

void cell_sets_step(Game& game) {
    for (size_t i = 0; i < game.level.cell_sets.size(); ++i) {
        CellSet& set = game.level.cell_sets[i];
        const float before = set.state;
        if (before < 0) {
            if (!is_released(game.level, i)) continue;
            set.state = 0;
            game_post_hud_message(game, EVERYBODY, RELEASES[size_t(set.kind)].text, 2.5f);
        } else {
            if (before >= cell_set_length(set) - 0.001f) continue;
            set.state += TICK;
        }
        cell_set_step(game, i, before);
    }
    cell_sets_apply_heights(game);
}

void cell_set_step(Game& game, size_t index, float previous) {
    const CellSet& set = game.level.cell_sets[index];
    // True in the one step that crosses the time: rubble goes from below 0 to 0 and blows up, and
    // a tick later previous is 0 and nothing more happens.
    const auto passes = [&](float time) { return previous < time && set.state >= time; };
    switch (set.kind) {
        case CellSetKind::bridge:
            return;
        case CellSetKind::slab:
            if (passes(SLAB_FALL_TIME)) slab_lands(game, set);
            return;
        case CellSetKind::rubble:
            if (passes(0)) rubble_blows_up(game, set);
            return;
    }
}

void cell_sets_apply_heights(Game& game) {
    Level& level = game.level;
    for (const CellSet& set : level.cell_sets) {
        for (size_t i = 0; i < set.cells.size(); ++i) {
            const Cell cell = set.cells[i];
            // A cell that is not wet keeps its floor and style, even after the set has landed.
            if (set.state < 0 || !has_landed(set, i) || !world_cell_is_wet(level, cell)) continue;
            const size_t at = world_index(level, cell);
            level.floor[at] = set.height;
            level.style[at] = set.style;
            level.liquid[at] = 0;
        }
    }
}
