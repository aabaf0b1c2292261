#include "hud/map.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <span>

#include "base/numbers.h"
#include "base/trig.h"
#include "gfx/gfx.h"
#include "hud/hud.h"
#include "hud/map_sheet.h"

namespace {

// Units a cell, by the chosen zoom.
constexpr std::array<int, 5> RADAR_ZOOMS{1, 2, 3, 4, 6};
constexpr std::array<int, 4> MAP_ZOOMS{2, 3, 4, 6};

constexpr int CORNER = 72;  // units at the right edge, of the radar and the counters below it

struct ViewRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

// The corner of the grid along one axis: a map larger than its view follows the marine up to the
// edge, a smaller one lies in the middle.
int axis_origin(int start, int size, int map, float centre) {
    if (map <= size) return start + (size - map) / 2;
    return start - clamp(round_to<int>(centre - float(size) / 2), 0, map - size);
}

// The view is given in layout units.
MapSheet sheet_new(Canvas& page, const View& view, const Game& game, const MapGoal* goal, int zoom,
                   ViewRect rect) {
    const int scale = hud_layout(page).scale;
    const Player* marine = local_marine(game);
    const bool has_map = std::ranges::any_of(game.pickups, [](const Pickup& pickup) {
        return pickup.kind == PickupKind::map && pickup.taken;
    });
    MapSheet sheet{.canvas = page,
                   .game = game,
                   .radar = view.map_radar,
                   .goal = goal,
                   .marine = marine,
                   .reveal = has_map || game.cheat.map_reveal > 0,
                   .zoom = zoom,
                   .scale = scale,
                   .cell = float(zoom * scale),
                   .clock = game.clock};
    const int x = rect.x * scale;
    const int y = rect.y * scale;
    const int width = rect.width * scale;
    const int height = rect.height * scale;
    sheet.clip = {x, y, x + width, y + height};
    const Vec2 cells{float(game.level.width), float(game.level.height)};
    const Vec2 centre = marine ? ground(marine->pos) * (1 / CELL_SIZE) : cells * 0.5f;
    sheet.origin = {
        float(axis_origin(x, width, int(game.level.width) * zoom * scale, centre.x * sheet.cell)),
        float(
            axis_origin(y, height, int(game.level.height) * zoom * scale, centre.z * sheet.cell))};
    return sheet;
}

// --- The legend of the large map

enum class Symbol : uint8_t { you, squad, goal, machine, boss, hit, square };

struct LegendEntry {
    std::string_view word;
    Symbol symbol;
    uint32_t colour = 0;  // of a square
};
constexpr auto FIGHTERS = std::to_array<LegendEntry>({
    {"YOU",     Symbol::you    },
    {"SQUAD",   Symbol::squad  },
    {"GOAL",    Symbol::goal   },
    {"MACHINE", Symbol::machine},
    {"BOSS",    Symbol::boss   },
    {"HIT",     Symbol::hit    },
});
constexpr auto PLACES = std::to_array<LegendEntry>({
    {"DOOR",   Symbol::square, DOOR_COLOUR  },
    {"OPEN",   Symbol::square, OPEN_COLOUR  },
    {"LOCKED", Symbol::square, LOCKED_COLOUR},
    {"SECRET", Symbol::square, SECRET_COLOUR},
    {"VAULT",  Symbol::square, VAULT_COLOUR },
    {"MAP",    Symbol::square, MAP_COLOUR   },
    {"ACID",   Symbol::square, 0x58A030     },
});
constexpr int LEGEND_ROW = 8;

void legend_square(const ShapePlace& at, int scale, uint32_t colour) {
    canvas_fill_rect(at.canvas, int(at.centre.x) - 2 * scale, int(at.centre.z) - 2 * scale,
                     4 * scale, 4 * scale, colour);
}

void symbol_draw(const MapSheet& sheet, const ShapePlace& at, const LegendEntry& entry) {
    const auto s = float(sheet.scale);
    constexpr float UP = -PI / 2;
    switch (entry.symbol) {
        case Symbol::you:
            return canvas_draw_arrow(at, UP, 3.6f * s, 0xA8FF90);
        case Symbol::squad:
            canvas_draw_ring(at, 2.8f * s, 0.6f * s, 0xE8F0F0, 0.9f);
            return canvas_draw_arrow(at, UP, 3 * s, MARINE_COLOURS[3]);
        case Symbol::goal:
            return canvas_draw_ring(at, 2.4f * s, 0.8f * s, GOAL_COLOUR,
                                    0.3f * sine(5 * sheet.clock) + 0.7f);
        case Symbol::machine:
            return canvas_draw_arrow(at, UP, 2.8f * s, 0xFF4A38);
        case Symbol::boss:
            return canvas_draw_boss_icon(at, 2.2f * s);
        case Symbol::hit:
            return canvas_draw_ring(at, 2.4f * s, 0.8f * s, 0xFF4A38, 0.8f);
        case Symbol::square:
            return legend_square(at, sheet.scale, entry.colour);
    }
}

void legend_draw(const MapSheet& sheet, std::span<const LegendEntry> entries, int x, int y) {
    const ClipRect whole{0, 0, int(sheet.canvas.width), int(sheet.canvas.height)};
    const auto s = float(sheet.scale);
    for (const LegendEntry& entry : entries) {
        const Vec2 centre{float(x + 3) * s, float(y + 2) * s + 0.5f * s};
        symbol_draw(sheet, {sheet.canvas, whole, centre}, entry);
        canvas_draw_text(sheet.canvas, x + 7, y, entry.word, 0x9098A0, 1);
        x += 4 * int(entry.word.size()) + 13;
    }
}

void title_draw(Canvas& page, const MapGoal* goal, int left, int y, int width) {
    canvas_draw_text(page, left - 1, y, "SECTOR MAP", HUD_GOLD, 1);
    if (goal) {
        const size_t letters = width < 91 ? 0 : size_t(width - 90) / 4;
        const std::string text = "GOAL: " + goal->text;
        canvas_draw_text(page, left + 44, y, text.substr(0, letters), GOAL_COLOUR, 1);
    }
    canvas_draw_text(page, left + width - 39, y, "TAB: CLOSE", 0x90A0A8, 1);
}

}  // namespace

