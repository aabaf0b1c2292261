#pragma once

#include <optional>

#include "game/game.h"
#include "gfx/view.h"

// What the map shows beside the sector itself: where to go and how, machines that were seen a
// moment ago, and from where the marine was hit.

// Brings the radar's memory up to date, once a picture, and gives the goal that it leads to.
std::optional<MapGoal> map_goal_route(MapRadarState& radar, const Game& game);
