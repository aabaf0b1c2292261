#pragma once

#include <span>
#include <vector>

#include "gfx/view.h"
#include "levels/levels.h"

// The way that the map draws.

// Somebody on foot can go there: no wall, no window, no liquid, no locked door.
bool map_cell_is_walkable(const Level& level, Cell cell);

// The shortest way, both ends included. It ends beside a goal on which nobody can stand, or on the
// brink of what nobody can cross yet, and is empty where there is none.
std::vector<RouteCell> map_route_find(const Level& level, Cell from, Cell to);

// For each goal whether any way leads to it or beside it, be it over liquids or by lifts.
std::vector<bool> map_goals_in_reach(const Level& level, Cell from, std::span<const Cell> goals);