void hud_draw_radar(Canvas& page, const View& view, const Game& game, const MapGoal* goal) {
    const HudLayout layout = hud_layout(page);
    const int s = layout.scale;
    const int left = layout.width - 66;
    canvas_draw_panel(page, (left - 2) * s, 6 * s, 62 * s, 62 * s, s, 40);
    const int zoom = RADAR_ZOOMS[std::min<size_t>(view.radar_zoom, RADAR_ZOOMS.size() - 1)];
    const MapSheet sheet = sheet_new(page, view, game, goal, zoom, {left, 8, 58, 58});
    map_ground_draw(sheet);
    map_marks_draw(sheet);
    const int middle = (sheet.clip.x0 + sheet.clip.x1) / 2 / s;
    canvas_draw_text(page, middle - 1, std::max(sheet.clip.y0 / s - 1, 0), "N", 0x808890, 1);
}

void hud_draw_sector_map(Canvas& page, const View& view, const Game& game, const MapGoal* goal) {
    const HudLayout layout = hud_layout(page);
    const int s = layout.scale;
    const int zoom = MAP_ZOOMS[std::min<size_t>(view.map_zoom, MAP_ZOOMS.size() - 1)];
    constexpr int AROUND = 60 + LEGEND_ROW;
    const int height = std::min(zoom * int(game.level.height), layout.height - AROUND);
    const int width = std::min(std::max(zoom * int(game.level.width), 252), layout.width - 16);
    const int left = (layout.width - width) / 2;
    const int top = (layout.height - AROUND - height) / 2;
    // A map that would cut the corner covers it whole.
    constexpr int CORNER_HEIGHT = 104;
    const bool cuts = left - 4 < CORNER && top + 4 < CORNER_HEIGHT;
    const int border = cuts ? 0 : left - 4, start = cuts ? 0 : top + 4;
    canvas_draw_panel(page, border * s, start * s, (layout.width - 2 * border) * s,
                      (top + height + 32 + LEGEND_ROW - start) * s, s, 16);
    title_draw(page, goal, left, top + 7, width);
    MapSheet sheet = sheet_new(page, view, game, goal, zoom, {left, top + 18, width, height});
    sheet.full = true;
    map_ground_draw(sheet);
    map_marks_draw(sheet);
    legend_draw(sheet, FIGHTERS, left, top + height + 21);
    legend_draw(sheet, PLACES, left, top + height + 21 + LEGEND_ROW);
}
