/*
 * Finds where trims run along the edges of cells and where columns stand at their corners. For
 * each kind of trim one rule tells whether a side has an edge, and for all but rims a second step
 * compares the neighbours to choose how each end is finished. The results go into tables with four
 * entries a cell, which the meshing reads through edge_trim_at and corner_column_at. Columns are
 * found last, since they read the finished lips and roofs. Ground that a lift moves gets no lips
 * or feet, so those entries stay true while it moves.
 */
#include "scene/scene_edges.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "levels/world.h"

namespace {

// --- Heights ---

// Open ground that stays where it is.
bool is_still_ground(const Level& level, Cell cell) {
    // Openness is asked first, so that the array is read only for an open cell.
    return world_cell_is_open(level, cell) &&
           level.kind[world_index(level, cell)] == CellKind::open && !world_lift_at(level, cell);
}

bool is_dry_ground(const Level& level, Cell cell) {
    return is_still_ground(level, cell) && !world_cell_is_wet(level, cell);
}

// Solid cells stand higher than anything. Nothing where a lift moves.
std::optional<float> ground_top(const Level& level, Cell cell) {
    // Infinity makes each comparison with a solid cell come out as higher, without a case of its
    // own. The empty result for a lift is different: its height can't be compared, and the ends
    // beside it stay open.
    if (!world_cell_is_open(level, cell)) return std::numeric_limits<float>::infinity();
    if (world_lift_at(level, cell)) return {};
    return world_floor_at(level, cell);
}

std::optional<float> roof_top(const Level& level, Cell cell) {
    // Always has a value; it is optional only to fit EdgeFamily beside ground_top.
    return level_roof_top(level, cell);
}

// --- Materials ---

TrimMaterial material_of(uint8_t style) {
    // Asked before rock, so style 2 is stone whatever style_is_rock says of it.
    if (style == 2) return TrimMaterial::stone;
    return style_is_rock(style) ? TrimMaterial::rock : TrimMaterial::steel;
}

TrimMaterial wall_material(const Level& level, Cell cell, uint8_t style) {
    // A wall of kind wall_2 has trims of rock whatever its style. A cell outside the sector has no
    // kind to read and goes by style alone.
    const bool plain =
        !world_has_cell(level, cell) || level.kind[world_index(level, cell)] != CellKind::wall_2;
    return plain ? material_of(style) : TrimMaterial::rock;
}

// --- Lips of drops ---

bool vault_is_near(const Level& level, Cell cell, size_t side) {
    // Measures from the middle of the edge: the corner where the side starts, and half a cell of
    // 32 along it. A vault less than 92 away on the ground keeps the lip from being made.
    const Vec2 start{float(corner_of(cell, side).x) * CELL_SIZE,
                     float(corner_of(cell, side).z) * CELL_SIZE};
    const Cell along = side_step(side + 1);
    const Vec2 middle = start + Vec2{float(along.x) * 32, float(along.z) * 32};
    return std::ranges::any_of(level.vaults, [middle](const Vault& vault) {
        return length(ground(vault.pos) - middle) < 92;
    });
}

bool is_stair(const Level& level, Cell low, Cell high) {
    if (!is_still_ground(level, low) || !is_still_ground(level, high)) return false;
    const float rise = world_floor_at(level, high) - world_floor_at(level, low);
    // Both limits count as stairs, so steps of 8 and of 24 do.
    return rise >= 8 && rise <= 24;
}

EdgeTrim lip_edge(const Level& level, Cell cell, size_t side) {
    const Cell step = side_step(side);
    const Cell below = cell + step;
    // The ground above must be dry, while that below may be wet.
    if (!is_dry_ground(level, cell) || !is_still_ground(level, below)) return {};
    const float base = world_floor_at(level, cell);
    const float drop = base - world_floor_at(level, below);
    if (drop < 16 || vault_is_near(level, cell, side)) return {};

    const uint8_t style = level_wall_style(level, cell);
    const bool torn = !style_is_rock(style) && style != 2 && world_cell_is_wet(level, below);
    // A low drop is part of a flight when the cell behind is the next step up, or the one beyond
    // the next step down. With floors at 32, 16 and 0 in a row, the lip at 32 drops by 16, finds a
    // further step below, and becomes narrow with a width of 0.3. A lone drop of 24 gets 0.5, one
    // of 48 gets 1.
    const bool stairs = drop <= 24 && (is_stair(level, cell, cell + side_step(side + 2)) ||
                                       is_stair(level, below + step, below));
    return {.present = true,
            .narrow = stairs,
            .material = torn ? TrimMaterial::torn : material_of(style),
            .width = stairs      ? 0.3f
                     : drop < 32 ? 0.5f
                                 : 1,
            .base = base};
}

// --- Edges of roofs ---

// Open ground that somebody can stand on and look up from.
bool is_yard(const Level& level, Cell cell) {
    // Under a sky of 1 wet cells don't count; under others they do.
    return world_cell_is_under_sky(level, cell) &&
           (level.sky != 1 || !world_cell_is_wet(level, cell));
}

bool is_seen_from_a_yard(const Level& level, Cell cell) {
    // Looks at the cell itself and the eight round it.
    for (int z = -1; z <= 1; ++z)
        for (int x = -1; x <= 1; ++x)
            if (is_yard(level, cell + Cell{x, z})) return true;
    return false;
}

EdgeTrim roof_edge(const Level& level, Cell cell, size_t side) {
    if (!level.outdoor || world_cell_is_under_sky(level, cell)) return {};
    const Cell below = cell + side_step(side);
    // level_roof_top gives the floor for a cell under the sky, so one subtraction serves both a
    // drop to a yard and a drop to a lower roof.
    const float base = level_roof_top(level, cell);
    const float drop = base - level_roof_top(level, below);
    // Edges that no yard near the lower cell can see are left out, however deep the drop.
    if (drop < 16 || !is_seen_from_a_yard(level, below)) return {};
    const bool yard_below = is_yard(level, below) || is_yard(level, below + Cell{0, 1}) ||
                            is_yard(level, below + Cell{0, -1});
    if (level.sky == 1 && !yard_below) return {};
    const uint8_t style =
        world_has_cell(level, cell) ? level.style[world_index(level, cell)] % 9 : 0;
    return {.present = true,
            .narrow = !yard_below,
            .material = material_of(style),
            .width = drop >= 32 ? 1 : 0.6f,
            .base = base};
}

// --- How lips and roofs' edges end ---

struct EdgeFamily {
    // Gives an edge without its ends. edge_end asks it about neighbours, so edge_side must not
    // stand here: neighbours would ask about each other without end.
    EdgeTrim (*edge)(const Level&, Cell, size_t side);
    std::optional<float> (*top)(const Level&, Cell);
};

// Under the roof of a room there is no wall for an edge outside to end at.
bool is_opening(const Level& level, Cell cell, float height) {
    // With an edge at 100 the height that counts is 84: a room from 0 to 128 is open there, one
    // with a ceiling at 80 is not.
    const float below = height - 16;
    return world_cell_is_open(level, cell) && !world_cell_is_under_sky(level, cell) &&
           world_floor_at(level, cell) < below && world_ceiling_at(level, cell) > below;
}

void edge_end(const EdgeFamily& family, const Level& level, Cell cell, size_t side, size_t end,
              EdgeTrim& trim) {
    // End 0 is where the side starts, so the next cell there lies towards side + 3; at end 1 it
    // lies towards side + 1. `along` is that cell, and `across` the one diagonally over the drop.
    const size_t towards = side + (end == 0 ? 3 : 1);
    const Cell along = cell + side_step(towards);
    const Cell across = along + side_step(side);
    const auto finish = [&](EdgeEnd kind) { trim.ends[end] = kind; };
    const auto join = [&](const EdgeTrim& other, EdgeEnd kind) {
        // Pieces of one make fit each other, others would gape.
        const bool fits =
            other.present && other.material == trim.material && other.narrow == trim.narrow;
        if (!fits) return finish(EdgeEnd::open);
        // Both pieces take the smaller width where they meet, and as each does so from its own
        // side they match: widths of 1 and 0.5 both end at 0.5.
        trim.end_widths[end] = std::min(trim.width, other.width);
        finish(kind);
    };
    // Set before any return, so that an end without a partner keeps the full width.
    trim.end_widths[end] = trim.width;
    const auto along_top = family.top(level, along), across_top = family.top(level, across);
    if (!along_top || !across_top) return finish(EdgeEnd::open);
    const bool opening = is_opening(level, across, trim.base);
    // The ground goes on at the same height, give or take 1. Either the edge goes on with it, or
    // the ground also fills the diagonal and the edge turns round the low cell, or something
    // higher stands there for it to run up against.
    if (std::abs(*along_top - trim.base) <= 1) {
        const EdgeTrim next = family.edge(level, along, side);
        if (next.present) return join(next, EdgeEnd::straight);
        if (std::abs(*across_top - trim.base) <= 1)
            return join(family.edge(level, across, towards + 2), EdgeEnd::inner);
        return finish(*across_top > trim.base && !opening ? EdgeEnd::rise : EdgeEnd::open);
    }
    // The ground falls away here too, so the edge turns round the cell's own corner and meets the
    // trim of its next side.
    if (*along_top < trim.base) return join(family.edge(level, cell, towards), EdgeEnd::outer);
    // What is left is a higher neighbour. The end is hidden only if the diagonal cell also reaches
    // up to the edge.
    finish(*across_top > trim.base - 0.5f && !opening ? EdgeEnd::blocked : EdgeEnd::open);
}

EdgeTrim edge_side(const EdgeFamily& family, const Level& level, Cell cell, size_t side) {
    EdgeTrim trim = family.edge(level, cell, side);
    if (!trim.present) return {};
    // The ends don't depend on each other: each reads the trim's base, width and make, and writes
    // its own slot.
    for (const size_t end : {0, 1}) edge_end(family, level, cell, side, end, trim);
    return trim;
}

EdgeTrim lip_side(const Level& level, Cell cell, size_t side) {
    return edge_side({lip_edge, ground_top}, level, cell, side);
}

EdgeTrim roof_side(const Level& level, Cell cell, size_t side) {
    return edge_side({roof_edge, roof_top}, level, cell, side);
}

// --- Feet of walls ---

constexpr float FOOT_RISE = 40;  // lower steps have none

EdgeTrim foot_edge(const Level& level, Cell cell, size_t side) {
    // The foot belongs to the wall or higher floor, but stands on the ground beside it, whose
    // height is its base.
    const Cell room = cell + side_step(side);
    if (!is_dry_ground(level, room)) return {};
    const float base = world_floor_at(level, room);
    uint8_t style = level_wall_style_towards(level, cell, room);
    if (world_cell_is_open(level, cell)) {
        // An open cell counts as a wall when it stands at least 40 higher: 39 gives no foot, 40
        // does. Its own style then replaces the one that the room gives to walls.
        if (!is_still_ground(level, cell) || world_floor_at(level, cell) - base < FOOT_RISE)
            return {};
        style = level_wall_style(level, cell);
    }
    return {
        .present = true,
        .material = wall_material(level, cell, style),
        .width = 1,
        .base = base,
        .end_widths = {1, 1}
    };
}

EdgeEnd foot_end(const Level& level, Cell cell, size_t side, size_t end, const EdgeTrim& trim) {
    // Ends are counted as in edge_end, but here `across` is the next cell of the room's side, not
    // over a drop.
    const size_t towards = side + (end == 0 ? 3 : 1);
    const Cell along = cell + side_step(towards);
    const Cell across = along + side_step(side);
    const auto fits = [&](const EdgeTrim& other) {
        return other.material == trim.material && other.base == trim.base;
    };
    // The wall that closes the room at this end, with its foot on the same floor. That is why only
    // the material is compared and not the base.
    const EdgeTrim facing = foot_edge(level, across, towards + 2);
    if (facing.present) return facing.material == trim.material ? EdgeEnd::inner : EdgeEnd::blocked;
    // From here on no wall turns in at this end. These tests must come before the search for a
    // next piece, which needs dry ground of the same height in front of it.
    const auto top = ground_top(level, across);
    if (!top) return EdgeEnd::open;
    if (*top > trim.base) return EdgeEnd::blocked;
    if (*top < trim.base || !is_dry_ground(level, across)) return EdgeEnd::open;
    const EdgeTrim next = foot_edge(level, along, side);
    if (next.present) return fits(next) ? EdgeEnd::straight : EdgeEnd::open;
    // The wall ends here as well, so its foot goes round the corner if the ground on the next side
    // has the same height.
    const EdgeTrim own = foot_edge(level, cell, towards);
    return own.present && fits(own) ? EdgeEnd::outer : EdgeEnd::open;
}

EdgeTrim foot_side(const Level& level, Cell cell, size_t side) {
    EdgeTrim trim = foot_edge(level, cell, side);
    if (!trim.present) return {};
    for (const size_t end : {0, 1}) trim.ends[end] = foot_end(level, cell, side, end, trim);
    return trim;
}

// --- Rims of pits ---

EdgeTrim rim_side(const Level& level, Cell cell, size_t side) {
    const Cell pit = cell + side_step(side);
    // Only the border between a pit and something else has a rim, and the cell on this side may be
    // solid.
    if (level.sky == 1 || !level_is_pit(level, pit) || level_is_pit(level, cell)) return {};
    // The rim hangs at the pit's drawn floor and keeps a full width. Its ends are straight
    // whatever lies beside them.
    return {
        .present = true,
        .material =
            style_is_rock(level_wall_style(level, pit)) ? TrimMaterial::rock : TrimMaterial::torn,
        .width = 1,
        .base = level_drawn_floor(level, pit),
        .ends = {EdgeEnd::straight, EdgeEnd::straight},
        .end_widths = {1,                 1                }
    };
}

// --- Corners of walls ---

// The three cells that lie round a corner of another.
struct CornerRoom {
    std::array<Cell, 3> cells{};  // the last one diagonally across
    float floor = 0;              // the highest
    float ceiling = 0;            // the lowest
    bool level_floor = false;
    bool level_ceiling = false;
};

CornerRoom corner_room(const Level& level, Cell cell, size_t corner) {
    // Corner 0 lies between sides 3 and 0, so its cells are the one at lower x, the one at lower z
    // and the one at both.
    const Cell first = cell + side_step(corner + 3);
    CornerRoom room{
        .cells = {first, cell + side_step(corner), first + side_step(corner)}
    };
    const auto& [a, b, c] = room.cells;
    const auto floors = std::minmax(
        {level_drawn_floor(level, a), level_drawn_floor(level, b), level_drawn_floor(level, c)});
    const auto ceilings = std::minmax(
        {world_ceiling_at(level, a), world_ceiling_at(level, b), world_ceiling_at(level, c)});
    // The highest floor and the lowest ceiling bound the part that is free on each side of the
    // corner. The two flags ask for exact equality of the three heights.
    room.floor = floors.second;
    room.ceiling = ceilings.first;
    room.level_floor = floors.first == floors.second;
    room.level_ceiling = ceilings.first == ceilings.second;
    return room;
}

// From the highest floor round the corner up to `top`, or to the edge that turns round it there.
CornerColumn column_to(const Level& level, const CornerRoom& room, float top,
                       const EdgeTrim& edge) {
    // The edge passed in is the one that starts at this corner, so its end 0 lies here. A full one
    // shortens the column by 16, from a top of 128 to 112.
    const bool turns = edge.present && edge.ends[0] == EdgeEnd::outer;
    const float edge_width = turns ? edge.end_widths[0] : 0;
    return {
        .present = true,
        .bottom = room.floor,
        .top = top - 16 * edge_width,
        .bottom_width = room.level_floor ? 1.0f : 0.0f,
        .top_width = turns                ? edge_width
                     : room.level_ceiling ? 1.0f
                                          : 0.0f,
        .span = {world_floor_at(level, room.cells[0]), top},
        .room_floor = std::max(room.floor, world_floor_at(level, room.cells[2])),
        .room_ceiling = room.ceiling
    };
}

// The corner of a higher floor, below its lips.
CornerColumn block_column(const Level& level, const WallLayers& layers, const TrimEdges& trims,
                          Cell cell, size_t corner, const CornerRoom& room) {
    const EdgeTrim lip = edge_trim_at(trims, trims.lips, cell, corner);
    // Without a lip that turns round this corner there is no column. The lips must already be
    // finished, ends included.
    if (!lip.present || lip.ends[0] != EdgeEnd::outer) return {};
    CornerColumn column = column_to(level, room, world_floor_at(level, cell), lip);
    const uint8_t style = level.style[world_index(level, cell)];
    column.layer = riser_layer(layers, style);
    column.material = material_of(style);
    if (column.span[1] - room.floor < FOOT_RISE) column.bottom_width = 0;  // no foot hides its end
    return column;
}

CornerColumn wall_column(const Level& level, const WallLayers& layers, const TrimEdges& trims,
                         Cell cell, size_t corner, const CornerRoom& room) {
    const uint8_t style = level_wall_style_towards(level, cell, room.cells[0]);
    const bool sky = world_cell_is_under_sky(level, room.cells[0]);
    // The three cells must agree on the wall's style and on whether they lie under the sky,
    // otherwise the corner gets no column.
    for (const Cell each : room.cells)
        if (level_wall_style_towards(level, cell, each) != style ||
            world_cell_is_under_sky(level, each) != sky)
            return {};
    // Outdoors the column goes up to the height of the cell itself, in rooms to the lowest ceiling
    // round it.
    CornerColumn column = column_to(level, room, sky ? world_ceiling_at(level, cell) : room.ceiling,
                                    edge_trim_at(trims, trims.roofs, cell, corner));
    const bool second_wall = level.kind[world_index(level, cell)] == CellKind::wall_2;
    column.layer = second_wall ? layers.special + 1 : layers.wall + style;
    column.material = wall_material(level, cell, style);
    column.rock = style == 7 || style == 8;
    return column;
}

CornerColumn corner_column(const Level& level, const WallLayers& layers, const TrimEdges& trims,
                           Cell cell, size_t corner) {
    const CornerRoom room = corner_room(level, cell, corner);
    const auto is_still = [&](Cell each) { return is_still_ground(level, each); };
    // One lift, door or solid cell among the three is enough to leave the corner bare.
    if (!std::ranges::all_of(room.cells, is_still)) return {};
    if (level.kind[world_index(level, cell)] == CellKind::door) return {};
    const auto column = world_cell_is_open(level, cell) ? block_column : wall_column;
    const CornerColumn found = column(level, layers, trims, cell, corner, room);
    // Columns lower than 4 are dropped. This also covers an empty one, whose top and bottom are
    // equal.
    return found.top - found.bottom < 4 ? CornerColumn{} : found;
}

// --- Tables ---

template <class Entry, class Rule>
std::vector<Entry> sides_table(const Level& level, Rule rule) {
    // The order of these loops is the layout that entry_at counts on: rows by z, then x, then four
    // sides.
    std::vector<Entry> table;
    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x)
            for (size_t side = 0; side < 4; ++side) table.push_back(rule(Cell{x, z}, side));
    return table;
}

