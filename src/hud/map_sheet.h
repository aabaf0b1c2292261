#pragma once

#include <optional>

#include "game/game.h"
#include "gfx/gfx_shapes.h"
#include "gfx/view.h"

constexpr uint32_t GOAL_COLOUR = 0xF0C850;
constexpr uint32_t DOOR_COLOUR = 0xA07828;
constexpr uint32_t OPEN_COLOUR = 0x8C9CAC;  // of a door; a green one would look like acid
constexpr uint32_t LOCKED_COLOUR = 0xFF3828;
constexpr uint32_t SECRET_COLOUR = 0x40C8B8;
constexpr uint32_t VAULT_COLOUR = 0x40E0FF;
constexpr uint32_t MAP_COLOUR = 0x60FFA0;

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

// Rooms, walls and doors.
void map_ground_draw(const MapSheet& sheet);

// All that lies, stands and moves on it.
void map_marks_draw(const MapSheet& sheet);

// Where the way from the origin to a target leaves the rectangle; none for a target within.
struct MapEdgePoint {
    Vec2 point{};
    float angle = 0;
};
std::optional<MapEdgePoint> map_edge_point(const ClipRect& rect, Vec2 origin, Vec2 target);
