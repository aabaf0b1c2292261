/*
 * Paints the floor, walls and doors of the sector into the sheet's clip, and decides which cells a
 * player may know about. Drawing goes in layers: a hatch over the whole clip, then the known open
 * cells with their walls, then the locked doors, which overlap their neighbours. Cells that are
 * unknown or solid are left out, so the hatch shows through as rock. Secret places keep that look
 * until their door is unlocked or the map is revealed, and the marks ask map_cell_known so that
 * they keep the secret too.
 */
#include <algorithm>
#include <limits>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/fog.h"
#include "gfx/gfx.h"
#include "hud/hud.h"
#include "hud/map_sheet.h"
#include "levels/world.h"

namespace {

// The span of floor heights by which cell_colour picks its shade.
struct Heights {
    float lowest = 0;
    float range = 1;
};

// Floors under liquid do not count: they get colours of their own and would stretch the range for
// the rest.
bool is_dry_floor(const Level& level, Cell cell) {
    return world_cell_is_open(level, cell) && !level.liquid[world_index(level, cell)];
}

// Looks at the whole level, explored or not, so the shades do not shift as the marines uncover
// more of it.
Heights heights_of(const Level& level) {
    float lowest = std::numeric_limits<float>::max();
    float highest = std::numeric_limits<float>::lowest();
    for (int z = 0; z < int(level.height); ++z) {
        for (int x = 0; x < int(level.width); ++x) {
            if (!is_dry_floor(level, {x, z})) continue;
            const float floor = world_floor_at(level, {x, z});
            lowest = std::min(lowest, floor);
            highest = std::max(highest, floor);
        }
    }
    // If the floors all lie at 64, the range becomes 1 instead of 0, and cell_colour can divide by
    // it.
    return {lowest, std::max(highest, lowest + 1) - lowest};
}

// Nothing is clamped here: a value above 255 would spill into the next channel. The brightest
// floor in cell_colour comes to 51, 56, 63.
uint32_t rgb(float red, float green, float blue) {
    return truncate_to<uint32_t>(red) << 16 | truncate_to<uint32_t>(green) << 8 |
           truncate_to<uint32_t>(blue);
}

// It glows, so that it is no floor.
uint32_t liquid_colour(const MapSheet& sheet, LiquidKind kind) {
    // Swings between 0.7 and 0.9 of the full colour.
    const float light = 0.7f + 0.2f * map_pulse(sheet, 2.5f);
    switch (kind) {
        case LiquidKind::acid:
            return colour_lit(ACID_COLOUR, light);
        case LiquidKind::melt:
            return colour_lit(MELT_COLOUR, light);
        case LiquidKind::chasm:
        case LiquidKind::abyss:
        case LiquidKind::none:
            break;
    }
    return colour_lit(DROP_COLOUR, light);
}

uint32_t door_colour(const Door* door) {
    // Asked before the lock, so a locked closet looks like this plain colour and not like a locked
    // door. Locked secret doors are painted over later by locked_doors_draw.
    if (!door || door->secret || door->closet) return 0x906828;
    if (door->locked) return 0x702018;
    return door->openness > DOOR_OPEN ? OPEN_COLOUR : DOOR_COLOUR;
}

// Higher floors are lighter, and so is what the marine sees now.
uint32_t cell_colour(const MapSheet& sheet, Cell cell, const Heights& heights, bool in_view) {
    const Level& level = sheet.game.level;
    const size_t index = world_index(level, cell);
    if (level.liquid[index])
        return liquid_colour(sheet, world_liquid_at(level, cell_centre(cell)).kind);
    if (level.kind[index] == CellKind::door) return door_colour(world_door_at(level, cell));
    if (world_lift_at(level, cell)) return LIFT_COLOUR;
    // With floors from 0 to 128, one at 32 gives n = 0.25 and the colour 29, 32, 38; in view it is
    // 36, 39, 45.
    const float n = clamp((level.floor[index] - heights.lowest) / heights.range, 0, 1);
    const float k = in_view ? 7 : 0;
    return rgb(24 + 20 * n + k, 27 + 22 * n + k, 32 + 24 * n + k);
}

// In pixels, cut to the map.
ClipRect cell_rect(const MapSheet& sheet, Cell cell, int grown = 0) {
    // The cell size and origin are whole pixels already, so the casts lose nothing and
    // neighbouring cells meet without gaps.
    const int size = int(sheet.cell);
    const int x = int(sheet.origin.x) + cell.x * size;
    const int y = int(sheet.origin.z) + cell.z * size;
    return {std::max(x - grown, sheet.clip.x0), std::max(y - grown, sheet.clip.y0),
            std::min(x + size + grown, sheet.clip.x1), std::min(y + size + grown, sheet.clip.y1)};
}

void rect_fill(const MapSheet& sheet, const ClipRect& rect, uint32_t colour) {
    canvas_fill_rect(sheet.canvas, rect.x0, rect.y0, rect.x1 - rect.x0, rect.y1 - rect.y0, colour);
}

// A hidden cell looks like rock: behind a secret door, or such a door itself.
bool map_cell_hidden(const MapSheet& sheet, Cell cell) {
    const Level& level = sheet.game.level;
    if (sheet.reveal || !world_has_cell(level, cell)) return false;
    const size_t index = world_index(level, cell);
    // The cell belongs to a secret if its entry is the index of a door. An index past the last
    // door means that it belongs to none, and an empty table is passed over.
    if (index < level.secret_of.size() && level.secret_of[index] < level.doors.size() &&
        level.doors[level.secret_of[index]].locked)
        return true;
    if (level.kind[index] != CellKind::door) return false;
    const Door* door = world_door_at(level, cell);
    // An ordinary locked door is not hidden; it blinks on the map instead.
    return door && door->locked && (door->secret || door->closet);
}

// Rock, or what has to look like rock.
bool has_wall_toward(const MapSheet& sheet, Cell cell) {
    const Level& level = sheet.game.level;
    if (!world_has_cell(level, cell) || !world_cell_is_open(level, cell)) return true;
    // An open neighbour that is merely unexplored gets no wall, so the edge stays open there. Once
    // explored, a hidden one is walled off like rock.
    return !sheet.reveal && fog_cell_explored(sheet.game.fog, cell.x, cell.z) &&
           map_cell_hidden(sheet, cell);
}

void walls_draw(const MapSheet& sheet, Cell cell, bool in_view) {
    const int size = int(sheet.cell);
    const int x = int(sheet.origin.x) + cell.x * size;
    const int y = int(sheet.origin.z) + cell.z * size;
    const ClipRect square = cell_rect(sheet, cell);
    const uint32_t colour = in_view ? 0xB8AC92 : 0x6E675A;
    // Each line is one pixel wide and lies inside its own cell, so the fill of a neighbour drawn
    // later cannot cover it. It is cut to the visible part of the cell.
    const auto line = [&](Cell side, int left, int top, int right, int bottom) {
        if (!has_wall_toward(sheet, cell + side)) return;
        rect_fill(sheet,
                  {std::max(left, square.x0), std::max(top, square.y0), std::min(right, square.x1),
                   std::min(bottom, square.y1)},
                  colour);
    };
    line({-1, 0}, x, y, x + 1, y + size);
    line({1, 0}, x + size - 1, y, x + size, y + size);
    line({0, -1}, x, y, x + size, y + 1);
    line({0, 1}, x, y + size - 1, x + size, y + size);
}

void hatch_draw(const MapSheet& sheet) {
    const ClipRect& clip = sheet.clip;
    // Every fifth diagonal, counted from the corner of the page: the stripes stand still while the
    // map scrolls over them.
    for (int y = clip.y0; y < clip.y1; ++y)
        for (int x = clip.x0; x < clip.x1; ++x)
            if ((x + y) % 5 == 0) canvas_fill_rect(sheet.canvas, x, y, 1, 1, 0x111419);
}

void cells_draw(const MapSheet& sheet) {
    const Level& level = sheet.game.level;
    const Heights heights = heights_of(level);
    const ClipRect& clip = sheet.clip;
    const auto cell_under = [&](int pixel, float origin) {
        // Rounds down, not toward zero, so a pixel just left of the origin falls in cell -1. With
        // the clip from 8 to 66, the origin at -63 and cells of 4 pixels, columns 17 to 32 are
        // drawn.
        return floor_to<int>((float(pixel) - origin) / sheet.cell);
    };
    const Cell first{std::max(cell_under(clip.x0, sheet.origin.x), 0),
                     std::max(cell_under(clip.y0, sheet.origin.z), 0)};
    // The clip's far edge is not part of it, hence the last pixel inside.
    const Cell last{std::min(cell_under(clip.x1 - 1, sheet.origin.x), int(level.width) - 1),
                    std::min(cell_under(clip.y1 - 1, sheet.origin.z), int(level.height) - 1)};
    for (int z = first.z; z <= last.z; ++z) {
        for (int x = first.x; x <= last.x; ++x) {
            const Cell cell{x, z};
            if (!map_cell_known(sheet, cell) || !world_cell_is_open(level, cell)) continue;
            const bool in_view = fog_cell_in_view(sheet.game.fog, x, z);
            rect_fill(sheet, cell_rect(sheet, cell), cell_colour(sheet, cell, heights, in_view));
            // After the fill, which would otherwise wipe out the lines.
            walls_draw(sheet, cell, in_view);
        }
    }
}

void rect_blend(const MapSheet& sheet, const ClipRect& rect, uint32_t colour, float opacity) {
    // A shape as large as the longer side, set on the middle and cut to the rect: this way the
    // rect can be see-through, which rect_fill cannot do.
    const Vec2 centre{float(rect.x0 + rect.x1) / 2, float(rect.y0 + rect.y1) / 2};
    const auto size = float(std::max(rect.x1 - rect.x0, rect.y1 - rect.y0));
    canvas_draw_fill({sheet.canvas, rect, centre}, size, colour, opacity);
}

// Locked doors blink; secret ones show only on a map of the whole sector, and closets never.
void locked_doors_draw(const MapSheet& sheet) {
    for (const Door& door : sheet.game.level.doors) {
        if (!door.locked) continue;
        const bool is_hidden = door.secret;
        if (door.closet || (is_hidden && !sheet.reveal)) continue;
        for (const Cell cell : door.cells) {
            if (is_hidden) {
                rect_fill(sheet, cell_rect(sheet, cell), SECRET_COLOUR);
            } else if (sheet.reveal || fog_cell_explored(sheet.game.fog, cell.x, cell.z)) {
                const float opacity = map_pulse(sheet, 5) * 0.55f + 0.45f;
                // One pixel larger on each side than the cell, with an opacity from 0.45 to 1. The
                // cells around it must be drawn by now or they would cover the rim.
                rect_blend(sheet, cell_rect(sheet, cell, 1), LOCKED_COLOUR, opacity);
            }
        }
    }
}

}  // namespace

float map_pulse(const MapSheet& sheet, float speed) {
    // From 0 to 1, and 0.5 when the clock is at 0. Marks with the same speed swing in step, since
    // they share the clock.
    return sine(speed * sheet.clock) * 0.5f + 0.5f;
}

bool map_is_revealed(const Game& game) {
    // One map taken by anyone reveals the sector for good, as long as taken pickups stay in the
    // list.
    return game.cheat.map_reveal > 0 || std::ranges::any_of(game.pickups, [](const Pickup& pickup) {
               return pickup.kind == PickupKind::map && pickup.taken;
           });
}

bool map_cell_known(const MapSheet& sheet, Cell cell) {
    if (sheet.reveal) return true;
    return fog_cell_explored(sheet.game.fog, cell.x, cell.z) && !map_cell_hidden(sheet, cell);
}

void map_ground_draw(const MapSheet& sheet) {
    hatch_draw(sheet);
    cells_draw(sheet);
    locked_doors_draw(sheet);
}