template <class Entry>
Entry entry_at(const TrimEdges& trims, const std::vector<Entry>& table, Cell cell, size_t side) {
    // A negative coordinate turns into a huge unsigned one, so a single comparison catches both
    // borders; the answer outside is an entry that is not present.
    if (size_t(cell.x) >= trims.width || size_t(cell.z) >= trims.height) return {};
    // In a sector 10 wide, side 1 of cell 3, 2 is entry 4 * 23 + 1 = 93. The remainder lets
    // callers pass sums such as corner + 3.
    return table[4 * (size_t(cell.z) * trims.width + size_t(cell.x)) + side % 4];
}

}  // namespace

bool level_is_pit(const Level& level, Cell cell) {
    return world_cell_is_wet(level, cell) && level.style[world_index(level, cell)] == ABYSS_STYLE;
}

float level_drawn_floor(const Level& level, Cell cell) {
    const float floor = world_floor_at(level, cell);
    // Pits come first, so that they don't get the 100 of the other liquids. Their depth depends on
    // the sky.
    if (level_is_pit(level, cell)) return floor + ABYSS_DEPTH - (level.sky == 1 ? 320.0f : 72.0f);
    const bool liquid = world_cell_is_wet(level, cell) && level.style[world_index(level, cell)] > 8;
    return floor + (liquid ? 100.0f : 0.0f);
}

