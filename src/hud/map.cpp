/*
 * Draws the sector seen from above, as a radar in the top right corner or as a large panel in the
 * middle of the page. Both ways pick a zoom, draw a panel, build a MapSheet with sheet_new and
 * pass it to map_ground_draw and then map_marks_draw, so that marks lie over the floor. Sizes are
 * reckoned in layout units and become pixels once multiplied by the layout's scale. The large map
 * lays out its legend first, because the legend's height limits what is left for the map.
 */
#include "hud/map.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <vector>

#include "base/numbers.h"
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
    // With a view of 58 and a map of 200, a marine at 100 gives start - 71 and so stands at 29,
    // the middle. At 10 the shift would be -19 and is held at 0; at 190 it is held at 142.
    return start - clamp(round_to<int>(centre - float(size) / 2), 0, map - size);
}

// The view is given in layout units.
MapSheet sheet_new(Canvas& page, const View& view, const Game& game, const MapGoal* goal, int zoom,
                   ViewRect rect) {
    const int scale = hud_layout(page).scale;
    const Player* marine = local_marine(game);
    MapSheet sheet{.canvas = page,
                   .game = game,
                   .radar = view.map_radar,
                   .goal = goal,
                   .marine = marine,
                   .reveal = map_is_revealed(game),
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
    // Without a local marine the view centres on the middle of the level.
    const Vec2 centre = marine ? ground(marine->pos) * (1 / CELL_SIZE) : cells * 0.5f;
    sheet.origin = {
        float(axis_origin(x, width, int(game.level.width) * zoom * scale, centre.x * sheet.cell)),
        float(
            axis_origin(y, height, int(game.level.height) * zoom * scale, centre.z * sheet.cell))};
    return sheet;
}

void title_draw(Canvas& page, const MapGoal* goal, int left, int y, int width) {
    canvas_draw_text(page, left - 1, y, "SECTOR MAP", HUD_GOLD, 1);
    if (goal) {
        // Four units a letter, after 90 kept for the words on both sides: 304 units leave room for
        // 53 letters, "GOAL: " included. A width below 91 gives none, since a negative count would
        // turn into a huge size_t.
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
    // A zoom index past the end of the table takes its last entry.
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
    const int width = std::min(std::max(zoom * int(game.level.width), 304), layout.width - 16);
    const std::vector<LegendEntry> legend = map_legend(game, goal, width);
    // The legend has entries that do not depend on the sector, so back() finds one.
    const int below = legend.back().y + LEGEND_ROW;
    const int around = 52 + below;
    const int height = std::min(zoom * int(game.level.height), layout.height - around);
    const int left = (layout.width - width) / 2;
    const int top = (layout.height - around - height) / 2;
    // A map that would cut the corner covers it whole.
    constexpr int CORNER_HEIGHT = 104;
    // The panel is centred, so its left margin also tells how near its right edge comes to the
    // corner.
    const bool cuts = left - 4 < CORNER && top + 4 < CORNER_HEIGHT;
    const int border = cuts ? 0 : left - 4, start = cuts ? 0 : top + 4;
    const int across = cuts ? int(page.width) : (width + 8) * s;  // odd pixels too
    canvas_draw_panel(page, border * s, start * s, across, (top + height + 24 + below - start) * s,
                      s, 16);
    title_draw(page, goal, left, top + 7, width);
    MapSheet sheet = sheet_new(page, view, game, goal, zoom, {left, top + 18, width, height});
    // Has to be set before the marks are drawn: they read it to show names and small pickups.
    sheet.full = true;
    map_ground_draw(sheet);
    map_marks_draw(sheet);
    map_legend_draw(sheet, legend, left, top + height + 21);
}
