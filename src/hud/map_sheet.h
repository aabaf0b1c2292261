#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "game/game.h"
#include "gfx/gfx_shapes.h"
#include "gfx/view.h"

constexpr uint32_t GOAL_COLOUR = 0xF0C850;
constexpr uint32_t OWN_COLOUR = 0xA8FF90;
constexpr uint32_t MACHINE_COLOUR = 0xFF4A38;
constexpr uint32_t HIT_COLOUR = 0xFF4A38;
constexpr uint32_t DOWN_COLOUR = 0xFF6050;  // of mates who have fallen
constexpr uint32_t DOOR_COLOUR = 0xA07828;
constexpr uint32_t OPEN_COLOUR = 0x8C9CAC;  // of a door; a green one would look like acid
constexpr uint32_t LOCKED_COLOUR = 0xFF3828;
constexpr uint32_t SECRET_COLOUR = 0x40C8B8;
constexpr uint32_t VAULT_COLOUR = 0x40E0FF;
constexpr uint32_t MAP_COLOUR = 0x60FFA0;
constexpr uint32_t LIFT_COLOUR = 0x347080;

// What kills who steps into it.
constexpr uint32_t ACID_COLOUR = 0x58A030;
constexpr uint32_t MELT_COLOUR = 0xF06818;
constexpr uint32_t DROP_COLOUR = 0x7048C8;

// One map while it is drawn. Sizes of marks are layout units, `scale` pixels each.
struct MapSheet {
    Canvas& canvas;
    const Game& game;
    const MapRadarState& radar;
    const MapGoal* goal = nullptr;
    const Player* marine = nullptr;  // the local one
    bool full = false;
    bool reveal = false;  // all of the sector is known
    int zoom = 1;         // units a cell
    int scale = 1;
    ClipRect clip{};  // the part of the page that shows the map
    Vec2 origin{};    // pixel of the grid's corner
    float cell = 1;   // pixels a cell
    float clock = 0;
};

inline Vec2 map_pixel(const MapSheet& sheet, Vec2 pos) {
    return pos * (sheet.cell / CELL_SIZE) + sheet.origin;
}

// 0..1 and back, at that many radians a second.
float map_pulse(const MapSheet& sheet, float speed);

bool map_cell_known(const MapSheet& sheet, Cell cell);

// A map of the whole sector was found.
bool map_is_revealed(const Game& game);

// Rooms, walls and doors.
void map_ground_draw(const MapSheet& sheet);

// All that lies, stands and moves on it.
void map_marks_draw(const MapSheet& sheet);

void map_pickup_draw(const MapSheet& sheet, const ShapePlace& at, PickupKind kind);
void map_relay_draw(const MapSheet& sheet, const ShapePlace& at);
void map_portal_draw(const MapSheet& sheet, const ShapePlace& at);

// What a mark or a colour means.
struct LegendEntry {
    std::string_view word{};
    void (*symbol_draw)(const MapSheet&, const ShapePlace&) = nullptr;
    int x = 0;  // units from the legend's corner
    int y = 0;
};
constexpr int LEGEND_ROW = 8;

// Of all that this sector has, in rows of at most that many units.
std::vector<LegendEntry> map_legend(const Game& game, const MapGoal* goal, int width);

void map_legend_draw(const MapSheet& sheet, std::span<const LegendEntry> legend, int x, int y);

// Where the way from the origin to a target leaves the rectangle; none for a target within.
struct MapEdgePoint {
    Vec2 point{};
    float angle = 0;
};
std::optional<MapEdgePoint> map_edge_point(const ClipRect& rect, Vec2 origin, Vec2 target);