float level_roof_top(const Level& level, Cell cell) {
    return world_cell_is_under_sky(level, cell) ? world_floor_at(level, cell)
                                                : world_cell_ceiling_top(level, cell);
}

uint8_t level_wall_style_towards(const Level& level, Cell cell, Cell room) {
    // A room sets the style of the walls round it; towards the open sky the wall shows its own, or
    // 0 outside the sector.
    if (!world_cell_is_under_sky(level, room)) return level_wall_style(level, room);
    return world_has_cell(level, cell) ? level.style[world_index(level, cell)] % 9 : 0;
}

EdgeTrim edge_trim_at(const TrimEdges& trims, const EdgeTable& table, Cell cell, size_t side) {
    return entry_at(trims, table, cell, side);
}

CornerColumn corner_column_at(const TrimEdges& trims, Cell cell, size_t corner) {
    return entry_at(trims, trims.columns, cell, corner);
}

TrimEdges scene_find_edges(const Level& level, const WallLayers& layers) {
    const auto edges = [&](EdgeTrim (*rule)(const Level&, Cell, size_t)) {
        return sides_table<EdgeTrim>(
            level, [&](Cell cell, size_t side) { return rule(level, cell, side); });
    };
    TrimEdges trims{.width = level.width,
                    .height = level.height,
                    .lips = edges(lip_side),
                    .roofs = edges(roof_side),
                    .feet = edges(foot_side),
                    .rims = edges(rim_side)};
    // Runs after the tables above are complete, because the columns look up lips and roofs in this
    // same object.
    trims.columns = sides_table<CornerColumn>(level, [&](Cell cell, size_t corner) {
        return corner_column(level, layers, trims, cell, corner);
    });
    return trims;
}
